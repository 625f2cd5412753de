#pragma once
#include <functional>
#include <string_view>

#include "engine/component.h"

// What a finger or the mouse does to an interface. Each touch goes through these in order:
//
//   Down, BeginDrag, Drag..., Up, Click, Drop, EndDrag
//
// An event goes to the touched object or, where that doesn't take it, to the nearest one around it that does. A click
// follows when the touch ends on what it began on, even after a drag, unless another object took the drag: a row that
// is dragged moves its list and isn't clicked.

struct PointerEvent {
  enum Kind : uint8_t { Enter, Exit, Down, Up, Click, BeginDrag, Drag, EndDrag, Drop, Scroll };

  Kind kind = Click;
  int touch = 0;           // as in Input
  Vec2f position{};        // on the screen, in pixels
  Vec2f pressPosition{};   // where the touch began
  Vec2f delta{};           // since the last event of this kind; of Scroll the notches
  bool dragging = false;   // a drag is or was going on
  bool isSecond = false;   // the second half of a double tap
  Weak<Object> target{};   // the topmost object at the position
  Weak<Object> dragged{};  // what the drag moves, for Drop
};

// What touches sound like: one that does something, and one that leads back.
inline constexpr const char *kClickSound = "Common/Music/Ui/Click", *kBackSound = "Common/Music/Ui/Back";

class PointerListener : public Component {
 public:
  virtual bool Takes(PointerEvent::Kind kind) const = 0;
  virtual void OnPointer(const PointerEvent& event) = 0;
  virtual std::string_view ClickSound() const { return {}; }  // of a click that it takes; empty: none
};

// Calls one callback on a click, wherever it is put.
class ClickListener final : public PointerListener {
 public:
  std::function<void(const PointerEvent&)> onClick;
  std::string_view sound = kClickSound;

  bool Takes(PointerEvent::Kind kind) const override { return kind == PointerEvent::Click; }
  void OnPointer(const PointerEvent& event) override {
    const auto call = onClick;  // which may give it another one
    if (call) call(event);
  }
  std::string_view ClickSound() const override { return onClick ? sound : std::string_view(); }
};
