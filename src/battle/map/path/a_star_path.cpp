#include "battle/map/path/a_star_path.h"

void AStarPath::ScanAStarMap(int, const Box&, std::span<const Box>) {}
void AStarPath::InitWithSaveDatas(int) {}
void AStarPath::Rescan(int, const Box&, std::span<const Box>) {}
void AStarPath::FindPath(Vec2, Vec2, std::vector<Vec2>&) {}
bool AStarPath::IsNodeWalkable(Vec2) const { return {}; }
Vec2 AStarPath::GetNearestWalkablePos(Vec2) const { return {}; }
