#include "ui/parts/joystick.h"

#include <cmath>

#include "base/messages/globalmsg.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"

bool Joystick::Takes(PointerEvent::Kind kind) const {
  using enum PointerEvent::Kind;
  return kind == Down || kind == Up || kind == BeginDrag || kind == Drag || kind == EndDrag;
}

void Joystick::OnStart() {
  radius_ = area->Size().x / 2;
  rest_ = thumb->area.position;
  Show(displayJoystick);
  FollowSetting();
  settingChanged_ = {MessageManager::Instance(), GlobalMsg::JoystickStateChange::kId,
                     Bind<&Joystick::FollowSetting>(this)};
}

void Joystick::FollowSetting() {
  const Preferences& preferences = GetApp().preferences;
  if (preferences.Has("JoystickMove")) type = preferences.GetInt("JoystickMove") > 0 ? Type::Move : Type::Fixed;
}

bool Joystick::IsOnCircle(Vec2f screen) const {
  return area->Active() && Interface::ScreenRectangle(*area).Contains(screen);
}

void Joystick::OnPointer(const PointerEvent& event) {
  if (event.touch == Input::kMouse && sharesMouse && !IsOnCircle(event.pressPosition)) return;
  // Circle and thumb hang on the middle of the touched area.
  const Vec2f place = Interface::ScreenToLocal(GetObject(), event.position) - GetObject().Rectangle().Center();
  switch (event.kind) {
    case PointerEvent::Down:
      isTouched_ = true;
      Show(true);
      Place(type == Type::Fixed ? rest_ : place);
      if (type == Type::Move) return;
      if (onJoystickEnter) onJoystickEnter();
      return MoveThumb(place);
    case PointerEvent::BeginDrag:
      if (type == Type::Move && onJoystickEnter) onJoystickEnter();
      return;
    case PointerEvent::Drag:
      return MoveThumb(place);
    case PointerEvent::Up:
    case PointerEvent::EndDrag:
      Rest();
      if ((event.kind == PointerEvent::Up) == (type == Type::Fixed) && onJoystickExit) onJoystickExit();
      return;
    default:
      return;
  }
}

void Joystick::OnFrame() {
  const Input& input = GetApp().input;
  if (isTouched_ || GetApp().interface.focus) return;
  const auto axis = [&input](int plus, int minus) { return float(input.IsDown(plus)) - float(input.IsDown(minus)); };
  const Vec2f keys{axis('D', 'A'), axis('W', 'S')};
  if (keys == Vec2f{} || !GetApp().interface.CanTouch(GetObject())) {
    if (!std::exchange(isByKeys_, false)) return;
    Rest();
    if (onJoystickExit) onJoystickExit();
    return;
  }
  if (!std::exchange(isByKeys_, true)) {
    Show(true);
    Place(rest_);
    keys_ = {};
    if (onJoystickEnter) onJoystickEnter();
  }
  if (keys != std::exchange(keys_, keys)) MoveThumb(center_ + keys * (2 * radius_));
}

void Joystick::OnDisable() {
  if (!isTouched_ && !isByKeys_) return;
  isByKeys_ = false;
  Rest();
  if (onJoystickExit) onJoystickExit();
}

void Joystick::Place(Vec2f center) {
  center_ = center;
  area->area.position = thumb->area.position = center;
}

void Joystick::MoveThumb(Vec2f place) {
  const Vec2f way = place - center_;
  const float length = std::hypot(way.x, way.y);
  const float strength = std::min(length / radius_, 1.f);
  thumb->area.position = length > radius_ ? center_ + way * (radius_ / length) : place;
  if (!onJoystickMove) return;
  if (strength < kJoystickThreshold) return onJoystickMove({}, 0);
  onJoystickMove(way * (1 / length), strength);
}

void Joystick::Rest() {
  isTouched_ = false;
  if (area && thumb) area->area.position = thumb->area.position = rest_;  // they go before it
  Show(displayJoystick);
}

void Joystick::Show(bool shown) {
  if (const auto group = Get<CanvasGroup>()) group->alpha = shown ? 1 : 0;
}

void Joystick::Describe(Fields& fields) { fields("displayJoystick", displayJoystick)("area", area)("thumb", thumb); }

REGISTER_COMPONENT(Joystick);

Object& Stick::Build(Object& parent, std::string_view name) {
  Object& touched = Kit::AddImage(parent, name);
  touched.area = Area::At({0, 0}, {}, {760, 640});
  touched.Get<ImageWidget>()->color = {1, 1, 1, 0};
  touched.Add<CanvasGroup>();
  Joystick& stick = touched.Add<Joystick>();
  const auto circle = [&touched](std::string_view part, std::string_view sprite, float size) {
    Object& object = Kit::AddImage(touched, part, sprite);
    object.area = {{0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0.5f}, {-90, -60}, {size, size}};
    object.Get<ImageWidget>()->touchable = false;
    return Weak(&object);
  };
  stick.area = circle("Area", "stickBack", 280);
  stick.thumb = circle("Thumb", "stick", 130);
  return touched;
}
