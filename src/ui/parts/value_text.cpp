#include "ui/parts/value_text.h"

#include <utility>

#include "engine/app.h"
#include "engine/ui/kit.h"
#include "ui/framework/ui_config.h"

namespace {
constexpr float kCounting = 0.7f, kFlying = 1.1f;

void ShowDifference(Object& number, std::int64_t difference, const std::string& unit) {
  const bool isGain = difference > 0;
  if (const auto last = number.Find("Difference")) last->Destroy();
  Object& sign = Kit::AddText(number, "Difference", (isGain ? "+" : "") + std::to_string(difference) + unit, 34,
                              isGain ? UiConfig::kGain : UiConfig::kLoss);
  TextWidget& text = *sign.Get<TextWidget>();
  text.style.bold = true;
  text.style.outline = 4;
  // Beside a number in the middle, above one at the left.
  if (number.Get<TextWidget>()->style.across == TextStyle::Across::Center) {
    sign.area.position = {number.Get<TextWidget>()->PreferredSize(0).x / 2 + 84, 4};
  } else {
    sign.area.position = {0, 34};
  }
  Tweens& tweens = number.GetApp().tweens;
  sign.scale = {0.4f, 0.4f, 1};
  tweens.Play(ScaleTo(sign, {1, 1, 1}, 0.2f).SetEase(Ease::OutQuint));
  tweens.Play(MoveYTo(sign, sign.LocalPosition().y + (isGain ? 12.f : -12.f), kFlying));
  tweens.Play(FadeTo(text, 0, 0.4f).SetDelay(kFlying - 0.4f).OnDone([&sign] { sign.Destroy(); }));
}
}  // namespace

void ValueText::SetValue(std::int64_t value) {
  if (counting_) counting_->Kill();
  value_ = value;
  ShowNumber(value);
}

void ValueText::CountTo(std::int64_t value) {
  const std::int64_t from = std::exchange(value_, value);
  if (from == value) {
    if (!counting_) ShowNumber(value);  // its limit may be another
    return;
  }
  if (counting_) counting_->Kill();
  ShowDifference(GetObject(), value - from, unit);
  TextWidget& text = **this;
  const auto show = [this, from, value](float share) {
    ShowNumber(from + static_cast<std::int64_t>(share * static_cast<float>(value - from)));
  };
  counting_ = text.GetApp().tweens.Play(Tween(
                                            text, [] { return 0.f; }, show, 1, kCounting)
                                            .SetEase(Ease::OutCubic)
                                            .OnDone([this, value] { ShowNumber(value); }));
}
