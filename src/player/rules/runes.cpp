/*
 * Handles runes as shapes made of cells: reads them from the config, tests and puts them on a
 * board, and packs them into a list without overlap. A shape holds offsets from its first filled
 * cell in reading order, so a place is always where that cell lies. Put doesn't ask whether a
 * shape fits; Fits has to be called before it.
 */
#include "player/rules/runes.h"

#include <algorithm>
#include <set>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/runelist.h"

RuneShape ShapeOf(int rune) {
  RuneShape shape;
  const auto row = GetConfigDic<RunelistData>().Find(rune);
  const int width = std::max(1, CellFields<int, 2>(Arg(RuneArg::kRuneShape))[0]);
  int i = 0;
  for (const std::string_view cell : Split(row ? std::string_view(row->grid) : std::string_view(), ',')) {
    // With a width of 3, the cell with i = 4 lies at x 1, y 1.
    if (!cell.empty() && cell != "0") shape.push_back({i % width, i / width});
    ++i;
  }
  if (shape.empty()) return shape;
  // A copy, since the loop turns the front cell itself into 0, 0 first. Offsets can be negative in
  // x: cells (1, 0) and (0, 1) become (0, 0) and (-1, 1).
  const RuneCell first = shape.front();
  for (RuneCell& cell : shape) cell = cell - first;
  return shape;
}

// Cells that the text doesn't reach stay closed, and those beyond the board's size are ignored.
RuneBoard::RuneBoard(std::array<int, 2> size, std::string_view cells)
    : width_(std::max(0, size[0])), height_(std::max(0, size[1])), cells_(std::size_t(width_ * height_), kClosed) {
  std::size_t i = 0;
  for (const std::string_view cell : Split(cells, ',')) {
    if (i == cells_.size()) return;
    cells_[i++] = cell == "1" ? kFree : cell == "2" ? kTaken : kClosed;
  }
}

RuneBoard::State RuneBoard::At(RuneCell cell) const {
  const bool isThere = cell.x >= 0 && cell.y >= 0 && cell.x < width_ && cell.y < height_;
  // Whatever lies outside counts as closed, so the other methods can ask for cells beyond the
  // edge.
  return isThere ? cells_[static_cast<std::size_t>(cell.y * width_ + cell.x)] : kClosed;
}

bool RuneBoard::Fits(const RuneShape& shape, RuneCell first) const {
  return !shape.empty() && std::ranges::all_of(shape, [&](RuneCell cell) { return At(first + cell) == kFree; });
}

void RuneBoard::Put(const RuneShape& shape, RuneCell first, State state) {
  for (const RuneCell offset : shape) {
    const RuneCell cell = first + offset;
    if (At(cell) != kClosed) cells_[static_cast<std::size_t>(cell.y * width_ + cell.x)] = state;
  }
}

bool RuneBoard::CanOpen(RuneCell cell, int most) const {
  const auto isOpen = [](State state) { return state != kClosed; };
  // Taken cells count as open too, so they use up part of the limit.
  if (isOpen(At(cell)) || std::ranges::count_if(cells_, isOpen) >= most) return false;
  for (int y = -1; y <= 1; ++y) {
    for (int x = -1; x <= 1; ++x) {
      // Diagonal neighbours count. The cell itself is among the nine but is known to be closed
      // here.
      if (isOpen(At(cell + RuneCell{x, y}))) return true;
    }
  }
  return false;
}

void RuneBoard::OpenAll() { std::ranges::fill(cells_, kFree); }

std::vector<RuneCell> PackRunes(const std::vector<RuneShape>& runes, int columns) {
  std::vector<RuneCell> places;
  std::set<RuneCell> taken;
  for (const RuneShape& rune : runes) {
    const auto fits = [&](RuneCell first) {
      return std::ranges::all_of(rune, [&](RuneCell offset) {
        const RuneCell cell = first + offset;
        return cell.x >= 0 && cell.x < columns && !taken.contains(cell);
      });
    };
    // The search starts at the top for each rune, so a small one can fill a gap that earlier ones
    // left.
    RuneCell first;
    const int lastRow = taken.empty() ? 0 : std::ranges::max(taken, {}, &RuneCell::y).y + 1;
    // With row 2 as the lowest taken, lastRow is 3; a rune that doesn't fit even there ends at the
    // start of row 4 unchecked.
    while (!fits(first) && first.y <= lastRow) {  // one that is wider than the list stands below all others
      if (++first.x == columns) first = {0, first.y + 1};
    }
    for (const RuneCell offset : rune) taken.insert(first + offset);
    places.push_back(first);
  }
  return places;
}
