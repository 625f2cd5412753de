#pragma once
#include <string>
#include <unordered_map>

#include "battle/events.h"
#include "battle/view/stage_scene.h"
#include "engine/object.h"

class BattleBodies;
class HpBar;

// What a battle tells in figures: damage and healing as numbers that rise, and the health above its bodies.
class BattleNumbers {
 public:
  BattleNumbers(const StageScene& scene, const BattleBodies& bodies) : scene_(scene), bodies_(bodies) {}

  void Place(float share);  // the bars, with their bodies

  void On(const NumberShown& event);
  void On(const TextShown& event);
  void On(const ValueChanged& event);
  void On(const LookChanged& event);
  void On(const WeaponReloaded& event);
  void On(const WeaponShown& event) { On(WeaponReloaded{.entityId = event.entityId}); }  // the last one's bar ends
  void On(const EntityDied& event) { RemoveBar(event.entityId); }
  void On(const EntityRemoved& event) { RemoveBar(event.entityId); }

  // 12345 is "1.23W": tens and hundreds of thousands by "W", hundreds of millions by "Y".
  static std::string Short(std::int64_t amount);

 private:
  struct Bar {
    Weak<HpBar> bar;
    Vec2f place;  // from the feet
  };
  Vec2f PlaceOf(const NumberShown& event);  // beside those that came just before it
  HpBar* BarOf(int entityId);               // null for those that need none, as the player's own
  HpBar* AddBar(int entityId);              // or the one that is there
  void RemoveBar(int entityId);

  const StageScene& scene_;
  const BattleBodies& bodies_;
  std::unordered_map<int, Bar> bars_;  // by entity id, from the first hit on
  std::unordered_map<int, Weak<Object>> reloads_;
  struct Succession {  // of numbers on one body
    int entityId = -1, count = 0;
    Vec2f place;
    double last = -1;
  } numbers_;
};
