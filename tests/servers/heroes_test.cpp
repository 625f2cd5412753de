#include <gtest/gtest.h>

#include "config/config_manager.h"
#include "config/enums/equippos.h"
#include "config/packed_config.h"
#include "config/tables/equipposlv.h"
#include "net/commands/hero.h"
#include "net/commands/session.h"
#include "net/commands/trial.h"
#include "net/messages/hero.pb.h"
#include "net/messages/item.pb.h"
#include "net/messages/trial.pb.h"
#include "servers/game/behaviours.h"
#include "servers/game/counters.h"

namespace {
constexpr int kGrenades = 107013001, kInk = 301140001;

// What makes a hero stronger, asked for by a player who has everything.
class HeroesTest : public testing::Test {
 protected:
  HeroesTest() {
    ConfigManager::Instance().SetSource(PackedConfig(GAME_DATA));
    player_ = GrownPlayer(kNow);
    player_.clear_skillbooklist();
  }

  template <class C>
  ErrorCodeEnum Ask(const typename C::Request& request, typename C::Response* answer = nullptr) {
    Caller caller{.id = 1, .now = kNow, .player = player_, .own = own_, .world = world_, .players = players_};
    typename C::Response reply;
    const ErrorCodeEnum result = behaviours_.Run(C::kInfo.name, caller, request, reply);
    if (answer) *answer = reply;
    return result;
  }

  ErrorCodeEnum Wear(std::uint64_t book, std::uint32_t slot) {
    WearSkillBookRequest request;
    request.set_id(book);
    request.set_pos(slot);
    return Ask<WearSkillBook>(request);
  }
  ErrorCodeEnum Feed(std::uint64_t book, std::vector<std::uint64_t> food, std::uint32_t ink = 0) {
    SkillBookLevelUpRequest request;
    request.set_leveupskillbookid(book);
    for (const std::uint64_t id : food) request.add_deleteskillbookidlist(id);
    if (ink) {
      request.add_itemlist()->set_tplid(kInk);
      request.mutable_itemlist(0)->set_count(ink);
    }
    return Ask<SkillBookLevelUp>(request);
  }
  const Messages::SkillBook& Book(std::uint64_t id) {
    return *FindIn(player_.skillbooklist(), &Messages::SkillBook::id, id);
  }
  std::vector<std::uint64_t> BooksOf(std::uint64_t weapon) {
    const auto& books = FindIn(player_.equipitemlist(), &Messages::EquipItem::id, weapon)->skillbookidlist();
    return {books.begin(), books.end()};
  }
  Messages::Hero& Hero() { return *player_.mutable_herolist(0); }

  static constexpr std::uint64_t kNow = 1798434000;
  Player player_;
  GameRecords own_, world_;
  Players players_{"nowhere"};
  Behaviours behaviours_;
};

TEST_F(HeroesTest, BooksActThroughTheFirstWeapon) {
  const std::uint64_t book = GiveSkillBook(player_, kGrenades).id();
  const std::uint64_t first = FindIn(Hero().equips(), &Messages::Equip::pos, 1u)->id();
  EXPECT_EQ(Wear(book, 3), ERR_SKILL_BOOK_POS);
  EXPECT_EQ(Wear(book + 1, 1), ERR_SKILL_BOOK_NOT_EXIST);
  EXPECT_EQ(Wear(book, 2), SUCCESSED);
  EXPECT_EQ(BooksOf(first), (std::vector<std::uint64_t>{0, book}));
  EXPECT_EQ(Wear(book, 1), ERR_SKILL_BOOK_USED);
  const std::uint64_t same = GiveSkillBook(player_, kGrenades).id();
  EXPECT_EQ(Wear(same, 1), ERR_SKILL_BOOK_REPEATED);
  EXPECT_EQ(Wear(same, 2), SUCCESSED);
  EXPECT_EQ(Wear(book, 2), SUCCESSED);

  const std::uint64_t other = GiveEquip(player_, 101014001).id();
  HeroEquipRequest change;
  change.set_tplid(Hero().tplid());
  change.add_equips()->set_pos(1);
  change.mutable_equips(0)->set_id(other);
  EXPECT_EQ(Ask<HeroEquip>(change), SUCCESSED);
  EXPECT_EQ(BooksOf(other), (std::vector<std::uint64_t>{0, book}));
  EXPECT_TRUE(BooksOf(first).empty());
}

TEST_F(HeroesTest, ABookGrowsByOthersUpToItsGradeAndKeepsWhatIsLeft) {
  const std::uint64_t book = GiveSkillBook(player_, kGrenades).id(), food = GiveSkillBook(player_, kGrenades).id();
  const std::uint64_t locked = GiveSkillBook(player_, kGrenades).id(), worn = GiveSkillBook(player_, kGrenades).id();
  SkillBookLockRequest lock;
  lock.set_id(locked);
  lock.set_islock(true);
  EXPECT_EQ(Ask<SkillBookLock>(lock), SUCCESSED);
  EXPECT_EQ(Wear(worn, 1), SUCCESSED);
  EXPECT_EQ(Feed(book, {}), ERR_SKILL_BOOK_LEVEL_UP_NO_ITEM);
  EXPECT_EQ(Feed(book, {locked}), ERR_SKILL_BOOK_IS_LOCK);
  EXPECT_EQ(Feed(book, {worn}), ERR_SKILL_BOOK_USED);
  EXPECT_EQ(Feed(book, {book}), ERR_SKILL_BOOK_USED);
  EXPECT_EQ(Feed(book, {}, CountOf(player_, kInk) + 1), ERR_ITEM_INSUFFICIENT);

  // 300 of it: levels cost 20, 40, 60...
  EXPECT_EQ(Feed(book, {food}), SUCCESSED);
  EXPECT_EQ(Book(book).level(), 6u);
  EXPECT_EQ(Book(book).exp(), 0u);
  EXPECT_FALSE(FindIn(player_.skillbooklist(), &Messages::SkillBook::id, food));

  EXPECT_EQ(Feed(book, {}, 20), SUCCESSED);  // 1000, where 600 are enough for level 10
  EXPECT_EQ(Book(book).level(), 10u);
  EXPECT_EQ(Book(book).exp(), 400u);
  EXPECT_EQ(Feed(book, {}, 1), ERR_SKILL_BOOK_GRADE_MAX);

  SkillBookGradeUpRequest request;
  request.set_id(book);
  SkillBookGradeUpResponse reply;
  EXPECT_EQ(Ask<SkillBookGradeUp>(request, &reply), SUCCESSED);
  EXPECT_EQ(reply.grade(), 2u);
  EXPECT_EQ(reply.extraeffect_size(), 1);
  EXPECT_EQ(reply.level(), 11u) << "what was left over counts now";
  EXPECT_EQ(Ask<SkillBookGradeUp>(request), ERR_SKILL_BOOK_LEVEL_NOT_MAX);
}

TEST_F(HeroesTest, TheBodyRisesToItsNextQualityOnceAllChipsAreAtTheirHighest) {
  HeroBodyEnhanceQualityLevelUpRequest quality;
  quality.set_tplid(Hero().tplid());
  HeroBodyEnhanceLevelUpRequest level;
  level.set_tplid(Hero().tplid());
  level.set_pos(1);
  EXPECT_EQ(Ask<HeroBodyEnhanceLevelUp>(level), ERR_BODY_ENHANCE_LEVEL_MAX);
  EXPECT_EQ(Ask<HeroBodyEnhanceQualityLevelUp>(quality), SUCCESSED);
  EXPECT_EQ(Ask<HeroBodyEnhanceQualityLevelUp>(quality), ERR_BODY_ENHANCE_LEVEL_NOT_ENOUGH);
  EXPECT_EQ(Ask<HeroBodyEnhanceLevelUp>(level), SUCCESSED);

  HeroBodyEnhanceQuickLevelUpRequest all;
  all.set_tplid(Hero().tplid());
  HeroBodyEnhanceQuickLevelUpResponse reply;
  EXPECT_EQ(Ask<HeroBodyEnhanceQuickLevelUp>(all, &reply), SUCCESSED);
  ASSERT_EQ(reply.bodyenhance_size(), 6);
  EXPECT_EQ(reply.bodyenhance(0).level(), 5u);
  EXPECT_EQ(reply.bodyenhance(5).level(), 4u);
}

TEST_F(HeroesTest, WhatIsImprovedMakesThePlayerGrow) {
  player_ = NewPlayer(kNow);
  const auto growth = [this] {
    std::uint32_t sum = 0;
    for (const Messages::Ability& ability : player_.abilitylist()) sum += ability.value();
    return sum;
  };
  EXPECT_EQ(Ask<HeartBeat>({}), SUCCESSED);
  const std::uint32_t before = growth();
  EXPECT_GT(before, 0u);
  HeroEquipPosLevelUpRequest request;
  request.set_tplid(player_.herolist(0).tplid());
  request.set_pos(1);
  request.set_addlevel(1);
  ASSERT_EQ(Ask<HeroEquipPosLevelUp>(request), SUCCESSED);
  EXPECT_GT(growth(), before);
}

TEST_F(HeroesTest, TheGuardianRisesByExperienceToTheLimitOfItsGrade) {
  player_ = NewPlayer(kNow);
  Give(player_, kGuardianExperience, 30 + 70 + 50);
  GuardianGradeUpRequest request;
  EXPECT_EQ(Ask<GuardianGradeUp>(request), ERR_GUARDIAN_LEVEL_NOT_ENOUGH);
  EXPECT_EQ(player_.guardianlevel(), 3u);
  EXPECT_EQ(CountOf(player_, kGuardianExperience), 50u);

  Give(player_, kGuardianExperience, 100000);
  EXPECT_EQ(Ask<GuardianGradeUp>(request), ERR_GUARDIAN_LEVEL_TASK_NOT_COMPLETE);
  EXPECT_EQ(player_.guardianlevel(), 10u);

  player_.mutable_roguerecord()->set_grade(1);
  player_.mutable_roguerecord()->set_stage(3);
  Caller caller{.id = 1, .now = kNow, .player = player_, .own = own_, .world = world_, .players = players_};
  Count(caller, TaskCondition::Kills, 100);
  GuardianGradeUpResponse reply;
  EXPECT_EQ(Ask<GuardianGradeUp>(request, &reply), SUCCESSED);
  EXPECT_TRUE(reply.has_reward()) << "the screen shows what was won";
  EXPECT_EQ(player_.guardiangrade(), 2u);
}

TEST_F(HeroesTest, TheHeroLearnsWhatTheGuardianLearnsAndGoesOnWhenThatOneEnds) {
  player_ = NewPlayer(kNow);
  Give(player_, kGuardianExperience, 500);
  EXPECT_EQ(player_.herolist(0).level(), 4u);
  player_.set_guardianlevel(30);
  Give(player_, kGuardianExperience, 100000);
  EXPECT_EQ(player_.herolist(0).level(), 45u);
  Give(player_, kGuardianExperience, 1000000);
  EXPECT_EQ(player_.herolist(0).level(), 60u);
}

TEST_F(HeroesTest, RecordsLeadFromTaskToTaskAndTheirRewardsWait) {
  player_ = NewPlayer(kNow);
  GetWarriorRecordRewardRequest claim;
  claim.set_tplid(101);
  EXPECT_EQ(Ask<GetWarriorRecordReward>(claim), ERR_NO_THE_WARRIOR_RECORD_REWARD);
  EXPECT_EQ(Ask<WarriorRecordComplete>({}), SUCCESSED);
  EXPECT_EQ(Ask<WarriorRecordComplete>({}), ERR_WARRIOR_RECORD_COMPLETE) << "the next task is no battle";
  GetWarriorRecordRewardResponse reward;
  EXPECT_EQ(Ask<GetWarriorRecordReward>(claim, &reward), SUCCESSED);
  EXPECT_EQ(reward.items_size(), 2);
  EXPECT_EQ(Ask<GetWarriorRecordReward>(claim), ERR_NO_THE_WARRIOR_RECORD_REWARD);

  Caller caller{.id = 1, .now = kNow, .player = player_, .own = own_, .world = world_, .players = players_};
  Count(caller, TaskCondition::Kills, 20);
  GetWarriorRecordInfoResponse info;
  EXPECT_EQ(Ask<GetWarriorRecordInfo>({}, &info), SUCCESSED);
  EXPECT_EQ(info.rewardtplidlist_size(), 1);
  EXPECT_EQ(info.curgroupid(), 2u);
  EXPECT_EQ(info.cursort(), 1u);

  player_.set_warriorcursort(3);  // read to the end when there were no more records
  EXPECT_EQ(Ask<GetWarriorRecordInfo>({}, &info), SUCCESSED);
  EXPECT_EQ(info.curgroupid(), 3u);
}

// Slots that lack their parts don't cost the coins of their level.
TEST_F(HeroesTest, SlotsRiseTogetherAsFarAsTheirPartsSuffice) {
  constexpr int kOre = 301010001, kLeather = 301020001;
  ASSERT_TRUE(Pay(player_, {kOre, CountOf(player_, kOre)}));
  const std::uint32_t coins = CountOf(player_, kCoin), leather = CountOf(player_, kLeather);
  HeroEquipPosQuickLevelUpRequest request;
  request.set_tplid(Hero().tplid());
  ASSERT_EQ(Ask<HeroEquipPosQuickLevelUp>(request), SUCCESSED);
  int raised = 0;
  for (const Messages::EquipPos& slot : Hero().equipposlist()) {
    const bool isWeapon = slot.pos() < 3;
    EXPECT_EQ(slot.level(), isWeapon ? 12u : 13u) << slot.pos();
    raised += !isWeapon;
  }
  const auto row = ConfigUtility::GetEquipposlvData(12);
  EXPECT_EQ(coins - CountOf(player_, kCoin), raised * SingleItem(row->cost).count);
  EXPECT_EQ(leather - CountOf(player_, kLeather), raised * SingleItem(row->helmet).count);
}
}  // namespace
