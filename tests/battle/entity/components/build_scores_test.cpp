#include "battle/entity/components/build_scores.h"
#include "../../../support/battle_world.h"
#include "battle/entity/components/attr_mgr.h"

namespace {
// Other elements weigh half, boss damage one, the whole attack score two and the whole defence score one. Skill 1 gives
// 40 attack and half as much score again.
class AttrScores : public BattleWorld {
 protected:
  AttrScores()
      : BattleWorld({}, {{"scoreArg", R"({"dataList":[{"id":1,"arg":"0.5"},{"id":2,"arg":"1"},{"id":3,"arg":"0.5"},
            {"id":4,"arg":"0"},{"id":5,"arg":"0"},{"id":6,"arg":"0"},{"id":7,"arg":"1"},{"id":8,"arg":"0"},
            {"id":9,"arg":"1"},{"id":10,"arg":"1"},{"id":11,"arg":"2"},{"id":12,"arg":"1"},{"id":13,"arg":"1"}]})"},
                         {"spell", R"({"dataList":[{"id":1,"scoreAttr":"0,40,0|1,40,0","atkScoreRate":0.5}]})"},
                         {"heroicSoul", R"({"dataList":[{"id":1,"qualityId":1}]})"},
                         {"heroicSoulGrade", R"({"dataList":[{"id":1,"qualityLevel":1}]})"},
                         {"heroicSoulQuality", R"({"dataList":[{"id":1,"attributeQuality":1,"qualityLevel":1,
                             "atkValue":20}]})"},
                         {"heroicSoulArg", R"({"dataList":[{"id":2,"arg":"1"}]})"},
                         {"soulHostelsLevel", R"({"dataList":[{"id":1,"groupId":3,"level":2,"atkRate":"0,5,0"}]})"}}) {
    player.avatarData.tplId = player.avatarData.level = 1;
  }

  int Attack(const AttrMgr& attrs) const { return BuildScores::Attack(attrs, 1, player); }
  int Defence(const AttrMgr& attrs) const { return BuildScores::Defence(attrs, 1, player); }

  BattlePlayerData player;
};

TEST_F(AttrScores, WeighTheAttributes) {
  AttrMgr attrs(player.avatarData);
  EXPECT_EQ(Attack(attrs), 200);
  attrs.SetupTmpAttrData(AttrType::AT_BOSS_DMG, 500, 0);
  EXPECT_EQ(Attack(attrs), 300);
  attrs.SetupTmpAttrData(AttrType::AT_MAGIC_WIND_INC, 0, 1000);  // not the weapon's element
  EXPECT_EQ(Attack(attrs), 450);

  EXPECT_EQ(Defence(attrs), 1000);
  attrs.AddBaseAttrs(AttrType::AT_DEF, 1000, 0);  // takes off half
  EXPECT_EQ(Defence(attrs), 2000);
  attrs.SetupTmpAttrData(AttrType::AT_DMG_DEC_RATE, 500, 0);
  EXPECT_EQ(Defence(attrs), 4000);
}

TEST_F(AttrScores, CountSkillsAndTheServantsThatAWeaponMayHave) {
  EquipInfoData rifle = Gun(11, 1);
  rifle.attrIds = {1};
  player.avatarData.equipDatas = {rifle};
  const BattleServantData servant{
      .tplId = 1, .stageLevel = 1, .servantLevel = 1, .type = ServantType::Shield, .equipPos = 1};
  player.servantDatas = {servant, servant};
  AttrMgr attrs(player.avatarData);
  EXPECT_EQ(Attack(attrs), 300);
  BuildScores::AddSkills(attrs, 1, player);
  EXPECT_EQ(Attack(attrs), 420);
  BuildScores::AddServants(attrs, rifle, player.servantDatas);
  EXPECT_EQ(Attack(attrs), 480);
}

TEST_F(AttrScores, SoulHostelsAddWhatTheirLevelSays) {
  AttrMgr attrs(player.avatarData);
  attrs.SetupSoulHostelAttrs(std::vector<BattleSoulHostelData>{{3, 2}, {3, 0}, {3, 9}});
  EXPECT_EQ(attrs.GetAttrValue(AttrType::AT_ATK_MIN), 105);
}
}  // namespace
