/*
 * Copies the server's replies about the theme race and the arena into structs for the screens.
 * Both InitData methods start with the shared ReadSeason and then set what their replies name
 * differently or hold alone, such as the recovery time and the score. The score queries of the
 * theme race work on the list that its InitData fills.
 */
#include "player/models/race_season.h"

#include <algorithm>

#include "net/messages/race.pb.h"
#include "player/rules/races.h"
#include "player/user_info_manager.h"

RaceSeason::RankInfo::RankInfo(const Messages::Rank& record)
    : user(ToUserInfo(record.role())), rank(record.rank()), score(record.value()) {
  // The look arrives as JSON text inside the record and is parsed once, here.
  ReadJson(record.meta(), look);
}

// A template because the two replies are separate message types that merely share these getters.
// Its callers are in this file, so the definition can stay here.
template <class Reply>
void RaceSeason::ReadSeason(const Reply& reply) {
  seasonState = static_cast<RaceSeasonState>(reply.timestate());
  seasonTplId = reply.seasonid();
  timeLineTplId = reply.raceid();
  nextSeasonTime = reply.nextseasontime();
  nextWeekTime = reply.nextracetime();
  weekEndTime = reply.pausetime();
  fightCount = static_cast<int>(reply.fightcount());
  rank = static_cast<int>(reply.myrank().rank());
  rankInfoList = std::vector<RankInfo>(reply.ranklist().begin(), reply.ranklist().end());
}

void ThemeRaceInfo::InitData(const Messages::ThemeRaceGetInfoResponse& reply) {
  ReadSeason(reply);
  fightCountRecoverTime = reply.refightcountcd();
  score = static_cast<int>(reply.myrank().value());

  fightState = static_cast<ThemeRaceFightState>(reply.buttonstate());
  levelInfoList = LevelInfos(reply.scorerecordlist());
  finishLv = reply.grademax();
  // One past the reply's value: a farstage of 4 gives stage 5.
  curFightStage = reply.farstage() + 1;
  // A negative fightstage means layer 1, whatever fightlayer says: -1 with layer 7 still gives 1.
  curFightLayer = reply.fightstage() < 0 ? 1 : static_cast<int>(reply.fightlayer());
  reviveTimes.clear();
  for (const Messages::ReviveTimes& record : reply.revivetimes()) {
    reviveTimes.push_back({static_cast<int>(record.type()), static_cast<int>(record.count())});
  }
  costTime = reply.costtime();
  fightJsonData = reply.fightparam();
  roleId = static_cast<int>(reply.themeraceplayer().roleid());
  bagItems = ToBagItems(reply.themeraceplayer().bagitem());
}

std::vector<ThemeRaceInfo::ThemeRaceLevelInfo> ThemeRaceInfo::LevelInfos(const ScoreRecords& records) {
  std::vector<ThemeRaceLevelInfo> levels;
  for (const Messages::ScoreRecord& record : records) {
    levels.push_back(
        {static_cast<int>(record.grade()), static_cast<int>(record.stage()), static_cast<int>(record.score())});
  }
  return levels;
}

int ThemeRaceInfo::GetCurrentRoundScore(int grade) const {
  int sum = 0;
  // With scores 100 and 150 in grade 2 and 300 in grade 3, grade 2 gives 250. A grade without
  // records gives 0.
  for (const ThemeRaceLevelInfo& level : levelInfoList) sum += level.gradeIndex == grade ? level.score : 0;
  return sum;
}

ThemeRaceInfo::ThemeRaceLevelInfo ThemeRaceInfo::GetLevelInfo(int grade, int level) const {
  const auto found = std::ranges::find_if(levelInfoList, [&](const ThemeRaceLevelInfo& info) {
    return info.gradeIndex == grade && info.levelIndex == level;
  });
  // The substitute carries the grade and level that were asked for, so callers needn't handle a
  // missing record.
  return found == levelInfoList.end() ? ThemeRaceLevelInfo{grade, level, 0} : *found;
}

DefendedStage::DefendedStage(const Messages::BattleArenaStageInfo& record)
    : tplId(static_cast<int>(record.tplid())),
      score(static_cast<int>(record.score())),
      mapFixTplIds(record.bufflist().begin(), record.bufflist().end()) {}

FightRaceInfo::Fight::Fight(const Messages::BattleArenaRecord& record)
    : type(record.type()),
      rank(static_cast<int>(record.rank())),
      rankChange(record.rankchange()),
      other(ToUserInfo(record.other())),
      stage(record.stageinfo()),
      score(static_cast<int>(record.fightscore())),
      isWin(record.iswin()) {}

void FightRaceInfo::InitData(const Messages::BattleArenaGetInfoResponse& reply) {
  ReadSeason(reply);
  fightCountRecoverTime = reply.nextrecounttime();
  stage = DefendedStage(reply.mystageinfo());
  // The arena's score is that of the defended stage, while the theme race takes its own from the
  // player's rank record.
  score = stage.score;
}
