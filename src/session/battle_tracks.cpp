#include "session/battle_tracks.h"

#include <iterator>
#include <map>
#include <string>

#include "base/text.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "session/sdk_interface.h"

namespace {
// The services that count installations know an event by a token, too.
constexpr const char* kToken = "adjust_token";
constexpr const char* kTrackType = "track_type";

bool Counts(const BattleManager& battles) { return !battles.IsReplay() && !battles.battle()->data.inSimulator; }

void TrackAs(const std::string& name) { TrackMgr::SendGameTrackWithParam(name, {{kTrackType, name}}); }

// How far a new player gets, and later the last run of each chapter.
std::string TrackTypeOf(int grade, bool hasWon) {
  constexpr int kRunsOfChapter = 7;
  const int chapter = grade / kRunsOfChapter, place = grade % kRunsOfChapter;
  if (grade == 2) return "Tuto_2";
  if (!hasWon) return {};
  if (grade == 3) return "Tuto_7";
  if (grade == 4) return "Tuto_9";
  if (place == 1 && chapter < 3) return Format("Dungen{0}_Start", chapter + 1);
  return place == 0 ? Format("Dungen{0}_Last_BOSS_End", chapter) : std::string();
}

void TrackRun(const BattleManager& battles) {
  const BattleData& battle = battles.battle()->data;
  const int grade = battle.trialGradeId;
  const bool hasWon = battles.result.hasWin;
  const UserInfoManager& player = User();
  if (hasWon && grade == 1) TrackMgr::SendGameTrackWithParam("af_tutorial_complete", {});
  std::map<std::string, std::string> parameters{{"Grade", std::to_string(grade)},
                                                {"Stage", std::to_string(battle.run.stageIndex)},
                                                {"Result", hasWon ? "True" : "False"},
                                                {"Level", std::to_string(player.guardianData.guardianLevel)},
                                                {"UserId", std::to_string(player.playerInfo.id)},
                                                {kTrackType, TrackTypeOf(grade, hasWon)}};
  constexpr const char* kTokens[] = {"bqwezd", "fjmuvc", "y7snkg"};  // of the first runs
  if (grade >= 1 && grade <= int(std::size(kTokens))) parameters[kToken] = kTokens[grade - 1];
  TrackMgr::SendGameTrackWithParam("af_level_achieved", parameters);
}
}  // namespace

void BattleTracks::Begin(const BattleManager& battles) {
  if (Counts(battles) && battles.battleType() == BattleType::BT_GUIDE_PVE)
    TrackMgr::SendGameTrackWithParam("af_tutorial_begin", {});
}

void BattleTracks::RoomDone(const BattleManager& battles) {
  if (!Counts(battles)) return;
  const BattleData& battle = battles.battle()->data;
  const bool isNew = User().bestRun.grade <= 1;
  if (isNew) TrackAs("Tuto_" + std::to_string(battle.run.stageIndex));
  if (battle.trialGradeId == 2 && battle.run.stageIndex == 3)
    TrackMgr::SendGameTrackWithParam("Tuto_", {{kTrackType, "Tuto_5"}});
}

void BattleTracks::End(const BattleManager& battles) {
  switch (battles.battleType()) {
    case BattleType::BT_GUIDE_PVE:
      return TrackMgr::SendGameTrackWithParam(
          "af_first_battle_end",
          {{"UserId", std::to_string(User().playerInfo.id)}, {kToken, "r5tyx1"}, {kTrackType, "Novice_Boss_clear"}});
    case BattleType::BT_DAILY_PVE:
      return TrackAs("Daily_Dungen_End");
    case BattleType::BT_SPACE_TOWER:
      return TrackAs("Uju_Dugen1_End");
    case BattleType::BT_SURVIVE_ROGUE:
      return TrackAs("Uju_Dugen2_End");
    case BattleType::BT_ROGUE_PVE:
      return TrackRun(battles);
    default:
      return;
  }
}
