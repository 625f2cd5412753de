#include "ui/parts/page.h"

#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "ui/framework/safe_area.h"

namespace {
constexpr int kMostTabs = 8;
constexpr float kTabHeight = 146, kMargin = 24, kTop = 112, kGap = 16;
constexpr float kSide = 0.68f;  // where the right panel begins, of the page's width
constexpr float kDetails = 396;
}  // namespace

Object& SideTabs::Build(Object& parent, std::string_view name) {
  Object& strip = parent.NewChild(name);
  for (int i = 0; i < kMostTabs; ++i) {
    Object& tab = strip.NewChild("Tab" + std::to_string(i + 1));
    tab.area = Area::At({0.5f, 1}, {0, -kTabHeight * static_cast<float>(i)}, {170, kTabHeight});
    for (const auto& [look, sprite] : {std::pair{"Normal", "buttonRound"}, {"Selected", "buttonRoundGold"}}) {
      Object& disc = Kit::AddImage(tab, look, sprite);
      disc.area = Area::At({0.5f, 1}, {0, -4}, {100, 100});
      Kit::AddImage(disc, "Icon").area = Area::Fill(22);
    }
    Object& label = Kit::AddText(tab, "Text", "", Kit::kSmallText);
    label.area = Area::At({0.5f, 0}, {0, 6}, {190, 38});
    label.Get<TextWidget>()->style.bold = true;
    label.Get<TextWidget>()->style.outline = 4;
    Object& mark = Kit::AddImage(tab, "RedPoint", "dot");
    mark.area = Area::At({1, 1}, {-34, -2}, {32, 32});
    mark.SetActive(false);
  }
  return strip;
}

void FigurePage::OnCreate() {
  GetObject().NewChild("Stage").Add<PageStage>();
  Kit::AddImage(GetObject(), "Details", "glass").area = {
      {kSide, 0}, {kSide, 1}, {1, 0.5f}, {-kGap, (kMargin - kTop) / 2}, {kDetails, -kMargin - kTop}};
  Kit::AddImage(GetObject(), "Side", "glass").area = {
      {kSide, 0}, {1, 1}, {0.5f, 0.5f}, {-kMargin / 2, (kMargin - kTop) / 2}, {-kMargin, -kMargin - kTop}};
  Page::OnCreate();
  details.Hide();
  SetStage(0);
}

void FigurePage::ShowDetails(bool shown) {
  details.Show(shown);
  const float wanted = shown ? kDetails + kGap : 0;
  GetApp().tweens.Play(Tween(
                           *stage, [this] { return taken_; }, [this](float taken) { SetStage(taken); }, wanted, 0.3f)
                           .SetEase(Ease::OutQuint));
}

void FigurePage::SetStage(float taken) {
  taken_ = taken;
  stage->GetObject().area = {{0, 0}, {kSide, 1}, {0.5f, 0.5f}, {-taken / 2, 0}, {-taken, 0}};
}

void FigurePage::SlideIn() {
  constexpr float kWay = 70, kSeconds = 0.22f;
  Tweens& tweens = GetApp().tweens;
  for (Object* panel : {&side.GetObject(), &details.GetObject()}) {
    CanvasGroup& group = panel->GetOrAdd<CanvasGroup>();
    tweens.KillAllOf(group);
    group.alpha = 0;
    const float place = panel == &side.GetObject() ? -kMargin / 2 : -kGap;
    panel->area.position.x = place + kWay;
    tweens.Play(FadeTo(group, 1, kSeconds));
    tweens.Play(Tween(
                    group, [panel] { return panel->area.position.x; }, [panel](float x) { panel->area.position.x = x; },
                    place, kSeconds)
                    .SetEase(Ease::OutQuint));
  }
}
