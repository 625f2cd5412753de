#pragma once
#include "engine/ui/graphics.h"

class Battle;

// The rooms of a battle as far as the player knows them: those where he has been, that something lies behind their
// doors, and where he is. It grows with what he knows, from its upper right corner.
class MiniMap final : public Graphic {
 public:
  MiniMap() { touchable = false; }

  // A single room needs no map; the rooms of a run don't lie beside each other.
  static bool IsWanted(const Battle& battle);

  Vec2f PreferredSize(float) const override { return GetObject().Size(); }
  void OnCreate() override;
  void OnFrame() override;
  void Draw(const Placement& place, float alpha) override;

 private:
  Sprite back_, room_, here_, next_, unknown_;
  Rect known_;  // in the world
};
