#include "ui/battle/end_panel.h"

#include "config/texts/picture.h"
#include "core/audio_mgr.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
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

void EndPanel::Tell(bool hasWon, std::string_view why, bool hasButton) {
  if (GetObject().Active()) return;  // the result was sent once more
  GetObject().SetActive(true);
  ShowOutcome(words, hasWon);
  plate.Show(!why.empty());
  reason.Set(why);
  light_->GetObject().SetActive(hasWon);
  light_->Flare();
  AudioMgr::Instance().PlaySoundClip(hasWon ? "Common/Music/BattleNormal/Win" : "Common/Music/BattleNormal/Lose");
  PopIn(words.GetObject());
  PopIn(plate.GetObject(), 0.3f);
  end.Show(hasButton);
  if (hasButton) PopIn(end.GetObject(), 0.6f);
}
