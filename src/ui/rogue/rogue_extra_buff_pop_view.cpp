#include "config/tables/mainroguebuffguide.h"
#include "config/tables/otherbuffbasic.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "core/common/screens/rogueextrabuffpopview.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "ui/rewards/reward_light.h"
#include "ui/rogue/run_pop.h"

// A series of blessings is complete, and brings another.
class RogueExtraBuffPopView final : public RunPop {
 public:
  Text title{*this, "title", Lang::BattlePve::ExtraBlessingTitle};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text info{*this, "info"};
  Text tips{*this, "tips"};
  Button sure{*this, "sure", Lang::BattlePve::ConfirmChoice, &RogueExtraBuffPopView::HideView};

  RogueExtraBuffPopView() { openSound = "Common/Music/Ui/ui_Sound_LotteryReward"; }
  void OnCreate() override {
    RunPop::OnCreate();
    light_ = &RewardLight::Add(*Find("Info"), 1500, Kit::kAccent);
    light_->GetObject().SetSiblingIndex(1);
  }
  void BeginShow(const Args& args) override;

 private:
  Weak<RewardLight> light_;
};
REGISTER_VIEW(RogueExtraBuffPopView);

void RogueExtraBuffPopView::BeginShow(const Args& args) {
  const Screens::RogueExtraBuffPopView opened = args;
  const auto guide = ConfigUtility::GetMainroguebuffguideData(opened.series);
  const auto buff = guide ? ConfigUtility::GetOtherbuffbasicData(guide->seriesBuff) : nullptr;
  if (!buff) return HideView();
  tips.Set(Format(Lang::BattlePve::ExtraBlessingHint.Get(), Utility::GetLangValueByLine(guide->buffNameText)));
  name.Set(Utility::GetLangValueByLine(buff->name));
  info.Set(Utility::GetLangValueByLine(buff->info));
  icon.Set(GetApp().assets.LoadSprite(std::string(buff->icon)));
  PopIn(icon.GetObject(), 0.1f);
  light_->Flare();
}
