#include "ui/parts/count_chooser.h"

#include <algorithm>
#include <cmath>

#include "core/common/numbers.h"
#include "engine/app.h"
#include "engine/ui/kit.h"

namespace {
// Beside a button: whether a finger is on it.
class Touched final : public PointerListener {
 public:
  bool isHeld = false;

  bool Takes(PointerEvent::Kind kind) const override { return kind == PointerEvent::Down || kind == PointerEvent::Up; }
  void OnPointer(const PointerEvent& event) override { isHeld = event.kind == PointerEvent::Down; }
  void OnEnable() override { isHeld = false; }
};

bool IsHeld(const Button& button) { return button->interactable && button.GetObject().Get<Touched>()->isHeld; }
}  // namespace

REGISTER_COMPONENT(Touched);
REGISTER_COMPONENT(CountPanel);

void CountPanel::OnCreate() {
  UiPart::OnCreate();
  for (const Button* sign : {&less, &more}) sign->GetObject().Add<Touched>();
}

void CountPanel::Choose(std::int64_t value, std::int64_t most) {
  most_ = std::max<std::int64_t>(most, 1);
  value_ = std::clamp<std::int64_t>(value, 1, most_);
  ShowValue();
  if (onChange) onChange(value_);
}

void CountPanel::Set(std::int64_t value) {
  value = std::clamp<std::int64_t>(value, 1, most_);
  if (value == value_) return;
  value_ = value;
  ShowValue();
  if (onChange) onChange(value_);
}

// The click that ends a longer touch isn't one more step.
void CountPanel::Step(int way) {
  if (counted_ == 0) Set(value_ + way);
}

void CountPanel::OnFrame() {
  constexpr float kWait = 0.4f, kFastest = 20;  // seconds
  constexpr double kFirstSpeed = 8;             // steps a second, doubled with each second
  const int way = IsHeld(more) ? 1 : IsHeld(less) ? -1 : 0;
  if (way == 0) {
    held_ = 0;
    counted_ = 0;
    return;
  }
  held_ += GetApp().clock.realDelta;
  if (held_ < kWait) return;
  const double before = counted_;
  counted_ += kFirstSpeed * std::exp2(std::min(held_ - kWait, kFastest)) * GetApp().clock.realDelta;
  Set(value_ + way * (std::llround(counted_) - std::llround(before)));
}

// The slider knows shares only: a float can't hold each number.
void CountPanel::OnSlider(float share) {
  Set(1 + std::llround(static_cast<double>(share) * static_cast<double>(most_ - 1)));
}

void CountPanel::ShowValue() {
  number.Set(std::to_string(value_));
  slider->SetValueQuietly(
      most_ > 1 ? static_cast<float>(static_cast<double>(value_ - 1) / static_cast<double>(most_ - 1)) : 1);
  slider->interactable = most_ > 1;
  less->interactable = value_ > 1;
  more->interactable = most->interactable = value_ < most_;
}

void CountChooser::Bind(Object& object) {
  ComponentWidget::Bind(object);
  (*this)->onChange = onChange_;
}

// A line: minus, the slider, the number, plus, "max".
Object& CountChooser::Build(Object& parent, std::string_view name) {
  constexpr float kButton = 72, kMost = 150, kNumber = 130, kGap = 12;
  Object& line = parent.NewChild(name);
  line.area.size = {720, kButton};
  const auto addRound = [&line](std::string_view part, std::string_view sign, const Area& area) {
    Object& button = Kit::AddImage(line, part, "buttonRound");
    button.area = area;
    button.Add<ButtonWidget>();
    Kit::AddDrawing(button, "Sign", sign, Area::Fill(20));
  };
  addRound("less", "minus", Area::At({0, 0.5f}, {}, {kButton, kButton}));
  const float left = kButton + kGap, right = kNumber + kButton + kMost + 3 * kGap;
  Kit::AddSlider(line, "slider").area = {
      {0, 0.5f}, {1, 0.5f}, {0.5f, 0.5f}, {(left - right) / 2, 0}, {-left - right, 64}};
  Object& number = Kit::AddText(line, "number", {});
  number.area = Area::At({1, 0.5f}, {-kButton - kMost - 2 * kGap, 0}, {kNumber, kButton});
  number.Get<TextWidget>()->style.bold = true;
  addRound("more", "plus", Area::At({1, 0.5f}, {-kMost - kGap, 0}, {kButton, kButton}));
  Kit::AddButton(line, "most", " ").area = Area::At({1, 0.5f}, {}, {kMost, kButton});
  return line;
}
