#include "config/text_reference.h"
#include "config/texts/growthability.h"
#include "config/texts/lobby.h"
#include "core/common/screens/growthabilitytipview.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "player/rules/abilities.h"
#include "player/rules/fight_value.h"
#include "ui/framework/back_button.h"
#include "ui/framework/ui_config.h"
#include "ui/framework/view.h"
#include "ui/framework/view_manager.h"

// Tells in passing what one of the player's scores is now, and whether it has risen or fallen. It takes no touches, and
// goes by itself. Argument: true for a rise.
class ScoreTipView : public View {
 public:
  Picture glow{*this, "glow", "Ui|glow"};
  Picture plate{*this, "plate", "Ui|pill"};
  Picture icon{*this, "icon"};
  Text score{*this, "score"};
  Picture rise{*this, "rise", "Ui|better"};
  Picture fall{*this, "fall", "Ui|worse"};

  ScoreTipView() {
    backdrop = Backdrop::World;
    showMode = ViewShowMode::None;
  }
  void OnCreate() override;
  void BeginShow(const Args& args) override;

 protected:
  std::string_view LayoutName() const override { return "ScoreTipView"; }
  void Fill(bool hasRisen);

  virtual std::string ScoreText() const = 0;
  virtual float Seconds() const = 0;

 private:
  Routine WaitForHideView();

  RoutineHandle hiding_;
};

void ScoreTipView::OnCreate() {
  View::OnCreate();
  for (const char* cover : {"Info/Cover", "Mask"}) {
    if (const Weak<Object> object = Find(cover)) object->SetActive(false);
  }
  GetObject().GetOrAdd<UiBackButtonNode>().SetEnabled(false);  // the back key is for the screen below
}

void ScoreTipView::BeginShow(const Args& args) {
  const Screens::GrowthAbilityTipView opened = args;  // or GrowthAttackScoreTipView: they open with the same
  Fill(opened.hasRisen);
}

void ScoreTipView::Fill(bool hasRisen) {
  rise.Show(hasRisen);
  fall.Show(!hasRisen);
  score.Set(ScoreText());
  score->color = hasRisen ? UiConfig::kGain : UiConfig::kLoss;
  glow->color = (hasRisen ? UiConfig::kGain : UiConfig::kLoss).WithAlpha(0.3f);

  Object& content = *Find("Info/Panel");
  CanvasGroup& group = content.GetOrAdd<CanvasGroup>();
  Tweens& tweens = GetApp().tweens;
  tweens.KillAllOf(content);
  tweens.KillAllOf(group);
  constexpr float kWay = 60, kFading = 0.25f;
  // The heading of a pop-up stays free.
  constexpr float kHalf = 300;
  const Weak<ViewManager> views = GetApp().scenes.FindComponent<ViewManager>();
  content.area.position = {views && views->CardInFront() ? kHalf - GetObject().Size().x / 2 : 0,
                           hasRisen ? -kWay : kWay};
  content.scale = {0.8f, 0.8f, 1};
  group.alpha = 0;
  tweens.Play(ScaleTo(content, {1, 1, 1}, 0.25f).SetEase(Ease::OutQuint));
  tweens.Play(Tween(
                  content, [&content] { return content.area.position.y; },
                  [&content](float y) { content.area.position.y = y; }, 0, 0.3f)
                  .SetEase(Ease::OutQuint));
  tweens.Play(
      Tween().Append(FadeTo(group, 1, 0.12f)).Wait(Seconds() - 0.12f - kFading).Append(FadeTo(group, 0, kFading)));
  hiding_.Stop();
  hiding_ = StartRoutine(WaitForHideView());
}

Routine ScoreTipView::WaitForHideView() {
  co_await ::Seconds(Seconds());
  HideView();
}

// The sum of the player's abilities.
class GrowthAbilityTipView final : public ScoreTipView {
 public:
  void OnCreate() override {
    ScoreTipView::OnCreate();
    icon.Set(GetApp().assets.LoadSprite("Ui|star"));
  }

 private:
  std::string ScoreText() const override {
    return Format("{0} {1}", Lang::GrowthAbility::AbilityTitle.Get(), OwnAbility());
  }
  float Seconds() const override { return 2; }
};
REGISTER_VIEW(GrowthAbilityTipView);

// What the hero is worth in a fight.
class GrowthAttackScoreTipView final : public ScoreTipView {
 public:
  void OnCreate() override {
    ScoreTipView::OnCreate();
    icon.Set(GetApp().assets.LoadSprite("Ui|sword"));
  }
  void UpdateView(const Args& args) override { BeginShow(args); }

 private:
  std::string ScoreText() const override { return Format(Lang::Lobby::FightScore.Get(), OwnFightValue()); }
  float Seconds() const override { return 1; }
};
REGISTER_VIEW(GrowthAttackScoreTipView);
