#pragma once
#include <string_view>

#include "engine/visual.h"

// How the picture of a body is painted: it flashes, glows around its edge, blinks and dissolves. The picture is the
// child "Body" of the model; without one nothing is seen of all this.
class BodySkin {
 public:
  // Plain again, whatever the model's last owner looked like; but the outline goes with its body to another model.
  void Wear(Object& model);

  void Flash(float seconds, float light = 0.8f);  // white, then as before
  static constexpr float kBlinkSeconds = 0.2f;
  void Blink(int times);  // seen through and back: it can't be hurt
  void Dissolve(float delay, float seconds);

  struct Outline {
    std::string_view startColor, endColor;  // "255,0,0,255"
    float startSize = 0, endSize = 0, seconds = 0;
  };
  void SetOwnOutline(const Outline& outline);  // which it has while it shows no other
  void ShowOutline(const Outline& outline);
  void HideOutline();
  void SetHostile(bool isHostile) const;  // a shot that can hurt the player has a light rim, which none of his own has
  struct Pulse {
    std::string_view color;
    float seconds = 0, most = 0, least = 0;
  };
  void ShowPulse(const Pulse& pulse);
  void HidePulse() const { Set("_OpenColorBlink", 0); }

  Weak<SpriteRenderer> picture() const { return picture_; }

 private:
  Material* OwnMaterial() const;
  void Set(std::string_view name, float value) const;

  Weak<SpriteRenderer> picture_;
  Outline own_;
};
