#pragma once
#include <array>
#include <compare>
#include <string>
#include <string_view>
#include <vector>

// Where runes fit: the arithmetic of their boards and shapes, as client and server do it.

struct RuneCell {  // column and row, from the upper left corner
  int x = 0, y = 0;

  RuneCell operator+(RuneCell o) const { return {x + o.x, y + o.y}; }
  RuneCell operator-(RuneCell o) const { return {x - o.x, y - o.y}; }
  auto operator<=>(const RuneCell&) const = default;
};

// The cells that a rune covers, seen from the first one: that of its highest row which stands furthest left. The place
// of a rune is the place of that cell.
using RuneShape = std::vector<RuneCell>;
RuneShape ShapeOf(int rune);

class RuneBoard {
 public:
  enum State : char { kClosed, kFree, kTaken };

  RuneBoard() = default;
  RuneBoard(std::array<int, 2> size,
            std::string_view cells);  // by rows, "1" for each open one; missing ones are closed

  int Width() const { return width_; }
  int Height() const { return height_; }
  bool Has(RuneCell cell) const { return cell.x >= 0 && cell.y >= 0 && cell.x < width_ && cell.y < height_; }
  State At(RuneCell cell) const;  // beside the board everything is closed

  bool Fits(const RuneShape& shape, RuneCell first) const;
  void Put(const RuneShape& shape, RuneCell first, State state = kTaken);

  // A closed cell beside an open one, corners included, as long as fewer than `most` are open.
  bool CanOpen(RuneCell cell, int most) const;
  int OpenCells() const;
  void Open(RuneCell from, RuneCell to);  // all from the one corner to the other
  void OpenAll() { Open({}, {width_ - 1, height_ - 1}); }
  std::string Text() const;  // as it is read; what lies on the board doesn't count

  bool operator==(const RuneBoard&) const = default;

 private:
  int width_ = 0, height_ = 0;
  std::vector<State> cells_;
};

std::array<int, 2> RuneBoardSize();             // of a weapon: width and height
int OpenRuneCells(int weapon, int experience);  // so many cells of weapon 1 or 2 may be open
