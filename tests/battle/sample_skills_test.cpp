#include <gtest/gtest.h>

#include <array>

#include "battle/battle.h"
#include "battle/data/skill/base_skill.h"
#include "battle/data/weapon/weapon.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/element_effect_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/entity/monster.h"
#include "battle/flow/collision/collision_manager.h"
#include "config/tables/battleelement.h"
#include "config/tables/item.h"
#include "config/tables/monster.h"
#include "config/tables/spell.h"
#include "config/text_reference.h"
#include "game_assets.h"

// The skills of the sample game, cast by a player beside a foe.
namespace {
BattleSetup SetupOf(int bookGroup) {
  BattlePlayerData player;
  player.avatarData.tplId = 1;
  player.avatarData.level = player.avatarData.quality = 1;
  EquipInfoData& rifle = player.avatarData.equipDatas.emplace_back();
  rifle.equipServerId = rifle.curPos = rifle.equipLevel = 1;
  rifle.equipId = 101010000;
  AvatarBookSkillData& book = player.avatarData.avatarBookSkillDatas.emplace_back();
  book.spellGroup = bookGroup;
  book.level = book.weaponPos = 1;
  BattleSetup setup;
  setup.data.battleType = BattleType::BT_WARRIOR_PVE;
  setup.data.battleId = 1;
  setup.data.curPlayers = {player};
  return setup;
}

class SampleSkills : public testing::TestWithParam<int> {};  // groups of skill books

TEST_P(SampleSkills, HitCostManaAndComeBack) {
  Battle battle(SetupOf(GetParam()), GameAssets());
  battle.Step(std::vector<BattleInput>{{.kind = InputKind::kStart}});
  Hero& hero = static_cast<Hero&>(*battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[0]));
  AvatarData foe;
  foe.tplId = 1001;
  foe.level = foe.quality = 1;
  Avatar& monster = *battle.entities->CreateMonster(foe, hero.GetPosition() + kRight2 * 2);
  for (int i = 0; i < 10; ++i) battle.Step();  // skills wait between two casts, and after the start
  ASSERT_EQ(hero.spellMgr->GetSkills().size(), 1u);
  BaseSkill& skill = *hero.spellMgr->GetSkills()[0];

  hero.magicMgr->UpdateMagicValue(100);
  const auto mana = hero.magicMgr->GetCurMagicValue();
  const int charges = skill.GetCurStorageTimes();
  battle.Step(std::vector<BattleInput>{{.kind = InputKind::kReleaseSpell, .id = skill.GetBaseLogicId()}});
  EXPECT_EQ(hero.magicMgr->GetCurMagicValue(), mana - skill.GetCostEnergy());
  EXPECT_EQ(skill.GetCurStorageTimes(), charges - 1);
  for (int i = 0; i < skill.GetCastCoolDown(); ++i) battle.Step();
  EXPECT_EQ(skill.GetCurStorageTimes(), charges);
  EXPECT_LT(monster.healthMgr->curAvatarHp(), monster.healthMgr->curMaxHp());
}

INSTANTIATE_TEST_SUITE_P(ThatHurt, SampleSkills, testing::Values(1, 2));

// Two pieces of gear, a servant's stars, a skill book and a blessing raise the attack, each by its own skill; servant
// and book belong to the first weapon.
TEST(SamplePassives, AddUpAndComeBackWithTheirWeapon) {
  const BattleAssets& assets = GameAssets();
  BattleSetup setup = SetupOf(1);
  BattlePlayerData& player = setup.data.curPlayers[0];
  const auto attackOf = [&](std::span<const std::uint64_t> weapons) {
    Battle battle(setup, assets);
    battle.Step(std::vector<BattleInput>{{.kind = InputKind::kStart}});
    const auto& hero = static_cast<Hero&>(*battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[0]));
    for (int i = 0; i < 10; ++i) battle.Step();
    for (const std::uint64_t weapon : weapons) {
      battle.Step(std::vector<BattleInput>{{.kind = InputKind::kChangeWeapon, .serverId = weapon}});
      for (int i = 0; i < 10; ++i) battle.Step();
    }
    return hero.attrMgr->GetAttrRate(AttrType::AT_ATK_MAX);
  };
  EquipInfoData pistol = player.avatarData.equipDatas[0], helmet = pistol, gloves = pistol;
  pistol.equipId = 101041001;
  pistol.equipServerId = pistol.curPos = 2;
  helmet.equipId = 102041001;
  helmet.equipServerId = helmet.curPos = 4;
  helmet.attrIds = {1101};
  gloves.equipId = 102064001;
  gloves.equipServerId = gloves.curPos = 6;
  gloves.attrIds = {1101};
  player.avatarData.equipDatas.insert(player.avatarData.equipDatas.end(), {pistol, helmet, gloves});
  EXPECT_EQ(attackOf({}), 50 + 50);

  player.servantDatas = {{.tplId = 2, .starLevel = 5, .type = ServantType::Shield, .equipPos = 1}};
  player.avatarData.avatarBookSkillDatas[0].exEffectIds = {1};
  player.buffIds = {1};
  EXPECT_EQ(attackOf({}), 100 + 2 * 50 + 50 + 250);
  EXPECT_EQ(attackOf(std::array<std::uint64_t, 1>{2}), 100 + 250);
  EXPECT_EQ(attackOf(std::array<std::uint64_t, 3>{2, 1, 2}), 100 + 250);
  EXPECT_EQ(attackOf(std::array<std::uint64_t, 4>{2, 1, 2, 1}), 100 + 2 * 50 + 50 + 250);
}

TEST(SampleElements, ReactAndHurtAllAround) {
  const BattleAssets& assets = GameAssets();
  for (const BattleelementData& reaction : GetConfigDic<BattleelementData>()) {
    SCOPED_TRACE(reaction.id);
    Battle battle(SetupOf(1), assets);
    battle.Step(std::vector<BattleInput>{{.kind = InputKind::kStart}});
    Hero& hero = static_cast<Hero&>(*battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[0]));
    Weapon& rifle = *hero.weaponMgr->GetActiveWeapon();
    AvatarData foe;
    foe.level = foe.quality = 1;
    for (const MonsterData& row : GetConfigDic<MonsterData>()) {
      if (row.element == reaction.hitElement) foe.tplId = row.id;
    }
    Avatar& hit = *battle.entities->CreateMonster(foe, hero.GetPosition() + kRight2 * 2);
    Avatar& near = *battle.entities->CreateMonster(foe, hero.GetPosition() + kRight2 * 3);
    const auto shoot = [&] {
      hit.elementEffectMgr->AddElementEffectEnergy(hero, reaction.attackElement, *GetConfig<ItemData>(101010000), 1,
                                                   rifle, hit.GetPosition());
    };
    const auto isHurt = [&](const Avatar& monster) {
      for (int i = 0; i < 2; ++i) battle.Step();
      return monster.healthMgr->curAvatarHp() < monster.healthMgr->curMaxHp();
    };
    for (int i = 0; i < 19; ++i) shoot();
    EXPECT_FALSE(isHurt(near));
    shoot();
    EXPECT_TRUE(isHurt(near));
    EXPECT_TRUE(isHurt(hit));
    EXPECT_FALSE(Utility::GetLangValueByLine(reaction.artFont).empty());
  }
}

TEST(SampleGrenades, BurstAtWalls) {
  Battle battle(SetupOf(2), GameAssets());
  battle.Step(std::vector<BattleInput>{{.kind = InputKind::kStart}});
  Hero& hero = static_cast<Hero&>(*battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[0]));
  Vec2 place = hero.GetPosition();
  while (battle.collisions->IsWayFree(place, place - kRight2 * 2)) place.x -= 1;
  hero.SetupPosition(place, true);
  AvatarData foe;
  foe.tplId = 1001;
  foe.level = foe.quality = 1;
  Avatar& monster = *battle.entities->CreateMonster(foe, place + kUp2 * Fixed(1.2f));
  for (int i = 0; i < 10; ++i) battle.Step();
  BaseSkill& skill = *hero.spellMgr->GetSkills()[0];
  skill.SetupFireDirection(-kRight2);
  skill.Trigger({}, false, false);
  for (int i = 0; i < 25; ++i) battle.Step();
  EXPECT_LT(monster.healthMgr->curAvatarHp(), monster.healthMgr->curMaxHp());
}

TEST(SampleBulwark, StandsSixSecondsOfFire) {
  Battle battle(SetupOf(4), GameAssets());
  battle.Step(std::vector<BattleInput>{{.kind = InputKind::kStart}});
  Hero& hero = static_cast<Hero&>(*battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[0]));
  for (int i = 0; i < 10; ++i) battle.Step();
  hero.spellMgr->GetSkills()[0]->Trigger({}, false, false);
  List<IEntity*> walls;
  int frames = 0;
  for (int i = 0; i < 110; ++i) {
    battle.Step();
    battle.entities->GetEntitiesByType(EntityType::ET_BARRIER, walls);
    for (IEntity* wall : walls) {
      DamageTypeData hit{.revDmg = 50};
      frames += wall->RevDmg(hit, {});
    }
  }
  EXPECT_NEAR(frames, 6 * 15, 1);
}

// Whoever leaves the lane while they aim is safe.
TEST(SampleCharges, KeepToTheirLane) {
  struct Case {
    int monster, charge;
    float side;
    bool hits;
  };
  for (const Case& sample :
       {Case{1005, 3202, 1.4f, true}, {1005, 3202, 1.7f, false}, {1011, 3204, 2, true}, {1011, 3204, 2.3f, false}}) {
    SCOPED_TRACE(sample.side);
    Battle battle(SetupOf(1), GameAssets());
    battle.Step(std::vector<BattleInput>{{.kind = InputKind::kStart}});
    Hero& hero = static_cast<Hero&>(*battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[0]));
    AvatarData foe;
    foe.tplId = sample.monster;
    foe.level = foe.quality = 1;
    Avatar& monster = *battle.entities->CreateMonster(foe, hero.GetPosition() + kRight2 * 4);
    monster.spellMgr->Init();
    monster.canAction = false;
    for (int i = 0; i < 10; ++i) battle.Step();
    monster.spellMgr->TriggerSpell(sample.charge, {}, false);
    for (int i = 0; i < 5; ++i) battle.Step();
    hero.SetupPosition(hero.GetPosition() + kUp2 * Fixed(sample.side));
    for (int i = 0; i < 35; ++i) battle.Step();
    EXPECT_EQ(hero.healthMgr->curAvatarHp() < hero.healthMgr->curMaxHp(), sample.hits);
  }
}

TEST(SampleSkillTable, NamesADocumentForEachSkill) {
  Battle battle(SetupOf(1), GameAssets());
  for (const SpellData& row : GetConfigDic<SpellData>()) {
    EXPECT_TRUE(battle.unitData.GetUnitDataInstance<SkillUnitData>(row.json)) << row.id;
  }
}
}  // namespace
