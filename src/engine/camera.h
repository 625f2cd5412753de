#pragma once
#include <cstdint>

#include "engine/component.h"

// Looks at a part of the world, or of the interface, and shows it on the screen or in a texture. What lies below a
// canvas belongs to the interface; all else is the world.
class Camera : public Component {
 public:
  enum class Sees { World, Interface };

  Sees sees = Sees::World;
  float size = 5;                // half of the height that it sees, in units of the world
  Rect viewport{0, 0, 1, 1};     // the part of its target that it fills; moving it shakes the picture
  uint32_t layers = ~0u;         // bits by Layer; objects of other layers are not shown
  int order = 0;                 // those with a smaller one draw first
  Color background{0, 0, 0, 0};  // transparent: what was drawn before shines through

  // Screen points are pixels from the lower left corner.
  Vec2f ScreenToWorld(Vec2f screen) const;
  Vec2f WorldToScreen(Vec3f world) const;
  Rect Seen() const;  // in the world, whatever the camera's angle

  void Describe(Fields& fields) override;
};
