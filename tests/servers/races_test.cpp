#include <set>

#include "asking_player.h"
#include "config/marks/fightracetask.h"
#include "config/tables/battlearenaseason.h"
#include "config/tables/themeracesup.h"
#include "net/commands/race.h"
#include "net/commands/social.h"
#include "net/messages/race.pb.h"
#include "net/messages/social.pb.h"

class RacesTest : public AskingPlayer {
 protected:
  // What the mails about rankings bring that nobody has read yet.
  std::vector<std::uint32_t> DiamondsMailed() {
    MailGetRequest all;
    all.set_isall(true);
    MailGetResponse mails;
    Ask<MailGet>(all, mails);
    std::vector<std::uint32_t> diamonds;
    for (const Messages::Mail& mail : mails.maillist()) {
      if (mail.tplid() == 8) diamonds.push_back(mail.itemlist(0).count());
    }
    return diamonds;
  }
};

TEST_F(RacesTest, WhoBeatsADefenceTakesItsRank) {
  BattleArenaGetInfoResponse before;
  Ask<BattleArenaGetInfo>({}, before);
  EXPECT_EQ(before.myrank().rank(), 0u) << "nobody has a place before he fights";
  EXPECT_EQ(ConfigUtility::GetBattlearenaseasonData(before.seasonid())->seasonStartTime, "2026-10-1");

  BattleArenaGetEnemyResponse enemies;
  Ask<BattleArenaGetEnemy>({}, enemies);
  const auto& best = enemies.enemylist(0);
  BattleArenaFightRequest fight;
  fight.set_score(best.stageinfo().score() + 1);
  EXPECT_EQ(Ask<BattleArenaFight>(fight), ERR_BATTLE_ARENA_NOT_FIGNT_ENEMY);
  BattleArenaChooseEnemyRequest choice;
  choice.set_uid(best.user().id());
  EXPECT_EQ(Ask<BattleArenaChooseEnemy>(choice), SUCCESSED);
  BattleArenaFightResponse judged;
  EXPECT_EQ(Ask<BattleArenaFight>(fight, judged), SUCCESSED);
  EXPECT_TRUE(judged.record().iswin());
  EXPECT_EQ(judged.record().rank(), 1u);
  EXPECT_GT(judged.max_rank_reward_size(), 0) << "for a place that was never reached before";

  BattleArenaGetInfoResponse after;
  Ask<BattleArenaGetInfo>({}, after);
  EXPECT_EQ(after.fightcount(), before.fightcount() - 1);
  EXPECT_EQ(after.ranklist(1).role().id(), best.user().id());
  now_ += 14400;
  Ask<BattleArenaGetInfo>({}, after);
  EXPECT_EQ(after.fightcount(), before.fightcount()) << "attacks come back";

  JsonValue records;
  ReadJson(own_.Write(), records);
  records.Set("ArenaFight", JsonValue::Object{{"bestRank", 1}, {"ownBest", int(fight.score())}});  // no "isFighter" yet
  own_.Read(records);
  EXPECT_TRUE(DiamondsMailed().empty());
  const auto hasTaskMark = [this] { return player_.tips()[std::size_t(Marks::FightRaceTask)] != 0; };
  EXPECT_TRUE(hasTaskMark());
  now_ += 7 * 86400;
  EXPECT_EQ(DiamondsMailed(), std::vector{400u}) << "of the first place";
  EXPECT_FALSE(hasTaskMark()) << "for tasks that are gone";
  Ask<BattleArenaGetInfo>({}, after);
  EXPECT_EQ(after.myrank().rank(), before.myrank().rank()) << "each week begins anew";
  Ask<BattleArenaChooseEnemy>(choice);
  Ask<BattleArenaFight>(fight, judged);
  EXPECT_FALSE(judged.record().iswin()) << "the others have trained";
  fight.set_score(2 * fight.score());
  Ask<BattleArenaChooseEnemy>(choice);
  Ask<BattleArenaFight>(fight, judged);
  EXPECT_EQ(judged.record().rank(), 1u);
  EXPECT_EQ(judged.max_rank_reward_size(), 0);

  now_ += 7 * 86400;
  Ask<BattleArenaGetInfo>({}, after);
  now_ += 7 * 86400;
  EXPECT_EQ(DiamondsMailed(), std::vector{400u}) << "of the week before: who only looked has earned nothing";
}

TEST_F(RacesTest, ADefenceCountsOnceItWasWon) {
  BattleArenaSaveDefendRequest save;
  save.set_score(700);
  EXPECT_EQ(Ask<BattleArenaSaveDefend>(save), ERR_BATTLE_ARENA_SET_DEFEND_FIRST);
  BattleArenaSetDefendRequest defence;
  defence.set_tplid(3);
  EXPECT_EQ(Ask<BattleArenaSetDefend>(defence), ERR_BATTLE_ARENA_INVALID_DEFEND) << "for grown players";
  defence.set_tplid(1);
  for (const std::uint32_t buff : {1u, 2u, 3u}) defence.add_bufflist(buff);
  EXPECT_EQ(Ask<BattleArenaSetDefend>(defence), ERR_BATTLE_ARENA_DEFEND_BUFF_LIMIT);
  defence.mutable_bufflist()->RemoveLast();
  EXPECT_EQ(Ask<BattleArenaSetDefend>(defence), SUCCESSED);
  BattleArenaSaveDefendResponse saved;
  EXPECT_EQ(Ask<BattleArenaSaveDefend>(save, saved), SUCCESSED);
  EXPECT_EQ(saved.mystageinfo().score(), 700u);
  EXPECT_EQ(Ask<BattleArenaSaveDefend>(save), ERR_BATTLE_ARENA_SET_DEFEND_FIRST) << "once for each test";

  // Others try it, but not those who stand above.
  BattleArenaGetRecordsResponse records;
  const auto fightsOn = [&](int days) {
    for (int day = 0; day < days; ++day, now_ += 86400) Ask<BattleArenaGetRecords>({}, records);
    return records.recordlist_size();
  };
  EXPECT_EQ(fightsOn(2), 0);
  BattleArenaGetEnemyResponse enemies;
  Ask<BattleArenaGetEnemy>({}, enemies);
  BattleArenaChooseEnemyRequest choice;
  choice.set_uid(enemies.enemylist(0).user().id());
  Ask<BattleArenaChooseEnemy>(choice);
  BattleArenaFightRequest fight;
  fight.set_score(1000);
  ASSERT_EQ(Ask<BattleArenaFight>(fight), SUCCESSED);
  std::uint32_t rank = 1;
  ASSERT_GT(fightsOn(3), 2);
  for (const Messages::BattleArenaRecord& record : records.recordlist()) {
    if (record.type() == 0) continue;
    rank += record.iswin() ? 0 : 1;
    EXPECT_EQ(record.iswin(), record.fightscore() <= 700);
    EXPECT_EQ(record.rank(), rank);
  }
}

TEST_F(RacesTest, WhoOnlyDefendsHasAPlaceAndItsReward) {
  BattleArenaSetDefendRequest defence;
  defence.set_tplid(1);
  ASSERT_EQ(Ask<BattleArenaSetDefend>(defence), SUCCESSED);
  BattleArenaSaveDefendRequest save;
  save.set_score(700);
  ASSERT_EQ(Ask<BattleArenaSaveDefend>(save), SUCCESSED);
  now_ += 7 * 86400;
  EXPECT_EQ(DiamondsMailed().size(), 1u);
}

TEST_F(RacesTest, SuppliesAreAllSeenInTurn) {
  std::set<int> missing;
  for (const ThemeracesupData& row : GetConfigDic<ThemeracesupData>()) missing.insert(row.id);
  for (const std::uint32_t race : {1, 2}) {
    ThemeRaceOpenGradeRequest open;
    open.set_roleid(2);
    ThemeRaceOpenGradeResponse opened;
    ASSERT_EQ(Ask<ThemeRaceOpenGrade>(open, opened), SUCCESSED) << race;
    for (const std::uint32_t id : opened.suplist()) missing.erase(int(id));
    ThemeStageDumpLayerRequest last;
    last.set_layer(2);
    ThemeStageDumpLayerResponse dumped;
    ASSERT_EQ(Ask<ThemeStageDumpLayer>(last, dumped), SUCCESSED);
    EXPECT_TRUE(dumped.suplist().empty()) << "nobody takes anything there";
    ThemeRaceStageCompleteRequest won;
    won.set_iswin(true);
    ASSERT_EQ(Ask<ThemeRaceStageComplete>(won), SUCCESSED);
    ThemeRaceFightStageRequest next;
    next.set_stageindex(1);
    ThemeRaceFightStageResponse begun;
    ASSERT_EQ(Ask<ThemeRaceFightStage>(next, begun), SUCCESSED);
    for (const std::uint32_t id : begun.suplist()) missing.erase(int(id));
    ASSERT_EQ(Ask<ThemeRaceGiveUp>(), SUCCESSED);
  }
  EXPECT_TRUE(missing.empty()) << *missing.begin();
}

TEST_F(RacesTest, ARaceOpensTheNextGradeWithItsLastStage) {
  const auto info = [this] {
    ThemeRaceGetInfoResponse reply;
    Ask<ThemeRaceGetInfo>({}, reply);
    return reply;
  };
  EXPECT_EQ(info().farstage(), -1);
  ThemeRaceOpenGradeRequest open;
  open.set_roleid(2);
  open.set_grade(1);
  EXPECT_EQ(Ask<ThemeRaceOpenGrade>(open), ERR_THEME_RACE_GRADE) << "after the first";
  open.set_grade(0);
  ThemeRaceOpenGradeResponse opened;
  ASSERT_EQ(Ask<ThemeRaceOpenGrade>(open, opened), SUCCESSED);
  ThemeStageDumpLayerSupRequest supply;
  supply.set_choose(opened.suplist(0));
  EXPECT_EQ(Ask<ThemeStageDumpLayerSup>(supply), SUCCESSED);
  EXPECT_EQ(Ask<ThemeStageDumpLayerSup>(supply), ERR_THEME_RACE_NOT_SUP_LAYER);
  EXPECT_EQ(info().themeraceplayer().bagitem_size(), 1);

  ThemeRaceStageCompleteRequest won;
  won.set_iswin(true);
  won.set_lefttime(100);
  ThemeRaceStageCompleteResponse score;
  ASSERT_EQ(Ask<ThemeRaceStageComplete>(won, score), SUCCESSED);
  EXPECT_EQ(score.score(), 1000u);
  EXPECT_EQ(Ask<ThemeRaceStageComplete>(won), ERR_THEME_RACE_STAGE_INDEX) << "each fight counts once";
  ThemeRaceFightStageRequest next;
  next.set_stageindex(1);
  ThemeRaceFightStageResponse begun;
  ASSERT_EQ(Ask<ThemeRaceFightStage>(next, begun), SUCCESSED);
  supply.set_choose(begun.suplist(0));
  ASSERT_EQ(Ask<ThemeStageDumpLayerSup>(supply), SUCCESSED);
  ASSERT_EQ(Ask<ThemeRaceStageComplete>(), SUCCESSED);
  EXPECT_EQ(info().themeraceplayer().bagitem_size(), 1) << "who lost has what he came with";

  ASSERT_EQ(Ask<ThemeRaceFightStage>(next), SUCCESSED);
  JsonValue records;
  ReadJson(own_.Write(), records);
  records.Set("RaceFight", JsonValue::Object{{"stage", 1}});
  own_.Read(records);
  ASSERT_EQ(Ask<ThemeRaceStageComplete>(), SUCCESSED);
  EXPECT_EQ(info().themeraceplayer().bagitem_size(), 1) << "also where an older version kept his race";
  ASSERT_EQ(Ask<ThemeRaceFightStage>(next), SUCCESSED);
  ASSERT_EQ(Ask<ThemeRaceStageComplete>(won), SUCCESSED);
  EXPECT_EQ(info().grademax(), 0) << "the first grade is done";
  EXPECT_FALSE(info().has_themeraceplayer());

  ThemeRaceGetTaskRewardRequest task;
  task.set_tplid(1);
  EXPECT_EQ(Ask<ThemeRaceGetTaskReward>(task), SUCCESSED);
  EXPECT_EQ(Ask<ThemeRaceGetTaskReward>(task), ERR_STAGE_TASK_HAS_REWARD);

  now_ += 7 * 86400;
  EXPECT_EQ(DiamondsMailed().size(), 1u);
  EXPECT_EQ(info().scorerecordlist_size(), 0) << "of another week";
  EXPECT_EQ(info().grademax(), 0);
  own_.Of<ThemeRaceGetInfoResponse>().set_grademax(1);
  open.set_grade(2);
  EXPECT_EQ(Ask<ThemeRaceOpenGrade>(open), ERR_THEME_RACE_GRADE) << "the last one is done";
}
