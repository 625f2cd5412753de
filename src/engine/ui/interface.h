#pragma once
#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/input.h"
#include "engine/ui/pointer.h"

// Brings touches to what lies under them, and keeps canvases and layouts in shape. One belongs to each App.

class App;

class Interface {
 public:
  explicit Interface(App& app) : app_(app) {}

  // What a finger at a point of the screen touches: the topmost touchable graphic there, or a button that it just
  // missed. None where the world shows.
  Weak<Object> At(Vec2f screen) const;
  // Whether a finger on its middle would touch it: it is there, open, and nothing lies over it. Its key asks so, too.
  bool CanTouch(const Object& object) const;

  // Whether a tap there would be the second half of a double tap and hit what has come since the first one. It clicks
  // nothing.
  bool IsTooSoon(Vec2f screen) const;

  // Whether a finger that is down may still click something in it.
  bool MayClick(const Object& object) const;

  // Between pixels of the screen and the coordinates of an object below a canvas.
  static Vec2f ScreenToLocal(const Object& object, Vec2f screen);
  static Vec2f LocalToScreen(const Object& object, Vec2f local);
  static Rect ScreenRectangle(const Object& object);

  std::optional<Rect> safeArea;  // the part of the screen without notches, in pixels; none: all of it
  Rect SafeArea() const;

  void Play(std::string_view sound) const;                // of the interface
  std::function<void(std::string_view sound)> playSound;  // the client sets how loud

  std::function<void()> onBack;  // the back key, unless something has the focus, which it then loses
  Weak<Component> focus;         // the text field that has the keyboard, or the open list of options

  // Gives the event to the object or the nearest around it that takes it, and says which that was.
  Weak<Object> Send(Object& object, PointerEvent event);

  void HandleInput();  // by the loop
  void Layout();

 private:
  struct Press {
    int touch = 0;
    Vec2f start{}, last{};
    Weak<Object> pressed{};    // what took Down, or would take a click
    Weak<Object> clickable{};  // what would take a click when the touch began
    Weak<Object> draggable{};
    bool dragging = false;
    bool isSecond = false, isTooSoon = false;
  };
  struct Tap {
    Vec2f place{};
    double end = -1;  // when the finger was lifted, in the player's time
    Weak<Object> clickable{};
  };

  void Begin(const Touch& touch);
  void Move(Press& press, Vec2f position);
  void End(Press& press, const Touch& touch);
  void Hover();
  PointerEvent EventOf(const Press& press, PointerEvent::Kind kind, Vec2f position) const;
  static Weak<Object> TakerOf(Object* object, PointerEvent::Kind kind);
  static bool IsUsedBeside(Object& object, const Object& other);
  bool IsSecondHalf(Vec2f place) const;

  App& app_;
  std::vector<Press> presses_;
  Tap lastTap_;
  std::vector<Weak<Object>> hovered_;  // innermost first
};
