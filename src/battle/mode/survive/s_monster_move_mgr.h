#pragma once
#include "base/vector.h"
#include "battle/memory.h"

class Avatar;
class Battle;

// The ordinary monsters of a survive run: they run straight at the hero and keep off each other. There are no walls, so
// they need no paths. Whoever falls too far behind is put near the hero again.
class SMonsterMoveMgr {
 public:
  explicit SMonsterMoveMgr(Battle& battle);

  void Add(Avatar& monster);
  void Update(const Avatar& hero);  // one logic frame
  int Count() const { return int(chasers_.size()); }

 private:
  struct Chaser {
    Counted<Avatar> monster;
    Vec2 goal;
    int goalTime;  // frame in which it was chosen
  };
  void ChooseGoal(Chaser& chaser, Vec2 target);
  Vec2 StepOf(const Chaser& chaser) const;

  Battle& battle_;
  int farthest_, nearest_;  // distances from the hero: beyond the one they are put at the other
  List<Chaser> chasers_;
};

// A place on the circle around a centre; draws.
Vec2 GetRandomSpawnPos(Battle& battle, Vec2 center, Fixed radius);
