#pragma once
#include <map>
#include <span>
#include <vector>

#include "base/vector.h"
#include "battle/memory.h"

// Finds ways on the walking grid of the current room: points a quarter of a unit apart, each with four neighbours. Of
// ways that are equally short, the order in which neighbours and open points are looked at decides, so both are part of
// the result.
class AStarPath {
 public:
  // Each room's grid is scanned once, and kept. Positions beyond a grid count as its border.
  void ScanAStarMap(int roomId, const Box& render, std::span<const Box> unwalkable);
  void InitWithSaveDatas(int roomId);                                         // makes it the grid in use
  void Rescan(int roomId, const Box& part, std::span<const Box> unwalkable);  // after a prop broke there

  // The points after the begin, the goal last; a blocked goal is replaced by the nearest point that is free. Empty
  // where begin and goal are the same point. False where there is no way: then `path` stays as it was.
  bool FindPath(Vec2 begin, Vec2 end, List<Vec2>& path) const;
  bool IsNodeWalkable(Vec2 position) const;         // true where there is no grid
  Vec2 GetNearestWalkablePos(Vec2 position) const;  // the position itself where there is no grid

 private:
  // Points are numbered column by column.
  struct Grid {
    Vec2 origin;
    int width = 0, height = 0;
    std::vector<bool> walkable;

    int PointAt(Vec2 position) const;
    Vec2 PositionOf(int point) const;
    int NearestWalkable(int point) const;
    void Scan(const Box& part, std::span<const Box> unwalkable);
    void Fill(const Box& box, bool isWalkable);
  };
  // What a search knows of a point. Costs are in steps.
  struct Node {
    int search = 0;  // the last one that came here; older ones count for nothing
    int cost = 0;    // from the start
    int total = 0;   // with the least that remains to the goal
    int parent = 0;
    int slot = 0;  // in the heap
  };

  bool Search(int start, int goal) const;
  void Reach(int point, int from, int goal) const;
  int TakeBest() const;
  void MoveUp(int point) const;

  std::map<int, Grid> grids_;
  const Grid* grid_ = nullptr;

  // Of the last search; the next one forgets it, and only keeps the memory.
  mutable std::vector<Node> nodes_;
  mutable std::vector<int> open_;  // a heap of points, the least total first
  mutable int search_ = 0;
};
