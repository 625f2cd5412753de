#include "battle/map/path/path_finder_mgr.h"

#include "battle/entity/avatar.h"

void PathPolator::SetPath(std::vector<Vec2>&) {}
void PathPolator::MoveToClosestPoint(Vec2) {}
void PathPolator::SetDistance(Fixed) {}
Fixed PathPolator::remainingDistance() const { return {}; }
Vec2 PathPolator::position() const { return {}; }
Vec2 PathPolator::tangent() const { return {}; }
void PathFinderMgr::ClearFindPath() {}
void PathFinderMgr::StartMoveToTarget(Vec2) {}
void PathFinderMgr::MoveToTargetTrans(const GraphObject&) {}
bool PathFinderMgr::IsMoveEnd() { return {}; }
bool PathFinderMgr::IsFollowMoveEnd(Fixed) { return {}; }
void PathFinderMgr::SearchPath(Vec2) {}
Vec2 PathFinderMgr::GetTransTargetVec(Vec2) { return {}; }
