#include <gtest/gtest.h>

#include "config/rules/runes.h"
#include "config_tables.h"

namespace {
constexpr int kSquare = 1, kT = 2;

class RunesTest : public testing::Test {
 protected:
  RunesTest() {
    UseTables(
        {{"runeArg", R"({"dataList":[{"id":8,"arg":"3,3"}]})"},
         {"runeList", R"({"dataList":[{"id":1,"grid":"1,1,0,1,1,0,0,0,0"},{"id":2,"grid":"0,1,0,1,1,1,0,0,0"}]})"}});
  }
  static std::string Text(const std::vector<RuneCell>& cells) {
    std::string text;
    for (const RuneCell cell : cells) text += std::to_string(cell.x) + "," + std::to_string(cell.y) + " ";
    return text;
  }
};

TEST_F(RunesTest, AShapeIsSeenFromItsFirstCell) {
  EXPECT_EQ(Text(ShapeOf(kSquare)), "0,0 1,0 0,1 1,1 ");
  EXPECT_EQ(Text(ShapeOf(kT)), "0,0 -1,1 0,1 1,1 ");
  EXPECT_EQ(Text(ShapeOf(99)), "");
}

TEST_F(RunesTest, ARuneWithoutItsUpperLeftCellFitsWhereItLies) {
  RuneBoard board({3, 2}, "0,1,0,1,1,1");
  EXPECT_TRUE(board.Fits(ShapeOf(kT), {1, 0}));
  EXPECT_FALSE(board.Fits(ShapeOf(kT), {0, 0}));
  board.Put(ShapeOf(kT), {1, 0});
  EXPECT_FALSE(board.Fits(ShapeOf(kT), {1, 0}));
  board.Put(ShapeOf(kT), {1, 0}, RuneBoard::kFree);
  EXPECT_TRUE(board.Fits(ShapeOf(kT), {1, 0}));
}

TEST_F(RunesTest, CellsThatATextLacksAreClosed) {
  const RuneBoard board({2, 2}, "1,x");
  EXPECT_EQ(board.At({0, 0}), RuneBoard::kFree);
  for (const RuneCell cell : {RuneCell{1, 0}, {0, 1}, {1, 1}, {-1, 0}, {2, 0}}) {
    EXPECT_EQ(board.At(cell), RuneBoard::kClosed) << cell.x << "," << cell.y;
  }
}

TEST_F(RunesTest, CellsOpenBesideOthersUpToALimit) {
  const RuneBoard board({4, 1}, "1,0,0,0");
  EXPECT_TRUE(board.CanOpen({1, 0}, 2));
  EXPECT_FALSE(board.CanOpen({1, 0}, 1));
  EXPECT_FALSE(board.CanOpen({2, 0}, 2));
  EXPECT_FALSE(board.CanOpen({0, 0}, 2)) << "it is open";
}
}  // namespace
