#include "ui/rogue/sweep.h"

#include "config/text_reference.h"
#include "config/trials.h"
#include "player/user_info_manager.h"
#include "ui/chapter/trial_parts.h"
#include "ui/framework/stage_info_panel.h"
#include "ui/login/sdk_interface.h"

ItemCount SweepTicketOf(const MainrogueData& grade) {
  return SweepTicket(grade, [](const ItemCount& price) { return UserInfoManager::Instance().items.Has(price); });
}

void AskForSweep(const MainrogueData& grade, const NoticeAction& sweep, bool findsBoss) {
  const ItemCount ticket = SweepTicketOf(grade);
  const bool hasTicket = UserInfoManager::Instance().items.Has(ticket);
  if (Refuses({LacksEnergy(grade.apCost), {!hasTicket, Format(Lang::Chapter(86).Get(), ItemName(ticket.item))}})) return;
  ScreenManager::Instance().ShowDialog(
      Format((findsBoss ? Lang::Chapter(154) : Lang::Chapter(92)).Get(), ItemName(kPowerId), grade.apCost,
             ItemName(ticket.item), ticket.count, Utility::GetLangValueByLine(grade.rogueNameText)),
      sweep);
}

void TellOfSweep(const MainrogueData& grade) {
  TrackMgr::SendGameTrackWithParam("af_sweep_level",
                                   {{"UserId", std::to_string(UserInfoManager::Instance().playerInfo.id)},
                                    {"Grade", std::to_string(grade.id)}});
}
