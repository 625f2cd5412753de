#include "config/rules/runes.h"

#include <algorithm>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/runelevel.h"
#include "config/tables/runelist.h"

RuneShape ShapeOf(int rune) {
  RuneShape shape;
  const auto row = GetConfigDic<RunelistData>().Find(rune);
  const int width = std::max(1, CellFields<int, 2>(Arg(RuneArg::kRuneShape))[0]);
  int i = 0;
  for (const std::string_view cell : Split(row ? std::string_view(row->grid) : std::string_view(), ',')) {
    if (!cell.empty() && cell != "0") shape.push_back({i % width, i / width});
    ++i;
  }
  if (shape.empty()) return shape;
  const RuneCell first = shape.front();
  for (RuneCell& cell : shape) cell = cell - first;
  return shape;
}

RuneBoard::RuneBoard(std::array<int, 2> size, std::string_view cells)
    : width_(std::max(0, size[0])), height_(std::max(0, size[1])), cells_(std::size_t(width_ * height_), kClosed) {
  std::size_t i = 0;
  for (const std::string_view cell : Split(cells, ',')) {
    if (i == cells_.size()) return;
    cells_[i++] = cell == "1" ? kFree : cell == "2" ? kTaken : kClosed;
  }
}

RuneBoard::State RuneBoard::At(RuneCell cell) const { return Has(cell) ? cells_[cell.y * width_ + cell.x] : kClosed; }

bool RuneBoard::Fits(const RuneShape& shape, RuneCell first) const {
  return !shape.empty() && std::ranges::all_of(shape, [&](RuneCell cell) { return At(first + cell) == kFree; });
}

void RuneBoard::Put(const RuneShape& shape, RuneCell first, State state) {
  for (const RuneCell offset : shape) {
    const RuneCell cell = first + offset;
    if (At(cell) != kClosed) cells_[cell.y * width_ + cell.x] = state;
  }
}

bool RuneBoard::CanOpen(RuneCell cell, int most) const {
  if (At(cell) != kClosed || OpenCells() >= most) return false;
  for (int y = -1; y <= 1; ++y) {
    for (int x = -1; x <= 1; ++x) {
      if (At(cell + RuneCell{x, y}) != kClosed) return true;
    }
  }
  return false;
}

int RuneBoard::OpenCells() const {
  return static_cast<int>(cells_.size()) - static_cast<int>(std::ranges::count(cells_, kClosed));
}

void RuneBoard::Open(RuneCell from, RuneCell to) {
  for (int y = from.y; y <= to.y; ++y) {
    for (int x = from.x; x <= to.x; ++x) cells_.at(static_cast<std::size_t>(y * width_ + x)) = kFree;
  }
}

std::string RuneBoard::Text() const {
  std::string text;
  for (const State state : cells_) (text += text.empty() ? "" : ",") += state == kClosed ? '0' : '1';
  return text;
}

std::array<int, 2> RuneBoardSize() { return CellFields<int, 2>(Arg(RuneArg::kWeaponRuneShape)); }

int OpenRuneCells(int weapon, int experience) {
  int cells = 0;
  for (const RunelevelData& level : GetConfigDic<RunelevelData>()) {
    if ((weapon == 2 ? level.runeExpII : level.runeExpI) > experience) break;
    cells = weapon == 2 ? level.gridMaxII : level.gridMaxI;
  }
  return cells;
}
