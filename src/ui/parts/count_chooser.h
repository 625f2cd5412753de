#pragma once
#include <cstdint>
#include <functional>

#include "config/texts/synthetic.h"
#include "ui/framework/view.h"

// The parts of a CountChooser.
class CountPanel final : public UiPart {
 public:
  Button less{*this, "less", " ", [](CountPanel& panel) { panel.Step(-1); }};
  Slider slider{*this, "slider", &CountPanel::OnSlider};
  Text number{*this, "number"};
  Button more{*this, "more", " ", [](CountPanel& panel) { panel.Step(1); }};
  Button most{*this, "most", Lang::Synthetic::MaxButton, [](CountPanel& panel) { panel.Set(panel.most_); }};

  std::function<void(std::int64_t)> onChange;

  void Choose(std::int64_t value, std::int64_t most);  // tells of the value at once
  std::int64_t Value() const { return value_; }

  void OnCreate() override;
  void OnFrame() override;

 private:
  void Set(std::int64_t value);
  void Step(int way);
  void OnSlider(float share);
  void ShowValue();

  std::int64_t value_ = 1, most_ = 1;
  float held_ = 0;      // seconds that minus or plus is pressed
  double counted_ = 0;  // steps in that time
};

// How many of something: a number from 1 to a maximum, by minus, plus, slider and "max". Minus and plus count on while
// they are held, faster and faster. Where nothing can be had it stays at 1 and takes no touch; whether the button
// beside it works is for the screen to say.
//
//   CountChooser count{*this, "count", &BuyView::OnCount};     // void OnCount(std::int64_t count)
//   count->Choose(1, affordable);
class CountChooser : public ComponentWidget<CountPanel> {
 public:
  template <class Screen, class Method>
  CountChooser(Screen& screen, std::string_view name, Method onChange)
      : ComponentWidget(screen, name, Kind::Control),
        onChange_(Listener<Screen, Method, std::int64_t>(screen, name, onChange)) {}

  void Bind(Object& object) override;
  Object& Build(Object& parent, std::string_view name) override;

 private:
  std::function<void(std::int64_t)> onChange_;
};
