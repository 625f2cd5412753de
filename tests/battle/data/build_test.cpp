#include <gtest/gtest.h>

#include "../../support/config_tables.h"
#include "battle/data/build/build_spells.h"
#include "battle/entity/components/attr_mgr.h"
#include "config/rules/weapon_talents.h"
#include "config/tables/item.h"
#include "config/tables/spell.h"
#include "config/tables/weapontalentgroup.h"

namespace {
using BuildRules::ServantSpells;

// Skills 1 to 9 stand alone; 71 and 72 are the levels of group 7.
class BuildTest : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    UseTables({
        {"spell", R"({"dataList":[{"id":1,"scoreAttr":"0,40,0|1,40,0","atkScoreRate":0.5},{"id":2},{"id":3},{"id":4},
            {"id":5},{"id":71,"groupId":7,"level":1},{"id":72,"groupId":7,"level":2}]})"},
        {"item", R"({"dataList":[{"id":11,"suitId":1,"starTextGroup":1,"quality":2,"weaponElement":1},
            {"id":12,"suitId":1}]})"},
        {"equipStarText", R"({"dataList":[{"id":1,"groupId":1,"star":1,"exStarEffect":1,"preEquipAffix":2},
            {"id":2,"groupId":1,"star":1,"exStarEffect":2,"preEquipAffix":2},
            {"id":3,"groupId":1,"star":1,"exStarEffect":1,"preEquipAffix":9},
            {"id":4,"groupId":1,"star":2,"exStarEffect":1,"preEquipAffix":1}]})"},
        {"equipExStarEffect", R"({"dataList":[{"id":72,"spellId":5}]})"},
        {"suit", R"({"dataList":[{"id":1,"needNum":"2,4,6","numEffect":"1,2,9"}]})"},
        {"suitLevelEffect", R"({"dataList":[{"id":1,"suitEffectGroup":1,"equipLevelRange":20,"spellId":3},
            {"id":2,"suitEffectGroup":1,"spellId":2},{"id":3,"suitEffectGroup":2,"spellId":4}]})"},
        {"weaponTalent", R"({"dataList":[{"id":1,"stageArg":"1,0|2,5|3,9"},{"id":4,"stageArg":"1,0|2,9"}]})"},
        {"weaponTalentGroup", R"({"dataList":[{"id":10,"groupId":1,"stage":1},{"id":20,"groupId":1,"stage":2},
            {"id":30,"groupId":1,"stage":3},{"id":41,"groupId":4,"stage":1,"sort":1},
            {"id":42,"groupId":4,"stage":1,"sort":2,"mutexId":"43","addCondition":"41"},
            {"id":43,"groupId":4,"stage":1,"sort":3,"mutexId":"42","addCondition":"41"},
            {"id":44,"groupId":4,"stage":1,"sort":4,"addCondition":"42,43"},
            {"id":45,"groupId":4,"stage":2,"sort":1}]})"},
        {"weaponTalentSkillGroup", R"({"dataList":[{"id":1,"groupId":10,"level":1,"totalCost":1,"skillId":1},
            {"id":2,"groupId":10,"level":2,"totalCost":5,"skillId":2},
            {"id":3,"groupId":20,"level":1,"totalCost":1,"skillId":3},
            {"id":4,"groupId":30,"level":1,"totalCost":1,"skillId":4},{"id":5,"groupId":41,"level":2},
            {"id":6,"groupId":42,"level":1}]})"},
        {"heroicSoul", R"({"dataList":[
            {"id":1,"starGroupId":1,"spellGroupId":1,"levelSpell":3,"lvSpellUnlock":2,"exSpellGroup":2,"qualityId":1,
             "bigSkillType":"1,1"},
            {"id":2,"bigSkillType":"1,2"},{"id":3,"bigSkillType":"1,3"},{"id":4,"bigSkillType":"1,4"}]})"},
        {"heroicSoulGrade", R"({"dataList":[{"id":1,"passiveSkill":1,"exSkill":1,"qualityLevel":1},
            {"id":2,"passiveSkill":1,"exSkill":1,"qualityLevel":1}]})"},
        {"heroicSoulSpell", R"({"dataList":[{"id":1,"groupId":1,"spellLevel":1,"spellId":1},
            {"id":2,"groupId":2,"spellLevel":1,"spellId":4}]})"},
        {"heroicSoulStar", R"({"dataList":[{"id":1,"groupId":1,"starLevel":1,"spellId":2},
            {"id":2,"groupId":1,"starLevel":1,"spellId":5,"spellElement":2}]})"},
        {"heroicSoulQuality", R"({"dataList":[{"id":1,"attributeQuality":1,"qualityLevel":1,"atkValue":120,
            "atkValueUpgrade":1500}]})"},
        {"heroicSoulArg", R"({"dataList":[{"id":2,"arg":"1,2"}]})"},
        {"mainRogueBuffGuide", R"({"dataList":[{"id":1,"seriesBuff":8}]})"},
        {"otherBuffBasic", R"({"dataList":[{"id":8,"spellId":5}]})"},
    });
  }

  static EquipInfoData Piece(int item, int slot, int level) {
    EquipInfoData piece;
    piece.equipId = item;
    piece.curPos = slot;
    piece.equipLevel = level;
    return piece;
  }
};

TEST_F(BuildTest, GroupsSumTheirLevelsUpToTheHighest) {
  BuildRules::SpellSum sum;
  sum.Add(List<int>{1, 71, 99, 72, 1});
  ASSERT_EQ(sum.groups.size(), 1u);
  EXPECT_EQ(sum.groups[0].level, 3);
  EXPECT_EQ(sum.loose, (List<int>{1, 1}));
  EXPECT_EQ(BuildRules::GetGroupSpellData(7, 3)->id, 72);
  EXPECT_EQ(BuildRules::GetGroupSpellData(7, 0), nullptr);
}

TEST_F(BuildTest, StarsAddSkillsToTheAffixesThatTheyName) {
  EquipInfoData piece = Piece(11, 4, 1);
  piece.attrIds = {71, 72};
  EXPECT_EQ(BuildRules::GetEquipSpells(piece), (List<int>{71, 72}));
  piece.equipStar = 1;
  EXPECT_EQ(BuildRules::GetEquipSpells(piece), (List<int>{71, 72, 5}));
}

TEST_F(BuildTest, SuitsGiveSkillsByPiecesAndAverageLevel) {
  AvatarData build;
  build.equipDatas = {Piece(11, 4, 10), Piece(12, 5, 20), Piece(12, 6, 31)};
  EXPECT_EQ(BuildRules::GetSuitSpells(build), (List<int>{3}));
  const auto suits = BuildRules::GetSuitSkillIds(build.equipDatas);
  ASSERT_EQ(suits.size(), 1u);
  EXPECT_EQ(suits[0].activeSpellIds, (std::vector{3, 0, 0}));
  EXPECT_EQ(suits[0].unActiveSpellIds, (std::vector{0, 4, 0}));  // six pieces give nothing at this level
  build.equipDatas.pop_back();
  EXPECT_EQ(BuildRules::GetSuitSpells(build), (List<int>{2}));
  build.equipDatas.pop_back();
  EXPECT_TRUE(BuildRules::GetSuitSpells(build).empty());
}

// 41 leads to 42 and 43, of which only one can be learned, and each of these to 44. 45 stands in a later stage.
TEST_F(BuildTest, ATalentTellsWhatItWaitsFor) {
  using namespace WeaponTalentUtility;
  const auto state = [](const WeaponTalentInfo& talent, int node) {
    const NodeState found = GetNodeState(talent, *GetConfigDic<WeapontalentgroupData>().Find(node));
    return std::pair(found.kind, found.other);
  };
  WeaponTalentInfo talent{.talentTplId = 4};
  EXPECT_EQ(state(talent, 41), std::pair(NodeState::kCanLearn, 0));
  EXPECT_EQ(state(talent, 44), std::pair(NodeState::kNeedsOther, 42));
  EXPECT_EQ(state(talent, 45), std::pair(NodeState::kStageLocked, 0));
  talent.talentNodeLvDic = {{41, 1}, {42, 1}, {44, 1}};
  EXPECT_EQ(state(talent, 41), std::pair(NodeState::kLearned, 0));
  EXPECT_EQ(state(talent, 42), std::pair(NodeState::kFull, 0));
  EXPECT_EQ(state(talent, 43), std::pair(NodeState::kExcluded, 42));
  LowerNode(talent, 41);
  EXPECT_EQ(talent.talentNodeLvDic, (std::map<int, int>{{41, 0}, {42, 0}, {44, 0}})) << "nothing leads there any more";
}

TEST_F(BuildTest, TalentsCountUpToTheFirstStageThatIsLocked) {
  AvatarData build;
  build.weaponTalentInfos = {{.talentTplId = 1}, {.talentTplId = 1, .talentNodeLvDic = {{10, 1}, {20, 1}, {30, 1}}}};
  EXPECT_EQ(build.GetWeaponTalentSpellIds(1), (std::vector{1, 3}));
  build.weaponTalentInfos[1].talentNodeLvDic[10] = 2;
  EXPECT_EQ(build.GetWeaponTalentSpellIds(1), (std::vector{2, 3, 4}));
  build.weaponTalentInfos[1].talentNodeLvDic[20] = 0;
  EXPECT_EQ(build.GetWeaponTalentSpellIds(1), (std::vector{2, 4}));
  EXPECT_TRUE(build.GetWeaponTalentSpellIds(2).empty());
}

TEST_F(BuildTest, ServantsGiveWhatIsUnlockedAndFitsTheWeapon) {
  const BattleServantData servant{.tplId = 1, .starLevel = 1, .stageLevel = 2, .servantLevel = 4};
  const BattleServantData young{.tplId = 1, .stageLevel = 1};
  const ItemData* rifle = ConfigUtility::GetItemData(11).get();
  EXPECT_EQ(BuildRules::GetServantSpells(servant, rifle, ServantSpells::kBattle), (List<int>{1, 2, 3, 4}));
  EXPECT_EQ(BuildRules::GetServantSpells(servant, nullptr, ServantSpells::kRogueRun), (List<int>{2, 5, 3, 4}));
  EXPECT_EQ(BuildRules::GetServantSpells(young, rifle, ServantSpells::kBattle), (List<int>{1, 4}));
  EXPECT_EQ(BuildRules::GetServantSpells(young, rifle, ServantSpells::kScore), (List<int>{1, 3}));
  EXPECT_EQ(BuildRules::GetServantAttack(servant), 124);
}

TEST_F(BuildTest, AServantSeriesNeedsFourTags) {
  std::vector<BattleServantData> servants;
  for (const int id : {1, 2, 2, 3, 4}) {
    EXPECT_TRUE(BuildRules::GetServantSeriesSpells(servants).empty());
    servants.push_back({.tplId = id, .type = ServantType::Shield});
  }
  const auto spells = BuildRules::GetServantSeriesSpells(servants);
  ASSERT_EQ(spells.size(), 1u);
  EXPECT_EQ(spells[0].spellId, 5);
}
}  // namespace
