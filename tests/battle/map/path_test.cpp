#include "battle/graph/battle_graph.h"
#include "battle/map/path/a_star_path.h"
#include "battle/map/path/path_finder_mgr.h"
#include "battle_world.h"

namespace {
// A walking grid drawn as text: # is blocked, the last line is the lowest. Its points are named by column and row.
class DrawnGrid {
 public:
  explicit DrawnGrid(const std::vector<std::string>& lines) {
    const int height = int(lines.size()), width = int(lines[0].size());
    std::vector<Box> blocked;
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        if (lines[height - 1 - y][x] == '#') blocked.push_back({At(x, y), At(x, y)});
      }
    }
    path.ScanAStarMap(1, {Vec2(), At(width, height)}, blocked);
    path.InitWithSaveDatas(1);
  }

  static Vec2 At(int x, int y) { return Vec2{x, y} / 4; }

  // "01 11" for a way over (0, 1) to (1, 1).
  std::string Way(Vec2 begin, Vec2 end) {
    List<Vec2> points;
    path.FindPath(begin, end, points);
    std::string text;
    for (const Vec2 point : points) {
      text += (text.empty() ? "" : " ") + Format("{0}{1}", (point.x * 4).Floor(), (point.y * 4).Floor());
    }
    return text;
  }

  AStarPath path;
};

struct WayCase {
  std::vector<std::string> grid;
  Vec2 begin, end;
  std::string way;
};
}  // namespace

TEST(AStarPath, FindsTheShortestWayAndAmongEqualsTheSameOne) {
  const std::vector<std::string> open(5, ".....");
  const auto at = DrawnGrid::At;
  const WayCase cases[] = {
      {open, at(0, 0), at(2, 2), "01 11 21 22"},
      {open, at(2, 2), at(0, 0), "12 11 10 00"},
      {open, at(0, 2), at(4, 2), "12 22 32 42"},
      {open, at(1, 1), at(1, 1), ""},
      {{".....", ".###.", "....."}, at(2, 0), at(2, 2), "10 00 01 02 12 22"},
      {{"..#..", "..#..", "..#.."}, at(0, 0), at(4, 0), ""},
      {{".....", ".###.", "....."}, at(2, 1), at(2, 2), "22"},                 // out of a wall
      {{"....", "....", "..##", "..##"}, at(0, 0), at(3, 0), "10"},            // into one: as near as it gets
      {open, {Fixed(-1) / 10, Fixed(3) / 10}, {100, 1}, "21 31 41 42 43 44"},  // beyond the borders
  };
  for (const WayCase& test : cases) EXPECT_EQ(DrawnGrid(test.grid).Way(test.begin, test.end), test.way);
}

TEST(AStarPath, KeepsTheGridOfEachRoom) {
  DrawnGrid grid({"...", ".#.", "..."});
  grid.path.ScanAStarMap(2, {Vec2(), DrawnGrid::At(3, 3)}, {});
  EXPECT_FALSE(grid.path.IsNodeWalkable(DrawnGrid::At(1, 1)));
  grid.path.InitWithSaveDatas(2);
  EXPECT_TRUE(grid.path.IsNodeWalkable(DrawnGrid::At(1, 1)));
  grid.path.InitWithSaveDatas(1);
  EXPECT_EQ(grid.path.GetNearestWalkablePos(DrawnGrid::At(1, 1)), DrawnGrid::At(0, 1));
  grid.path.Rescan(1, {DrawnGrid::At(1, 1), DrawnGrid::At(2, 2)}, {});
  EXPECT_TRUE(grid.path.IsNodeWalkable(DrawnGrid::At(1, 1)));
  grid.path.InitWithSaveDatas(3);  // nobody scanned it
  EXPECT_TRUE(grid.path.IsNodeWalkable({7, 7}));
  EXPECT_EQ(grid.path.GetNearestWalkablePos({7, 7}), (Vec2{7, 7}));
  EXPECT_EQ(grid.Way({}, {1, 1}), "");
}

// A monster of size 0.5 in a room of 20 by 20 around the origin; it makes 2 units a second.
class PathFinderTest : public BattleWorld {
 protected:
  PathFinderTest() {
    UseWalls({});
    Step(20);  // no search before
  }
  void UseWalls(const std::vector<Box>& walls) {
    battle.aStarPath->ScanAStarMap(1, Box::Around({}, {20, 20, 0}), walls);
    battle.aStarPath->InitWithSaveDatas(1);
  }
  // Frames until the move ends; most when it doesn't.
  int FramesOfMove(int most = 200) {
    for (int frame = 0; frame < most; ++frame, Step()) {
      if (finder.IsMoveEnd()) return frame;
    }
    return most;
  }

  Monster& monster = AddMonster({});
  PathFinderMgr& finder = *monster.GetPathFinder();
};

TEST_F(PathFinderTest, WalksToAPointAtItsSpeed) {
  finder.StartMoveToTarget({4, 0});
  EXPECT_EQ(FramesOfMove(), 26);  // 3.5 units of 0.134 a frame
  EXPECT_EQ(monster.GetPosition().y, 0);
}

TEST_F(PathFinderTest, WalksAroundAWall) {
  UseWalls({Box::Around({2, 0, 0}, {1, 4, 0})});
  finder.StartMoveToTarget({4, 0});
  bool isBlocked = false;
  for (int frame = 0; frame < 200 && !finder.IsMoveEnd(); ++frame, Step()) {
    isBlocked |= !battle.aStarPath->IsNodeWalkable(monster.GetPosition());
  }
  EXPECT_FALSE(isBlocked);
  EXPECT_LE(Distance(monster.GetPosition(), {4, 0}), kHalf);
}

TEST_F(PathFinderTest, SearchesAtMostEveryTwentyFrames) {
  finder.StartMoveToTarget({4, 0});
  Step(5);
  finder.StartMoveToTarget({-4, 0});
  for (int frame = 5; frame < 20; ++frame, Step()) EXPECT_FALSE(finder.IsMoveEnd());
  EXPECT_EQ(monster.GetPosition(), Vec2());
  finder.IsMoveEnd();
  finder.IsMoveEnd();
  EXPECT_LT(monster.GetPosition().x, 0);
}

TEST_F(PathFinderTest, EndsWhereNoWayLeadsNearer) {
  monster.SetupPosition({Fixed(39) / 4, Fixed(39) / 4}, true);
  finder.StartMoveToTarget({14, 14});  // out of a corner of the room
  EXPECT_EQ(FramesOfMove(), 0);
  UseWalls({Box::Around({0, 0, 0}, {1, 20, 0})});
  Step(20);
  finder.StartMoveToTarget({-5, 0});  // behind a wall
  EXPECT_EQ(FramesOfMove(), 0);
}

TEST_F(PathFinderTest, FollowsWhoMovesUntilNobodyIsLeft) {
  Hero& hero = AddHero({5, 0});
  finder.MoveToTargetTrans(ObjectOf(&hero));
  int frames = 0;
  for (; frames < 300 && !finder.IsFollowMoveEnd(1); ++frames, Step()) {
    if (frames < 30) hero.SetupPosition(hero.GetPosition() + Vec2{0, Fixed(1) / 10});
  }
  EXPECT_LT(frames, 300);
  EXPECT_LE(Distance(monster.GetPosition(), hero.GetPosition()), 1);
  finder.MoveToTargetTrans({.kind = int(BattleObjectKind::kEntity), .id = 999, .point = {}});
  EXPECT_TRUE(finder.IsFollowMoveEnd(1));
}

TEST_F(PathFinderTest, GoesOnWhileNoNewWayIsFound) {
  Hero& hero = AddHero({8, 0});
  finder.MoveToTargetTrans(ObjectOf(&hero));
  finder.IsFollowMoveEnd(1);
  UseWalls({Box::Around({5, 0, 0}, {1, 20, 0})});  // the way is cut off
  Step(20);
  const Vec2 before = monster.GetPosition();
  for (int frame = 0; frame < 5; ++frame, Step()) EXPECT_FALSE(finder.IsFollowMoveEnd(1));
  EXPECT_GT(Distance(monster.GetPosition(), before), kHalf);
}

TEST_F(PathFinderTest, LargeOnesArriveToo) {
  assets.bodies["Monster"].size = Fixed(11) / 10;
  Hero& hero = AddHero({8, 0});
  finder.MoveToTargetTrans(ObjectOf(&hero));
  int frames = 0;
  while (frames < 300 && !finder.IsFollowMoveEnd(1)) {
    Step();
    ++frames;
  }
  EXPECT_LT(frames, 150);
}
