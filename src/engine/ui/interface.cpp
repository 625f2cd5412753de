#include "engine/ui/interface.h"

#include <algorithm>
#include <array>

#include "base/guard.h"
#include "engine/app.h"
#include "engine/painter.h"
#include "engine/ui/canvas.h"
#include "engine/ui/controls.h"
#include "engine/ui/layout.h"
#include "engine/ui/touch_passage.h"

REGISTER_COMPONENT(Canvas);
REGISTER_COMPONENT(CanvasGroup);
REGISTER_COMPONENT(Mask);
REGISTER_COMPONENT(ClickListener);
REGISTER_COMPONENT(TouchPassage);

namespace {
constexpr const char* kDenySound = "Common/Music/Ui/Deny";  // of a control that can't do anything now

// In units of the canvas, of which a phone has sixteen a millimetre.
constexpr float kDragThreshold = 15;  // less is a finger that isn't quite still
constexpr float kReach = 28;          // so far beside its picture something can still be clicked
constexpr float kFinger = 112;        // its breadth

constexpr double kDoubleTap = 0.35;  // seconds from the end of the first half to the second

float Distance(const Rect& area, Vec2f point) {
  const Vec2f inside{std::clamp(point.x, area.x, area.x + area.width),
                     std::clamp(point.y, area.y, area.y + area.height)};
  return (point - inside).Length();
}
}  // namespace

void Canvas::Describe(Fields& fields) {
  fields("ownOrder", ownOrder)("layer", layer)("order", order)("touchable", touchable);
}
bool Canvas::Outermost() const { return Painter::OutermostCanvas(GetObject()) == this; }

float Canvas::Unit(Vec2f screen) { return std::min(screen.x / kDesignSize.x, screen.y / kDesignSize.y); }

void Canvas::FitScreen() {
  const Vec2f screen = GetApp().renderer.ScreenSize();
  GetObject().area.anchorMin = GetObject().area.anchorMax = GetObject().area.pivot = {0.5f, 0.5f};
  GetObject().area.size = screen / Unit(screen);
}

// What is built below it in this very call finds its size.
void Canvas::OnEnable() {
  if (Outermost()) FitScreen();
}

void CanvasGroup::Describe(Fields& fields) {
  fields("alpha", alpha)("touchable", touchable)("interactable", interactable);
}

Tween FadeTo(CanvasGroup& group, float alpha, float seconds) {
  return {group, [&group] { return group.alpha; }, [&group](float a) { group.alpha = a; }, alpha, seconds};
}

// ---------------------------------------------------------------------------------------------------------------------
// Points

Vec2f Interface::LocalToScreen(const Object& object, Vec2f local) {
  const Canvas* canvas = Painter::OutermostCanvas(object);
  const Vec2f world = object.WorldPlacement() * local;
  return canvas ? Painter::CanvasView(*canvas) * world : world;
}

Vec2f Interface::ScreenToLocal(const Object& object, Vec2f screen) {
  const Canvas* canvas = Painter::OutermostCanvas(object);
  const Vec2f world = canvas ? Painter::CanvasView(*canvas).Inverse() * screen : screen;
  return object.WorldPlacement().Inverse() * world;
}

Rect Interface::ScreenRectangle(const Object& object) {
  const Canvas* canvas = Painter::OutermostCanvas(object);
  const Placement view = canvas ? Painter::CanvasView(*canvas) : Placement{};
  return BoundsOf(view * object.WorldPlacement(), object.Rectangle());
}

Rect Interface::SafeArea() const {
  const Vec2f screen = app_.renderer.ScreenSize();
  return safeArea.value_or(Rect{0, 0, screen.x, screen.y});
}

// Beside something that can be clicked a finger means that, unless what lies there has a use for it.
Weak<Object> Interface::At(Vec2f screen) const {
  const std::vector<Painter::Item> items = Painter(app_).Interface();
  Weak<Object> missed;
  float nearest = kReach * Canvas::Unit(app_.renderer.ScreenSize());
  for (auto item = items.rbegin(); item != items.rend(); ++item) {
    if (!item->touchable || (item->clip && !item->clip->Contains(screen))) continue;
    Object& object = item->visual->GetObject();
    if (object.Rectangle().Contains(item->place.Inverse() * screen)) {
      return missed && !IsUsedBeside(object, *missed) ? missed : Weak(&object);
    }
    const float way = Distance(BoundsOf(item->place, object.Rectangle()), screen);
    if (way >= nearest || TakerOf(&object, PointerEvent::Click).get() != &object) continue;
    missed = &object;
    nearest = way;
  }
  return missed;
}

// Whether one that doesn't surround the other takes the touches of an object.
bool Interface::IsUsedBeside(Object& object, const Object& other) {
  using enum PointerEvent::Kind;
  return std::ranges::any_of(std::array{Down, Click, Drag}, [&](PointerEvent::Kind kind) {
    const Weak<Object> taker = TakerOf(&object, kind);
    return taker && !other.IsBelow(*taker);
  });
}

bool Interface::CanTouch(const Object& object) const {
  Weak<Object> touched = At(ScreenRectangle(object).Center());
  if (const auto passage = touched ? touched->Get<TouchPassage>() : nullptr) touched = passage->to;
  return touched && touched->IsBelow(object);
}

// ---------------------------------------------------------------------------------------------------------------------
// Touches

bool Interface::MayClick(const Object& object) const {
  return std::ranges::any_of(
      presses_, [&object](const Press& press) { return press.clickable && press.clickable->IsBelow(object); });
}

Weak<Object> Interface::TakerOf(Object* object, PointerEvent::Kind kind) {
  for (; object; object = object->Parent().get()) {
    for (const PointerListener* listener : object->GetAll<PointerListener>()) {
      if (listener->Running() && listener->Takes(kind)) return object;
    }
  }
  return {};
}

void Interface::Play(std::string_view sound) const {
  if (playSound && !sound.empty()) playSound(sound);
}

Weak<Object> Interface::Send(Object& object, PointerEvent event) {
  const Weak<Object> taker = TakerOf(&object, event.kind);
  if (!taker) return {};
  for (PointerListener* found : taker->GetAll<PointerListener>()) {
    const Weak<PointerListener> listener = found;  // the one before may have ended it
    if (!listener || !listener->Running() || !listener->Takes(event.kind)) continue;
    const auto* control = dynamic_cast<const Control*>(listener.get());
    const bool isRefused = control && !control->Interactable();
    if (event.kind == PointerEvent::Click) Play(isRefused ? kDenySound : listener->ClickSound());
    Guard(listener->Class().name, [&] { listener->OnPointer(event); });
    if (!taker) break;
  }
  return taker;
}

PointerEvent Interface::EventOf(const Press& press, PointerEvent::Kind kind, Vec2f position) const {
  return {.kind = kind,
          .touch = press.touch,
          .position = position,
          .pressPosition = press.start,
          .delta = position - press.last,
          .dragging = press.dragging,
          .isSecond = press.isSecond,
          .target = {},
          .dragged = press.draggable};
}

bool Interface::IsSecondHalf(Vec2f place) const {
  const float breadth = kFinger * Canvas::Unit(app_.renderer.ScreenSize());
  return app_.clock.realTime - lastTap_.end < kDoubleTap && (place - lastTap_.place).Length() < breadth;
}

bool Interface::IsTooSoon(Vec2f place) const {
  return IsSecondHalf(place) && TakerOf(At(lastTap_.place).get(), PointerEvent::Click) != lastTap_.clickable;
}

void Interface::Begin(const Touch& touch) {
  Press press{.touch = touch.id,
              .start = touch.position,
              .last = touch.position,
              .isSecond = IsSecondHalf(touch.position),
              .isTooSoon = IsTooSoon(touch.position)};
  const Weak<Object> under = At(touch.position);
  if (focus && (!under || !under->IsBelow(focus->GetObject()))) focus = {};
  if (under) {
    PointerEvent event = EventOf(press, PointerEvent::Down, touch.position);
    event.target = under;
    if (!press.isTooSoon) press.clickable = TakerOf(under.get(), PointerEvent::Click);
    press.draggable = TakerOf(under.get(), PointerEvent::Drag);
    press.pressed = Send(*under, event);
  }
  presses_.push_back(press);
}

void Interface::Move(Press& press, Vec2f position) {
  const float threshold = kDragThreshold * Canvas::Unit(app_.renderer.ScreenSize());
  if (!press.dragging && press.draggable && (position - press.start).Length() >= threshold) {
    press.dragging = true;
    // Who loses the touch to another one's drag is let go, and isn't clicked.
    if (press.pressed && press.pressed != press.draggable) {
      Send(*press.pressed, EventOf(press, PointerEvent::Up, position));
      press.pressed = {};
    }
    if (press.clickable != press.draggable) press.clickable = {};
    Send(*press.draggable, EventOf(press, PointerEvent::BeginDrag, position));
  }
  if (press.dragging && press.draggable) Send(*press.draggable, EventOf(press, PointerEvent::Drag, position));
  press.last = position;
}

void Interface::End(Press& press, const Touch& touch) {
  const Weak<Object> under = touch.isCancelled ? Weak<Object>() : At(touch.position);
  const auto event = [&](PointerEvent::Kind kind) {
    PointerEvent made = EventOf(press, kind, touch.position);
    made.target = under;
    return made;
  };
  // Who goes on tapping is heard again: a tap that meant nothing doesn't hold back the next one.
  if (!press.isTooSoon && !press.dragging) lastTap_ = {touch.position, app_.clock.realTime, press.clickable};
  if (press.pressed) Send(*press.pressed, event(PointerEvent::Up));
  if (press.clickable && under && TakerOf(under.get(), PointerEvent::Click) == press.clickable) {
    Send(*press.clickable, event(PointerEvent::Click));
  }
  if (!press.dragging) return;
  if (under) Send(*under, event(PointerEvent::Drop));
  if (press.draggable) Send(*press.draggable, event(PointerEvent::EndDrag));
}

// The mouse enters and leaves objects together with all that surrounds them.
void Interface::Hover() {
  std::vector<Weak<Object>> now;
  const Vec2f mouse = app_.input.Mouse();
  for (Object* object = At(mouse).get(); object; object = object->Parent().get()) now.push_back(object);
  const auto tell = [&](const Weak<Object>& object, PointerEvent::Kind kind) {
    // Not to the nearest taker: whoever is around hears of it in its own turn.
    if (object && TakerOf(object.get(), kind) == object)
      Send(*object, {.kind = kind, .position = mouse, .target = object});
  };
  const auto contains = [](const auto& list, const Weak<Object>& object) {
    return std::ranges::find(list, object) != list.end();
  };
  const std::vector<Weak<Object>> before = std::exchange(hovered_, now);
  for (const auto& object : before) {
    if (object && !contains(now, object)) tell(object, PointerEvent::Exit);
  }
  for (const auto& object : now) {
    if (!contains(before, object)) tell(object, PointerEvent::Enter);
  }
}

void Interface::HandleInput() {
  const Input& input = app_.input;
  for (const Touch& touch : input.Touches()) {
    if (touch.phase == Touch::Phase::Began) {
      Begin(touch);
      continue;
    }
    // By place: what is called may lead to further touches being handled.
    const auto found = std::ranges::find(presses_, touch.id, &Press::touch);
    if (found == presses_.end()) continue;
    Press press = *found;
    if (touch.position != press.last) Move(press, touch.position);
    if (touch.phase == Touch::Phase::Ended) {
      End(press, touch);
      std::erase_if(presses_, [&](const Press& p) { return p.touch == touch.id; });
    } else if (const auto again = std::ranges::find(presses_, touch.id, &Press::touch); again != presses_.end()) {
      *again = press;
    }
  }
  if (input.HasMouse()) Hover();
  if (input.Scroll() != Vec2f{}) {
    if (const Weak<Object> under = At(input.Mouse())) {
      Send(*under, {.kind = PointerEvent::Scroll, .position = input.Mouse(), .delta = input.Scroll(), .target = under});
    }
  }
  if (input.WasPressed(kKeyBack)) {
    if (focus) {
      focus = {};
    } else if (onBack) {
      Guard("the back key", onBack);
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Layout

void Interface::Layout() {
  for (const auto& root : app_.scenes.Roots()) {
    for (Canvas* canvas : root->GetInChildren<Canvas>()) {
      if (!canvas->Outermost()) continue;
      canvas->FitScreen();
      RebuildLayout(canvas->GetObject());
    }
  }
}
