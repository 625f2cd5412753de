#pragma once
#include <algorithm>

#include "base/vector.h"
#include "battle/memory.h"
#include "config/enums/rogueactiontype.h"
#include "config/enums/rogueeventtype.h"

// Where a player can do something in a room: a portal, a sign, a shop, a box. Whoever stands there gets a button for
// it, which comes back as InputKind::kAction with the id of the point.
struct ActionPoint {
  enum class State { kClosed, kOpen, kUsed };  // seen all the time, and of use only while it is open

  int id = 0;  // from 1, given once
  RogueActionType type{};
  Vec2 position = {};
  State state = State::kOpen;
  int roomId = 0;          // that it leads to
  RogueEventType event{};  // that waits there
};

// Those of the room that the players are in. The logic of the battle puts them there and says what they do.
class ActionPoints {
 public:
  static constexpr Fixed kReach = Fixed(8) / 5;

  ActionPoint& Add(ActionPoint point) {
    point.id = ++lastId_;
    return points_.emplace_back(point);
  }
  void Clear() { points_.clear(); }

  const List<ActionPoint>& All() const { return points_; }
  List<ActionPoint>& All() { return points_; }
  ActionPoint* Find(int id) {
    const auto found = std::ranges::find(points_, id, &ActionPoint::id);
    return found == points_.end() ? nullptr : &*found;
  }
  ActionPoint* Find(RogueActionType type) {  // the first one
    const auto found = std::ranges::find(points_, type, &ActionPoint::type);
    return found == points_.end() ? nullptr : &*found;
  }
  // The open one where somebody stands, the nearest first; null for none.
  const ActionPoint* At(Vec2 place) const {
    const ActionPoint* nearest = nullptr;
    for (const ActionPoint& point : points_) {
      if (point.state != ActionPoint::State::kOpen || Distance(point.position, place) > kReach) continue;
      if (!nearest || Distance(point.position, place) < Distance(nearest->position, place)) nearest = &point;
    }
    return nearest;
  }

 private:
  List<ActionPoint> points_;
  int lastId_ = 0;
};
