#include "ui/battle/aim_button.h"

#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "core/audio_mgr.h"
#include "engine/app.h"
#include "engine/keyboard.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"

REGISTER_COMPONENT(AimButton);

void AimButton::SetIcon(std::string_view sprite) {
  if (sprite == iconName_) return;
  iconName_ = sprite;
  icon->Get<ImageWidget>()->sprite = GetApp().assets.LoadSprite(sprite);
  icon->SetActive(!sprite.empty());
}

void AimButton::SetRing(float share, int parts, const Color& color) {
  ring->share = share;
  ring->parts = parts;
  ring->color = color;
}

void AimButton::SetRecharge(float share, float secondsLeft) {
  if (share >= 1 && recharge_ < 1 && !isOn_) Flash();
  recharge_ = share;
  shade->share = 1 - share;
  const int tenths = int(std::ceil(secondsLeft * 10));
  seconds->text = share < 1 && tenths > 0 ? Format("{0}.{1}", tenths / 10, tenths % 10) : "";
}

void AimButton::SetOn(bool isOn) {
  if (std::exchange(isOn_, isOn) == isOn) return;
  GetApp().tweens.KillAllOf(*glow);
  GetApp().tweens.KillAllOf(*glow->Get<ImageWidget>());
  glow->scale = {1.3f, 1.3f, 1};
  glow->Get<ImageWidget>()->color.a = isOn ? 1 : 0;
}

void AimButton::SetUsable(bool isUsable) { icon->Get<ImageWidget>()->light = isUsable ? 1 : 0.45f; }

void AimButton::SetLocked(bool isLocked) {
  if (isLocked == lock->ActiveSelf()) return;
  lock->SetActive(isLocked);
  icon->Get<ImageWidget>()->color.a = isLocked ? 0.4f : 1;
}

void AimButton::Kick() {
  GetApp().tweens.KillAllOf(*icon);
  icon->scale = {1.16f, 1.16f, 1};
  GetApp().tweens.Play(ScaleTo(*icon, {1, 1, 1}, 0.12f));
}

void AimButton::Shake() {
  constexpr float kWay = 12, kSwings = 3, kSeconds = 0.3f;
  constexpr float kTurn = 6.2831853f;
  const auto swing = [picture = icon](float left) {
    picture->area.position.x = kWay * left * std::sin(kTurn * kSwings * left);
  };
  GetApp().tweens.Play(Tween(
      *icon->Get<ImageWidget>(), [] { return 1.0f; }, swing, 0, kSeconds));
}

void AimButton::Flash() {
  if (AudioMgr::Exists()) AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Ready");
  GetApp().tweens.KillAllOf(*glow);
  glow->scale = {0.7f, 0.7f, 1};
  const Weak<ImageWidget> light = glow->Get<ImageWidget>();
  light->color.a = 1;
  GetApp().tweens.Play(ScaleTo(*glow, {1.5f, 1.5f, 1}, 0.4f));
  GetApp().tweens.Play(FadeTo(*light, 0, 0.4f));
}

bool AimButton::Takes(PointerEvent::Kind kind) const {
  using enum PointerEvent::Kind;
  return kind == Down || kind == Up || kind == BeginDrag || kind == Drag || kind == EndDrag;
}

void AimButton::OnPointer(const PointerEvent& event) {
  constexpr float kPressed = 0.9f, kDragged = 0.35f, kFull = 1.4f;  // of its size; a thumb that only rolls doesn't aim
  using enum PointerEvent::Kind;
  if (event.kind == Down || event.kind == Up) {
    isPressed_ = event.kind == Down;
    const float size = isPressed_ ? kPressed : 1;
    GetApp().tweens.Play(ScaleTo(GetObject(), {size, size, 1}, 0.08f));
  }
  if (event.kind == Down) {
    direction_ = {};
    if (onDown) onDown();
  } else if (event.kind == Drag && canAim) {
    const Vec2f way = event.position - event.pressPosition;
    const float width = Interface::ScreenRectangle(GetObject()).width;
    isDragged_ = way.Length() > kDragged * width;
    strength_ = std::min(way.Length() / (kFull * width), 1.0f);
    direction_ = isDragged_ ? way.Normalized() : Vec2f{};
    if (isDragged_ && onAim) onAim(direction_);
  } else if (event.kind == Up) {
    const bool isCancelled = std::exchange(isDragged_, false) && cancelArea && cancelArea->Active() &&
                             Interface::ScreenRectangle(*cancelArea).Contains(event.position);
    // A touch that somebody else has now only ends what it held.
    const Touch* touch = GetApp().input.FindTouch(event.touch);
    const bool isTaken = touch && touch->isCancelled && !onDown;
    if (onUp && !isCancelled && !isTaken) onUp(direction_);
  }
}

void AimButton::OnDisable() {
  isDragged_ = false;
  GetObject().scale = {1, 1, 1};
  if (std::exchange(isPressed_, false) && onUp) onUp({});
}

void AimButton::Describe(Fields& fields) {
  fields("icon", icon)("glow", glow)("key", key)("lock", lock)("ring", ring)("shade", shade)("seconds", seconds)(
      "count", count);
}

void RoundButton::ShowKey(bool isShown) {
  Object& cap = *(*this)->key;
  cap.SetActive(isShown);
  if (isShown && key_.size() == 1) cap.Find("Text")->Get<TextWidget>()->text = PrintedOn(key_[0]);
}

namespace {
// Keeps to the middle of its parent, whose size isn't known yet.
Area Inside(float share) {
  const float margin = (1 - share) / 2;
  Area area = Area::Fill();
  area.anchorMin = {margin, margin};
  area.anchorMax = {1 - margin, 1 - margin};
  return area;
}
}  // namespace

Object& RoundButton::Build(Object& parent, std::string_view name) {
  Object& object = Kit::AddImage(parent, name, "disc");
  object.area.size = {140, 140};
  AimButton& button = object.Add<AimButton>();
  const auto image = [&object](std::string_view part, std::string_view sprite, float share) {
    Object& made = Kit::AddDrawing(object, part, sprite, Inside(share));
    made.Get<ImageWidget>()->keepShape = true;
    return Weak(&made);
  };
  const auto ring = [&object](std::string_view part, float share, float breadth, const Color& color) {
    Object& made = object.NewChild(part);
    made.area = Inside(share);
    RingWidget& widget = made.Add<RingWidget>();
    widget.breadth = breadth;
    widget.color = color;
    return Weak(&widget);
  };
  button.glow = image("Glow", "glow", 1.1f);
  button.glow->Get<ImageWidget>()->color = Kit::kAccent.WithAlpha(0);
  button.icon = image("Icon", "", 0.62f);
  button.icon->SetActive(false);
  button.shade = ring("Shade", 0.86f, 1, Kit::kBackground.WithAlpha(0.62f));
  button.shade->share = 0;
  ring("Way", 1, 0.15f, Color::Hex(0x0d1122, 0.8f));
  button.ring = ring("Ring", 0.97f, 0.11f, Kit::kAccent);

  const auto text = [](Object& around, std::string_view part, std::string_view words, float size, const Color& color) {
    Object& made = Kit::AddText(around, part, words, size, color);
    made.area = Area::Fill();
    made.Get<TextWidget>()->style.bold = true;
    return made.Get<TextWidget>();
  };
  button.seconds = text(object, "Seconds", "", Kit::kTitleText, Kit::kBright);
  button.seconds->style.outline = 4;

  button.count = text(object, "Count", "", Kit::kSmallText, Kit::kBright);
  button.count->GetObject().area.anchorMin.y = 0.12f;
  button.count->GetObject().area.anchorMax.y = 0.36f;
  button.count->style.outline = 3;

  button.lock = image("Lock", "lock", 0.5f);
  button.lock->SetActive(false);
  button.key = image("Key", "keycap", 0.3f);
  button.key->area = {{0.5f, 0}, {0.5f, 0}, {0.5f, 0.5f}, {0, 4}, {key_.size() > 1 ? 84.0f : 36.0f, 34}};
  button.key->Get<ImageWidget>()->keepShape = false;
  text(*button.key, "Text", key_, 21, Kit::kBackground);
  button.key->SetActive(false);
  return object;
}
