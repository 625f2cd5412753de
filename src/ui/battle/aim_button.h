#pragma once
#include <functional>
#include <string>

#include "engine/ui/widgets.h"
#include "ui/battle/hud_graphics.h"

// A round button of the battle: fire, dodge, skills, the servant. Its picture shows what it does, the ring around it
// how far it has recharged or how much is left, and its key while a keyboard is in use. Dragged, it aims, and acts when
// it is let go. What it shows it is told every frame.
class AimButton final : public PointerListener {
 public:
  std::function<void()> onDown;
  std::function<void(Vec2f direction)> onAim;  // while it is dragged
  std::function<void(Vec2f direction)> onUp;   // zero where it was only tapped

  void SetIcon(std::string_view sprite);
  void SetRing(float share, int parts, const Color& color);
  void SetRecharge(float share, float secondsLeft);  // 1: ready; seconds that nobody knows are 0
  void SetUsable(bool isUsable);
  void SetOn(bool isOn);          // it glows as long as what it does goes on
  void SetLocked(bool isLocked);  // the battle forbids it
  bool canAim = true;             // false: however far it is dragged, it is only held
  void SetCount(std::string_view text) { count->text = text; }
  void Kick();   // something left it: a shot, a charge
  void Shake();  // it can't do that now
  bool IsAiming() const { return isDragged_; }
  Vec2f Direction() const { return direction_; }
  float Strength() const { return strength_; }  // how far it is dragged, up to 1

  Weak<Object> cancelArea;  // let go there, it doesn't act

  Weak<Object> icon, glow, key, lock;
  Weak<RingWidget> ring, shade;
  Weak<TextWidget> seconds, count;

  bool Takes(PointerEvent::Kind kind) const override;
  void OnPointer(const PointerEvent& event) override;
  void OnDisable() override;
  void Describe(Fields& fields) override;

 private:
  void Flash();

  std::string iconName_;
  float recharge_ = 1;
  bool isPressed_ = false, isDragged_ = false, isOn_ = false;
  Vec2f direction_;
  float strength_ = 0;
};

class RoundButton : public ComponentWidget<AimButton> {
 public:
  RoundButton(Widgets& owner, std::string_view name, std::string key)
      : ComponentWidget(owner, name), key_(std::move(key)) {}
  Object& Build(Object& parent, std::string_view name) override;
  void ShowKey(bool isShown);  // as it is printed on the player's keyboard

 private:
  std::string key_;  // a letter is that of a place, see engine/keyboard.h
};
