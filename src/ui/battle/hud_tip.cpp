#include "ui/battle/hud_tip.h"

#include <algorithm>

#include "engine/app.h"
#include "engine/ui/kit.h"
#include "engine/ui/layout.h"
#include "ui/framework/text_effects.h"
#include "ui/framework/view.h"

namespace {
constexpr float kWidth = 460, kSeconds = 4;

struct HudTip final : Component {
  Weak<Object> beside;

  void OnFrame() override {
    if (!beside || !beside->Active()) GetObject().SetActive(false);
  }
};
REGISTER_COMPONENT(HudTip);

Object& MakeTip(Object& screen) {
  Object& tip = Kit::AddPanel(screen, "HudTip", Kit::Panel::Tip);
  tip.area = {{0, 1}, {0, 1}, {0, 1}, {}, {kWidth, 120}};
  tip.Get<ImageWidget>()->touchable = false;  // a thumb needs what lies behind it
  LineLayout& lines = tip.Add<LineLayout>();
  lines.vertical = true;
  lines.padding = {24, 20, 24, 16};
  lines.spacing = {0, 4};
  tip.Add<FitContent>();
  Kit::AddText(tip, "Title", "", Kit::kSmallText, Kit::kAccent).Get<TextWidget>()->style.bold = true;
  Kit::AddText(tip, "Words", "", Kit::kSmallText);
  for (const char* line : {"Title", "Words"}) tip.Find(line)->Get<TextWidget>()->style.across = TextStyle::Across::Left;
  tip.Add<DisableObj>().seconds = kSeconds;
  tip.Add<HudTip>();
  return tip;
}
}  // namespace

void ShowHudTip(Object& beside, std::string_view title, std::string_view text) {
  constexpr float kGap = 12, kMargin = 16;
  const Weak<View> view = beside.GetInParents<View>();
  if (!view) return;
  Object& screen = view->GetObject();
  const Weak<Object> known = screen.Find("HudTip");
  Object& tip = known ? *known : MakeTip(screen);
  tip.Find("Title")->Get<TextWidget>()->text = title;
  tip.Find("Title")->SetActive(!title.empty());
  tip.Find("Words")->Get<TextWidget>()->text = text;
  tip.Get<HudTip>()->beside = &beside;

  const Rect place = Interface::ScreenRectangle(beside);
  const auto corner = [&screen](Vec2f point) {
    return Interface::ScreenToLocal(screen, point) - screen.Rectangle().Min();
  };
  const Vec2f low = corner(place.Min()), high = corner(place.Max());
  const bool isRight = low.x > screen.Size().x / 2;
  const bool isUpwards = high.y < screen.Size().y * 0.6f;
  const float x = isRight ? low.x - kGap - kWidth : low.x;
  const float most = std::max(screen.Size().x - kWidth - kMargin, kMargin);
  const float above = isRight ? low.y : high.y + kGap, below = isRight ? high.y : low.y - kGap;
  tip.area.pivot.y = isUpwards ? 0 : 1;
  tip.area.position = {std::clamp(x, kMargin, most), (isUpwards ? above : below) - screen.Size().y};
  tip.SetActive(false);  // the time begins anew
  tip.SetActive(true);
  tip.SetAsLastSibling();
}

void HideHudTip(Object& screen) {
  if (const Weak<Object> tip = screen.Find("HudTip")) tip->SetActive(false);
}

void HideHudTipBeside(const Object& thing) {
  const Weak<View> view = thing.GetInParents<View>();
  const Weak<Object> tip = view ? view->GetObject().Find("HudTip") : Weak<Object>();
  if (tip && tip->Get<HudTip>()->beside.get() == &thing) tip->SetActive(false);
}
