#pragma once
#include <cstdint>
#include <optional>

#include "engine/component.h"
#include "engine/draw/renderer.h"

// A camera in a scene: it shows the part of the world around its object on the screen or in a texture. What lies below
// a canvas is the interface, which is drawn over the world without a camera.
class SceneCamera : public Component {
 public:
  float size = 5;             // half of the height that it sees, in units of the world
  Rect viewport{0, 0, 1, 1};  // the part of its target that it fills; moving it shakes the picture
  uint32_t layers = ~0u;      // bits by Layer: objects of other layers are not shown
  int order = 0;              // those with a smaller one draw first
  std::optional<Color> background = Color{0, 0, 0, 1};  // none: what was drawn before shines through
  TextureId target;                                     // none: the screen

  // Screen points are pixels from the lower left corner of its target.
  Vec2f ScreenToWorld(Vec2f screen) const;
  Vec2f WorldToScreen(Vec3f world) const;

  Camera View() const;
  Vec2f TargetSize() const;
  void Describe(Fields& fields) override;
};
