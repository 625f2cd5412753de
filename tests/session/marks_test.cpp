#include "asking_player.h"
#include "base/preferences.h"
#include "core/common/time_manager.h"
#include "mark_follower.h"
#include "net/commands/session.h"
#include "player/rules/fight_value.h"
#include "temporary_folder.h"

namespace {
class MarksTest : public AskingPlayer {
 protected:
  // The names of marks that stay although nothing is left to do, and of those that lead to a lower Power.
  std::vector<std::string> FollowAll() {
    std::vector<std::string> worse;
    std::int64_t power = 0;
    std::vector<std::string> stuck = follower_.FollowAll([&](std::string_view last) {
      user_.EnterPlace(player_);
      const std::int64_t before = std::exchange(power, OwnFightValue());
      const bool isChange = last == "gear";  // a rarer piece may break up a set
      if (power < before && !isChange) {
        worse.push_back(Format("{0} lowers the Power from {1} to {2}", last, before, power));
      }
    });
    stuck.insert(stuck.end(), worse.begin(), worse.end());
    return stuck;
  }

  TemporaryFolder folder_;
  Preferences preferences_;
  UserInfoManager user_{folder_.path, preferences_};
  MarkFollower follower_{
      user_, [this](std::string_view command, const auto& request, auto& reply) {
        Caller caller{.id = 1, .now = now_, .player = player_, .own = own_, .world = world_, .players = players_};
        return behaviours_.Run(command, caller, request, reply);
      }};
};
}  // namespace

TEST_F(MarksTest, GoWhenNothingIsLeftToDo) {
  TimeManager::Instance().stopwatch = [] { return 0.0; };
  player_.set_guardianlevel(5);
  Ask<HeartBeat>();
  EXPECT_THAT(FollowAll(), testing::IsEmpty()) << "a new player";

  player_ = GrownPlayer(now_);
  player_.set_guardianlevel(30);
  for (const std::uint32_t slot : {1u, 2u}) {
    WearSkillBookRequest wear;
    wear.set_id(player_.skillbooklist(int(slot) - 1).id()), wear.set_pos(slot);
    Ask<WearSkillBook>(wear);
  }
  EXPECT_THAT(FollowAll(), testing::IsEmpty()) << "one who has everything";
}
