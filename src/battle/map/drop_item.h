#pragma once
#include <string_view>

#include "base/owner.h"
#include "base/routine.h"
#include "base/vector.h"
#include "battle/memory.h"

class Battle;
class Hero;
struct DropAsset;

// Something that lies in a room until a hero comes near.
struct DropItem {
  const DropAsset* asset;
  int uid;  // as it is shown
  Vec2 position;
  int value;        // per mille of the hero's health, or of his ammunition
  int landed;       // frame
  int heroId = -1;  // to whom it flies
};

// What lies about in a battle. It flies to the first hero who comes near, and heals him or fills up his ammunition.
class DropItems : public Owner {
 public:
  explicit DropItems(Battle& battle) : battle_(battle) {}

  void Add(std::string_view path, Vec2 position, int value = 0);  // 0: what its asset says
  void Clear();
  const List<DropItem>& items() const { return items_; }

 private:
  Routine Follow();
  bool MoveToHero(DropItem& item);  // answers whether it was collected
  Hero* FindHero(const DropItem& item) const;
  void OnDropItemEnterHero(const DropItem& item, Hero& hero);

  Battle& battle_;
  List<DropItem> items_;
  RoutineHandle following_;
};
