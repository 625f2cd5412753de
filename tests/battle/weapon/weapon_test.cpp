#include "battle/weapon/weapon.h"

#include "../../support/battle_world.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/data/param_modify.h"
#include "battle/data/unit_data.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/bullet_bank_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/skill/base_skill.h"
#include "still_logic.h"

namespace {
class Weapons : public BattleWorld {
 protected:
  Weapons()
      : BattleWorld(
            {}, {{"spell", R"({"dataList":[{"id":1,"json":"Gift"},{"id":2,"json":"Gift"},{"id":3,"json":"Gift"}]})"},
                 {"heroicSoul", R"({"dataList":[{"id":1,"qualityId":1,"rogueBuffId":5,"rogueBuffQuality":1},
                     {"id":2}]})"},
                 {"heroicSoulArg", R"({"dataList":[{"id":2,"arg":"4"}]})"},
                 {"heroicSoulGrade", R"({"dataList":[{"id":1,"passiveSkill":1,"qualityLevel":1},
                     {"id":2,"passiveSkill":2,"qualityLevel":1}]})"},
                 {"heroicSoulQuality", R"({"dataList":[{"id":1,"attributeQuality":1,"qualityLevel":1,
                     "atkValue":20}]})"},
                 {"randomBuffSpell", R"({"dataList":[{"id":1,"buffId":5,"quality":1,"level":1,"spellId":1},
                     {"id":2,"buffId":5,"quality":1,"level":2,"spellId":2},
                     {"id":3,"buffId":5,"quality":3,"level":1,"spellId":3}]})"}}) {
    assets.documents["Gift"] = R"({"spllIsPassive":"spllIsPassive_True","spellAnimator":{}})";
    // Times are in 1/30 s: a volley every 2 frames, the first one after 1, 5 frames of reloading.
    assets.documents["Rifle"] = R"({"weaponShotInterval":4,"weaponReloadTime":10,"weaponMagazineCapacity":3,
        "weaponType":"rifle","weaponMoveable":500,"weaponAnimator":{"weaponAnimator_AtkFrame":2},
        "weaponAbilityCall":{"abilityBulletConsumption":1,"abilityShotPoint":{},"abilityShotDirection":{}}})";
    assets.documents["Pistol"] = R"({"weaponShotInterval":4,"weaponReloadTime":10,"weaponMagazineCapacity":10,
        "weaponBulletColor":"weaponBulletColor_White","weaponBulletExchangeRate":2,"weaponAnimator":{}})";
  }

  Hero& AddArmedHero(const std::vector<BattleServantData>& servants = {}) {
    Hero& hero = AddHero({}, {Gun(12, 2), Gun(11, 1)});
    hero.weaponMgr->SetupServantDatas(servants);
    hero.weaponMgr->SetupCurWeapon();
    return hero;
  }
  static int Attack(const Hero& hero) { return int(hero.attrMgr->GetAttrValue(AttrType::AT_ATK_MIN)); }
};

TEST_F(Weapons, WithoutADefaultOneTheLastStaysInHand) {
  Hero& hero = AddArmedHero();
  const int attack = Attack(hero);
  hero.ChangeWeapon(0, true);
  hero.ChangeWeapon(101, true);
  EXPECT_EQ(Attack(hero), attack);
}

TEST_F(Weapons, FireWhileTheTriggerIsHeldAndReloadWhenEmpty) {
  Hero& hero = AddArmedHero();
  Weapon* weapon = hero.weaponMgr->GetActiveWeapon();
  ASSERT_TRUE(weapon);
  EXPECT_EQ(weapon->GetEquipPos(), 1);
  Step(10);
  EXPECT_TRUE(hero.weaponMgr->ClickTrigger());
  EXPECT_EQ(hero.GetSpeed(), 2500);
  int shots = 0;
  for (int frame = 0; frame < 7; ++frame) {
    const int before = weapon->magazine().bullets();
    Step();
    shots += weapon->magazine().bullets() != before;
  }
  EXPECT_EQ(shots, 3);  // the last one empties the magazine, which is full again at once
  EXPECT_EQ(weapon->magazine().bullets(), 3);
  EXPECT_TRUE(weapon->IsInReload());
  hero.weaponMgr->ReleaseTrigger();
  EXPECT_EQ(hero.GetSpeed(), 5000);
}

TEST_F(Weapons, GiveBackWhatAReloadTookWhenTheyArePutAway) {
  Hero& hero = AddArmedHero();
  const BulletBankMgr& bank = *hero.bulletBankMgr;
  const auto white = BulletColorType::weaponBulletColor_White;
  hero.ChangeWeapon(102, false);
  Step(5);
  Weapon& pistol = *hero.weaponMgr->GetActiveWeapon();
  pistol.UseBulletCount(4);
  pistol.Reload();
  EXPECT_EQ(bank.GetBulletNumByType(white), 100 - 4 * 2);
  hero.ChangeWeapon(101, false);
  EXPECT_EQ(pistol.magazine().bullets(), 0);
  EXPECT_EQ(bank.GetBulletNumByType(white), 92 + 10 * 2);
  Step(10);
  EXPECT_EQ(pistol.magazine().bullets(), 0);
}

TEST_F(Weapons, GiveEnergyForHitsOnEnemies) {
  Hero& hero = AddArmedHero();
  Monster& monster = AddMonster({3, 0});
  Weapon& rifle = *hero.weaponMgr->GetActiveWeapon();
  const Counted<BaseBullet> bullet =
      battle.entities->CreateBulletEntity(hero, &rifle, {}, battle.unitData->ParseData<BulletUnitData>("{}"));
  const auto mana = hero.magicMgr->GetCurMagicValue();
  rifle.OnBulletCollision(*bullet, {.collisionType = EntityType::ET_PLAYER, .avatar = &hero});
  EXPECT_EQ(hero.GetServantEnergy(1), 0);
  rifle.OnBulletCollision(*bullet, {.collisionType = EntityType::ET_MONSTER, .avatar = &monster});
  EXPECT_EQ(hero.GetServantEnergy(1), 5);  // 10 for 2 frames
  EXPECT_EQ(hero.magicMgr->GetCurMagicValue(), mana + 1);
}

// A press doesn't shorten the time since the last volley, and is answered however short it is.
TEST_F(Weapons, KeepTheirPaceHoweverTheTriggerIsPressed) {
  assets.documents["Rifle"] = R"({"weaponShotInterval":20,"weaponMagazineCapacity":30,
      "weaponAnimator":{"weaponAnimator_TotalFrame":6},
      "weaponAbilityCall":{"abilityBulletConsumption":1,"abilityShotPoint":{},"abilityShotDirection":{}}})";
  Hero& hero = AddArmedHero();
  const Weapon& weapon = *hero.weaponMgr->GetActiveWeapon();
  const auto shotsWithin = [&](int frames) {
    const int before = weapon.magazine().bullets();
    Step(frames);
    return before - weapon.magazine().bullets();
  };
  hero.weaponMgr->ClickTrigger();
  EXPECT_EQ(shotsWithin(3), 1);
  hero.weaponMgr->ReleaseTrigger();
  Step(2);
  hero.weaponMgr->ClickTrigger();
  hero.weaponMgr->ReleaseTrigger();
  EXPECT_EQ(shotsWithin(6), 0);
  EXPECT_EQ(shotsWithin(4), 1);
  EXPECT_EQ(shotsWithin(30), 0);
}

TEST_F(Weapons, ReloadTheirWholeTimeWhenTheyComeBackEmpty) {
  Hero& hero = AddArmedHero();
  Weapon& rifle = *hero.weaponMgr->GetActiveWeapon();
  rifle.UseBulletCount(3);
  Step(3);
  hero.ChangeWeapon(102, true);
  hero.ChangeWeapon(101, true);
  rifle.AddBullets({.bullets = 1}, true);  // as a gift on the way: it reloads all the same
  Step(4);
  EXPECT_TRUE(rifle.IsInReload());
  Step(1);
  EXPECT_FALSE(rifle.IsInReload());
  EXPECT_TRUE(rifle.magazine().IsFull());
}

// Its own skills work only some frames after the switch that begins the reload.
TEST_F(Weapons, ReloadAsTheirSkillsSayWhenTheyComeBackEmpty) {
  assets.documents["Gift"] = R"({"spllIsPassive":"spllIsPassive_True","spellAnimator":{"spellAnimator_TotalFrame":1},
      "spellAbilityCall":{"abilityShotMode":{"abilityShotMode_Mode":"abilityShotyMode_Mode_Shot"},"abilityShotPoint":{
      "effectType":"effectSearchPosition","effectSearchPosition_Call":{"effectSearchPosition_Type":{
      "effectSearchPosition_Type_SelfCoordinate":"0,0"}}},"abilityShotDirection":{"abilityShotDirection_SceneCoordinate":0},
      "abilityBehaviourCall_Array":[
      {"behaviourType":"behaviourParamModify","behaviourKeyword":"a","behaviourParamModify_Call":{
      "behaviourParamModify_Type":"weapon","behaviourParamModify_Param":"weaponReloadTime",
      "behaviourParamModify_Rate":-500}},
      {"behaviourType":"behaviourParamModify","behaviourKeyword":"b","behaviourParamModify_Call":{
      "behaviourParamModify_Type":"weapon","behaviourParamModify_Param":"weaponMagazineCapacity",
      "behaviourParamModify_AddValue":2}}]}})";
  EquipInfoData gun = Gun(11, 1);
  gun.attrIds = {1};
  Hero& hero = AddHero({}, {gun, Gun(12, 2)});
  hero.weaponMgr->SetupCurWeapon();
  hero.ChangeWeapon(101, true);
  Step(4);
  Weapon& rifle = *hero.weaponMgr->GetActiveWeapon();
  ASSERT_EQ(rifle.magazine().capacity(), 5);
  const int reload = rifle.magazine().ReloadTime();
  EXPECT_LT(reload, 5);
  rifle.UseBulletCount(5);
  hero.ChangeWeapon(102, true);
  Step(10);
  EXPECT_EQ(rifle.magazine().capacity(), 3);
  hero.ChangeWeapon(101, true);
  Step(4);
  EXPECT_EQ(rifle.magazine().reloadLength(), reload);
  EXPECT_EQ(rifle.magazine().bullets(), 5);
}

TEST_F(Weapons, KeepWhatChangesThemWhileTheyArePutAway) {
  Hero& hero = AddArmedHero();
  const Weapon& rifle = *hero.weaponMgr->GetActiveWeapon();
  const ParamModifyData more{.field = {"weapon", "weaponMagazineCapacity"}, .modifyValue = 6};
  hero.GetParamModifyMgr()->AddModifyData(more);
  for (const int weapon : {102, 101}) {
    hero.ChangeWeapon(weapon, true);
    EXPECT_EQ(rifle.magazine().capacity(), 9);
  }
  hero.ChangeWeapon(102, true);
  hero.GetParamModifyMgr()->RemoveModifyData(more);
  EXPECT_EQ(rifle.magazine().capacity(), 3);
}

TEST_F(Weapons, OfAStarBeyondTheirListAreAsStrongAsTheLast) {
  EquipInfoData gun = Gun(11, 1);
  for (const auto& [star, attack] : {std::pair(0, 100), {1, 200}, {7, 200}}) {
    gun.equipStar = star;
    EXPECT_EQ(AddHero({}, {gun}).weaponMgr->GetWeaponByServerId(101)->RaiseAttack(100), attack);
  }
}

TEST_F(Weapons, WhoseDocumentIsMissingOrIncompleteAreLeftOut) {
  assets.documents["Rifle"] = R"({"weaponMagazineCapacity":3})";
  assets.documents.erase("Pistol");
  Hero& hero = AddHero({}, {Gun(11, 1), Gun(12, 2)});
  hero.weaponMgr->SetupCurWeapon();
  hero.ChangeWeapon(101, true);
  EXPECT_FALSE(hero.weaponMgr->ClickTrigger());
  Step(3);
}

TEST_F(Weapons, AreStrongerByTheirServants) {
  const int alone = Attack(AddArmedHero());
  const BattleServantData shield{
      .tplId = 1, .stageLevel = 1, .servantLevel = 1, .type = ServantType::Shield, .equipPos = 1};
  BattleServantData morph = shield;
  morph.type = ServantType::Morph;
  Hero& hero = AddArmedHero({shield, morph});
  EXPECT_EQ(Attack(hero), alone + 20);
  EXPECT_EQ(hero.weaponMgr->GetServantData()->type, ServantType::Morph);
  hero.ChangeWeapon(102, true);
  EXPECT_EQ(Attack(hero), 100);  // a pistol adds nothing
  EXPECT_EQ(hero.weaponMgr->GetServantData(), nullptr);
}

TEST_F(Weapons, GiveTheBetterOfTheRunsBuffAndTheirServants) {
  battle.data.battleType = BattleType::BT_ROGUE_PVE;
  battle.data.run.info.emplace().battleBuffDatas = {{.buffId = 5, .buffLevel = 1, .buffQuality = 1}};
  StillLogic::PutInto(battle);
  const BattleServantData weak{.tplId = 1, .stageLevel = 1, .type = ServantType::Shield, .equipPos = 1};
  BattleServantData strong = weak;
  strong.stageLevel = 2;
  Hero& hero = AddArmedHero({weak, strong, weak});
  const auto has = [&](int spell) { return hero.spellMgr->GetSkillById(spell) != nullptr; };
  EXPECT_TRUE(has(2));  // of the better of them
  EXPECT_FALSE(has(1) || has(3));
  hero.ChangeWeapon(102, true);
  EXPECT_TRUE(has(1));
  EXPECT_FALSE(has(2) || has(3));
  hero.ChangeWeapon(101, true);
  EXPECT_TRUE(has(2));

  battle.data.run.info->battleBuffDatas[0].buffQuality = 3;
  hero.spellMgr->AddRunSpell(3);
  hero.weaponMgr->GetActiveWeapon()->skills.GiveBlessings();
  for (const int weapon : {101, 102, 101}) {
    hero.ChangeWeapon(weapon, true);
    EXPECT_TRUE(has(3)) << weapon;
    EXPECT_FALSE(has(1) || has(2)) << weapon;
  }
}
}  // namespace
