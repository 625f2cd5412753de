#pragma once
#include "base/owner.h"
#include "base/routine.h"
#include "base/vector.h"
#include "battle/signal.h"

class Battle;
class Hero;
class SRogueEventMgr;
struct AvatarDeadMsg;
struct DropItem;
struct SurviverogueeventData;

// The hero's level within a survive run, and what raises it. Monsters leave experience, which flies to him; some leave
// a box, and whoever touches one gets its event.
class SRogueActionMgr : public Owner {
 public:
  SRogueActionMgr(Battle& battle, SRogueEventMgr& events);

  // A box with an event of the group and number, joined by ",". One that can't be drawn makes no box.
  void DropBox(std::string_view path, Vec2 position, int groupId, int sortId);

  int level() const { return level_; }
  int maxLevel() const { return maxLevel_; }
  int exp() const { return exp_; }  // towards the next level
  int needExp() const;              // for the next level, 0 at the highest

 private:
  void OnAvatarDeadMsg(const AvatarDeadMsg& message);
  void OnCollected(const DropItem& item, Hero& hero);
  Routine OpenBox(const SurviverogueeventData& event);
  void AddPlayerExp(int amount);

  Battle& battle_;
  SRogueEventMgr& events_;
  int level_ = 1, maxLevel_, exp_ = 0;
  Subscriptions subscriptions_;
};
