#pragma once
#include "base/vector.h"
#include "battle/memory.h"

// What CollisionManager remembers on each entity, so that it needs no search of its lists.
struct CollisionState {
  List<int> stayZones;  // sections that it is filed in
  int filedStamp = 0;   // older entries in sections are stale
  Vec2 queuedLastPos;   // of the check that waits for the next search
  int queuedStamp = 0;
  List<int> waitingFor;  // ids in pairs that wait for delivery
  bool isInWallPass = false;
};
