#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <map>

#include "battle/battle.h"
#include "battle/data/unit_data.h"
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
#include "battle/map/drop_item.h"
#include "battle/map/map_creator.h"
#include "battle/skill/base_skill.h"
#include "battle/weapon/weapon.h"
#include "config/tables/battleelement.h"
#include "config/tables/item.h"
#include "config/tables/monster.h"
#include "config/tables/otherbuffbasic.h"
#include "config/tables/randombuffspell.h"
#include "config/tables/spell.h"
#include "config/tables/survivebuffbasic.h"
#include "config/text_reference.h"
#include "recorded_battle.h"

// The skills of the sample game, cast by a player beside a foe.
namespace {
BattleSetup SetupOf(int bookGroup) {
  BattlePlayerData player = Beginner();
  AvatarBookSkillData& book = player.avatarData.avatarBookSkillDatas.emplace_back();
  book.spellGroup = bookGroup;
  book.level = book.weaponPos = 1;
  return TrainingOf(player);
}

// Begins with a hero who has just come.
class Fight {
 public:
  explicit Fight(const BattleSetup& setup) : battle(setup, GameAssets()) {
    Do({.kind = InputKind::kStart});
    hero = static_cast<Hero*>(battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[0]));
  }
  void Do(const BattleInput& input) { battle.Step({&input, 1}); }
  void Steps(int frames) {
    for (int i = 0; i < frames; ++i) battle.Step();
  }
  Avatar& AddFoe(int monster, Vec2 aside) {
    AvatarData foe;
    foe.tplId = monster;
    foe.level = foe.quality = 1;
    return *battle.entities->CreateMonster(foe, hero->GetPosition() + aside);
  }
  BaseSkill& Skill() { return *hero->spellMgr->GetSkills()[0]; }

  Battle battle;
  Hero* hero = nullptr;
};

bool IsHurt(const Avatar& avatar) { return avatar.healthMgr->curAvatarHp() < avatar.healthMgr->curMaxHp(); }

class SampleSkills : public testing::TestWithParam<int> {};  // groups of skill books

TEST_P(SampleSkills, HitCostManaAndComeBack) {
  Fight fight(SetupOf(GetParam()));
  const Avatar& monster = fight.AddFoe(1001, kRight2 * 2);
  fight.Steps(10);  // skills wait between two casts, and after the start
  ASSERT_EQ(fight.hero->spellMgr->GetSkills().size(), 1u);
  BaseSkill& skill = fight.Skill();
  MagicValueMgr& magic = *fight.hero->magicMgr;

  magic.UpdateMagicValue(100);
  const auto mana = magic.GetCurMagicValue();
  const int charges = skill.charges.count();
  fight.Do({.kind = InputKind::kReleaseSpell, .id = skill.GetBaseLogicId()});
  EXPECT_EQ(magic.GetCurMagicValue(), mana - skill.GetCostEnergy());
  EXPECT_EQ(skill.charges.count(), charges - 1);
  fight.Steps(skill.charges.RefillTime());
  EXPECT_EQ(skill.charges.count(), charges);
  EXPECT_TRUE(IsHurt(monster));
}

INSTANTIATE_TEST_SUITE_P(ThatHurt, SampleSkills, testing::Values(1, 2));

// Two pieces of gear, a servant's stars, two skill books and a blessing raise the attack, each by its own skill;
// servant and books belong to the first weapon.
TEST(SamplePassives, AddUpAndComeBackWithTheirWeapon) {
  BattleSetup setup = SetupOf(1);
  BattlePlayerData& player = setup.data.curPlayers[0];
  const auto attackOf = [&](std::span<const std::uint64_t> weapons) {
    Fight fight(setup);
    fight.Steps(10);
    for (const std::uint64_t weapon : weapons) {
      fight.Do({.kind = InputKind::kChangeWeapon, .serverId = weapon});
      fight.Steps(10);
    }
    return fight.hero->attrMgr->GetAttrRate(AttrType::AT_ATK_MAX);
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
  auto& books = player.avatarData.avatarBookSkillDatas;
  books[0].exEffectIds = {1};
  books.push_back(books[0]);
  books[1].spellGroup = 2;
  player.buffIds = {1};
  EXPECT_EQ(attackOf({}), 100 + 2 * 50 + 2 * 50 + 250);
  EXPECT_EQ(attackOf(std::array<std::uint64_t, 1>{2}), 100 + 250);
  EXPECT_EQ(attackOf(std::array<std::uint64_t, 3>{2, 1, 2}), 100 + 250);
  EXPECT_EQ(attackOf(std::array<std::uint64_t, 4>{2, 1, 2, 1}), 100 + 2 * 50 + 2 * 50 + 250);
}

TEST(SampleSkills, KeepTheirCoolDownWhenTheWeaponChanges) {
  BattleSetup setup = SetupOf(1);
  EquipInfoData pistol = setup.data.curPlayers[0].avatarData.equipDatas[0];
  pistol.equipId = 101041001;
  pistol.equipServerId = pistol.curPos = 2;
  setup.data.curPlayers[0].avatarData.equipDatas.push_back(pistol);
  Fight fight(setup);
  fight.Steps(10);
  fight.hero->magicMgr->UpdateMagicValue(100);
  const int id = fight.Skill().GetBaseLogicId(), charges = fight.Skill().charges.count();
  fight.Do({.kind = InputKind::kReleaseSpell, .id = id});
  fight.Steps(5);
  for (const std::uint64_t weapon : {2, 1}) fight.Do({.kind = InputKind::kChangeWeapon, .serverId = weapon});
  const BaseSkill& skill = *fight.hero->spellMgr->GetSkillById(id);
  EXPECT_EQ(skill.charges.count(), charges - 1);
  fight.Steps(skill.charges.RefillTime() / 2 - 10);
  EXPECT_EQ(skill.charges.count(), charges - 1);
  fight.Steps(10);
  EXPECT_EQ(skill.charges.count(), charges);

  // What a buff adds stays, and its end takes away no more than that.
  const int most = skill.charges.Most();
  fight.hero->AddSpellAttrData(0, 1, 0, true);
  for (const std::uint64_t weapon : {2, 1}) fight.Do({.kind = InputKind::kChangeWeapon, .serverId = weapon});
  const SkillCharges& same = fight.hero->spellMgr->GetSkillById(id)->charges;
  EXPECT_EQ(same.Most(), most + 1);
  fight.hero->AddSpellAttrData(0, -1, 0, false);
  EXPECT_EQ(same.Most(), most);
}

// It takes hits before health does, and who changes the weapon gets no new one.
TEST(SampleSoulShield, IsTheSameWithEachWeapon) {
  BattleSetup setup = SetupOf(1);
  BattlePlayerData& player = setup.data.curPlayers[0];
  EquipInfoData pistol = player.avatarData.equipDatas[0];
  pistol.equipId = 101041001;
  pistol.equipServerId = pistol.curPos = 2;
  player.avatarData.equipDatas.push_back(pistol);
  player.servantDatas = {{.tplId = 4, .stageLevel = 4, .type = ServantType::Shield, .equipPos = 1}};
  Fight fight(setup);
  fight.Steps(10);
  const HealthMgr& health = *fight.hero->healthMgr;
  EXPECT_NEAR(health.shield.value(), health.curMaxHp() / 5, health.curMaxHp() / 20);
  DamageTypeData hit{.revDmg = health.shield.value() / 2};
  fight.hero->RevDmg(hit, {});
  EXPECT_EQ(health.curAvatarHp(), health.curMaxHp());
  for (const std::uint64_t weapon : {2, 1}) {
    fight.Do({.kind = InputKind::kChangeWeapon, .serverId = weapon});
    fight.Steps(10);
    EXPECT_LE(health.shield.value(), health.curMaxHp() / 10);
  }

  // It takes hits again five seconds after it broke.
  DamageTypeData blow{.revDmg = health.shield.value()}, scratch{.revDmg = 1};
  fight.hero->RevDmg(blow, {});
  fight.Steps(5 * 15 + 2);
  const auto before = health.curAvatarHp();
  fight.hero->RevDmg(scratch, {});
  EXPECT_EQ(health.curAvatarHp(), before);
}

// A common gun has use for one servant. The others only complete the series, which gives a skill of its own.
TEST(SampleServants, GiveNothingWhereTheirWeaponHasNoUseForThem) {
  constexpr int kWildfire = 91001;
  struct Power {
    std::int64_t attack;
    std::size_t skills;
    bool operator==(const Power&) const = default;
  };
  const auto powerWith = [&](std::vector<int> servants) {
    BattleSetup setup = SetupOf(1);
    setup.data.curPlayers[0].hasServantSeries = true;
    for (int slot = 1; const int servant : servants) {
      setup.data.curPlayers[0].servantDatas.push_back({.tplId = servant,
                                                       .starLevel = 5,
                                                       .stageLevel = 4,
                                                       .servantLevel = 40,
                                                       .type = ServantType::Shield,
                                                       .equipPos = 1,
                                                       .posIndex = slot++});
    }
    Fight fight(setup);
    fight.Steps(10);
    const SpellMgr& spells = *fight.hero->spellMgr;
    const bool hasSeries = spells.GetSkillById(kWildfire);
    EXPECT_EQ(hasSeries, servants.size() == 4);
    return Power{fight.hero->attrMgr->GetAttrValue(AttrType::AT_ATK_MAX), spells.GetSkills().size() - hasSeries};
  };
  const Power one = powerWith({1});
  EXPECT_GT(one.attack, powerWith({}).attack);
  EXPECT_EQ(powerWith({1, 2, 3, 4}), one);
}

// ----- Blessings -----

// A finger on the trigger until the foe is dead, or for so many frames.
void ShootAt(Fight& fight, const Avatar& foe, int frames) {
  fight.Do({.kind = InputKind::kAimEnter, .direction = foe.GetPosition() - fight.hero->GetPosition(), .flag = true});
  fight.Do({.kind = InputKind::kFireDown});
  for (; frames > 0 && !foe.IsDead(); --frames) fight.Steps(1);
  fight.Do({.kind = InputKind::kFireUp});
  fight.Steps(20);
}
std::int64_t Lost(const Avatar& avatar) { return avatar.healthMgr->curMaxHp() - avatar.healthMgr->curAvatarHp(); }
void SetHealth(Avatar& avatar, std::int64_t health) {
  avatar.attrMgr->AddBaseAttrs(AttrType::AT_HP, health - avatar.attrMgr->GetAttrValue(AttrType::AT_HP), 0);
  avatar.healthMgr->Reset();
}
constexpr int kDummy = 1099;

TEST(SampleWildfire, BurstsOnceFromWhomeverAShotKills) {
  for (const int health : {1, 100'000}) {
    SCOPED_TRACE(health);
    Fight fight(SetupOf(1));
    fight.hero->spellMgr->AddRunSpell(91001);
    fight.hero->attrMgr->AddBaseAttrs(AttrType::AT_ATK_MIN, 10'000, 0);
    fight.hero->attrMgr->AddBaseAttrs(AttrType::AT_ATK_MAX, 10'000, 0);
    fight.Steps(10);
    Avatar& foe = fight.AddFoe(kDummy, kRight2 * 3);
    Avatar& beside = fight.AddFoe(kDummy, kRight2 * 3 + kUp2 * Fixed(1.6f));
    SetHealth(foe, health);
    SetHealth(beside, 1'000'000);
    ShootAt(fight, foe, 200);
    EXPECT_TRUE(foe.IsDead());
    EXPECT_NEAR(double(Lost(beside)), 15'000, 1'500);
  }
}

// Bullets that sway still hit whom they are aimed at, whichever gun they leave and however far he stands.
TEST(SampleSpiralRounds, MissNobody) {
  for (const int gun : {101010000, 101014001, 101034001, 101041001}) {
    for (const float distance : {1.5f, 2.5f, 3.5f, 4.5f}) {
      const auto hits = [&](bool isSpiral) {
        BattleSetup setup = SetupOf(1);
        setup.data.curPlayers[0].avatarData.equipDatas[0].equipId = gun;
        Fight fight(setup);
        if (isSpiral) fight.hero->spellMgr->AddRunSpell(8821);
        fight.Steps(10);
        Avatar& foe = fight.AddFoe(kDummy, kRight2 * Fixed(distance));
        SetHealth(foe, 10'000'000);
        ShootAt(fight, foe, 60);
        return foe.beHitCount;
      };
      const int all = hits(false);
      EXPECT_GT(all, 0) << gun;
      EXPECT_EQ(hits(true), all) << gun << " from " << distance;
    }
  }
}

// ----- Guns -----

TEST(SampleShields, BreakFasterAgainstTheRightElement) {
  GameAssets();  // brings the tables
  for (const ItemData& gun : GetConfigDic<ItemData>()) {
    if (gun.weaponJson.empty()) continue;
    const auto damage = [&](int shield, int elementDamage) {
      BattleSetup setup = SetupOf(1);
      setup.data.curPlayers[0].avatarData.equipDatas[0].equipId = gun.id;
      Fight fight(setup);
      fight.hero->attrMgr->AddBaseAttrs(AttrType::AT_MAGIC_DMG, 0, elementDamage);
      fight.Steps(10);
      Avatar& foe = fight.AddFoe(kDummy, kRight2 * 2);
      constexpr int kWhole = 10'000'000;
      foe.healthMgr->shield.Set({.element = shield, .addValue = kWhole});
      foe.healthMgr->shield.TurnOn(true);
      ShootAt(fight, foe, 60);
      return double(kWhole - foe.healthMgr->shield.value());
    };
    constexpr int kWeakAgainst[] = {0, 3, 1, 4, 2, 6, 5};
    const double plain = damage(gun.weaponElement, 0);
    EXPECT_GT(plain, 0) << gun.id;
    EXPECT_NEAR(damage(kWeakAgainst[gun.weaponElement], 0) / plain, 1.5, 0.05) << gun.id;
    EXPECT_NEAR(damage(gun.weaponElement, 300) / plain, 1.3, 0.05) << gun.id;
  }
}

// The frames between the volleys of a held trigger.
class Pace {
 public:
  Pace(Battle& battle, int interval)
      : battle_(battle), interval_(interval), shots_(battle.bus.Listen(this, &Pace::OnShot)) {}
  int last = 0;

 private:
  void OnShot(const WeaponShotMsg&) {
    if (last != 0) {
      EXPECT_EQ(battle_.frameCount() - last, interval_);
    }
    last = battle_.frameCount();
  }

  Battle& battle_;
  int interval_;
  Subscription shots_;
};

TEST(SampleGuns, KeepThePaceOfTheirDocument) {
  GameAssets();  // brings the tables
  for (const ItemData& gun : GetConfigDic<ItemData>()) {
    if (gun.weaponJson.empty()) continue;
    SCOPED_TRACE(gun.id);
    BattleSetup setup = SetupOf(1);
    setup.data.curPlayers[0].avatarData.equipDatas[0].equipId = gun.id;
    Fight fight(setup);
    fight.Steps(5);
    const Weapon& weapon = *fight.hero->weaponMgr->GetActiveWeapon();
    EXPECT_EQ(gun.weaponAttackSpeed / 2, weapon.weaponUnitData().weaponShotInterval());
    Pace pace(fight.battle, weapon.weaponUnitData().weaponShotInterval());
    fight.Do({.kind = InputKind::kFireDown});
    for (int frame = 0; frame < 200 && !weapon.IsInReload(); ++frame) fight.Steps(1);
    EXPECT_NE(pace.last, 0);
  }
}

// What each does that others don't: whom it hurts of a foe ahead, one behind him and one beside him, and what it
// spends.
TEST(SampleGuns, FightInTheirOwnWay) {
  struct Case {
    int gun, held;  // frames
    bool ahead, behind, beside;
    int spent;
  };
  for (const Case& sample : {Case{101010000, 1, true, false, false, 1},  // a plain rifle
                             {101015001, 9, true, true, false, 2},       // gathers light, and pays a round ahead
                             {101015001, 1, false, false, false, 0},     // too short
                             {101025001, 1, true, true, false, 3},       // roars on
                             {101032001, 1, true, true, false, 1},       // a quick shot
                             {101032001, 20, true, true, false, 1},      // a charged one
                             {101036001, 1, false, false, false, 0},     // its eye is closed
                             {101036001, 20, true, true, false, 1},      // and open
                             {101041001, 1, true, true, false, 1},       // jumps on
                             {101043001, 1, true, true, true, 1}}) {     // lightning
    SCOPED_TRACE(sample.gun);
    BattleSetup setup = SetupOf(1);
    setup.data.curPlayers[0].avatarData.equipDatas[0].equipId = sample.gun;
    Fight fight(setup);
    fight.hero->SetupPosition(fight.hero->GetPosition() - kRight2 * 3, true);
    const Avatar& ahead = fight.AddFoe(1008, kRight2 * 3);
    fight.Steps(5);
    const Avatar& behind = fight.AddFoe(1008, kRight2 * 5);
    const Avatar& beside = fight.AddFoe(1008, kRight2 * 3 + kUp2 * 3);
    const Weapon& weapon = *fight.hero->weaponMgr->GetActiveWeapon();
    const int bullets = weapon.magazine().bullets();
    fight.Do({.kind = InputKind::kAimEnter, .direction = kRight2, .flag = true});
    fight.Do({.kind = InputKind::kFireDown});
    fight.Steps(sample.held);
    fight.Do({.kind = InputKind::kFireUp});
    fight.Steps(25);
    EXPECT_EQ(IsHurt(ahead), sample.ahead);
    EXPECT_EQ(IsHurt(behind), sample.behind);
    EXPECT_EQ(IsHurt(beside), sample.beside);
    EXPECT_EQ(bullets - weapon.magazine().bullets(), sample.spent);
  }
}

// The trigger stays held all along: the default gun goes on for the empty one.
TEST(SampleGuns, OfAColourRunDryUntilABoxIsFound) {
  BattleSetup setup = SetupOf(1);
  setup.data.curPlayers[0].avatarData.equipDatas[0].equipId = 101012001;
  Fight fight(setup);
  fight.Steps(5);
  const WeaponMgr& weapons = *fight.hero->weaponMgr;
  Weapon& ranger = *weapons.GetActiveWeapon();
  const std::uint64_t id = ranger.infoData()->equipServerId;
  fight.Do({.kind = InputKind::kFireDown});
  for (int frame = 0; frame < 3000 && weapons.GetActiveWeapon() == &ranger; ++frame) fight.Steps(1);
  const Weapon& other = *weapons.GetActiveWeapon();
  ASSERT_NE(&other, &ranger);
  fight.Steps(10);
  EXPECT_LT(other.magazine().bullets(), other.magazine().capacity());

  fight.Do({.kind = InputKind::kChangeWeapon, .serverId = id});
  EXPECT_EQ(weapons.GetActiveWeapon(), &other);
  fight.battle.map->drops.Add("Common/Effect/Prefabs/BattleScenes/DropBulletEffect", fight.hero->GetPosition());
  fight.Steps(2);
  fight.Do({.kind = InputKind::kChangeWeapon, .serverId = id});
  EXPECT_EQ(weapons.GetActiveWeapon(), &ranger);
  fight.Steps(5);
  EXPECT_TRUE(ranger.magazine().IsFull());
}

// The muzzle reaches into the wall; the shots don't, and fly along it.
TEST(SampleGuns, CanBeFiredAtAWall) {
  Fight fight(SetupOf(1));
  Hero& hero = *fight.hero;
  Vec2 place = hero.GetPosition();
  const auto isFree = [&](Vec2 way) { return fight.battle.collisions->IsWayFree(place, place + way); };
  while (isFree(kUp2)) place.y += 1;
  while (isFree(kUp2 / 20)) place.y += Fixed(1) / 20;
  hero.SetupPosition(place, true);
  fight.Steps(5);
  const auto fire = [&](Vec2 direction) {
    fight.Do({.kind = InputKind::kAimEnter, .direction = direction, .flag = true});
    fight.Do({.kind = InputKind::kFireDown});
    Fixed highest = place.y;
    for (int frame = 0; frame < 12; ++frame) {
      fight.Steps(1);
      List<IEntity*> shots;
      fight.battle.entities->GetEntitiesByType(EntityType::ET_BULLET, shots);
      for (const IEntity* shot : shots) {
        if (!shot->IsDead()) highest = Max(highest, shot->GetPosition().y);
      }
    }
    fight.Do({.kind = InputKind::kFireUp});
    return highest - place.y;
  };
  EXPECT_LT(fire(kUp2), Fixed(1) / 10);
  const Avatar& monster = fight.AddFoe(1001, kRight2 * 4);
  EXPECT_LT(fire(kRight2), Fixed(1) / 10);
  EXPECT_TRUE(IsHurt(monster));
}

// However quick the gun: who was frozen is free for a while.
TEST(SampleFrost, HoldsNobodyForGood) {
  constexpr int kFrostRounds = 8840, kDeepFrost = 91002;
  for (const int skill : {kFrostRounds, kDeepFrost}) {
    Fight fight(SetupOf(1));
    fight.Steps(15);
    fight.hero->spellMgr->AddRunSpell(skill);
    Avatar& foe = fight.AddFoe(1099, kRight2 * 3);
    foe.attrMgr->AddBaseAttrs(AttrType::AT_HP, 100'000'000, 0);
    foe.healthMgr->Reset();
    fight.Do({.kind = InputKind::kAimEnter, .direction = kRight2, .flag = true});
    fight.Do({.kind = InputKind::kFireDown});
    int frozen = 0, longest = 0;
    for (int frame = 0, held = 0; frame < 900; ++frame) {
      fight.Steps(1);
      held = foe.inControl ? held + 1 : 0;
      frozen += foe.inControl ? 1 : 0;
      longest = std::max(longest, held);
    }
    EXPECT_GT(frozen, 90) << skill;
    EXPECT_LT(frozen, 450) << skill;
    EXPECT_NEAR(longest, 15, 1) << skill;
  }
}

TEST(SampleElements, ReactAndHurtAllAround) {
  GameAssets();  // brings the tables
  for (const BattleelementData& reaction : GetConfigDic<BattleelementData>()) {
    SCOPED_TRACE(reaction.id);
    Fight fight(SetupOf(1));
    int foe = 0;
    for (const MonsterData& row : GetConfigDic<MonsterData>()) {
      if (row.element == reaction.hitElement) foe = row.id;
    }
    Avatar& hit = fight.AddFoe(foe, kRight2 * 2);
    const Avatar& near = fight.AddFoe(foe, kRight2 * 3);
    const auto shoot = [&](int times) {
      for (int i = 0; i < times; ++i) {
        hit.elementEffectMgr->AddElementEffectEnergy(*fight.hero, reaction.attackElement,
                                                     *GetConfig<ItemData>(101010000), 1,
                                                     *fight.hero->weaponMgr->GetActiveWeapon(), hit.GetPosition());
      }
      fight.Steps(2);
    };
    shoot(24);
    EXPECT_FALSE(IsHurt(near));
    shoot(1);
    EXPECT_TRUE(IsHurt(near));
    EXPECT_TRUE(IsHurt(hit));
    EXPECT_FALSE(Utility::GetLangValueByLine(reaction.artFont).empty());
  }
}

TEST(SampleGrenades, BurstAtWalls) {
  Fight fight(SetupOf(2));
  Vec2 place = fight.hero->GetPosition();
  while (fight.battle.collisions->IsWayFree(place, place - kRight2 * 2)) place.x -= 1;
  fight.hero->SetupPosition(place, true);
  const Avatar& monster = fight.AddFoe(1001, kUp2 * Fixed(1.2f));
  fight.Steps(10);
  fight.Skill().SetupFireDirection(-kRight2);
  fight.Skill().Trigger({}, false, false);
  fight.Steps(25);
  EXPECT_TRUE(IsHurt(monster));
}

TEST(SampleBulwark, StandsSixSecondsOrSixteenHits) {
  for (const auto& [pause, expected] : {std::pair{8, 6 * 15}, {1, 16}}) {
    Fight fight(SetupOf(4));
    fight.Steps(10);
    fight.Skill().Trigger({}, false, false);
    List<IEntity*> walls;
    int frames = 0;
    for (int i = 0; i < 110; ++i) {
      fight.Steps(1);
      fight.battle.entities->GetEntitiesByType(EntityType::ET_BARRIER, walls);
      frames += !walls.empty();
      DamageTypeData hit{.revDmg = 50};
      for (IEntity* wall : walls) {
        if (i % pause == 0) wall->RevDmg(hit, {});
      }
    }
    EXPECT_NEAR(frames, expected, 2) << pause;
  }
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
    Fight fight(SetupOf(1));
    Avatar& monster = fight.AddFoe(sample.monster, kRight2 * 4);
    monster.spellMgr->Init();
    monster.canAction = false;
    fight.Steps(10);
    monster.spellMgr->TriggerSpell(sample.charge, {}, false);
    fight.Steps(5);
    fight.hero->SetupPosition(fight.hero->GetPosition() + kUp2 * Fixed(sample.side));
    fight.Steps(35);
    EXPECT_EQ(IsHurt(*fight.hero), sample.hits);
  }
}

// A fight in which a lot happens, the same each time, with a blessing or without (0). Answers what a player can notice
// of it.
std::uint64_t FightWith(int spellId) {
  BattleSetup setup = SetupOf(2);
  BattlePlayerData& player = setup.data.curPlayers[0];
  player.avatarData.equipDatas[0].equipId = 101034001;  // of water, with coloured bullets
  EquipInfoData spark = player.avatarData.equipDatas[0];
  spark.equipId = 101043001;  // of fire
  spark.equipServerId = spark.curPos = 2;
  player.avatarData.equipDatas.push_back(spark);
  player.avatarData.avatarBookSkillDatas.push_back(player.avatarData.avatarBookSkillDatas[0]);
  player.avatarData.avatarBookSkillDatas[1].weaponPos = 2;
  player.servantDatas = {
      {.tplId = 1, .starLevel = 1, .stageLevel = 1, .servantLevel = 1, .type = ServantType::Morph, .equipPos = 1}};
  Fight fight(setup);
  Hero& hero = *fight.hero;
  if (spellId > 0) hero.spellMgr->AddSpellToList(spellId, true)->Trigger({}, true, true);
  hero.attrMgr->AddBaseAttrs(AttrType::AT_CRIT_RATE, 300, 0);
  hero.magicMgr->UpdateMagicValue(100);

  std::uint64_t seen = 0;
  const auto see = [&](std::int64_t value) { seen = (seen ^ std::uint64_t(value)) * 1099511628211u; };
  const auto seeAvatar = [&](const Avatar& avatar) {
    see(avatar.healthMgr->curAvatarHp());
    see(avatar.healthMgr->shield.value());
    see(avatar.GetPosition().x.raw);
    see(avatar.GetPosition().y.raw);
  };
  List<Counted<Avatar>> foes;
  for (int frame = 0; frame < 400; ++frame) {
    if (frame % 100 == 0) {
      for (const int monster : {1003, 1009, 1002, 1007}) {
        Avatar& foe = fight.AddFoe(monster, kRight2.Turned(frame + int(foes.size()) * 50) * 3);
        if (monster == 1002) foe.attrMgr->AddBaseAttrs(AttrType::AT_HP, 3000, 0);
        foe.healthMgr->Reset();
        foe.spellMgr->Init();
        foe.canAction = true;
        foe.SetupFsmState(true);
        foes.push_back(&foe);
      }
    }
    if (frame == 20) fight.battle.bus.Send(RoomFlowMsg{.id = MessageId::kEnterRoom});
    for (int i = 0; frame == 50 && i < 7; ++i) {
      foes[2]->elementEffectMgr->AddElementEffectEnergy(hero, 2, *GetConfig<ItemData>(101034001), 1,
                                                        *hero.weaponMgr->GetActiveWeapon(), foes[2]->GetPosition());
    }
    if (frame == 200) hero.healthMgr->SetupHpByRate(300);
    if (frame == 250) hero.AddServantEnergy(100'000, 0);
    if (frame == 255) hero.ServantTransformModel();
    if (frame == 330 && hero.IsInServantState()) hero.ResumeServantModel();
    const int turn = frame % 100;
    if (turn == 10 || turn == 60) fight.Do({.kind = InputKind::kFireDown});
    if (turn == 40 || turn == 90) fight.Do({.kind = InputKind::kFireUp});
    if (turn == 46) fight.Do({.kind = InputKind::kDodge, .direction = kUp2.Turned(frame)});
    if (turn == 57) fight.Do({.kind = InputKind::kReload});
    if (turn == 74) fight.Do({.kind = InputKind::kReleaseSpell, .id = 1021});
    if (turn == 92) fight.Do({.kind = InputKind::kChangeWeapon, .serverId = std::uint64_t(frame % 200 < 100 ? 2 : 1)});
    if (turn == 43) fight.Do({.kind = InputKind::kStickEnter});
    if (turn == 43) fight.Do({.kind = InputKind::kStickMove, .direction = kRight2.Turned(frame)});
    if (turn == 95) fight.Do({.kind = InputKind::kStickExit});
    fight.Steps(1);
    if (hero.IsDead()) fight.battle.entities->RebirthHero(hero, hero.GetPosition(), 1000);
    seeAvatar(hero);
    see(hero.magicMgr->GetCurMagicValue());
    see(hero.weaponMgr->GetActiveWeapon()->magazine().bullets());
    for (const auto& foe : foes) seeAvatar(*foe);
  }
  return seen;
}

TEST(SampleBlessings, ChangeTheFight) {
  const std::uint64_t plain = FightWith(0);
  std::map<std::string_view, int> blessings;  // by what they do
  const auto add = [&](int spell) { blessings[GetConfig<SpellData>(spell)->json] = spell; };
  for (const SurvivebuffbasicData& row : GetConfigDic<SurvivebuffbasicData>()) add(row.spellId);
  for (const OtherbuffbasicData& row : GetConfigDic<OtherbuffbasicData>()) add(row.spellId);
  for (const RandombuffspellData& row : GetConfigDic<RandombuffspellData>()) add(row.spellId);
  for (const auto& [name, spell] : blessings) EXPECT_NE(FightWith(spell), plain) << name;
}

TEST(SampleSkillTable, NamesADocumentForEachSkill) {
  Battle battle(SetupOf(1), GameAssets());
  for (const SpellData& row : GetConfigDic<SpellData>()) {
    EXPECT_TRUE(battle.unitData->GetUnitDataInstance<SkillUnitData>(row.json)) << row.id;
  }
}
}  // namespace
