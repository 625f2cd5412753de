#pragma once
#include <array>
#include <functional>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

#include "base/owner.h"
#include "engine/geometry.h"

// Values that change smoothly over time, alone or in sequence. A tween is described first and then played:
//
//   app.tweens.Play(MoveTo(panel, {0, 40}, 0.3f).OnDone([&] { panel.Destroy(); }));
//   app.tweens.Play(Tween().Append(FadeTo(tip, 1, 0.2f)).Wait(1).Append(FadeTo(tip, 0, 0.5f)));
//   bar_ = app.tweens.Play(Tween(*slider, slider->Value(), [=](float v) { slider->SetValue(v); }, 1, 0.5f));
//
// It follows game time and ends with the object or component that it changes.

class App;
class Object;

enum class Ease { Linear, OutQuad, OutCubic, OutQuint, InBounce };
constexpr Ease kDefaultEase = Ease::OutQuad;
float Eased(Ease ease, float t);

class Tween final : public Owner {
 public:
  Tween() = default;  // an empty sequence

  // Leads a float, Vec2f, Vec3f or Color from what `get` gives, when its turn comes, to `end`.
  template <class Get, class Set, class T = std::invoke_result_t<Get>>
  requires(!std::is_same_v<T, std::array<float, 4>>)
      Tween(const Owner& target, Get get, Set set, std::type_identity_t<T> end, float seconds)
      : Tween(
            target, [get] { return Pack(get()); }, [set](const Value& v) { set(Unpack<T>(v)); }, Pack(end), seconds) {}

  // --- Parts of a sequence
  Tween&& Append(Tween next) &&;  // after all that is there
  Tween&& Join(Tween other) &&;   // together with the one appended last
  Tween&& Wait(float seconds) &&;
  Tween&& Call(std::function<void()> action) &&;

  // --- How it runs
  Tween&& SetEase(Ease ease) &&;
  Tween&& SetDelay(float seconds) &&;
  Tween&& SetLoops(int times, bool backAndForth = false) &&;  // kEndless: until it is killed
  Tween&& OnUpdate(std::function<void()> action) &&;
  Tween&& OnDone(std::function<void()> action) &&;

  static constexpr int kEndless = -1;

  // --- While it plays
  void Kill();                               // everything stays as it is now; OnDone isn't called
  void Complete(bool withCallbacks = true);  // everything jumps to its end
  // Leads a single value to another end from where it is now.
  template <class T>
  void Retarget(const T& end, float seconds) {
    Retarget(Pack(end), seconds);
  }

 private:
  friend class Tweens;
  using Value = std::array<float, 4>;

  struct Part {
    WeakPointer target{};
    std::function<Value()> get{};
    std::function<void(const Value&)> set{};  // or:
    std::function<void()> action{};
    Value from{}, to{};
    float start = 0, seconds = 0;
    Ease ease = kDefaultEase;
    bool begun = false, over = false;
  };

  Tween(const Owner& target, std::function<Value()> get, std::function<void(const Value&)> set, Value end,
        float seconds);
  void Retarget(const Value& end, float seconds);
  Tween&& Insert(Tween other, float at);
  void Step(float seconds);
  void MoveTo(float time, bool withCallbacks);
  void Rewind();
  bool TargetsLive() const;

  static Value Pack(float v) { return {v}; }
  static Value Pack(Vec2f v) { return {v.x, v.y}; }
  static Value Pack(Vec3f v) { return {v.x, v.y, v.z}; }
  static Value Pack(const Color& c) { return {c.r, c.g, c.b, c.a}; }
  template <class T>
  static T Unpack(const Value& v) {
    if constexpr (std::is_same_v<T, float>) return v[0];
    if constexpr (std::is_same_v<T, Vec2f>) return {v[0], v[1]};
    if constexpr (std::is_same_v<T, Vec3f>) return {v[0], v[1], v[2]};
    if constexpr (std::is_same_v<T, Color>) return {v[0], v[1], v[2], v[3]};
  }

  std::vector<Part> parts_;
  float lastStart_ = 0, length_ = 0;
  float time_ = 0;  // negative during the delay
  int loops_ = 1, loop_ = 0;
  bool backAndForth_ = false;
  bool over_ = false;
  std::function<void()> onUpdate_, onDone_;
};

// Places are local.
Tween MoveTo(Object& object, Vec3f end, float seconds);
Tween MoveXTo(Object& object, float end, float seconds);
Tween MoveYTo(Object& object, float end, float seconds);
Tween ScaleTo(Object& object, Vec3f end, float seconds);
Tween TurnTo(Object& object, float degrees, float seconds);  // 720 makes two turns
Tween JumpTo(Object& object, Vec3f end, float height, int jumps, float seconds);

class Tweens {
 public:
  Weak<Tween> Play(Tween tween);  // reads as empty once it is over
  void KillAllOf(const Owner& target);
  void Step(float seconds);

 private:
  std::vector<std::unique_ptr<Tween>> playing_;
};
