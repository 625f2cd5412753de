/*
 * Scans rooms into grids of free and blocked points and runs A* on the one in use. A room has to
 * be scanned before InitWithSaveDatas can select it; that call also makes nodes_ large enough for
 * the search. FindPath turns positions into points, lets Search fill the nodes from the start
 * until the goal is taken, and follows the parents back. Nodes and heap are shared scratch memory,
 * changed even by const calls, so two searches can't run at once on one object.
 */
#include "battle/map/path/a_star_path.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace {
constexpr Fixed kCell = kHalf / 2;
constexpr int kFarthestFree = 10;  // points around a blocked one that are searched for a free one
}  // namespace

// ----- Grids -----

int AStarPath::Grid::PointAt(Vec2 position) const {
  // Left of the origin and below it, positions are mirrored at it.
  const Vec2 cells = (position - origin) / kCell;
  // The floor comes before the mirroring, so -2.5 cells become -3 and then column 3. Beyond the
  // far border the last column or row counts. Needs a grid that isn't empty.
  const int x = std::min(std::abs(cells.x.Floor()), width - 1), y = std::min(std::abs(cells.y.Floor()), height - 1);
  return x * height + y;
}

// With a height of 20, point 45 is column 2, row 5, since 2 * 20 + 5 = 45.
Vec2 AStarPath::Grid::PositionOf(int point) const { return origin + Vec2{point / height, point % height} * kCell; }

// Looks in a growing square and stops at the first size that holds a free point. Equal distances
// go to the lower column, then the lower row. If there is none, the blocked point comes back, and
// a search for it fails unless it starts there.
int AStarPath::Grid::NearestWalkable(int point) const {
  if (walkable[point]) return point;
  const int column = point / height, row = point % height;
  for (int reach = 1; reach <= kFarthestFree; ++reach) {
    int nearest = -1, least = std::numeric_limits<int>::max();
    for (int x = std::max(0, column - reach); x <= std::min(width - 1, column + reach); ++x) {
      for (int y = std::max(0, row - reach); y <= std::min(height - 1, row + reach); ++y) {
        const int distance = (x - column) * (x - column) + (y - row) * (y - row);
        if (!walkable[x * height + y] || distance >= least) continue;
        least = distance;
        nearest = x * height + y;
      }
    }
    if (nearest >= 0) return nearest;
  }
  return point;
}

// Freeing comes first, so that boxes which overlap the part block their share again.
void AStarPath::Grid::Scan(const Box& part, std::span<const Box> unwalkable) {
  Fill(part, true);
  for (const Box& box : unwalkable) Fill(box, false);
}

void AStarPath::Grid::Fill(const Box& box, bool isWalkable) {
  const Vec2 first = (box.min.Flat() - origin) / kCell, last = (box.max.Flat() - origin) / kCell;
  for (int x = std::max(0, first.x.Floor()); x <= std::min(width - 1, last.x.Floor()); ++x) {
    for (int y = std::max(0, first.y.Floor()); y <= std::min(height - 1, last.y.Floor()); ++y) {
      const int point = x * height + y;
      // The loop bounds are only rough, the point itself decides: a side from 0.3 to 0.9 gives
      // columns 1 to 3, but the one at 0.25 lies outside.
      if (box.Contains(PositionOf(point))) walkable[point] = isWalkable;
    }
  }
}

void AStarPath::ScanAStarMap(int roomId, const Box& render, std::span<const Box> unwalkable) {
  const Vec2 size = render.Size().Flat() / kCell;
  Grid& grid = grids_[roomId];
  grid.origin = render.min.Flat();
  grid.width = size.x.Floor();
  grid.height = size.y.Floor();
  grid.walkable.assign(grid.width * grid.height, false);
  grid.Scan(render, unwalkable);
}

void AStarPath::InitWithSaveDatas(int roomId) {
  const auto found = grids_.find(roomId);
  grid_ = found == grids_.end() || found->second.walkable.empty() ? nullptr : &found->second;
  // Only grows. Nodes left from another grid carry an older search number and so count as new.
  if (grid_) nodes_.resize(std::max(nodes_.size(), grid_->walkable.size()));
}

void AStarPath::Rescan(int roomId, const Box& part, std::span<const Box> unwalkable) {
  const auto found = grids_.find(roomId);
  if (found != grids_.end()) found->second.Scan(part, unwalkable);
}

bool AStarPath::IsNodeWalkable(Vec2 position) const { return !grid_ || grid_->walkable[grid_->PointAt(position)]; }

Vec2 AStarPath::GetNearestWalkablePos(Vec2 position) const {
  return grid_ ? grid_->PositionOf(grid_->NearestWalkable(grid_->PointAt(position))) : position;
}

// ----- Search -----

bool AStarPath::FindPath(Vec2 begin, Vec2 end, List<Vec2>& path) const {
  if (!grid_) return false;
  const int start = grid_->PointAt(begin), goal = grid_->NearestWalkable(grid_->PointAt(end));
  if (!Search(start, goal)) return false;
  path.clear();
  // The start is left out, so equal points give an empty path.
  for (int point = goal; point != start; point = nodes_[point].parent) path.push_back(grid_->PositionOf(point));
  std::ranges::reverse(path);
  return true;
}

// A blocked start is left by its free neighbours, so who was pushed into a wall finds out again.
bool AStarPath::Search(int start, int goal) const {
  ++search_;
  open_.clear();
  nodes_[start] = {.search = search_};
  const int height = grid_->height;
  for (int point = start; point != goal; point = TakeBest()) {
    const int x = point / height, y = point % height;
    if (x > 0) Reach(point - height, point, goal);
    if (y > 0) Reach(point - 1, point, goal);
    if (y < height - 1) Reach(point + 1, point, goal);
    if (x < grid_->width - 1) Reach(point + height, point, goal);
    // TakeBest needs at least one open point.
    if (open_.empty()) return false;
  }
  return true;
}

void AStarPath::Reach(int point, int from, int goal) const {
  if (!grid_->walkable[point]) return;
  Node& node = nodes_[point];
  const int cost = nodes_[from].cost + 1;
  const bool isNew = node.search != search_;
  // The start has cost 0, so it isn't opened again either.
  if (!isNew && node.cost <= cost) return;  // so it is with all that were taken already: no way to them is shorter
  if (isNew) {
    node.slot = int(open_.size());
    open_.push_back(point);
  }
  const int height = grid_->height;
  // With four neighbours no way is shorter than this sum, so the first way that takes the goal is
  // a shortest one. From column 2, row 5 to column 4, row 1 it is 2 + 4 = 6.
  const int remaining = std::abs(point / height - goal / height) + std::abs(point % height - goal % height);
  node.search = search_;
  node.cost = cost;
  node.total = cost + remaining;
  node.parent = from;
  // A point that is open already only gets a lower total, so it can only move towards the front.
  MoveUp(point);
}

// ----- The heap. Among equals the one that stands first stays first. -----

void AStarPath::MoveUp(int point) const {
  int slot = nodes_[point].slot;
  while (slot > 0 && nodes_[open_[(slot - 1) / 2]].total > nodes_[point].total) {
    const int parent = (slot - 1) / 2;
    open_[slot] = open_[parent];
    nodes_[open_[slot]].slot = slot;
    slot = parent;
  }
  open_[slot] = point;
  nodes_[point].slot = slot;
}

// The last point fills the gap at the front and sinks until no child has a smaller total. Of two
// equal children the left one moves up.
int AStarPath::TakeBest() const {
  const int best = open_.front(), last = open_.back();
  open_.pop_back();
  if (open_.empty()) return best;
  const auto totalAt = [&](std::size_t slot) { return nodes_[open_[slot]].total; };
  std::size_t slot = 0;
  for (std::size_t child = 1; child < open_.size(); child = 2 * slot + 1) {
    if (child + 1 < open_.size() && totalAt(child + 1) < totalAt(child)) ++child;
    if (totalAt(child) >= nodes_[last].total) break;
    open_[slot] = open_[child];
    nodes_[open_[slot]].slot = int(slot);
    slot = child;
  }
  open_[slot] = last;
  nodes_[last].slot = int(slot);
  return best;
}
