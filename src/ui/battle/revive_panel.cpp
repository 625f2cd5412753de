#include "ui/battle/revive_panel.h"

#include <algorithm>
#include <cmath>

#include "base/messages/battlemsg.h"
#include "base/messages/battleviewmsg.h"
#include "base/messages/globalmsg.h"
#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "config/texts/commontips.h"
#include "config/texts/themerace.h"
#include "core/common/screens/battleview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "session/sdk_interface.h"
#include "ui/parts/free_by_advert.h"
#include "ui/rewards/reward_light.h"

REGISTER_COMPONENT(RevivePanel);

namespace {
const std::string kAdvertId = std::to_string(int(Screens::BattleView::kType));
}

void RevivePanel::Offer(const BattleViewMsg::RogueRebirth& offer) {
  item_ = offer.item;
  count_ = offer.count;
  revivesLeft_ = offer.byItem;
  const auto row = ConfigUtility::GetItemData(item_);
  cost.Set(
      Format(Lang::BattlePve::ReviveCost.Get(), count_, row ? Utility::GetLangValueByLine(row->nameTextPath) : ""));
  left.Set(Format(Lang::BattlePve::RevivesLeft.Get(), revivesLeft_));
  costIcon.Set(row ? GetApp().assets.LoadSprite(row->iconPath) : Sprite());
  costCount.Set(std::to_string(count_));
  secondsLeft_ = kSeconds;
  isWatching_ = false;

  GetObject().SetActive(true);
  GetObject().SetAsLastSibling();
  advert.Show(offer.byAdvert > 0 && FreeByAdvert::HasAdverts());
  CanvasGroup& group = GetObject().GetOrAdd<CanvasGroup>();
  group.alpha = 0;
  GetApp().tweens.Play(FadeTo(group, 1, 0.3f));
  PopIn(revive.GetObject(), 0.2f);
}

// Whoever still hammers on the fire button when the hero falls hasn't decided anything: buttons wait for a moment.
void RevivePanel::OnFrame() {
  constexpr float kBlind = 0.6f;
  const Battle* battle = BattleManager::Instance().battle();
  const auto end = BattleManager::Instance().end();
  if (!battle) return;
  const bool isOver = battle->IsOver() || end->stage() != BattleEnd::Stage::kFighting;
  if (isOver) return GetObject().SetActive(false);  // the last foe has fallen, too, or the run was given up
  if (isWatching_) return;
  if (!battle->entities->inPauseState) secondsLeft_ -= GetApp().clock.delta;
  GetObject().GetOrAdd<CanvasGroup>().touchable = secondsLeft_ < kSeconds - kBlind;
  ring->share = std::max(secondsLeft_, 0.0f) / kSeconds;
  seconds.Set(std::to_string(int(std::ceil(std::max(secondsLeft_, 0.0f)))));
  if (secondsLeft_ <= 0) GiveUp();
}

void RevivePanel::Revive() {
  ScreenManager& screens = ScreenManager::Instance();
  if (revivesLeft_ < 1) return screens.ShowTip(Lang::ThemeRace::NoRevivesLeft.Get());
  const auto held = User().items.GetItemNum(item_);
  const bool isForFree = BattleManager::Instance().battle()->data.inSimulator;
  if (!isForFree && item_ > 0 && held < std::uint64_t(count_))
    return screens.ShowTip(Lang::CommonTips::NotEnoughItems.Get());
  Answer(true, kByItem);
}

void RevivePanel::WatchAdvert() {
  isWatching_ = true;
  SdkInterface::Instance().PlayAd(kAdvertId);
}

void RevivePanel::OnAdOver(const GlobalMsg::AdOver& over) {
  if (!isWatching_ || over.advert != kAdvertId) return;
  Answer(over.seen, kByAdvert);
}

void RevivePanel::GiveUp() { Answer(false, kByItem); }

void RevivePanel::Answer(bool isAccepted, Way way) {
  isWatching_ = false;
  GetObject().SetActive(false);
  Tell(BattleMsg::RogueRebirthCall{.isAccepted = isAccepted, .way = int(way)});
}
