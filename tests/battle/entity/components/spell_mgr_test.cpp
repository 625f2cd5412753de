#include "battle/entity/components/spell_mgr.h"

#include "../../../support/battle_world.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/data/param_modify.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/skill/base_skill.h"
#include "battle/weapon/weapon.h"

namespace {
// Skills 1 and 2 stand alone; 71 to 73 are the levels of group 7. The rifle has an affix of level 1, its part one of
// level 2, the pistol none; 2 works with both.
class SpellMgrTest : public BattleWorld {
 protected:
  SpellMgrTest()
      : BattleWorld(
            {}, {{"spell", R"({"dataList":[{"id":1,"json":"Gift"},{"id":2,"json":"Everywhere"},
            {"id":71,"groupId":7,"level":1,"json":"Gift"},{"id":72,"groupId":7,"level":2,"json":"Gift"},
            {"id":73,"groupId":7,"level":3,"json":"Gift"}]})"},
                 {"weaponParts", R"({"dataList":[{"id":1,"spellId":"71,72"}]})"},
                 {"monster", R"({"dataList":[{"id":1,"type":1,"propertyType":1,"propertyId":1,"prefabPath":"Monster",
                     "spellGroup":"1,2,1"}]})"}}) {
    assets.documents["Gift"] = R"({"spllIsPassive":"spllIsPassive_True","spellAnimator":{}})";
    assets.documents["Everywhere"] = R"({"spellAnyWeaponActive":1,"spellDeathInterrupt":"spellDeathInterrupt_False",
        "spellAnimator":{"spellAnimator_TotalFrame":6}})";
    assets.documents["Rifle"] = assets.documents["Pistol"] = R"({"weaponMagazineCapacity":3,"weaponAnimator":{}})";
  }

  Hero& AddArmedHero() {
    EquipInfoData rifle = Gun(11, 1);
    rifle.attrIds = {71, 1, 2};
    Hero& hero = AddHero({}, {rifle, Gun(12, 2)});
    const BattleEquipPartData part{.tplId = 1, .starLevel = 1, .equipPos = 1};
    hero.weaponMgr->SetupWeaponPartDatas({&part, 1});
    hero.weaponMgr->SetupCurWeapon();
    hero.spellMgr->SetupGroupSpell();
    hero.spellMgr->PlayPassiveSkills();
    return hero;
  }
  static std::vector<int> Ids(const Avatar& avatar) {
    std::vector<int> ids;
    for (const auto& skill : avatar.spellMgr->GetSkills()) ids.push_back(skill->GetBaseLogicId());
    return ids;
  }
};

TEST_F(SpellMgrTest, AGroupHasOneSkillOfTheLevelOfAllGrants) {
  Hero& hero = AddArmedHero();
  EXPECT_EQ(Ids(hero), (std::vector{1, 2, 73}));
  const std::vector more{73, 73};
  hero.spellMgr->SetupOtherSpells(more, false, false);
  hero.spellMgr->ReloadGroupSpells();
  EXPECT_EQ(Ids(hero), (std::vector{1, 2, 73}));  // there is no higher one
}

// Else each weapon switch would leave some behind that every later change visits.
TEST_F(SpellMgrTest, ModificationsForgetSkillsThatAreTakenAway) {
  Hero& hero = AddArmedHero();
  const Counted<BaseSkill> taken = hero.spellMgr->CancelSpecifySpell(1, true, true);
  ASSERT_TRUE(taken);
  hero.GetParamModifyMgr()->AddModifyData({.field = {"skill", "spellCastRange"}, .modifyValue = 5});
  EXPECT_EQ(taken->curData().spellCastRange(), 0);
  EXPECT_EQ(hero.spellMgr->GetSkillById(2)->curData().spellCastRange(), 5);
}

TEST_F(SpellMgrTest, SkillsComeAndGoWithTheirWeapon) {
  Hero& hero = AddArmedHero();
  hero.ChangeWeapon(102, true);
  EXPECT_FALSE(hero.spellMgr->GetSkillById(73));
  EXPECT_TRUE(hero.spellMgr->GetSkillById(1)->IsEnd());
  EXPECT_FALSE(hero.spellMgr->GetSkillById(2)->IsEnd());
  hero.ChangeWeapon(101, true);
  EXPECT_TRUE(hero.spellMgr->GetSkillById(73));
  EXPECT_FALSE(hero.spellMgr->GetSkillById(1)->IsEnd());
}

TEST_F(SpellMgrTest, AMonsterHasTheSkillsOfItsRow) {
  Monster& monster = AddMonster({});
  monster.spellMgr->Init();
  EXPECT_EQ(Ids(monster), (std::vector{1, 2, 1}));
  EXPECT_TRUE(monster.spellMgr->IsCurSpellEnd(0));
}

TEST_F(SpellMgrTest, SomeSkillsRunOnAfterDeath) {
  Hero& hero = AddHero();
  for (const int id : {1, 2}) hero.spellMgr->AddSpellToList(id, false)->Trigger({}, true, true);
  hero.healthMgr->ClearHp();
  Step(10);
  EXPECT_FALSE(hero.spellMgr->GetSkillById(1)->IsEnd());
  EXPECT_TRUE(hero.spellMgr->GetSkillById(2)->IsEnd());
}
}  // namespace
