#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/message_bus.h"
#include "base/messages/activitymsg.h"
#include "base/messages/globalmsg.h"
#include "base/preferences.h"
#include "config/marks/signin.h"
#include "config_tables.h"
#include "core/common/screen_info.h"
#include "core/common/screens/chargeactivityview.h"
#include "core/common/screens/mainactivityview.h"
#include "core/common/screens/signinview.h"
#include "core/common/screens/timegiftactivityview.h"
#include "core/common/time_manager.h"
#include "net/messages/race.pb.h"
#include "net/messages/session.pb.h"
#include "net/messages/trial.pb.h"
#include "player/models/activity_model.h"
#include "player/models/building_model.h"
#include "player/models/entry_popups.h"
#include "player/models/lottery_pools.h"
#include "player/models/race_season.h"
#include "player/models/space_tower.h"
#include "player/models/trial_info.h"
#include "player/models/wild_boss.h"
#include "player/notify_times.h"
#include "player/rules/main_rogue.h"
#include "player/user_info_manager.h"
#include "temporary_folder.h"

namespace {
constexpr std::int64_t kWednesday = 1'000'000'000 - 1'000'000'000 % 86400 + 10 * 86400 + 12 * 3600;

class ModelsTest : public testing::Test, public Owner {
 protected:
  ModelsTest() {
    UseTables({
        {"gameArg",
         R"({"dataList":[{"id":2,"arg":"200000003,1|360"},{"id":6,"arg":"5:00"},{"id":12,"arg":"3|x"},{"id":71,"arg":"1,2"},
          {"id":78,"arg":"2"}]})"},
        {"mainRogueArg", R"({"dataList":[{"id":29,"arg":"3"}]})"},
        {"item", R"({"dataList":[{"id":200000003,"type":2}]})"},
        {"vip", R"({"dataList":[{"id":0},{"id":1,"keyTrialTimes":1,"rushTimes":2}]})"},
        {"runeArg", R"({"dataList":[{"id":1,"arg":"1"},{"id":2,"arg":"1"},{"id":3,"arg":"9"},{"id":5,"arg":"20"},
          {"id":6,"arg":"4,4"},{"id":7,"arg":"4,4"},{"id":8,"arg":"3,3"}]})"},
        {"dailyTrial", R"({"dataList":[{"id":1,"defaultTimes":3},{"id":2,"defaultTimes":2}]})"},
        {"activity", R"({"dataList":[{"id":1,"UiType":1,"UiSort":2},{"id":2,"UiType":1,"UiSort":1},{"id":3,"UiType":3},
          {"id":4,"UiType":4}]})"},
        {"mainRogue", R"({"dataList":[{"id":1,"rushUnlock":"1,5"},{"id":2,"rushUnlock":"2,5"}]})"},
        {"spaceTowerMain",
         R"({"dataList":[{"id":1,"preMain":"2,5"},{"id":2},{"id":3,"typeArg":"01-09-01-05-00,01-09-08-05-00"},
          {"id":4,"typeArg":"01-10-01-05-00,01-10-08-05-00"}]})"},
        {"spaceTowerStage", R"({"dataList":[{"id":11,"groupId":1,"sort":1},{"id":12,"groupId":1,"sort":2}]})"},
        {"spaceTowerStar", R"({"dataList":[{"id":1,"groupId":1,"needStar":2},{"id":2,"groupId":1,"needStar":3}]})"},
    });
    TimeManager::Instance().stopwatch = [this] { return now; };
    login.set_servertime(kWednesday);
    update.set_guardianlevel(-1), update.set_guardiangrade(-1), update.set_guildid(-1), update.set_noticeshowtime(-1);
    update.set_chatbanendtime(-1), update.set_roguerecordgrade(-1), update.set_roguerecordstage(-1);
    update.set_warriorcurgroupid(-1), update.set_warriorcursort(-1);
  }
  ~ModelsTest() { ConfigManager::Instance().SetSource({}); }

  void Open(int activity) { login.add_activitylist()->set_tplid(activity); }
  void OnMark() { ++marks; }
  void OnDay() { hasGift = !user.vipDailySign; }

  double now = 0;
  int marks = 0;
  bool hasGift = false;  // as a screen sees it that hears of the new day
  TemporaryFolder folder;
  Preferences preferences;
  UserInfoManager user{folder.path, preferences};
  Messages::EnterPlaceResponse login;
  Messages::PlayerAttrUpdate update;
  MessageManager::Subscription marked{MessageManager::Instance(), ActivityMsg::ActivityRedSignUpdate::kId,
                                      Bind<&ModelsTest::OnMark>(this)};
  MessageManager::Subscription day{MessageManager::Instance(), GlobalMsg::DailyRefresh::kId,
                                   Bind<&ModelsTest::OnDay>(this)};
};
}  // namespace

TEST_F(ModelsTest, ANewDayGivesEntriesBack) {
  const auto enter = [this](std::uint32_t trial, std::uint32_t times) {
    auto& entered = *login.add_dailycountinfo();
    entered.set_subtype(trial), entered.set_curcount(times);
  };
  enter(1, 2);
  login.add_keytrialcount()->set_count(3);
  login.add_dailytrialaddbuycount()->set_addcount(2);
  login.set_viplevel(1);
  user.EnterPlace(login);
  EXPECT_EQ(OwnTrials().GetDailyTrialTime(1), 1);
  EXPECT_EQ(OwnTrials().GetDailyTrialTime(2), 0);
  EXPECT_EQ(OwnTrials().propTrialFreeTimes, 0);
  EXPECT_EQ(OwnTrials().AdSweepsLeft(1), 5);
  EXPECT_EQ(user.playerInfo.mainTrialBuyCount.at(0).addCount, 2);
  OwnTrials().SetDailyTrialTime(2, 9);
  user.powerBuyCount = 4;

  update.set_isdailyrefresh(true);
  user.SynchronizationServerData(update);
  EXPECT_EQ(OwnTrials().GetDailyTrialTime(1), 3);
  EXPECT_EQ(OwnTrials().GetDailyTrialTime(2), 9) << "bought entries stay";
  EXPECT_EQ(OwnTrials().propTrialFreeTimes, 3) << "it is Wednesday";
  EXPECT_EQ(user.powerBuyCount, 0u);
  OwnTrials().PropFreeTimesConsume(2);
  now += 86400;
  user.SynchronizationServerData(update);
  EXPECT_EQ(OwnTrials().propTrialFreeTimes, 1) << "once a week";
}

TEST_F(ModelsTest, ScreensHearOfANewDayWhenAllOfItIsThere) {
  user.EnterPlace(login);
  user.SynchronizationServerData(update);
  EXPECT_TRUE(user.vipDailySign) << "the gift was taken";
  update.set_isdailyrefresh(true), update.set_vipdailyflag(true);
  user.SynchronizationServerData(update);
  EXPECT_TRUE(hasGift);
}

TEST_F(ModelsTest, NotificationsFollowWhatWasDoneSinceTheLogin) {
  constexpr std::uint64_t kAtLogin = kWednesday + 50;
  login.set_idelsmelternextdotime(kAtLogin), login.set_lotteryfreetime(kAtLogin);
  user.EnterPlace(login);
  EXPECT_EQ(NotifyTimes::GetIdleSmelterTime(), kAtLogin);
  EXPECT_EQ(NotifyTimes::GetLotteryFreeTime(), kAtLogin);

  OwnLotteryPools().pools = {{.tplId = 2, .freeTime = 7}, {.tplId = 1, .freeTime = kAtLogin + 9}};
  EXPECT_EQ(NotifyTimes::GetLotteryFreeTime(), kAtLogin + 9);
  OwnBuildings().smelterHallDatas = {{.tplId = 1, .smelterList = {{1, kWednesday - 5}, {2, kWednesday + 300}}},
                                     {.tplId = 2, .smelterList = {{1, kWednesday + 200}}}};
  EXPECT_EQ(NotifyTimes::GetIdleSmelterTime(), kWednesday + 200);
  now = 400;
  EXPECT_EQ(NotifyTimes::GetIdleSmelterTime(), 0) << "all are done";
}

TEST_F(ModelsTest, ActivitiesTellOfTheirMarks) {
  Open(1), Open(2), Open(99);
  user.EnterPlace(login);
  const auto main = OwnActivities().GetActivitySourcesByType(ActivityType::Main);
  ASSERT_EQ(main.size(), 2u);
  EXPECT_EQ(main[0]->tplId, 2);
  const Weak<ActivitySource> gone = main[0];

  auto& tip = *update.add_activitytips();
  tip.set_tplid(1), tip.set_istip(true);
  user.SynchronizationServerData(update);
  EXPECT_EQ(marks, 1);
  update.add_delactivitylist(2);
  user.SynchronizationServerData(update);
  EXPECT_EQ(marks, 1) << "with marks, only their change is told";
  EXPECT_FALSE(gone);
  update.clear_activitytips(), update.clear_delactivitylist();
  update.add_addactivitylist()->set_tplid(3);
  user.SynchronizationServerData(update);
  EXPECT_EQ(marks, 2);
}

TEST_F(ModelsTest, OneScreenOpensByItselfInTheLobby) {
  Open(1), Open(3), Open(4);
  login.set_tips(std::string(14, '\1'));
  preferences.SetText("LastTimeToMainActivity", "damaged"), preferences.SetText("TimeGiftActivityIDs", "[4");
  const auto next = [] { return OwnEntryPopups().Choose().value_or(kNoScreen); };
  user.EnterPlace(login);
  EXPECT_EQ(next(), kNoScreen) << "not before its stage";
  user.bestRun = {1, 2};
  EXPECT_EQ(next(), Screens::ChargeActivityView::kType);
  OwnEntryPopups().ChargeActivityShown();
  EXPECT_EQ(next(), Screens::TimeGiftActivityView::kType);
  user.SynchronizationServerData(update);
  EXPECT_EQ(next(), Screens::SignInView::kType) << "the gift is known now";
  user.SetRedTip(Marks::SignIn, false);
  EXPECT_EQ(next(), Screens::MainActivityView::kType);
  OwnEntryPopups().MainActivityShown();
  EXPECT_EQ(next(), kNoScreen);
  now += 86400;
  EXPECT_EQ(next(), Screens::MainActivityView::kType);
}

TEST_F(ModelsTest, TheNextPlayerGetsNothingOfTheLastOne) {
  preferences.SetInt("ChargeActivityHadPopup", 1);
  login.mutable_roguerecord()->set_grade(1), login.mutable_roguerecord()->set_stage(2);
  const Messages::EnterPlaceResponse next = login;
  Open(4);
  auto& frame = *login.add_headframelist();
  frame.set_tplid(7), frame.set_iswear(true);
  user.EnterPlace(login);
  EXPECT_EQ(OwnEntryPopups().Choose(), Screens::TimeGiftActivityView::kType);
  EXPECT_EQ(user.playerInfo.framePic, 7);
  user.EnterPlace(next);
  EXPECT_EQ(OwnEntryPopups().Choose(), std::nullopt);
  EXPECT_EQ(user.playerInfo.framePic, 0);
}

TEST_F(ModelsTest, TrialsKeepTheLatestRecord) {
  Messages::GetTrialInfoResponse reply;
  Messages::Trial& trial = *reply.add_triallist();
  trial.set_type(static_cast<std::uint32_t>(TrialType::Daily));
  Messages::TrialCommon& record = *trial.add_trialinfolist();
  record.set_subtype(5), record.set_curindex(2), record.set_tplid(1);
  for (const std::uint32_t index : {3u, 1u, 2u}) record.add_mapinfo()->set_index(index);
  for (const std::uint32_t score : {10u, 30u}) {
    auto& entry = *record.add_scorelist();
    entry.set_mapindex(1), entry.set_score(score);
  }
  OwnTrials().TrialOpen(reply.triallist());
  record.set_tplid(2);
  OwnTrials().TrialOpen(reply.triallist());

  const TrialStruct* known = OwnTrials().GetTrialStruct(TrialType::Daily);
  ASSERT_TRUE(known);
  EXPECT_EQ(known->tplId, 2);
  EXPECT_EQ(known->maxTrialMapId(), 3);
  EXPECT_EQ(known->TotalScore(), 30);
  EXPECT_TRUE(known->trialMapInfos[0].hasPass);
  EXPECT_TRUE(known->trialMapInfos[1].hasSupply) << "the player stands there";
  EXPECT_FALSE(known->trialMapInfos[2].hasSupply);
  OwnTrials().SettleTrial(TrialType::Daily, 5);
  EXPECT_FALSE(OwnTrials().GetTrialStruct(TrialType::Daily));

  Messages::DailyTrialStar& won = *update.add_dailytrialstarlist();
  for (const std::uint32_t group : {1u, 2u}) {
    won.set_subtype(group), won.set_level(1), won.add_starlist(group);
    OwnTrials().Update(update);
  }
  EXPECT_THAT(OwnTrials().StarsOf(1, 1), testing::ElementsAre(1u));
}

TEST_F(ModelsTest, TowersOpenBehindTheirStageAndInTheirTime) {
  user.EnterPlace(login);
  SpaceTowerDataCore towers;
  const struct {
    int tower;
    MainLine best;
    LockState lock;
  } kCases[] = {{1, {2, 5}, LockState::MainLineLock},
                {1, {2, 6}, LockState::Unlock},
                {2, {}, LockState::Unlock},
                {3, {}, LockState::OutTimeLock},
                {4, {}, LockState::TimeLock}};
  for (const auto& each : kCases) EXPECT_EQ(towers.Find(each.tower)->Lock(each.best), each.lock) << each.tower;

  Messages::GetSpaceTowerInfoResponse reply;
  auto& tower = *reply.add_towerlist();
  tower.set_tplid(1), tower.set_progress(2), tower.add_starreward(2);
  auto& stars = *reply.add_starlist();
  stars.set_stageid(11);
  for (const std::uint32_t star : {1u, 0u, 3u}) stars.add_starlist(star);
  towers.Setup(reply);
  EXPECT_TRUE(towers.Find(1)->stageDatas[0].passed);
  EXPECT_FALSE(towers.Find(1)->stageDatas[1].passed);
  EXPECT_FALSE(towers.Find(1)->HasReward()) << "two stars, and their reward was taken";
}

TEST_F(ModelsTest, WildBossesAreSearchedWhereThePlayerCanSweep) {
  const struct {
    MainLine best;
    int grade;
    bool canSweep;
  } kCases[] = {{{}, 1, false}, {{1, 2}, 1, false}, {{2, 4}, 1, true}, {{2, 5}, 2, true}};
  for (const auto& each : kCases) {
    user.bestRun = each.best;
    EXPECT_EQ(MainRogue::LastSwept()->id, each.grade);
    EXPECT_EQ(MainRogue::CanSweep(*MainRogue::LastSwept()), each.canSweep);
  }

  user.EnterPlace(login);
  update.add_wildbosslist()->set_grade(2);
  user.SynchronizationServerData(update);
  EXPECT_FALSE(OwnWildBoss().initialized) << "not before the next login";
}

TEST_F(ModelsTest, ARaceGoesOnWhereItWasLeft) {
  Messages::ThemeRaceGetInfoResponse reply;
  reply.set_fightstage(-1), reply.set_fightlayer(4);
  const struct { std::uint32_t grade, stage, score; } kScores[] = {{1, 1, 30}, {1, 2, 20}, {2, 1, 50}};
  for (const auto& each : kScores) {
    Messages::ScoreRecord& record = *reply.add_scorerecordlist();
    record.set_grade(each.grade), record.set_stage(each.stage), record.set_score(each.score);
  }
  reply.add_ranklist()->mutable_role()->set_name("Ann");
  ThemeRaceInfo race;
  race.InitData(reply);
  race.InitData(reply);
  EXPECT_EQ(race.curFightStage, 1);
  EXPECT_EQ(race.curFightLayer, 1);
  EXPECT_EQ(race.GetCurrentRoundScore(1), 50) << "not twice";
  EXPECT_EQ(race.GetLevelInfo(2, 2).score, 0);
  ASSERT_EQ(race.rankInfoList.size(), 1u);
  EXPECT_TRUE(race.rankInfoList[0].look.dressList.empty()) << "nothing is said of the looks";
  reply.set_fightstage(2);
  race.InitData(reply);
  EXPECT_EQ(race.curFightLayer, 4);

  Messages::BattleArenaGetInfoResponse arena;
  arena.mutable_myrank()->set_value(7);
  arena.mutable_mystageinfo()->set_score(90);
  FightRaceInfo fights;
  fights.InitData(arena);
  EXPECT_EQ(fights.score, 90);
}
