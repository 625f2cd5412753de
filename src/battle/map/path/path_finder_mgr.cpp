#include "battle/map/path/path_finder_mgr.h"

#include "battle/battle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/graph/battle_graph.h"
#include "battle/map/path/a_star_path.h"

namespace {
constexpr int kRepeatTime = 20;  // frames from one search to the next
constexpr Fixed kNearEnd = Fixed(0.0001f);
}  // namespace

// ----- A point on its way -----

void PathPolator::SetPath(const List<Vec2>* path) {
  path_ = path;
  segmentIndex_ = 0;
  distanceToSegmentStart_ = currentDistance_ = totalDistance_ = 0;
  if (!path_) return;
  for (std::size_t i = 1; i < path_->size(); ++i) totalDistance_ += Distance((*path_)[i - 1], (*path_)[i]);
}

void PathPolator::Advance(Fixed way) {
  currentDistance_ += way;
  while (segmentIndex_ + 2 < path_->size() && currentDistance_ > distanceToSegmentStart_ + SegmentLength()) {
    distanceToSegmentStart_ += SegmentLength();
    ++segmentIndex_;
  }
}

Vec2 PathPolator::position() const {
  const Fixed length = SegmentLength();
  const Fixed part = length > kNearEnd ? (currentDistance_ - distanceToSegmentStart_) / length : 0;
  return Lerp((*path_)[segmentIndex_], (*path_)[segmentIndex_ + 1], part);
}

// ----- Moves -----

void PathFinderMgr::ClearFindPath() {
  reachedEndOfPath_ = false;
  polator_.SetPath(nullptr);
}

void PathFinderMgr::StartMoveToTarget(Vec2 target) {
  ClearFindPath();
  movePos_ = target;
  SearchPath(target);
}

void PathFinderMgr::MoveToTargetTrans(const GraphObject& target) {
  ClearFindPath();
  follow_ = target;
  const Avatar* followed = AvatarOf(owner_.battle, target);
  SearchPath(followed ? GetTransTargetVec(followed->GetPosition()) : PositionOf(owner_.battle, target));
}

bool PathFinderMgr::IsMoveEnd() {
  const auto isThere = [&] { return Distance(movePos_, owner_.GetPosition()) <= owner_.GetSize(); };
  if (owner_.isInBackState()) {
    StopForBackState();
    return false;
  }
  if (isThere()) return true;
  if (polator_.valid()) {
    MoveOn();
    return isThere() || reachedEndOfPath_;
  }
  if (reachedEndOfPath_) return true;  // no way leads nearer
  SearchPath(movePos_);
  return false;
}

bool PathFinderMgr::IsFollowMoveEnd(Fixed range) {
  const Avatar* followed = AvatarOf(owner_.battle, follow_);
  const bool isGone = !follow_ || (!followed && follow_.kind == int(BattleObjectKind::kEntity));
  if (isGone) return true;
  if (owner_.isInBackState()) {
    StopForBackState();
    return false;
  }
  const Vec2 target = PositionOf(owner_.battle, follow_);
  if (CanSearch()) {
    SearchPath(followed ? GetTransTargetVec(target) : target);
    return false;
  }
  MoveOn();
  return Distance(owner_.GetPosition(), target) <= range;
}

// A new way is sought as soon as the avatar stands again.
void PathFinderMgr::StopForBackState() {
  ClearFindPath();
  lastRepath_ = owner_.battle.frameCount() - kRepeatTime;
}

void PathFinderMgr::MoveOn() {
  if (!polator_.valid()) return;
  polator_.Advance(kFrameTime * Fixed(owner_.attrMgr->GetAttrValue(AttrType::AT_SPEED)) / 1000);
  if (polator_.remainingDistance() < kNearEnd) reachedEndOfPath_ = true;
  owner_.SetupPosition(polator_.position());
}

// ----- Searches -----

bool PathFinderMgr::CanSearch() const { return owner_.battle.frameCount() - lastRepath_ >= kRepeatTime; }

void PathFinderMgr::SearchPath(Vec2 destination) {
  if (!CanSearch()) return;
  lastRepath_ = owner_.battle.frameCount();
  if (!owner_.battle.aStarPath->FindPath(owner_.GetPosition(), destination, pathNodes_)) {
    // A follower goes on where it was going. A move to a point ends, for its graph may wait for nothing else.
    reachedEndOfPath_ |= !polator_.valid();
    return;
  }
  if (!pathNodes_.empty()) pathNodes_.insert(pathNodes_.begin(), owner_.GetPosition());
  polator_.SetPath(pathNodes_.empty() ? nullptr : &pathNodes_);
  reachedEndOfPath_ = polator_.remainingDistance() < kNearEnd;
}

// Followers come from all sides: each aims beside the target, and the nearer it is, the less so. Large ones would never
// arrive if they aimed as wide as they are.
Vec2 PathFinderMgr::GetTransTargetVec(Vec2 position) {
  const int turn = owner_.battle.random.Range(0, 360);
  return position + (position - owner_.GetPosition()).Turned(turn) * Min(owner_.GetSize(), kHalf);
}
