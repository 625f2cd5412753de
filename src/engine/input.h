#pragma once
#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "engine/geometry.h"

// Fingers, mouse and keys as of this frame. The window reports them, and so do tests and play scripts, by the same
// operations: nothing behind them can tell the difference. Positions are pixels from the lower left corner.

// Keys count by their place: letters and digits are what a US keyboard has there, as that capital's character code.
enum Key : int {
  kKeyBackspace = 8,
  kKeyTab = 9,
  kKeyEnter = 13,
  kKeyBack = 27,  // Escape on a keyboard
  kKeySpace = 32,
  kKeyDelete = 127,
  kKeyLeft = 1000,
  kKeyRight,
  kKeyUp,
  kKeyDown,
  kKeyHome,
  kKeyEnd,
  kKeyBackTab,  // with Shift: to the field before
};

struct Touch {
  enum class Phase { Began, Moved, Resting, Ended };

  int id = 0;
  Phase phase = Phase::Began;
  Vec2f position, start;
  bool isCancelled = false;  // it ended because somebody else has the fingers now, and means nothing
};

class Input {
 public:
  static constexpr int kMouse = -1;  // the touch that the left mouse button makes

  // Those that ended in this frame are still among them.
  const std::vector<Touch>& Touches() const { return touches_; }
  const Touch* FindTouch(int id) const;

  bool IsDown(int key) const;      // held
  bool WasPressed(int key) const;  // since the last frame; what edits text repeats while it is held
  const std::string& Typed() const { return typed_; }
  const std::string& Composed() const { return composed_; }  // by an input method, and not typed yet
  const std::vector<int>& Pressed() const { return pressed_; }

  // Where the mouse points, whatever its buttons do. Without a mouse, HasMouse is false.
  bool HasMouse() const { return hasMouse_; }
  Vec2f Mouse() const { return mouse_; }
  Vec2f Scroll() const { return scroll_; }  // notches of the wheel since the last frame

  // --- What happened, in order. A finger that goes down and up between two frames is seen down in one and up in the
  // next, so that no tap is lost.
  void TouchDown(int id, Vec2f position) { events_.push_back({Event::Down, id, position, {}}); }
  void TouchMove(int id, Vec2f position) { events_.push_back({Event::Move, id, position, {}}); }
  void TouchUp(int id, Vec2f position) { events_.push_back({Event::Up, id, position, {}}); }
  void TouchCancel(int id) { events_.push_back({Event::Cancel, id, {}, {}}); }
  void MouseMove(Vec2f position) { events_.push_back({Event::Mouse, 0, position, {}}); }
  void MouseWheel(Vec2f notches) { events_.push_back({Event::Wheel, 0, notches, {}}); }
  void KeyDown(int key) { events_.push_back({Event::KeyDown, key, {}, {}}); }
  void KeyUp(int key) { events_.push_back({Event::KeyUp, key, {}, {}}); }
  void Type(std::string_view text) { events_.push_back({Event::Text, 0, {}, std::string(text)}); }
  void Compose(std::string_view text) { events_.push_back({Event::Compose, 0, {}, std::string(text)}); }

  void BeginFrame();  // by the loop

 private:
  struct Event {
    enum Kind { Down, Move, Up, Cancel, Mouse, Wheel, KeyDown, KeyUp, Text, Compose } kind;
    int id;
    Vec2f position;
    std::string text;
  };

  bool Apply(const Event& event);

  std::deque<Event> events_;
  std::vector<Touch> touches_;
  std::vector<int> held_, pressed_;
  std::string typed_, composed_;
  Vec2f mouse_, scroll_;
  bool hasMouse_ = false;
};
