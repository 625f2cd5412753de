#pragma once
#include <functional>
#include <vector>

#include "battle/view/stage_scene.h"
#include "engine/object.h"

// An item that a fight brings, by its template.
struct LootItem {
  int itemId = 0;
  int count = 0;
};

// Loot as it is seen: it bursts from where something fell, lies there for a moment, and flies to the hero. It is the
// player's already and changes nothing in the battle; what heals and loads is the battle's own
// (battle/map/drop_item.h).
class Loot {
 public:
  explicit Loot(const StageScene& scene) : scene_(scene) {}

  std::function<void(const LootItem&)> onCollected;

  void Throw(const std::vector<LootItem>& items, Vec2f from);
  void FetchAll();          // at once and fast: the fight is over
  void Follow(Vec2f hero);  // every frame

 private:
  struct Piece {
    LootItem item;
    Weak<Object> object{};
    Vec2f from{}, goal{};
    float age = 0;  // seconds since it was thrown
    float speed = 0;
    bool isFlying = false;
  };
  Piece Make(const LootItem& item, Vec2f from, int place) const;
  bool Move(Piece& piece, Vec2f hero, float seconds) const;  // whether it has arrived

  const StageScene& scene_;
  std::vector<Piece> pieces_;
};
