#pragma once
#include <map>
#include <span>
#include <vector>

#include "base/vector.h"

// Finds ways on the walking grid of the current room: cells of a quarter, eight neighbours. The order in which equal
// ways are tried is part of the result, so it must stay.
class AStarPath {
 public:
  // Grids are scanned once per room, and kept.
  void ScanAStarMap(int roomId, const Box& render, std::span<const Box> unwalkable);
  void InitWithSaveDatas(int roomId);                            // makes it the grid in use
  void Rescan(int roomId, const Box& part, std::span<const Box> unwalkable);  // after a prop broke there
  bool isValid() const { return grid_; }

  // Cells on the way, the goal included; empty when there is none.
  void FindPath(Vec2 begin, Vec2 end, std::vector<Vec2>& path);
  bool IsNodeWalkable(Vec2 position) const;  // true where there is no grid
  Vec2 GetNearestWalkablePos(Vec2 position) const;

 private:
  struct Grid {
    Vec2 origin;
    int width = 0, height = 0;
    std::vector<bool> walkable;  // column by column
  };
  struct Node {
    int g = 0, f = 0, parent = -1, search = 0;
  };

  std::map<int, Grid> grids_;
  Grid* grid_ = nullptr;
  std::vector<Node> nodes_;
  std::vector<int> open_;
  int search_ = 0;
};
