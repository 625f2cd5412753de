#include <gtest/gtest.h>

#include "asking_player.h"
#include "base/text.h"
#include "config/enums/trialtype.h"
#include "config/tables/randombeaconmain.h"
#include "net/commands/rogue.h"
#include "net/commands/session.h"
#include "net/commands/trial.h"
#include "net/messages/rogue.pb.h"
#include "net/messages/session.pb.h"
#include "net/messages/trial.pb.h"

namespace {
constexpr int kForest = 308010001, kPeak = 308010003, kDust = 312010104;

class BeaconsTest : public AskingPlayer {
 protected:
  BeaconsTest() {
    player_.clear_beaconlist();
    for (std::uint64_t& id : ids_) id = GiveBeacon(player_, kForest).id();
  }
  ErrorCodeEnum Merge(std::uint64_t main, std::vector<std::uint64_t> others, BeaconMergeResponse& reply) {
    BeaconMergeRequest request;
    request.set_mainbeaconid(main);
    request.mutable_costbeaconidlist()->Assign(others.begin(), others.end());
    return Ask<BeaconMerge>(request, reply);
  }
  const Messages::Beacon& Beacon(std::uint64_t id) { return *FindIn(player_.beaconlist(), &Messages::Beacon::id, id); }

  std::uint64_t ids_[4]{};
};

TEST_F(BeaconsTest, ThreeBecomeABetterOne) {
  BeaconMergeResponse reply;
  EXPECT_EQ(Merge(ids_[0], {ids_[1]}, reply), ERR_BEACON_MERGE_BEACON_NUM);
  EXPECT_EQ(Merge(ids_[0], {ids_[1], ids_[1]}, reply), ERR_BEACON_IS_NOT_EXIST);
  EXPECT_EQ(Merge(ids_[0], {ids_[1], ids_[0]}, reply), ERR_BEACON_IS_NOT_EXIST);
  BeaconLockRequest lock;
  lock.add_idlist(ids_[3]);
  lock.set_islock(true);
  ASSERT_EQ(Ask<BeaconLock>(lock), SUCCESSED);
  EXPECT_EQ(Merge(ids_[0], {ids_[1], ids_[3]}, reply), ERR_BEACON_IS_LOCK);
  ASSERT_EQ(Merge(ids_[0], {ids_[1], ids_[2]}, reply), SUCCESSED);
  ASSERT_EQ(reply.newbeaconlist_size(), 1);
  EXPECT_EQ(reply.newbeaconlist(0).tplid(), kPeak);
  EXPECT_EQ(player_.beaconlist_size(), 2);
}

TEST_F(BeaconsTest, WhatWasDrawnCountsOnceItIsKept) {
  const int before = Beacon(ids_[0]).randomattr(0);
  const std::uint32_t dust = CountOf(player_, kDust);
  BeaconShuffleRequest request;
  request.set_id(ids_[0]);
  BeaconSaveShuffleRequest save;
  save.set_id(ids_[0]);
  EXPECT_EQ(Ask<BeaconSaveShuffle>(save), ERR_BEACON_SHUFFLE_SAVE_DATA);
  BeaconShuffleResponse drawn;
  ASSERT_EQ(Ask<BeaconShuffle>(request, drawn), SUCCESSED);
  ASSERT_EQ(drawn.randomattr_size(), 1);
  EXPECT_EQ(CountOf(player_, kDust), dust - 5);
  EXPECT_EQ(Beacon(ids_[0]).randomattr(0), before);
  ASSERT_EQ(Ask<BeaconSaveShuffle>(save), SUCCESSED);
  EXPECT_EQ(Beacon(ids_[0]).randomattr(0), drawn.randomattr(0));
  EXPECT_EQ(Ask<BeaconSaveShuffle>(save), ERR_BEACON_SHUFFLE_SAVE_DATA);
}

TEST_F(BeaconsTest, ATeamIsCheckedBeforeItsFight) {
  const auto check = [this](const char* beacon) {
    CheckFightRequest request;
    request.set_type(static_cast<int>(TrialType::Beacon));
    request.add_uidlist(1);
    request.set_param(beacon);
    CheckFightResponse reply;
    EXPECT_EQ(Ask<CheckFight>(request, reply), SUCCESSED);
    return static_cast<ErrorCodeEnum>(reply.userchecklist(0).result());
  };
  EXPECT_EQ(check(R"({"tplId":308010001})"), SUCCESSED);
  EXPECT_EQ(check(R"({"tplId":308010003})"), ERR_GUARDIAN_LEVEL_NOT_ENOUGH);
  EXPECT_EQ(check(R"({"tplId":1})"), ERR_BEACON_IS_NOT_EXIST);
}

TEST_F(BeaconsTest, OnlyTheOwnersBeaconIsUsedUpByATeamsVictory) {
  const auto win = [this] {
    BeaconTeamFightRequest fight;
    fight.set_extdata(Format(R"({"dataId":{0},"tplId":{1},"baseAttrs":[],"randomAttrs":[]})", ids_[0], kForest));
    EXPECT_EQ(Ask<BeaconTeamFight>(fight), SUCCESSED);
    BeaconTeamFightCompleteRequest end;
    end.set_iswin(true);
    EXPECT_EQ(Ask<BeaconTeamFightComplete>(end), SUCCESSED);
    return player_.beaconlist_size();
  };
  EXPECT_EQ(win(), 4);  // somebody else's has the same number
  CheckFightRequest check;
  check.set_type(static_cast<int>(TrialType::Beacon));
  check.set_param(R"({"tplId":308010001})");
  ASSERT_EQ(Ask<CheckFight>(check), SUCCESSED);
  EXPECT_EQ(win(), 3);
}

TEST_F(BeaconsTest, EnergyPaysForOneFight) {
  BeaconFightRequest fight;
  fight.set_fightid(ids_[0]);
  ASSERT_EQ(Ask<BeaconFight>(fight), SUCCESSED);
  ASSERT_TRUE(Pay(player_, {kEnergy, CountOf(player_, kEnergy)}));  // for a run, say
  BeaconFightCompleteRequest end;
  end.set_iswin(true);
  BeaconFightCompleteResponse won;
  ASSERT_EQ(Ask<BeaconFightComplete>(end, won), SUCCESSED);
  EXPECT_TRUE(won.reward().itemlist().empty());
}

TEST_F(BeaconsTest, FeaturesBringWhatTheySay) {
  constexpr int kBooks = 4, kInk = 301140001;  // a feature, and what it brings
  for (Messages::Beacon& beacon : *player_.mutable_beaconlist()) beacon.set_randomattr(0, kBooks);
  const std::uint32_t before = CountOf(player_, kInk);
  BeaconFightRequest fight;
  fight.set_fightid(ids_[0]);
  ASSERT_EQ(Ask<BeaconFight>(fight), SUCCESSED);
  BeaconFightCompleteRequest end;
  end.set_iswin(true);
  ASSERT_EQ(Ask<BeaconFightComplete>(end), SUCCESSED);
  EXPECT_EQ(CountOf(player_, kInk), before + 2);
}

TEST_F(BeaconsTest, ASmallBeaconDoesntPayForAGreatOne) {
  CheckFightRequest check;
  check.set_type(static_cast<int>(TrialType::Beacon));
  check.set_param(R"({"tplId":308010001})");
  ASSERT_EQ(Ask<CheckFight>(check), SUCCESSED);
  BeaconTeamFightRequest fight;
  fight.set_extdata(Format(R"({"dataId":{0},"tplId":{1}})", ids_[0], kPeak));
  ASSERT_EQ(Ask<BeaconTeamFight>(fight), SUCCESSED);  // as somebody who helps
  BeaconTeamFightCompleteRequest end;
  end.set_iswin(true);
  BeaconTeamFightCompleteResponse helped, owned;
  ASSERT_EQ(Ask<BeaconTeamFightComplete>(end, helped), SUCCESSED);
  EXPECT_EQ(player_.beaconlist_size(), 4);
  GiveReward(player_, ConfigUtility::GetRandombeaconmainData(kPeak)->assistBasicReward, *owned.mutable_reward());
  EXPECT_EQ(helped.reward().SerializeAsString(), owned.reward().SerializeAsString());
}

TEST_F(BeaconsTest, AFoundBossStaysUntilItIsBeaten) {
  auto& found = *player_.mutable_wildbosslist(0)->mutable_bossidlist();
  found.Add(1), found.Add(2);
  FightRogueWildBossRequest fight;
  fight.set_bossid(1);
  FightWildBossCompleteRequest end;
  for (const bool isWon : {false, true}) {
    ASSERT_EQ(Ask<FightRogueWildBoss>(fight), SUCCESSED);
    end.set_iswin(isWon);
    ASSERT_EQ(Ask<FightWildBossComplete>(end), SUCCESSED);
    EXPECT_EQ(found.size(), isWon ? 1 : 2);
  }
  EXPECT_EQ(found[0], 2u);
}
}  // namespace
