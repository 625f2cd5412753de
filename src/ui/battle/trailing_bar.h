#pragma once
#include "engine/tween.h"
#include "engine/ui/widgets.h"

// A bar that shows at once what is left, and behind it for a moment what was lost.
class TrailingBar final : public Component {
 public:
  static constexpr float kTrailTime = 0.65f;

  Weak<Object> trail, fill;

  void SetShare(float share);
  float Share() const { return share_; }
  void SetColor(const Color& color);

  void Describe(Fields& fields) override { fields("trail", trail)("fill", fill); }

 private:
  void SetTrail(float share);

  float share_ = 0, trailShare_ = 0;
  Weak<Tween> following_;
};

class Bar : public ComponentWidget<TrailingBar> {
 public:
  Bar(Widgets& owner, std::string_view name, const Color& color) : ComponentWidget(owner, name), color_(color) {}
  Object& Build(Object& parent, std::string_view name) override;

 private:
  Color color_;
};
