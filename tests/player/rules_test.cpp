#include <gtest/gtest.h>

#include "base/message_bus.h"
#include "base/messages/globalmsg.h"
#include "base/preferences.h"
#include "battle/data/build/build_spells.h"
#include "battle/data/build/theme_race_build.h"
#include "config/rules/progress.h"
#include "config/rules/weapon_talents.h"
#include "config/tables/guildstagemonster.h"
#include "config_tables.h"
#include "core/common/time_manager.h"
#include "net/messages/session.pb.h"
#include "player/battle_player.h"
#include "player/hero_build.h"
#include "player/models/task_model.h"
#include "player/models/tower_tests.h"
#include "player/rules/abilities.h"
#include "player/rules/equipment.h"
#include "player/rules/fight_value.h"
#include "player/rules/functions.h"
#include "player/rules/open_times.h"
#include "player/rules/rewards.h"
#include "player/rules/servants.h"
#include "player/rules/skill_books.h"
#include "player/rules/sort_orders.h"
#include "player/rules/tasks.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "temporary_folder.h"

namespace {
constexpr int kGun = 1001, kBetterGun = 1002, kCoat = 1003, kBook = 1004, kExperience = 1005, kWood = 1006,
              kGunParts = 1007;
constexpr std::uint64_t kMany = 1000;

// A player with a hero, and a few rows of each table that the rules read.
class RulesTest : public testing::Test, public Owner {
 protected:
  RulesTest() {
    UseTables({
        {"item", R"({"dataList":[{"id":200000002,"type":2},{"id":200000003,"type":2},
          {"id":1001,"type":1,"equipPosType":1,"quality":2,"weaponSubType":1,"scoreValue":"100,300","equipQualityFix":1000,
           "equipAttributeQuality":"1,1000"},
          {"id":1002,"type":1,"equipPosType":1,"quality":3,"requireGroup":3,"weaponSubType":1,"scoreValue":"150"},
          {"id":1003,"type":1,"equipPosType":5,"quality":2,"scoreValue":"7"},
          {"id":1004,"type":7,"quality":3,"spellLvSkill":5,"spellExp":10},
          {"id":1005,"type":3,"subType":14,"spellExp":4},{"id":1006,"type":3},
          {"id":1007,"type":5,"subType":1,"forgeDrawArg":"30,1001"}]})"},
        {"heroInfoLang", R"({"dataList":[{"id":245,"value":"{0}/{1}"}]})"},
        {"itemArg", R"({"dataList":[{"id":1,"arg":"1|2"},{"id":2,"arg":"5"}]})"},
        {"forgeRoomArg", R"({"dataList":[{"id":8,"arg":"1,5|2"}]})"},
        {"hero", R"({"dataList":[{"id":1,"heroAttributeQuality":1,"speed":4000}]})"},
        {"heroQuality",
         R"({"dataList":[{"id":1,"attributeQuality":1,"qualityLevel":1,"atkBaseMin":10,"hpBase":100}]})"},
        {"equipQualityLimit", R"({"dataList":[{"id":1,"level":1,"quality":1}]})"},
        {"equipQuality", R"({"dataList":[{"id":1,"attributeQuality":1,"qualityLevel":1,"defBase":20}]})"},
        {"scoreArg",
         R"({"dataList":[{"id":14,"arg":"2"},{"id":38,"arg":"0.5"},{"id":40,"arg":"1"},{"id":49,"arg":"0.01"},
          {"id":52,"arg":"0.5"}]})"},
        {"gameArg", R"({"dataList":[{"id":2,"arg":"200000003,1|360"},{"id":12,"arg":"1"},{"id":32,"arg":"30"},
          {"id":50,"arg":"501"},{"id":51,"arg":"502"},{"id":78,"arg":"2"},{"id":79,"arg":"0"}]})"},
        {"growthAbility", R"({"dataList":[{"id":1,"abilityScore":10},{"id":2,"abilityScore":8}]})"},
        {"mainRogueArg", R"({"dataList":[{"id":29,"arg":"3"}]})"},
        {"runeArg", R"({"dataList":[{"id":1,"arg":"1"},{"id":2,"arg":"1"},{"id":3,"arg":"9"},{"id":5,"arg":"20"},
          {"id":6,"arg":"4,4"},{"id":7,"arg":"4,4"},{"id":8,"arg":"3,3"}]})"},
        {"guardianLevel", R"({"dataList":[{"id":9,"equipPosLv":4},{"id":10,"equipPosLv":12,"soulLv":5}]})"},
        {"equipPosGrade",
         R"({"dataList":[{"id":1,"gradeLimit":5,"cost":"200000002,50","weapon1":"1006,1"},{"id":2,"gradeLimit":9}]})"},
        {"equipPosLv",
         R"({"dataList":[{"id":3,"cost":"200000002,10","weapon1":"200000002,5|1006,2"},{"id":4,"cost":"200000002,20"},
          {"id":5},{"id":9}]})"},
        {"guideLevel", R"({"dataList":[{"id":4,"level":3,"recordId":"2,3","textType":2},{"id":5,"level":11}]})"},
        {"commonTipslang", R"({"dataList":[{"id":2,"key":"commonTipslang3","value":"After {0}-{1}"},
          {"id":3,"key":"commonTipslang4","value":"Closed"}]})"},
        {"heroicSoulArg",
         R"({"dataList":[{"id":2,"arg":"1,1,2"},{"id":3,"arg":"10"},{"id":4,"arg":"4"},{"id":5,"arg":"5"},
          {"id":7,"arg":"1,1|2,20"},{"id":8,"arg":"1,1"},{"id":14,"arg":"50"}]})"},
        {"heroicSoul", R"({"dataList":[{"id":1,"ApCost":6,"rarity":3,"bigSkillType":"7,1"},
          {"id":2,"ApCost":5,"rarity":4,"bigSkillType":"7,2"},{"id":3,"ApCost":4,"rarity":3,"bigSkillType":"7,2"},
          {"id":4,"rarity":5,"bigSkillType":"8,1"},{"id":5,"rarity":5,"bigSkillType":"7,1"}]})"},
        {"heroicSoulGrade",
         R"({"dataList":[{"id":1,"gradeLimit":4,"cost":"1006,1"},{"id":2,"gradeLimit":8,"cost":"1006,1"}]})"},
        {"heroicSoulLv", R"({"dataList":[{"id":1,"expCost":"1006,3"},{"id":4,"expCost":"1006,3"}]})"},
        {"heroArg", R"({"dataList":[{"id":6,"arg":"3,2"},{"id":7,"arg":"0.5"},{"id":9,"arg":"1"}]})"},
        {"heroSpellGrade", R"({"dataList":[{"id":1,"gradeLimit":3,"cost":"200000002,10","itemCost":"1006,1"}]})"},
        {"heroSpellLevel",
         R"({"dataList":[{"id":1,"cost":20},{"id":2,"cost":30,"allExp":20},{"id":3,"cost":40,"allExp":50}]})"},
        {"presetEquip", R"({"dataList":[{"id":1,"equipId":1001,"equipLv":10},{"id":2,"equipId":1003,"equipLv":30},
          {"id":3,"equipId":1002,"equipLv":5}]})"},
        {"presetSpell", R"({"dataList":[{"id":1,"itemId":1004,"spellLv":2}]})"},
        {"presetSoul", R"({"dataList":[{"id":1,"soulId":1},{"id":2,"soulId":2},{"id":3,"soulId":3}]})"},
        {"presetTalent", R"({"dataList":[{"id":1,"talentLv":3,"talentSpell":"11,12"}]})"},
        {"themeRaceRole", R"({"dataList":[{"id":1,"equipPosGrade":2,"equipPosLv":20,"setEquip":"1,1|5,2|6,99",
          "setSkill":"1,1","setCoreSoul":"1,1","setSupSoul":"1,1,1|1,2,2","setTalent":"1,1","talentTotalLv":9},{"id":2}]})"},
        {"taskCondition", R"({"dataList":[{"id":1},{"id":2,"clientShow":1}]})"},
        {"dailyTask", R"({"dataList":[{"id":1,"taskArg":"1|4,10"},{"id":2,"taskArg":"2|4,10"}]})"},
        {"guildStageMonster",
         R"({"dataList":[{"id":1,"mainRogue":"1,5"},{"id":2,"mainRogue":"1,10"},{"id":3,"mainRogue":"2,3"}]})"},
    });
    TimeManager::Instance().stopwatch = [] { return 0.0; };
    user.runeModel.emplace();
    user.guardianData.guardianLevel = 10;
    user.bestRun = {2, 3};
    AvatarData& hero = user.playerInfo.ownHeroList.emplace_back();
    hero.tplId = 1;
    hero.level = 1;
  }
  ~RulesTest() { ConfigManager::Instance().SetSource({}); }

  AvatarData& Hero() { return user.playerInfo.ownHeroList.front(); }

  Item& Give(int tplId, std::uint64_t count = 1) {
    const std::uint64_t id = ++lastId_;
    const auto type = static_cast<ItemType>(ConfigUtility::GetItemData(tplId)->type);
    if (type == ItemType::Equip) {
      Messages::EquipItem record;
      record.set_id(id), record.set_tplid(tplId), record.set_level(1);
      user.items.AddEquipItem(record);
    } else if (type == ItemType::SkillBook) {
      Messages::SkillBook record;
      record.set_id(id), record.set_tplid(tplId), record.set_level(1), record.set_grade(1);
      user.items.AddSkillBookItem(record);
    } else {
      Messages::Item record;
      record.set_id(id), record.set_tplid(tplId), record.set_count(static_cast<std::uint32_t>(count));
      user.items.AddItem(record);
    }
    return *user.items.GetItemByDataId(id);
  }
  void Wear(const Item& equip) { Hero().equipDatas.push_back(HeroBuild::FromItem(equip)); }

  TemporaryFolder folder;
  Preferences preferences;
  UserInfoManager user{folder.path, preferences};

 private:
  std::uint64_t lastId_ = 0;
};
}  // namespace

// 1 is part of the stage; 3 builds on 2, 4 on 3, and 5 and 6 on each other.
TEST(TowerTests, ComeAndGoWithWhatTheyBuildOn) {
  UseTables({{"spaceTowerTestGroup", R"({"dataList":[
      {"id":1,"groupId":9,"testLv":1,"isMust":1,"preTest":4},{"id":2,"groupId":9,"testLv":1},
      {"id":3,"groupId":9,"testLv":2,"preTest":2},{"id":4,"groupId":9,"testLv":3,"preTest":3},
      {"id":5,"groupId":9,"testLv":1,"preTest":6},{"id":6,"groupId":9,"testLv":1,"preTest":5}]})"}});
  SpacetowerstageData stage;
  stage.type = 2;
  stage.typeArg = "5,9";
  TowerTests tests(stage);
  EXPECT_EQ(tests.TotalDifferentNum(), 1);
  tests.SetSelect(3, true);
  EXPECT_EQ(tests.TotalDifferentNum(), 7);
  EXPECT_TRUE(tests.IsEnough());
  EXPECT_EQ(tests.Selected()[1]->id, 4);
  tests.SetSelect(1, false);
  EXPECT_EQ(tests.TotalDifferentNum(), 1) << "what is part of the stage stays";
  tests.SetSelect(4, true);
  EXPECT_EQ(tests.TotalDifferentNum(), 3);
}

TEST(OpenTimes, OpenChaptersForTheirPeriods) {
  UseTables({{"openTimeSet", R"({"dataList":[{"id":1,"openTime":"26-1-1-5-0","subId":"2,3"},
                                             {"id":2,"openTime":"26-2-1-5-0","subId":"3"}]})"}});
  const DateTime before = DateTime::On(2025, 12, 31), first = DateTime::On(2026, 1, 1, 5),
                 last = DateTime::On(2030, 1, 1);
  struct Case {
    int type, chapter;
    DateTime now;
    ChapterOpening::State state;
    bool hasEnd;
  };
  using enum ChapterOpening::State;
  for (const Case& c :
       {Case{1, 1, before, Always, false}, Case{2, 2, before, Next, false}, Case{2, 2, first, Now, true},
        Case{2, 2, last, Closed, false}, Case{2, 3, last, Now, false}, Case{2, 4, first, Closed, false}}) {
    SurviverogueData chapter;
    chapter.id = c.chapter;
    chapter.type = c.type;
    const ChapterOpening opening = OpeningOf(chapter, c.now);
    EXPECT_EQ(opening.state, c.state) << c.chapter << " on " << c.now.Text();
    EXPECT_EQ(opening.end.has_value(), c.hasEnd) << c.chapter << " on " << c.now.Text();
  }
}

TEST_F(RulesTest, FunctionsOpenByLevelAndStage) {
  EXPECT_TRUE(IsFunctionOpen(4));
  EXPECT_FALSE(IsFunctionOpen(5)) << "level 11";
  EXPECT_TRUE(IsFunctionOpen(99)) << "no row";
  user.bestRun = {2, 2};
  EXPECT_FALSE(IsFunctionOpen(4));
  EXPECT_EQ(LockText(4), "After 2-3");
  EXPECT_EQ(LockText(5), "Closed");
  user.bestRun = {3, 1};
  EXPECT_TRUE(IsFunctionOpen(4));
}

TEST_F(RulesTest, ASlotGrowsWhenAllItsPartsArePaid) {
  Hero().equipPosLevels[1] = {.grade = 1, .level = 3};
  Give(kWood, 2);
  Item& coins = Give(kCoinId, 14);
  EXPECT_FALSE(Upgrades::AnySlot()) << "nothing is worn there";
  Wear(Give(kGun));
  EXPECT_FALSE(Upgrades::AnySlot()) << "10 coins and 5 more make 15";
  coins.UpdateItem(15);
  EXPECT_TRUE(Upgrades::AnySlot());

  const struct {
    std::uint32_t grade, level;
    std::uint64_t coins;
    bool canGrow;
  } kCases[] = {{1, 5, 49, false}, {1, 5, 50, true}, {2, 9, kMany, false}};  // the last grade has none behind it
  for (const auto& each : kCases) {
    Hero().equipPosLevels[1] = {each.grade, each.level};
    coins.UpdateItem(each.coins);
    EXPECT_EQ(Upgrades::Slot(1), each.canGrow) << each.grade << " " << each.level << " " << each.coins;
  }
}

TEST_F(RulesTest, ASlotTakesAsManyLevelsAsItsLimitsAndTheBagAllow) {
  using enum SlotGrowth::Limit;
  Give(kWood, 2);
  Item& coins = Give(kCoinId);
  const ItemCount wood{kWood, 2};
  const struct {
    const char* what;
    std::uint32_t level;
    int guardian;
    std::uint64_t coins;
    int levels;
    SlotGrowth::Limit limit;
    std::vector<ItemCount> price;
  } kCases[] = {{"a coin short: what the next one costs", 3, 10, 14, 0, Items, {{kCoinId, 15}, wood}},
                {"one", 3, 10, 34, 1, None, {{kCoinId, 15}, wood}},
                {"both up to the grade's limit", 3, 10, kMany, 2, None, {{kCoinId, 35}, wood}},
                {"the guardian allows one", 3, 9, kMany, 1, None, {{kCoinId, 15}, wood}},
                {"the guardian allows none", 4, 9, kMany, 0, Guardian, {{kCoinId, 20}}},
                {"the grade's limit", 5, 10, kMany, 0, Grade, {}}};
  for (const auto& each : kCases) {
    Hero().equipPosLevels[1] = {.grade = 1, .level = each.level};
    user.guardianData.guardianLevel = each.guardian;
    coins.UpdateItem(each.coins);
    const SlotGrowth growth = GrowthOfSlot(Hero(), 1);
    EXPECT_EQ(growth.levels, each.levels) << each.what;
    EXPECT_EQ(growth.limit, each.limit) << each.what;
    EXPECT_EQ(growth.price, each.price) << each.what;
  }
}

TEST_F(RulesTest, TheSmithyUsesUpNothingThatIsWornOrLocked) {
  const Item &worn = Give(kGun), &spare = Give(kGun), &locked = Give(kGun), &starred = Give(kGun);
  const Item &better = Give(kBetterGun), &coat = Give(kCoat);
  const auto change = [this](const Item& piece) -> Item& { return *user.items.GetItemByDataId(piece.dataId); };
  Wear(worn);
  change(locked).isLock = true;
  change(starred).star = 5;
  for (const Item* piece : {&worn, &locked, &starred, &better, &coat}) change(*piece).tier = 3;

  using Pieces = std::vector<const Item*>;
  const auto sorted = [](const std::vector<Item*>& pieces) {
    Pieces found(pieces.begin(), pieces.end());
    std::ranges::sort(found, {}, &Item::dataId);
    return found;
  };
  EXPECT_EQ(sorted(PiecesToBreakDown()), (Pieces{&spare, &starred, &better, &coat}));
  EXPECT_EQ(sorted(PiecesToStar()), (Pieces{&worn, &spare, &locked})) << "guns of that quality, up to the last star";
  EXPECT_EQ(sorted(PiecesToInherit()), (Pieces{&worn, &spare, &locked, &starred, &coat}));
  EXPECT_EQ(PiecesToRefine().front(), &worn);
  EXPECT_EQ(sorted(CopiesFor(worn)), (Pieces{&spare, &starred}));
  EXPECT_EQ(sorted(TierSourcesFor(spare)), (Pieces{&starred})) << "of the same kind and quality";
  EXPECT_TRUE(TierSourcesFor(worn).empty()) << "none has a higher one";
}

TEST_F(RulesTest, APieceWaitsForTheLevelOfItsSlot) {
  const Item &plain = Give(kGun), &better = Give(kBetterGun);
  Wear(plain);
  EXPECT_TRUE(IsBetter(better, Hero()));
  EXPECT_FALSE(IsBetter(plain, Hero()));
  EXPECT_EQ(WhyNotWear(Hero(), plain), "");
  Hero().equipPosLevels[1].level = 2;
  EXPECT_EQ(WhyNotWear(Hero(), better), "2/3");
  EXPECT_FALSE(Upgrades::BetterGear());
  Hero().equipPosLevels[1].level = 3;
  EXPECT_EQ(WhyNotWear(Hero(), better), "");
  EXPECT_TRUE(Upgrades::BetterGear());
}

TEST_F(RulesTest, PiecesArePutTogetherOnceThereAreEnough) {
  Item& parts = Give(kGunParts, 29);
  EXPECT_FALSE(CanPutTogether(parts));
  parts.UpdateItem(30);
  EXPECT_TRUE(CanPutTogether(parts));
  EXPECT_FALSE(CanPutTogether(Give(kWood, kMany))) << "it is no part of anything";
}

TEST_F(RulesTest, TheFightValueSumsUpWhatCounts) {
  const std::int64_t bare = 2 * 10 + 50 + 40;  // attack, health, speed
  EXPECT_EQ(OwnFightValue(), bare);
  Item& gun = Give(kGun);
  Wear(gun);
  EXPECT_EQ(OwnFightValue(), bare + 20 + 100) << "its defence, and the score of no star";
  Hero().equipDatas[0].equipStar = 1;
  EXPECT_EQ(OwnFightValue(), bare + 20 + 300);
  Hero().equipDatas[0].curPos = 2;
  EXPECT_EQ(OwnFightValue(), bare + 160) << "half of it in the other hand";

  Hero().equipDatas[0] = HeroBuild::FromItem(gun);
  const BattlePlayerData player = BattlePlayerOf(Hero());
  EXPECT_EQ(FightValueChange(player, Give(kBetterGun)), 150 - 120);
  EXPECT_EQ(FightValueChange(player, Give(kCoat)), 7);
  EXPECT_EQ(Hero().equipDatas.size(), 1u);
  user.playerInfo.ownHeroList.clear();
  EXPECT_EQ(OwnFightValue(), 0);
}

TEST_F(RulesTest, OneTipTellsOfAllChangesOfTheFightValue) {
  struct Heard : Owner {
    std::vector<bool> rises;
    void OnChange(const GlobalMsg::AttackScoreChange& message) { rises.push_back(message.hasRisen); }
  } heard;
  const MessageManager::Subscription change{MessageManager::Instance(), Bind<&Heard::OnChange>(&heard)};
  user.ShowAttackScoreUpdate();
  user.Update(1);
  EXPECT_TRUE(heard.rises.empty()) << "the first value is just noted";
  Wear(Give(kGun));
  user.ShowAttackScoreUpdate();
  user.Update(0.3f);
  user.ShowAttackScoreUpdate();
  user.Update(0.3f);
  EXPECT_TRUE(heard.rises.empty());
  user.Update(0.3f);
  Hero().equipDatas.clear();
  user.ShowAttackScoreUpdate();
  user.Update(1);
  user.ShowAttackScoreUpdate();
  user.Update(1);
  EXPECT_EQ(heard.rises, (std::vector{true, false}));
}

TEST_F(RulesTest, BooksAreFedUpToTheCapOfTheirGrade) {
  Item& book = Give(kBook);
  EXPECT_FALSE(CanBookLevelUp(book));
  EXPECT_EQ(FoodValue(book), 10);
  Give(kBook);
  EXPECT_FALSE(CanBookLevelUp(book)) << "10 of 20";
  for (int i = 0; i < 3; ++i) Give(kBook);
  EXPECT_TRUE(CanBookLevelUp(book));
  Give(kExperience, 100);

  std::vector<BookFood> food = FoodFor(book);
  ASSERT_EQ(food.size(), 5u) << "not itself";
  ChooseFood(book, food, 3);
  EXPECT_EQ(food[0].count + food[1].count + food[2].count + food[3].count, 2) << "one more than the limit";
  EXPECT_EQ(food[4].count, 8) << "30 are left to level 3: seven materials give 28";
  EXPECT_EQ(LevelsFor(book, ValueOf(food)), 2);
  ChooseFood(book, food, 2);
  EXPECT_EQ(food[0].count, 0) << "too good to be fed";

  book.skillBookData->level = 3;
  EXPECT_FALSE(CanBookLevelUp(book));
  EXPECT_FALSE(CanBookGradeUp(book));
  Give(kWood), Give(kCoinId, 10);
  EXPECT_TRUE(CanBookGradeUp(book));
  book.skillBookData->stage = 2;
  EXPECT_FALSE(CanBookGradeUp(book)) << "the highest of its quality";
}

TEST_F(RulesTest, ServantsFillFreeSlotsAsTheirCostsAllow) {
  std::vector<ServantData>& own = user.playerInfo.ownServantList;
  const auto add = [&](int tplId, ServantWearData wear) {
    ServantData& servant = own.emplace_back();
    servant.tplId = tplId;
    servant.level = 4, servant.grade = 1;
    if (wear.heroId) servant.servantWearDatas.push_back(wear);
  };
  add(1, {});
  EXPECT_TRUE(Servants::AtWeapon(1)) << "a free slot, and one to set there";
  add(2, {.heroId = 1, .equipPos = EquipPos::Weapon1, .type = ServantType::Shield, .index = 1});
  EXPECT_EQ(Servants::FreeCost(1), 5);
  EXPECT_TRUE(Servants::AtWeapon(1)) << "the rare one can also be what the hero turns into";
  own[1].servantWearDatas.push_back({.heroId = 1, .equipPos = EquipPos::Weapon1, .type = ServantType::Morph});
  EXPECT_FALSE(Servants::AtWeapon(1));
  Give(kWood);
  EXPECT_TRUE(Servants::AtWeapon(1)) << "its grade can be raised";
  own[1].grade = 2, own[1].level = 8;
  EXPECT_FALSE(Servants::CanGradeUp(own[1])) << "there is no grade behind its own";

  std::vector<int> set;
  MainroguebuffguideData series{};
  series.id = 7;
  for (const auto& candidate : Servants::Assembly(series, 1)) set.push_back(candidate.heroicsoulData->id);
  EXPECT_EQ(set, (std::vector{1, 2, 3, 5})) << "own ones of each tag, then the others";
}

TEST_F(RulesTest, APlainWeaponBringsOutTheServantsOfItsFirstSlots) {
  for (const auto& [tplId, slot] : {std::pair(1, 2u), std::pair(2, 1u)}) {
    ServantData& servant = user.playerInfo.ownServantList.emplace_back();
    servant.tplId = tplId;
    servant.servantWearDatas.push_back({1, EquipPos::Weapon1, ServantType::Shield, slot});
  }
  Wear(Give(kGun));
  const BattlePlayerData player = BattlePlayerOf(Hero());
  const auto servants = BuildRules::GetWeaponServants(Hero().equipDatas[0], player.servantDatas);
  ASSERT_EQ(servants.size(), 1u);
  EXPECT_EQ(servants[0].tplId, 2);

  user.playerInfo.ownServantList.pop_back();
  EXPECT_TRUE(BuildRules::GetWeaponServants(Hero().equipDatas[0], BattlePlayerOf(Hero()).servantDatas).empty())
      << "the second slot stays idle while the first is empty";
}

TEST_F(RulesTest, ASlotOffersItsOwnServantFirstAndASetTakesThoseWhoWork) {
  std::vector<ServantData>& own = user.playerInfo.ownServantList;
  for (const int tplId : {1, 2, 3, 4}) own.emplace_back().tplId = tplId;
  own[1].servantWearDatas.push_back({1, EquipPos::Weapon1, ServantType::Shield, 1});
  const auto ids = [](const auto& list, auto idOf) {
    std::vector<int> found;
    for (const auto& each : list) found.push_back(idOf(each));
    return found;
  };
  const auto candidates = [&](const ServantData* worn) {
    return ids(Servants::Candidates(1, ServantType::Shield, worn), [](const auto* each) { return each->tplId; });
  };
  EXPECT_EQ(candidates(Servants::InSlot(1, 1)), (std::vector{2, 4, 1, 3}));
  EXPECT_EQ(candidates(nullptr), (std::vector{4, 1, 3}));
  EXPECT_FALSE(Servants::CanCarry(1, own[0], nullptr));
  EXPECT_TRUE(Servants::CanCarry(1, own[0], &own[1])) << "the other's costs are free again";

  MainroguebuffguideData series{};
  series.id = 7;
  const auto wearable = [&] {
    return ids(Servants::Wearable(Servants::Assembly(series, 1), 1),
               [](const auto& each) { return each.heroicsoulData->id; });
  };
  EXPECT_TRUE(wearable().empty()) << "there is no weapon";
  Wear(Give(kBetterGun));
  EXPECT_EQ(wearable(), (std::vector{1})) << "the second slot is still locked";
  user.guardianData.guardianLevel = 20;
  EXPECT_EQ(wearable(), (std::vector{1, 2})) << "the third would have the slot of the second";
}

TEST_F(RulesTest, TasksAreDoneAtTheirLastNumber) {
  const struct {
    int task, progress;
    bool isDone;
  } kCases[] = {{1, 9, false}, {1, 10, true}, {2, 0, false}, {2, 1, true}};
  for (const auto& each : kCases) {
    EXPECT_EQ(IsTaskFinished(TaskFamily::Daily, {each.task, each.progress}), each.isDone) << each.task;
  }
}

TEST_F(RulesTest, WhatHasGrownTooMuchMakesUpForNothing) {
  constexpr std::string_view kNeeded = "22,34";  // gear 220, skills 272
  User().abilityInfos = {{1, 96}, {2, 500}};
  EXPECT_LT(AbilityGap(kNeeded), 0);
  EXPECT_EQ(MissingAbility(kNeeded), 220 - 96);
  User().abilityInfos = {{1, 220}, {2, 500}};
  EXPECT_EQ(MissingAbility(kNeeded), 0);
}

TEST_F(RulesTest, EqualItemsKeepTheirPlaces) {
  const Item &coat = Give(kCoat), &gun = Give(kGun), &other = Give(kGun), &better = Give(kBetterGun);
  std::vector<const Item*> items = {&other, &coat, &better, &gun};
  std::ranges::stable_sort(items, kWarehouseOrder);
  EXPECT_EQ(items, (std::vector{&better, &gun, &other, &coat}));
  std::ranges::stable_sort(items, kMailItemOrder);
  EXPECT_EQ(items, (std::vector{&gun, &other, &better, &coat}));
}

TEST_F(RulesTest, TablesFollowTheBestRun) {
  const struct {
    MainLine best;
    int row;
  } kCases[] = {{{1, 3}, 1}, {{1, 12}, 2}, {{2, 2}, 2}, {{3, 1}, 3}};
  for (const auto& [best, row] : kCases) EXPECT_EQ(RowOfProgress<GuildstagemonsterData>(best)->id, row);
}

TEST_F(RulesTest, ARacerWearsWhatHisRoleSetsAndWhatHeTakesOnTheWay) {
  Hero().avatarSkins = {501};
  BattlePlayerData racer = ThemeRaceBuild::Make(1, Hero());
  const AvatarData& build = racer.avatarData;
  const auto gear = [&] {
    std::vector<std::pair<int, std::uint32_t>> worn;
    for (const EquipInfoData& equip : build.equipDatas) worn.emplace_back(equip.equipId, equip.equipLevel);
    return worn;
  };
  const auto servants = [&] {
    std::vector<std::pair<int, int>> worn;
    for (const BattleServantData& servant : racer.servantDatas) worn.emplace_back(servant.tplId, servant.posIndex);
    return worn;
  };
  using Pairs = std::vector<std::pair<int, int>>;
  EXPECT_EQ(gear(), (std::vector<std::pair<int, std::uint32_t>>{{kGun, 20}, {kCoat, 30}})) << "its slots raise the gun";
  EXPECT_EQ(servants(), (Pairs{{1, 0}, {1, 1}, {2, 2}}));
  EXPECT_EQ(build.avatarSkins, Hero().avatarSkins);
  EXPECT_EQ(build.avatarBookSkillDatas.at(0).spellGroup, 5);
  EXPECT_EQ(build.weaponTalentInfos.at(0).talentSkills.size(), 2u);

  ThemeRaceBuild::Take(racer, {ThemeRaceSupplyType::TRST_WEAPON, {1}, {3}});
  EXPECT_EQ(gear(), (std::vector<std::pair<int, std::uint32_t>>{{kCoat, 30}, {kBetterGun, 5}}));
  ThemeRaceBuild::Take(racer, {ThemeRaceSupplyType::TRST_SHIELD_SOUL, {1, 2}, {3}});
  EXPECT_EQ(servants(), (Pairs{{1, 0}, {1, 1}, {3, 2}})) << "the other slot keeps its own";
  ThemeRaceBuild::Take(racer, {ThemeRaceSupplyType::TRST_CORE_SOUL, {1}, {99}});
  EXPECT_EQ(servants().size(), 3u) << "nothing is lost for what isn't there";
  ThemeRaceBuild::Take(racer, {ThemeRaceSupplyType::TRST_OTHER_SPELL, {}, {4, 5}});
  EXPECT_EQ(racer.buffIds, (std::vector{4, 5}));
  EXPECT_TRUE(ThemeRaceBuild::Make(2, Hero()).avatarData.equipDatas.empty());
}
