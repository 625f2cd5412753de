#include "ui/battle/end_panel.h"

#include "battle/battle.h"
#include "battle/mode/survive/survive_rogue_battle_logic.h"
#include "config/tables/surviveroguesub.h"
#include "config/texts/picture.h"
#include "core/audio_mgr.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "session/battle_manager.h"
#include "ui/framework/back_button.h"
#include "ui/framework/ui_config.h"

REGISTER_COMPONENT(EndPanel);

void ShowOutcome(Picture& words, bool hasWon) {
  words.Set(words.GetObject().GetApp().assets.LoadSprite(
      (hasWon ? Lang::Picture::BattleWon : Lang::Picture::BattleLost).Get()));
}

void EndPanel::OnCreate() {
  UiPart::OnCreate();
  GetObject().GetOrAdd<UiBackButtonNode>().backTargetObj = &end.GetObject();
  reason->color = UiConfig::kLoss;
  light_ = &RewardLight::Add(GetObject(), 1500, Kit::kAccent);
  light_->GetObject().area.anchorMin = light_->GetObject().area.anchorMax = words.GetObject().area.anchorMin;
  light_->GetObject().SetAsFirstSibling();
}

// What ended a survive run whose hero still stands.
static std::string Overrun(const Battle& battle) {
  const auto* run = SurviveRunOf(battle);
  if (!run || run->overrunBy() == 0) return {};
  return Format(Lang::BattlePve::MonsterCount.Get(), Format(" {0}/{1}", run->overrunBy(), run->stage().failMonster));
}

void EndPanel::OnEnable() {
  UiPart::OnEnable();
  const BattleManager& battles = BattleManager::Instance();
  if (!battles.battle()) return;
  const bool hasWon = battles.result.hasWin;
  const std::string why = Overrun(*battles.battle());
  ShowOutcome(words, hasWon);
  plate.Show(!why.empty());
  reason.Set(why);
  light_->GetObject().SetActive(hasWon);
  if (!std::exchange(isTold_, true)) {  // it comes back where the server refused the report
    light_->Flare();
    AudioMgr::Instance().PlaySoundClip(hasWon ? "Common/Music/BattleNormal/Win" : "Common/Music/BattleNormal/Lose");
  }
  PopIn(words.GetObject());
  PopIn(plate.GetObject(), 0.3f);
  PopIn(end.GetObject(), 0.6f);
}

void EndPanel::Renew() {
  const auto fight = BattleManager::Instance().end();
  end.Show(fight && fight->CanGoOn());
}
