#pragma once
#include <cstdint>

#include "base/vector.h"
#include "battle/memory.h"

// What CollisionManager remembers on each entity, so that it needs no search of its lists.
struct CollisionState {
  std::int64_t filing = 0;          // its last one; older entries in sections are stale
  int search = 0;                   // that the moves below wait for
  List<Vec2> movedFrom;             // where those moves began
  List<int> waitingFor;             // ids of those that it will be told of
  mutable bool hadContact = false;  // it may stand in a list of contacts, or has one
  mutable List<int> heldBy;         // of a bullet: those in whose lists it may stand
  bool isInWallPass = false;

  // As a target of the running search.
  int measured = 0;
  bool isTarget = false;
  Vec2 center;
  Fixed radius;
};
