#pragma once
#include "base/state_graph.h"
#include "base/vector.h"
#include "battle/memory.h"

class Avatar;

// A point that moves along a line of points.
class PathPolator {
 public:
  void SetPath(const List<Vec2>* path);  // two points or more, kept by reference; null: none
  bool valid() const { return path_; }
  void Advance(Fixed way);
  Fixed remainingDistance() const { return totalDistance_ - currentDistance_; }  // below 0 once it ran past the end
  Vec2 position() const;

 private:
  Fixed SegmentLength() const { return Distance((*path_)[segmentIndex_], (*path_)[segmentIndex_ + 1]); }

  const List<Vec2>* path_ = nullptr;
  std::size_t segmentIndex_ = 0;
  Fixed distanceToSegmentStart_, currentDistance_, totalDistance_;
};

// Moves an avatar along paths: to a point, or after someone. Behaviour graphs start a move and ask each frame whether
// it has ended, which also does the step. Between two searches of an avatar lie 20 frames; until then one who has no
// path stands.
class PathFinderMgr : public Recycled {
 public:
  explicit PathFinderMgr(Avatar& owner) : owner_(owner) {}

  void ClearFindPath();
  void StartMoveToTarget(Vec2 target);
  void MoveToTargetTrans(const GraphObject& target);
  bool IsMoveEnd();
  bool IsFollowMoveEnd(Fixed range);  // also true when there is nobody left to follow

 private:
  bool CanSearch() const;
  void SearchPath(Vec2 destination);
  Vec2 GetTransTargetVec(Vec2 position);
  void StopForBackState();
  void MoveOn();

  Avatar& owner_;
  int lastRepath_ = 0;
  Vec2 movePos_;
  GraphObject follow_;
  List<Vec2> pathNodes_;
  PathPolator polator_;
  bool reachedEndOfPath_ = false;
};
