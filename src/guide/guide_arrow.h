#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "engine/ui/graphics.h"
#include "engine/ui/pointer.h"
#include "player/models/guide_data.h"

enum class ViewType;

// Lies on what a step points at, marks it, and hands every touch on to it: whatever it is reacts as if the finger were
// on it. It follows what moves.
class GuideArrow final : public PointerListener {
 public:
  static GuideArrow& Build(Object& parent);
  std::function<void()> onUsed;   // what it points at did its work
  std::function<void()> onStuck;  // and where it has none

  void Begin(const StepData& step, std::string_view words);
  void End();
  bool Follow();           // every frame; false while what it points at isn't there
  bool IsCovered() const;  // by another screen, to which the player went meanwhile
  Rect Place() const;      // of it on the screen, from -1 to 1; empty while nothing is marked

  bool Takes(PointerEvent::Kind kind) const override;
  void OnPointer(const PointerEvent& event) override;
  void OnDisable() override;

 private:
  bool IsTouched(const Object& target) const;
  void LieOn(const Object& target);
  float RingAroundKey(const Object& target) const;
  void LayWords(GuideAlign align);

  std::string path_;
  bool isFree_ = false;  // the player may go elsewhere meanwhile
  bool isPressed_ = false;
  PointerEvent last_;
  Weak<Object> target_, ring_, hand_, tips_;
  std::optional<ViewType> home_;  // the screen on which it was found
  Weak<TextWidget> words_;
  GuideAlign align_{};
};

// The first object of that path that takes part in the scene: names joined by "/", from any ancestor down to its own.
Weak<Object> FindByName(App& app, std::string_view path);
