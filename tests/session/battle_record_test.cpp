#include "base/files.h"
#include "base/log.h"
#include "session_world.h"

class BattleRecordTest : public SessionWorld {};

TEST_F(BattleRecordTest, ASavedBattleIsShownAgainAndThenLeft) {
  battles.log.isOn = true;
  Login();
  StartBattle(0);
  battles.Input({.kind = InputKind::kStickEnter});
  battles.Input({.kind = InputKind::kStickMove, .direction = kRight2});
  Frames(200);
  battles.SaveBattleRecord();
  const int steps = battles.battle()->frameCount();
  const std::uint64_t hash = battles.battle()->StateHash();

  const std::string folder = core.folder / "own/BattleRecord";
  const std::vector<std::string> files = ListFiles(folder);
  ASSERT_EQ(files.size(), 1u);
  bool isLeft = false;
  battles.onLeave = [&] { isLeft = true; };
  int warnings = 0;
  const Log::Listener listener([&](Log::Level level, std::string_view) { warnings += level == Log::Level::Warning; });
  BattleRecord record = ReadBattleRecord(*ReadFile(folder + "/" + files[0]));
  battles.PlayBattleRecord(record);
  ASSERT_TRUE(Until([&] { return battles.battle() && battles.battle()->frameCount() == steps; }));
  battles.Input({.kind = InputKind::kStickExit});  // a replay has its inputs
  EXPECT_EQ(battles.battle()->StateHash(), hash);
  EXPECT_TRUE(Until([&] { return isLeft; }));
  EXPECT_EQ(warnings, 0);
  const auto log = ReadFile(core.folder / "own/Log/debug0.txt");
  ASSERT_TRUE(log);
  EXPECT_EQ(log, ReadFile(core.folder / "own/Log/debug1.txt"));

  // As if the game had changed since.
  ++record.setup.data.randFactor;
  isLeft = false;
  battles.PlayBattleRecord(record);
  EXPECT_TRUE(Until([&] { return isLeft; }));
  EXPECT_EQ(warnings, 1);
}
