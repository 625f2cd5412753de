#include "ui/rogue/sweep.h"

#include "config/rules/trials.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/parts/stage_info_panel.h"
#include "ui/parts/trial_parts.h"

namespace {
bool Has(const ItemCount& price) { return User().items.Has(price); }
}  // namespace

ItemCount SweepTicketOf(const MainrogueData& grade) { return SweepTicket(grade, Has); }

void AskForSweep(const SweepOffer& offer, const NoticeAction& sweep) {
  const ItemCount ticket = SweepTicket(offer, Has);
  if (Refuses({LacksEnergy(offer.energy),
               {!Has(ticket), Format(Lang::Chapter::ItemShortTip.Get(), ItemName(ticket.item))}}))
    return;
  ScreenManager::Instance().ShowDialog(
      Format((offer.findsBoss ? Lang::Chapter::SweepBossConfirm : Lang::Chapter::SweepConfirm).Get(),
             ItemName(kPowerId), offer.energy, ItemName(ticket.item), ticket.count, offer.name),
      sweep);
}

void AskForSweep(const MainrogueData& grade, const NoticeAction& sweep, bool findsBoss) {
  AskForSweep({grade.apCost, grade.rushCost, Utility::GetLangValueByLine(grade.rogueNameText), findsBoss}, sweep);
}

void TellOfSweep(const MainrogueData& grade) {
  TrackMgr::SendGameTrackWithParam(
      "af_sweep_level", {{"UserId", std::to_string(User().playerInfo.id)}, {"Grade", std::to_string(grade.id)}});
}
