#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "asking_player.h"
#include "config/marks/soulhostel.h"
#include "net/commands/servant.h"
#include "net/messages/servant.pb.h"

namespace {
enum Name : std::uint32_t { kFox = 1, kOtter, kSwift, kBadger, kLamb, kRaven };
constexpr std::uint32_t kShield = 1, kMorph = 2;
constexpr int kDust = 303010001, kFoxShard = 306020001, kCore = 303010002;

class ServantsTest : public AskingPlayer {
 protected:
  ServantsTest() { player_ = GrownPlayer(now_); }

  ErrorCodeEnum Wear(Name servant, std::uint32_t slot, std::uint32_t type = kShield, std::uint32_t weapon = 1) {
    ServantWearRequest request;
    request.set_tplid(servant);
    request.set_heroid(player_.herolist(0).tplid());
    request.set_equippos(weapon);
    request.set_usetype(type);
    request.set_index(slot);
    return AskingPlayer::Ask<ServantWear>(request);
  }
  ErrorCodeEnum WearAll(const std::vector<std::pair<Name, std::uint32_t>>& set) {
    ServantAutoWearRequest request;
    request.set_pos(1);
    request.set_heroid(player_.herolist(0).tplid());
    for (const auto& [servant, slot] : set) {
      Messages::AutoWearServant& wanted = *request.add_servantlist();
      wanted.set_tplid(servant);
      wanted.set_index(slot);
    }
    return AskingPlayer::Ask<ServantAutoWear>(request);
  }
  template <class C>
  ErrorCodeEnum Raise(int tplId) {
    typename C::Request request;
    request.set_tplid(tplId);
    return AskingPlayer::Ask<C>(request);
  }
  Messages::Servant& Servant(Name name) {
    return *FindIn(*player_.mutable_servantlist(), &Messages::Servant::tplid, static_cast<std::uint32_t>(name));
  }
  std::string Shield() {  // "slot:servant" for the first weapon
    std::string worn;
    for (const Messages::Servant& servant : player_.servantlist()) {
      for (const Messages::ServantUseInfo& use : servant.useinfolist()) {
        if (use.usetype() != kShield || use.equippos() != 1) continue;
        worn += std::to_string(use.index()) + ":" + std::to_string(servant.tplid()) + " ";
      }
    }
    return worn;
  }
};

TEST_F(ServantsTest, OneThatIsAssignedLeavesItsOldSlotAndFreesTheNewOne) {
  EXPECT_EQ(Wear(kFox, 1), SUCCESSED);
  EXPECT_EQ(Wear(kOtter, 2), SUCCESSED);
  EXPECT_EQ(Wear(kFox, 2), SUCCESSED);
  EXPECT_EQ(Shield(), "2:1 ");
  EXPECT_EQ(Wear(kRaven, 1, kMorph), SUCCESSED);
  EXPECT_EQ(Wear(kRaven, 1), SUCCESSED) << "one can be the shield and the form at once";
  EXPECT_EQ(Shield(), "2:1 1:6 ");

  EXPECT_EQ(Wear(kFox, 1, kMorph), ERR_SERVANT_RARITY_NOT_ENOUGH);
  EXPECT_EQ(Wear(kSwift, 5), ERR_SERVANT_WEAR_INDEX);
  EXPECT_EQ(Wear(kSwift, 0), ERR_SERVANT_WEAR_INDEX);
  EXPECT_EQ(Wear(kSwift, 1, 3), ERR_SERVANT_USE_TYPE);
  player_.set_guardianlevel(1);
  EXPECT_EQ(Wear(kSwift, 3), ERR_SERVANT_WEAR_INDEX) << "the slot is still locked";
  EXPECT_EQ(Shield(), "2:1 1:6 ");
}

TEST_F(ServantsTest, ASetTakesTheWholeShieldIfItsCostsAllow) {
  EXPECT_EQ(Wear(kFox, 4), SUCCESSED);
  EXPECT_EQ(WearAll({{kLamb, 1}, {kRaven, 2}, {kSwift, 3}}), SUCCESSED);
  EXPECT_EQ(Shield(), "3:3 1:5 2:6 ");
  EXPECT_EQ(WearAll({{kLamb, 1}, {kRaven, 1}}), ERR_SERVANT_WEAR_INDEX);
  EXPECT_EQ(WearAll({}), ERR_SERVANT_IS_NOT_EXIST);
  Servant(kFox).set_tplid(kRaven + 1);
  EXPECT_EQ(WearAll({{kFox, 1}}), ERR_SERVANT_IS_NOT_EXIST);
}

TEST_F(ServantsTest, LevelsRiseTogetherToTheLimitOfTheGradeAndAsFarAsTheDustLasts) {
  EXPECT_EQ(Wear(kFox, 1), SUCCESSED);
  EXPECT_EQ(Wear(kLamb, 2), SUCCESSED);
  Servant(kFox).set_level(10);
  Pay(player_, std::to_string(kDust) + "," + std::to_string(CountOf(player_, kDust)));
  Give(player_, kDust, 25 + 29 + 34 + 34 + 30);  // up to 12, then both to 13, and something is left
  WeaponServantsLevelUpRequest request;
  request.set_equippos(1);
  WeaponServantsLevelUpResponse reply;
  EXPECT_EQ(Ask<WeaponServantsLevelUp>(request, reply), SUCCESSED);
  EXPECT_EQ(Servant(kFox).level(), 13u);
  EXPECT_EQ(Servant(kLamb).level(), 13u);
  EXPECT_EQ(CountOf(player_, kDust), 30u);
  EXPECT_EQ(reply.servantslevel_size(), 2);

  EXPECT_EQ(Raise<ServantGradeUp>(kFox), ERR_SERVANT_LEVEL_NOT_ENOUGH);
  Give(player_, kDust, 5000);
  EXPECT_EQ(Raise<ServantQuickLevelUp>(kFox), SUCCESSED);
  EXPECT_EQ(Servant(kFox).level(), 20u);
  EXPECT_EQ(Raise<ServantLevelUp>(kFox), ERR_SERVANT_MAX_LEVEL);
  EXPECT_EQ(Raise<ServantGradeUp>(kFox), SUCCESSED);
  EXPECT_EQ(Raise<ServantLevelUp>(kFox), SUCCESSED);
  Servant(kFox).set_grade(6);
  Servant(kFox).set_level(61);
  EXPECT_EQ(Raise<ServantGradeUp>(kFox), ERR_SERVANT_MAX_LEVEL) << "there is no grade behind the last";
}

TEST_F(ServantsTest, OnlyWhatNobodyNeedsIsConverted) {
  const auto convert = [this](int item, std::uint32_t count) {
    ServantItemTrunRequest request;
    request.add_servantitemlist()->set_itemid(static_cast<std::uint32_t>(item));
    request.mutable_servantitemlist(0)->set_count(count);
    return AskingPlayer::Ask<ServantItemTrun>(request);
  };
  const std::uint32_t cores = CountOf(player_, kCore), shards = CountOf(player_, kFoxShard);
  EXPECT_EQ(convert(kFoxShard, 0), ERR_ITEM_INSUFFICIENT);
  EXPECT_EQ(convert(kFoxShard, shards + 1), ERR_ITEM_INSUFFICIENT);
  EXPECT_EQ(convert(kFoxShard + 1, 1), ERR_ITEM_INSUFFICIENT) << "the otter still lacks stars";
  EXPECT_EQ(convert(kFoxShard, 10), SUCCESSED);
  EXPECT_EQ(CountOf(player_, kFoxShard), shards - 10);
  EXPECT_EQ(CountOf(player_, kCore), cores + 10);
  EXPECT_EQ(Raise<ServantStarUp>(kFox), ERR_SERVANT_STAR_FULL);
  EXPECT_EQ(Raise<ServantSkillLevelUp>(kFox), ERR_SERVANT_SKILL_LEVEL_FULL);
}

TEST_F(ServantsTest, ALodgeRisesOnceItsServantsHaveTheirStars) {
  constexpr int kForest = 1, kLake = 2;
  EXPECT_EQ(Raise<ServantHostelsLevelUp>(kLake), ERR_SERVANT_STAR_NOT_ENOUGH);
  EXPECT_EQ(Raise<ServantHostelsLevelUp>(kForest), SUCCESSED);
  EXPECT_EQ(player_.servanthostellist(0).level(), 2u);
  EXPECT_EQ(player_.tips()[static_cast<int>(Marks::SoulHostel)], '\0') << "nothing is left to raise";
  Servant(kSwift).set_starlevel(2);
  EXPECT_EQ(Raise<ServantHostelsLevelUp>(kLake), SUCCESSED);
}
}  // namespace
