#pragma once
#include <functional>

#include "base/message_bus.h"
#include "engine/ui/widgets.h"

// The stick on the screen that moves the hero. A fixed one stays where it is; a moving one comes to where the finger
// first touches its area; the player's settings say which it is. Keys move it too, where a keyboard is there.
class Joystick final : public PointerListener {
 public:
  enum class Type : std::int8_t { Fixed, Move };
  static constexpr float kJoystickThreshold = 0.1f;  // below that strength nobody moves

  Type type = Type::Fixed;
  bool displayJoystick = true;  // also while nobody touches it
  bool sharesMouse = false;     // beside the circle it does something else
  Weak<Object> area, thumb;     // the circle, and what the finger moves in it

  std::function<void()> onJoystickEnter, onJoystickExit;
  std::function<void(Vec2f direction, float strength)> onJoystickMove;

  bool IsOnCircle(Vec2f screen) const;

  bool Takes(PointerEvent::Kind kind) const override;
  void OnPointer(const PointerEvent& event) override;
  void OnStart() override;
  void OnFrame() override;
  void OnDisable() override;  // nobody hears any more that finger or key is let go
  void Describe(Fields& fields) override;

 private:
  void FollowSetting();
  void Place(Vec2f center);
  void MoveThumb(Vec2f place);
  void Rest();
  void Show(bool shown);

  float radius_ = 1;
  Vec2f rest_, center_;
  bool isTouched_ = false, isByKeys_ = false;
  Vec2f keys_;
  MessageManager::Subscription settingChanged_;
};

class Stick : public ComponentWidget<Joystick> {
 public:
  Stick(Widgets& owner, std::string_view name) : ComponentWidget(owner, name, Kind::Node) {}
  Object& Build(Object& parent, std::string_view name) override;
};
