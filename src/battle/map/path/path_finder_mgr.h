#pragma once
#include <vector>

#include "base/state_graph.h"
#include "base/vector.h"
#include "battle/memory.h"

class Avatar;

// A point that moves along a line of points.
class PathPolator {
 public:
  void SetPath(std::vector<Vec2>& path);  // kept by reference
  bool valid() const { return path_; }
  void MoveToClosestPoint(Vec2 point);
  Fixed distance() const { return currentDistance_; }
  void SetDistance(Fixed distance);
  Fixed remainingDistance() const;
  Vec2 position() const;
  Vec2 tangent() const;

 private:
  std::vector<Vec2>* path_ = nullptr;
  int segmentIndex_ = 0;
  Fixed distanceToSegmentStart_, currentDistance_, currentSegmentLength_, totalDistance_;
};

// Moves an avatar along paths: to a point, or after someone. Behaviour graphs start a move and ask each frame whether
// it has ended, which also does the step.
class PathFinderMgr : public Recycled {
 public:
  explicit PathFinderMgr(Avatar& owner) : owner_(owner) {}

  void ClearFindPath();
  void StartMoveToTarget(Vec2 target);
  void MoveToTargetTrans(const GraphObject& target);
  bool IsMoveEnd();
  bool IsFollowMoveEnd(Fixed range);

 private:
  void SearchPath(Vec2 destination);
  Vec2 GetTransTargetVec(Vec2 position);

  Avatar& owner_;
  int lastRepath_ = 0;
  Vec2 movePos_;
  GraphObject follow_;
  std::vector<Vec2> pathNodes_;
  PathPolator polator_;
  bool reachedEndOfPath_ = false;
};
