#pragma once
#include <array>

#include "engine/component.h"
#include "engine/geometry.h"

class Battle;
class SpriteField;

// The ground of battles without rooms: a few pieces that are laid anew wherever the hero goes. In a survive run it also
// shows the wall that closes in on him.
class EndlessGround final : public Component {
 public:
  void Follow(const Battle& battle, const Color& sky);
  void OnLateFrame() override;

 private:
  void ShowWall(const Rect& area);

  const Battle* battle_ = nullptr;
  Vec2f place_;  // where the hero was last
  Vec2f tile_;   // of the soil, which moves by whole ones
  Weak<SpriteField> soil_, wall_;
  std::array<Weak<Object>, 9> pieces_;
};
