#include "servers/game/game_server.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>

#include "base/files.h"
#include "base/json.h"
#include "config/config_manager.h"
#include "config/enums/equippos.h"
#include "config/enums/guildpost.h"
#include "config/enums/rogueeventtype.h"
#include "config/packed_config.h"
#include "net/activity_records.h"
#include "net/commands/guild.h"
#include "net/commands/hero.h"
#include "net/commands/rogue.h"
#include "net/commands/session.h"
#include "net/commands/social.h"
#include "net/commands/task.h"
#include "net/commands/trial.h"
#include "net/message_fields.h"
#include "net/messages/guild.pb.h"
#include "net/messages/rogue.pb.h"
#include "net/messages/social.pb.h"
#include "net/messages/task.pb.h"
#include "net/messages/trial.pb.h"
#include "servers/game/counters.h"
#include "temporary_folder.h"
#include "test_client.h"

namespace {
using testing::ElementsAre;
using testing::SizeIs;

class GameServerTest : public testing::Test, public Requester {
 protected:
  GameServerTest() { ConfigManager::Instance().SetSource(PackedConfig(GAME_DATA)); }

  void SetUp() override { Start(); }

  // The server and the client of a player who closes the game and comes back.
  void Start() {
    client_.reset();
    server_.reset();
    server_ = std::make_unique<GameServer>(folder_.path);
    server_->SetClock([this] { return now_.load(); });
    client_ = std::make_unique<TestClient>();
    client_->Login(server_->Url());
  }

  // The reply, and the player's state as the server keeps it.
  template <class C>
  typename C::Response Ask(typename C::Request request = {}) {
    struct Once : Requester {
      void Ask(typename C::Request request) { SendHearingRefusals<C>(std::move(request), &Once::OnReply); }
      void OnReply(const typename C::Response& answer) { reply = answer; }
      std::optional<typename C::Response> reply;
    } once;
    once.Ask(std::move(request));
    client_->Until([&] { return once.reply.has_value(); });
    return *once.reply;
  }

  const EnterPlaceResponse& Player() {
    client_->Login(server_->Url());
    return client_->player;
  }

  static constexpr std::uint64_t kMonday = 1798434000;  // 2026-12-28 05:00, a new day and a new week
  std::atomic<std::uint64_t> now_ = kMonday - 60;
  TemporaryFolder folder_;
  std::unique_ptr<GameServer> server_;
  std::unique_ptr<TestClient> client_;
};

// Whatever a screen asks for, it gets a success, and a change of the player's state that changes nothing by accident.
TEST_F(GameServerTest, EveryCommandHasAnAnswer) {
  for (const CommandEntry& entry : Commands()) {
    if (entry.info->name.starts_with("Login") || entry.info->name == Logout::kInfo.name) continue;
    SCOPED_TRACE(std::string(entry.info->name));
    auto request = std::make_unique<ProtocolRequest>();
    request->command = *entry.info;
    request->data.reset(entry.request->New());
    request->reply.reset(entry.response->New());
    const Owner life;
    std::uint32_t result = 0;
    request->object = WeakPointer(life.Life(), &result);
    request->handler = [](void* object, google::protobuf::Message& reply, const google::protobuf::Message&) {
      *static_cast<std::uint32_t*>(object) = GetResult(reply);
    };
    request->hearsRefusals = true;
    client_->protocol.Send(std::move(request));
    client_->Until([&] { return result != 0; });
    EXPECT_EQ(client_->protocol.state(), ProtocolManager::State::Start);
  }
  EXPECT_THAT(client_->host.boxes, SizeIs(0));
  EXPECT_EQ(client_->host.returns, 0);
}

TEST_F(GameServerTest, ANewPlayerHasWhatTheFirstBattleAndTheLobbyNeed) {
  const EnterPlaceResponse& player = client_->player;
  EXPECT_EQ(player.noviceprogress(), 0u);
  EXPECT_EQ(player.noviceflags(), std::string(64, '\0'));
  ASSERT_THAT(player.herolist(), SizeIs(1));
  EXPECT_THAT(player.herolist(0).equipposlist(), SizeIs(8));
  EXPECT_EQ(player.herolist(0).equips(0).id(), player.equipitemlist(0).id());
  for (const int item : {kDiamond, kCoin, kEnergy}) EXPECT_GT(client_->Count(item), 0u);
}

TEST_F(GameServerTest, WhatAPlayerGainsIsThereAfterARestart) {
  HeroEquipPosLevelUpRequest request;
  request.set_tplid(client_->player.herolist(0).tplid());
  request.set_pos(1);
  request.set_addlevel(1);
  EXPECT_EQ(Ask<HeroEquipPosLevelUp>(request).attrupdate().updateherolist(0).equipposlist(0).level(), 2u);
  EXPECT_EQ(Ask<HeroEquipPosLevelUp>(request).result(), ERR_EQUIP_POS_ADD_LEVEL);  // the guardian's level forbids it
  UpdatePlayerNameRequest name;
  name.set_name("Zo\xc3\xab");
  const auto renamed = Ask<UpdatePlayerName>(name);
  ASSERT_EQ(renamed.result(), SUCCESSED);
  ASSERT_THAT(renamed.attrupdate().itemlist(), SizeIs(1));
  EXPECT_EQ(renamed.attrupdate().itemlist(0).count(), 900u);
  EXPECT_EQ(renamed.attrupdate().guardianlevel(), -1);
  const auto isWorn = [](const Messages::headPic& head) { return head.iswear(); };
  HeadWearRequest head;
  head.set_headpictplid(std::ranges::find_if_not(client_->player.piclist(), isWorn)->tplid());
  EXPECT_EQ(Ask<HeadWear>(head).result(), SUCCESSED);

  Start();
  EXPECT_EQ(std::ranges::count_if(client_->player.piclist(), isWorn), 1);
  EXPECT_EQ(client_->player.name(), "Zo\xc3\xab");
  EXPECT_EQ(client_->Count(kDiamond), 900u);
  EXPECT_EQ(client_->player.herolist(0).equipposlist(0).level(), 2u);

  client_->protocol.BackToLogin();
  client_->Login(server_->Url(), "somebody else");
  EXPECT_EQ(client_->Count(kDiamond), 1000u);
}

TEST_F(GameServerTest, EquipmentIsPutOnAndTakenOff) {
  const Messages::Hero hero = client_->player.herolist(0);
  HeroEquipRequest request;
  request.set_tplid(hero.tplid());
  request.add_equips()->set_pos(1);
  auto reply = Ask<HeroEquip>(request);
  ASSERT_THAT(reply.attrupdate().updateherolist(), SizeIs(1));
  EXPECT_THAT(reply.attrupdate().updateherolist(0).equips(), SizeIs(0));
  EXPECT_THAT(Player().herolist(0).equips(), SizeIs(0));

  request.mutable_equips(0)->set_id(hero.equips(0).id());
  EXPECT_THAT(Ask<HeroEquip>(request).attrupdate().updateherolist(0).equips(), SizeIs(1));
  request.mutable_equips(0)->set_pos(4);
  EXPECT_EQ(Ask<HeroEquip>(request).result(), ERR_EQUIP_ERROR_POS);
  request.mutable_equips(0)->set_id(12345);
  EXPECT_EQ(Ask<HeroEquip>(request).result(), ERR_EQUIP_NOT_EXIST);
  EXPECT_THAT(Player().herolist(0).equips(), SizeIs(1));
}

TEST_F(GameServerTest, AllSlotsInUseRiseTogether) {
  client_->protocol.BackToLogin();
  client_->Login(server_->Url(), "Veteran");
  HeroEquipRequest bare;  // one weapon will do
  bare.set_tplid(client_->player.herolist(0).tplid());
  bare.add_equips()->set_pos(2);
  ASSERT_EQ(Ask<HeroEquip>(bare).result(), SUCCESSED);
  HeroEquipPosQuickLevelUpRequest levels;
  HeroEquipPosQuickGradeUpRequest grades;
  levels.set_tplid(bare.tplid());
  grades.set_tplid(levels.tplid());
  EXPECT_EQ(Ask<HeroEquipPosQuickGradeUp>(grades).result(), ERR_EQUIP_POS_ADD_LEVEL);  // levels come first
  for (int level = 12; level < 20; ++level) ASSERT_EQ(Ask<HeroEquipPosQuickLevelUp>(levels).result(), SUCCESSED);
  const auto reply = Ask<HeroEquipPosQuickGradeUp>(grades);
  ASSERT_THAT(reply.attrupdate().updateherolist(), SizeIs(1));
  for (const Messages::EquipPos& slot : reply.attrupdate().updateherolist(0).equipposlist()) {
    const bool isInUse = slot.pos() != 2;
    EXPECT_EQ(slot.level(), isInUse ? 20u : 12u);
    EXPECT_EQ(slot.grade(), isInUse ? 3u : 2u);
  }
}

// A reply without room for changes leaves them to the next one that has it; each is told once.
TEST_F(GameServerTest, TheClientHearsOfANewDayWithTheNextReplyThatCanTellIt) {
  EXPECT_FALSE(Ask<HeartBeat>().has_attrupdate());
  now_ = kMonday;
  NoviceSetRequest step;
  step.set_progress(2);
  EXPECT_EQ(Ask<NoviceSet>(step).result(), SUCCESSED);
  EXPECT_TRUE(Ask<HeartBeat>().attrupdate().isdailyrefresh());
  EXPECT_FALSE(Ask<HeartBeat>().has_attrupdate());
  now_ = kMonday + 60;
  EXPECT_FALSE(Ask<HeartBeat>().has_attrupdate());
}

TEST_F(GameServerTest, RefusedCommandsChangeNothing) {
  RogueStartRequest start;
  start.set_grade(3);
  EXPECT_NE(Ask<RogueStart>(start).result(), SUCCESSED);
  for (const std::string& refused : {std::string(100, 'a'), std::string("  \u3000 ")}) {
    UpdatePlayerNameRequest name;
    name.set_name(refused);
    EXPECT_EQ(Ask<UpdatePlayerName>(name).result(), ERR_NAME_LEN);
  }
  EXPECT_FALSE(Ask<HeartBeat>().has_attrupdate());
}

TEST_F(GameServerTest, AServerOfItsOwnWritesInTheLanguageOfWhoeverAsks) {
  server_->SetAlone();
  const auto title = [this](LanguageTypeEnum language) {
    MailGetRequest request;
    request.set_isall(true);
    request.set_language(static_cast<std::uint32_t>(language));
    return Ask<MailGet>(request).maillist(0).title();
  };
  const std::string chinese = title(LanguageTypeEnum::CN), english = title(LanguageTypeEnum::EN);
  EXPECT_NE(chinese, english);
  EXPECT_EQ(title(LanguageTypeEnum::CN), chinese);
}

// Whoever comes back begins anew, and those who stay lose nothing.
TEST_F(GameServerTest, ADeletedPlayerLeavesTheGuildToTheNextAndNoApplicationBehind) {
  const std::string url = server_->Url();
  client_->Login(url, "Veteran");
  GuildCreateRequest creation;
  creation.set_name("Suns");
  ASSERT_EQ(Ask<GuildCreate>(creation).result(), SUCCESSED);
  GuildModifySettingRequest open;
  open.set_autoagree(true);
  ASSERT_EQ(Ask<GuildModifySetting>(open).result(), SUCCESSED);
  const std::uint64_t veteran = Ask<GuildGetPlayers>().playerlist(0).user().id();
  GuildAskRequest wish;
  wish.set_guildid(std::uint32_t(Ask<GuildGetInfo>().guild().id()));

  client_->Login(url);
  ASSERT_EQ(Ask<GuildAsk>(wish).result(), SUCCESSED);
  const std::uint64_t zoe = Ask<GuildGetPlayers>().playerlist(1).user().id();
  client_->Login(url, "Veteran");
  AskFriendApplyRequest friendship;
  friendship.set_userid(zoe);
  ASSERT_EQ(Ask<AskFriendApply>(friendship).result(), SUCCESSED);
  DeleteAccountRequest deletion;
  deletion.set_accountid(veteran);
  ASSERT_EQ(Ask<DeleteAccount>(deletion).result(), SUCCESSED);
  now_ += 8 * 86400;
  client_->Login(url, "Veteran");
  EXPECT_EQ(client_->player.guildid(), 0u);

  client_->Login(url);
  const GuildGetInfoResponse guild = Ask<GuildGetInfo>();
  EXPECT_EQ(guild.guild().count(), 1u);
  EXPECT_EQ(guild.myattr().title(), std::uint32_t(GuildPost::Chairman));
  const GetAllFriendApplyResponse friendships = Ask<GetAllFriendApply>();
  for (const auto& applicant : friendships.applyuserlist()) EXPECT_NE(applicant.id(), veteran);
}

TEST_F(GameServerTest, MailsAreCollectedOnceAndDeletedOnlyWhenRead) {
  MailGetRequest all;
  all.set_isall(true);
  const auto mails = Ask<MailGet>(all).maillist();
  ASSERT_GT(mails.size(), 1);
  EXPECT_FALSE(mails[0].title().empty());
  EXPECT_EQ(client_->player.tips()[0], 1);

  MailReadRequest read;
  read.add_mailidlist(mails[0].dataid());
  const std::uint32_t diamonds = client_->Count(kDiamond) + mails[0].itemlist(0).count();
  for (int i = 0; i < 2; ++i) EXPECT_EQ(Ask<MailRead>(read).result(), SUCCESSED);
  EXPECT_THAT(Ask<MailGet>().maillist(), SizeIs(0)) << "the client has them all";
  MailDeleteRequest both;
  both.add_mailidlist(mails[0].dataid());
  both.add_mailidlist(mails[1].dataid());
  Ask<MailDelete>(both);

  Start();
  EXPECT_EQ(client_->Count(kDiamond), diamonds);
  EXPECT_THAT(Ask<MailGet>(all).maillist(), SizeIs(mails.size() - 1));
}

TEST_F(GameServerTest, ARogueRunGoesFromStageToStageAndSurvivesARestart) {
  const std::uint32_t energy = client_->Count(kEnergy);
  const std::uint32_t coins = client_->Count(kCoin);
  RogueStartRequest start;
  start.set_grade(1);
  const auto started = Ask<RogueStart>(start);
  const auto stages = static_cast<std::uint32_t>(started.stageinfolist_size());
  ASSERT_GT(stages, 1u);
  EXPECT_EQ(started.nextstageinfo().roomeventlist(0).roomid(), started.stageinfolist(1).roomlist(0).roomid());

  RogueNextStageRequest next;
  EXPECT_EQ(Ask<RogueNextStage>(next).result(), ERR_ROUGE_ROOM);
  for (std::uint32_t stage = 1; stage <= stages; ++stage) {
    if (stage == 2) {
      Start();
      EXPECT_TRUE(client_->player.rogueinfo().isstartrogue());
      EXPECT_EQ(client_->player.rogueinfo().stage(), 2u);
    }
    RogueDoEventRequest event;
    event.set_action("{}");
    event.set_hp(500);
    const auto done = Ask<RogueDoEvent>(event);
    const std::uint32_t type = started.stageinfolist(int(stage) - 1).roomlist(0).eventid();
    if (type != std::uint32_t(RogueEventType::RET_Shop)) {  // which goes on until the player leaves
      EXPECT_GE(done.rogueinfo().hp(), 500u) << "some events heal";
      EXPECT_EQ(Ask<RogueDoEvent>(event).result(), ERR_ROUGE_EVENT_COMPLETE);
    }
    if (stage == stages) break;
    next.set_roomid(started.stageinfolist(int(stage)).roomlist(0).roomid());
    EXPECT_EQ(Ask<RogueNextStage>(next).result(), SUCCESSED);
  }
  RogueCleanRequest end;
  end.set_iswin(true);
  const auto ended = Ask<RogueClean>(end);
  EXPECT_EQ(ended.attrupdate().roguerecordstage(), static_cast<int>(stages));
  EXPECT_THAT(ended.reward().beaconlist(), SizeIs(1));
  EXPECT_THAT(ended.equipidlist(), SizeIs(1)) << "a beginner finds something to wear";
  EXPECT_FALSE(Player().rogueinfo().isstartrogue());
  EXPECT_EQ(client_->Count(kEnergy), energy - 10);
  EXPECT_GT(client_->Count(kCoin), coins);
  EXPECT_GT(Player().guardianlevel(), 1u) << "each stage brings experience";
  ASSERT_FALSE(Player().schedulelist().empty());
  EXPECT_FALSE(Player().schedulelist(0).isshow()) << "thirty monsters a day are struck down in a whole run";
}

TEST_F(GameServerTest, WhoGivesUpARunHasWhatHisLastRoomWasWorthOnceItIsWon) {
  for (const bool isWon : {false, true}) {
    RogueStartRequest start;
    start.set_grade(1);
    ASSERT_EQ(Ask<RogueStart>(start).result(), SUCCESSED);
    RogueDoEventRequest event;
    event.set_action("{}");
    if (isWon) {
      ASSERT_EQ(Ask<RogueDoEvent>(event).result(), SUCCESSED);
    }
    EXPECT_EQ(Ask<RogueClean>(RogueCleanRequest()).itemlist().empty(), !isWon);
  }
}

TEST(Changes, TellWhatCameWhatWentAndWhatDiffers) {
  ConfigManager::Instance().SetSource(PackedConfig(GAME_DATA));
  const EnterPlaceResponse before = GrownPlayer(1000);
  EnterPlaceResponse after = before;
  after.set_viplevel(6);
  after.mutable_skillbooklist()->DeleteSubrange(0, 1);
  const std::uint64_t book = GiveSkillBook(after, 107012001).id();
  after.mutable_runelist()->Clear();
  after.mutable_beaconlist(0)->set_islock(true);
  after.add_servantlist()->set_tplid(77);
  after.add_dailytrialaddbuycount()->set_subtype(4);
  after.set_guildid(12);
  Messages::PlayerAttrUpdate update;
  WriteChanges(before, after, update);
  EXPECT_EQ(update.viplevel(), 6);
  EXPECT_EQ(update.guildid(), 12);
  EXPECT_EQ(update.warriorcursort(), -1);
  EXPECT_THAT(update.removeequipitemidlist(), ElementsAre(before.skillbooklist(0).id()));
  ASSERT_THAT(update.addskillbooklist(), SizeIs(1));
  EXPECT_EQ(update.addskillbooklist(0).id(), book);
  EXPECT_THAT(update.delrunelist(), SizeIs(before.runelist_size()));
  EXPECT_THAT(update.updatebeaconlist(), SizeIs(1));
  EXPECT_THAT(update.addbeaconlist(), SizeIs(0));
  ASSERT_THAT(update.addservantlist(), SizeIs(1));
  EXPECT_EQ(update.addservantlist(0).tplid(), 77u);
  EXPECT_THAT(update.itemlist(), SizeIs(0));
  EXPECT_THAT(update.updateherolist(), SizeIs(0));

  // A hero is told anew with what he wears.
  for (Messages::EquipItem& equip : *after.mutable_equipitemlist()) {
    if (equip.id() == after.herolist(0).equips(0).id()) equip.set_starlevel(3);
  }
  Messages::PlayerAttrUpdate grown;
  WriteChanges(before, after, grown);
  EXPECT_THAT(grown.updateherolist(), SizeIs(1));
  EXPECT_EQ(grown.isupdatefightvalue(), 1);

  // The client's list of purchases is replaced, and only by one with something in it.
  after.mutable_dailytrialaddbuycount(0)->set_addcount(2);
  Messages::PlayerAttrUpdate back;
  WriteChanges(after, before, back);
  ASSERT_THAT(back.dailytrialaddbuycount(), SizeIs(1));
  EXPECT_EQ(back.dailytrialaddbuycount(0).addcount(), 0u);
}

TEST(Counters, ServeTasksOfAllPeriods) {
  ConfigManager::Instance().SetSource(PackedConfig(GAME_DATA));
  const TemporaryFolder folder;
  const Players players(folder.path);
  EnterPlaceResponse player = NewPlayer(1000);
  GameRecords own, world;
  Caller caller{.id = 1, .now = 1000, .player = player, .own = own, .world = world, .players = players};
  Count(caller, TaskCondition::Kills, 5);
  BeginPeriod(caller, kToday);
  Count(caller, TaskCondition::Kills, 3, 7);
  EXPECT_EQ(Progress(caller, "2|100"), 8u);
  EXPECT_EQ(Progress(caller, "2|100", kToday), 3u);
  EXPECT_EQ(Progress(caller, "2|7,100"), 3u);
  EXPECT_EQ(Progress(caller, "3|1,2"), 0u);
  player.mutable_roguerecord()->set_grade(2);
  EXPECT_EQ(Progress(caller, "3|1,2"), 1u);

  own.Keep();
  Count(caller, TaskCondition::Kills);
  own.Forget();
  EXPECT_EQ(Progress(caller, "2|100"), 8u);
}

TEST(Players, ResidentsAndThoseWhoWereInTheGameCanBeFound) {
  ConfigManager::Instance().SetSource(PackedConfig(GAME_DATA));
  const TemporaryFolder folder;
  Players players(folder.path);
  const std::uint64_t zoe = players.FindAccount("zoe");
  EXPECT_EQ(players.Find(zoe), nullptr);
  ASSERT_THAT(players.Ids(), SizeIs(3));
  EXPECT_EQ(players.InfoOf(players.Ids()[0], 5000).name(), "Hazel");
  EnterPlaceResponse player = players.Open(zoe).player;
  player.set_servertime(1000);
  players.Open(zoe).own.Of<MailGetResponse>().add_maillist()->set_dataid(3);
  players.Save(zoe, player);

  Players later(folder.path);
  EXPECT_THAT(later.Ids(), SizeIs(4));
  EXPECT_EQ(later.InfoOf(zoe, 1060).offlinetime(), 0u);
  EXPECT_EQ(later.InfoOf(zoe, 9000).offlinetime(), 1000u);
  EXPECT_EQ(later.Open(zoe).own.Of<MailGetResponse>().maillist(0).dataid(), 3u);
}

// Or he would begin anew, and that would be saved over all that he had.
TEST(Players, WhoseFileIsDamagedStaysOutside) {
  ConfigManager::Instance().SetSource(PackedConfig(GAME_DATA));
  const TemporaryFolder folder;
  Players players(folder.path);
  const std::uint64_t zoe = players.FindAccount("zoe");
  WriteFile(folder / "player1.json", "{\"name\": \"Zo");
  for (const int attempt : {1, 2}) EXPECT_THROW(players.Open(zoe), FileError) << attempt;
}

TEST_F(GameServerTest, ASurviveRunPaysOnceForTheTimeThatTheHeroLived) {
  constexpr int kSummonPoint = 200000004;
  const std::uint32_t energy = client_->Count(kEnergy), points = client_->Count(kSummonPoint);
  SurviveRogueFightCompleteRequest end;
  end.set_keeptime(60);
  EXPECT_EQ(Ask<SurviveRogueFightComplete>(end).result(), ERR_PARAMS) << "no run was begun";
  SurviveRogueFightRequest start;
  start.set_fightid(1);
  EXPECT_EQ(Ask<SurviveRogueFight>(start).result(), SUCCESSED);
  const auto reply = Ask<SurviveRogueFightComplete>(end);
  EXPECT_EQ(reply.itemlist(0).count(), 30u);
  EXPECT_EQ(reply.gachalimitnomalcur(), 30u);
  EXPECT_EQ(Ask<SurviveRogueFightComplete>(end).result(), ERR_PARAMS);
  Start();
  EXPECT_LT(client_->Count(kEnergy), energy);
  EXPECT_EQ(client_->Count(kSummonPoint), points + 30);

  end.set_keeptime(9999);  // no longer than the run, and no more than the cap
  EXPECT_EQ(Ask<SurviveRogueFight>(start).result(), SUCCESSED);
  const auto whole = Ask<SurviveRogueFightComplete>(end);
  EXPECT_EQ(whole.gachalimitnomalcur(), 100u);
  ASSERT_EQ(whole.itemlist_size(), 2) << "who saw the end has what the stage promises";
  EXPECT_EQ(whole.itemlist(1).count(), 3u);
}

TEST_F(GameServerTest, SurviveRunsReachGoalsAndCanThenBeSwept) {
  SurviveRogueGetGradeTaskRewardRequest claim;
  claim.set_taskid(1);  // 60 seconds in the first grade
  SurviveRogueSweepRequest sweep;
  sweep.set_fightid(1);
  EXPECT_EQ(Ask<SurviveRogueGetGradeTaskReward>(claim).result(), ERR_TASK_NOT_COMPLETE);
  EXPECT_NE(Ask<SurviveRogueSweep>(sweep).result(), SUCCESSED) << "it wasn't won yet";

  SurviveRogueFightRequest start;
  start.set_fightid(1);
  SurviveRogueFightCompleteRequest end;
  end.set_keeptime(180);
  ASSERT_EQ(Ask<SurviveRogueFight>(start).result(), SUCCESSED);
  ASSERT_EQ(Ask<SurviveRogueFightComplete>(end).result(), SUCCESSED);
  EXPECT_EQ(Ask<SurviveRogueGetGradeTaskReward>(claim).result(), SUCCESSED);
  EXPECT_EQ(Ask<SurviveRogueGetGradeTaskReward>(claim).result(), ERR_TASK_HAS_REWARD);

  now_ = kMonday;  // a new week has points anew
  const auto info = Ask<SurviveRogueGetInfo>();
  EXPECT_EQ(info.gachalimitnomalcur(), 0u);
  EXPECT_EQ(info.lefttime(), 7u * 86400);
  EXPECT_EQ(info.grouptaskprogresslist(0).cur(), 1u);
  const auto swept = Ask<SurviveRogueSweep>(sweep);
  ASSERT_EQ(swept.result(), SUCCESSED);
  EXPECT_EQ(swept.itemlist(0).count(), 90u);
}

TEST_F(GameServerTest, TowersOpenFloorByFloorAndPayForStarsOnce) {
  client_->Login(server_->Url(), "Veteran");
  FightSpaceTowerRequest fight;
  fight.set_stageid(2);
  EXPECT_EQ(Ask<FightSpaceTower>(fight).result(), ERR_TOWER_NOT_INDEX);
  fight.set_stageid(1);
  ASSERT_EQ(Ask<FightSpaceTower>(fight).result(), SUCCESSED);
  FightSpaceTowerCompleteRequest end;
  end.set_iswin(true);
  for (const std::uint32_t star : {1, 2, 3, 4, 5, 6}) end.add_starlist(star);  // no stage has more than three
  ASSERT_EQ(Ask<FightSpaceTowerComplete>(end).result(), SUCCESSED);
  EXPECT_EQ(Ask<GetSpaceTowerInfo>().towerlist(0).progress(), 2u);

  SpaceTowerGetStarRewardRequest claim;
  claim.set_towerid(1);
  claim.set_star(6);
  EXPECT_EQ(Ask<SpaceTowerGetStarReward>(claim).result(), ERR_TOWER_STAR_REWARD_NOT_ENOUGH);
  claim.set_star(3);
  EXPECT_EQ(Ask<SpaceTowerGetStarReward>(claim).result(), SUCCESSED);
  EXPECT_EQ(Ask<SpaceTowerGetStarReward>(claim).result(), ERR_TOWER_STAR_REWARD_HAS_GET);
}

TEST_F(GameServerTest, TheHuntedBossKeepsHisWoundsForADay) {
  constexpr int kHunt = 20;
  const auto hunt = [&] {
    ActivityWorldBossJson record;
    const auto reply = Ask<GetActivityInfo>();
    for (const auto& activity : reply.activitylist()) {
      if (activity.tplid() == kHunt) ReadJson(activity.info(), record);
    }
    return record;
  };
  ActivityWorldHuntBossFightRequest start;
  start.set_tplid(kHunt);
  ActivityWorldHuntBossFightCompleteRequest end;
  end.set_tplid(kHunt);
  end.set_lefthp(400);
  EXPECT_EQ(Ask<ActivityWorldHuntBossFightComplete>(end).result(), ERR_PARAMS) << "no fight was begun";
  ASSERT_EQ(Ask<ActivityWorldHuntBossFight>(start).result(), SUCCESSED);
  ASSERT_EQ(Ask<ActivityWorldHuntBossFightComplete>(end).result(), SUCCESSED);
  EXPECT_EQ(hunt().bloodPercent, 400);

  ASSERT_EQ(Ask<ActivityWorldHuntBossFight>(start).result(), SUCCESSED);
  end.set_iswin(true);
  ASSERT_EQ(Ask<ActivityWorldHuntBossFightComplete>(end).result(), SUCCESSED);
  EXPECT_GT(hunt().huntScore, 0);
  ActivityRankGetListRequest ranking;
  ranking.set_tplid(kHunt);
  EXPECT_EQ(int(Ask<ActivityRankGetList>(ranking).myrank().value()), hunt().huntScore);

  end.set_iswin(false);
  ASSERT_EQ(Ask<ActivityWorldHuntBossFight>(start).result(), SUCCESSED);
  ASSERT_EQ(Ask<ActivityWorldHuntBossFightComplete>(end).result(), SUCCESSED);
  now_ = kMonday;
  EXPECT_EQ(hunt().bloodPercent, 1000);
}

TEST_F(GameServerTest, APriceIsPaidWholeOrNotAtAll) {
  const struct {
    const char* price;
    std::uint32_t left;  // of 10 coins
  } kCases[] = {{"200000002,4|200000002,5", 1},
                {"200000002,6|200000002,5", 10},
                {"200000002,4|301010001,1", 10},
                {"200000002,4294967297", 10},
                {"200000002,-1", 10},
                {"", 10}};
  for (const auto& [price, left] : kCases) {
    EnterPlaceResponse player;
    Give(player, kCoin, 10);
    EXPECT_EQ(Pay(player, price), left != 10 || *price == 0) << price;
    EXPECT_EQ(CountOf(player, kCoin), left) << price;
  }
}

TEST_F(GameServerTest, EnergyGrowsBackUpToItsLimit) {
  EnterPlaceResponse player = NewPlayer(1000);
  const std::uint32_t full = CountOf(player, kEnergy);
  ASSERT_TRUE(Pay(player, "200000003,10"));
  RecoverEnergy(player, 1000 + 360 * 3 + 5);
  EXPECT_EQ(CountOf(player, kEnergy), full - 7);
  RecoverEnergy(player, 1000 + 360 * 4);
  EXPECT_EQ(CountOf(player, kEnergy), full - 6) << "the started interval counts";
  RecoverEnergy(player, 1000 + 360 * 1000);
  EXPECT_EQ(CountOf(player, kEnergy), full);
}
}  // namespace
