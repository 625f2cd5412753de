#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include <google/protobuf/repeated_field.h>

#include "battle/data/build/theme_race_build.h"
#include "config/enums/raceseasonstate.h"
#include "config/enums/themeracefightstate.h"
#include "net/activity_records.h"
#include "player/player_info.h"

namespace Messages {
class BattleArenaGetInfoResponse;
class BattleArenaRecord;
class BattleArenaStageInfo;
class Rank;
class ScoreRecord;
class ThemeRaceGetInfoResponse;
}  // namespace Messages

// What a theme race and the arena have in common: seasons of weeks in which players fight for a rank. Times are server
// seconds, 0 for none. Both are empty until their screen asks for them.
struct RaceSeason {
  struct RankInfo {
    explicit RankInfo(const Messages::Rank& record);

    UserInfo user;
    std::uint32_t rank = 0;
    std::uint64_t score = 0;
    ActivityRankGetJson look;
  };

  RaceSeasonState seasonState{};
  std::int32_t seasonTplId = 0;
  std::int32_t timeLineTplId = 0;  // of the week
  std::uint64_t nextSeasonTime = 0;
  std::uint64_t nextWeekTime = 0;
  std::uint64_t weekEndTime = 0;
  std::int32_t fightCount = 0;  // fights left
  std::uint64_t fightCountRecoverTime = 0;
  std::int32_t rank = 0;
  std::int32_t score = 0;
  std::vector<RankInfo> rankInfoList;

 protected:
  template <class Reply>
  void ReadSeason(const Reply& reply);
};

struct ThemeRaceInfo : RaceSeason {
  struct ThemeRaceLevelInfo {
    std::int32_t gradeIndex = 0, levelIndex = 0;
    std::int32_t score = 0;
  };
  using ScoreRecords = google::protobuf::RepeatedPtrField<Messages::ScoreRecord>;
  static std::vector<ThemeRaceLevelInfo> LevelInfos(const ScoreRecords& records);
  struct Revives {
    std::int32_t type = 0, count = 0;
  };
  void InitData(const Messages::ThemeRaceGetInfoResponse& reply);

  ThemeRaceFightState fightState{};
  std::vector<ThemeRaceLevelInfo> levelInfoList;
  std::int32_t finishLv = 0;  // the highest grade that was finished
  std::int32_t curFightStage = 0;
  std::int32_t curFightLayer = 0;
  std::vector<Revives> reviveTimes;
  std::uint32_t costTime = 0;              // of the stage that was left
  std::string fightJsonData;               // of the hero in it
  std::int32_t roleId = 0;                 // row of themeRaceRole
  std::vector<ThemeRaceBagItem> bagItems;  // what the player took on the way

  // Set by the screens: the hero with what it took, and the supplies that the next layer offers.
  std::optional<BattlePlayerData> battlePlayerData;
  std::vector<std::int32_t> supIdList;

  int GetCurrentRoundScore(int grade) const;
  ThemeRaceLevelInfo GetLevelInfo(int grade, int level) const;  // with score 0 where there is none
};

// A stage of the arena that its player defends.
struct DefendedStage {
  DefendedStage() = default;
  explicit DefendedStage(const Messages::BattleArenaStageInfo& record);

  std::int32_t tplId = 0;  // row of battleArenaStage
  std::int32_t score = 0;
  std::vector<std::int32_t> mapFixTplIds;  // map buffs
};

struct FightRaceInfo : RaceSeason {
  // An attack, of the player or on him.
  struct Fight {
    explicit Fight(const Messages::BattleArenaRecord& record);

    std::uint32_t type = 0;
    std::int32_t rank = 0, rankChange = 0;  // the player's own
    UserInfo other;
    DefendedStage stage;  // that was attacked
    std::int32_t score = 0;
    bool isWin = false;
  };

  void InitData(const Messages::BattleArenaGetInfoResponse& reply);

  DefendedStage stage;  // the player's own
};

ThemeRaceInfo& OwnThemeRace();
FightRaceInfo& OwnArena();
