#pragma once
#include <string_view>

#include "base/owner.h"
#include "base/routine.h"
#include "base/vector.h"
#include "battle/assets.h"
#include "battle/memory.h"
#include "battle/signal.h"

class Battle;
class Hero;

// Something that lies in a room until a hero comes near.
struct DropItem {
  const DropAsset* asset;
  int uid;  // as it is shown
  Vec2 position;
  int value;        // per mille of the hero's health or ammunition, the experience, or the event
  Fixed range;      // from where it flies to a hero
  int landed;       // frame
  int heroId = -1;  // to whom it flies
  int signUid = 0;  // of the picture above it, where there is one
};

// What lies about in a battle. It flies to the first hero who comes near, and heals him or fills up his ammunition;
// what else there is, the mode takes.
class DropItems : public Owner {
 public:
  explicit DropItems(Battle& battle) : battle_(battle) {}

  // A value of 0 is what its asset says. Null, with a line in the log, where there is no such asset.
  DropItem* Add(std::string_view path, Vec2 position, int value = 0);
  void FlyToHero(const Hero& hero, DropAsset::Gives what);  // all of that kind, from anywhere
  void ShowSign(DropItem& item, std::string_view path);     // above it, as long as it lies there
  void Clear();
  const List<DropItem>& items() const { return items_; }
  Signal<const DropItem&, Hero&> collectedEvent;

 private:
  Routine Follow();
  bool MoveToHero(DropItem& item);  // answers whether it was collected
  Hero* FindHero(const DropItem& item) const;
  void Hide(const DropItem& item) const;
  void OnDropItemEnterHero(const DropItem& item, Hero& hero);

  Battle& battle_;
  List<DropItem> items_;
  RoutineHandle following_;
};
