#include "battle/skill/base_skill.h"

#include "../../support/battle_world.h"
#include "battle/arg_helper.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/data/unit_data.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/focus_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/components/spell_mgr.h"

namespace {
// Skills with a document each; its times are in 1/30 s. The hero has 50 of 100 mana.
class Skills : public BattleWorld {
 protected:
  static constexpr int kBlast = 1, kAura = 2, kGift = 3, kSlow = 4;

  Skills()
      : BattleWorld({}, {{"spell", R"({"dataList":[
            {"id":1,"json":"Blast","energy":1,"attackRate":500},
            {"id":2,"json":"Aura","energy":1,"activeSpell":1},
            {"id":3,"json":"Gift"},
            {"id":4,"json":"Slow"},
            {"id":5,"json":"Missing"}]})"}}) {
    assets.documents["Blast"] = R"({"spellCd":20,"spellCastCD":30,"spellStorageTimes":2,"spellCostEnergy":10,
        "spellMovable":500,"spellFaceLock":"spellFaceLock_True",
        "spellAnimator":{"spellAnimator_Call":"2","spellAnimator_AtkFrame":4,"spellAnimator_TotalFrame":8},
        "spellAbilityCall":{"abilityShotMode":{},"abilityShotPoint":{},"abilityShotDirection":{}}})";
    assets.documents["Aura"] = R"({"spellCostEnergy":20,"spellAnimator":{"spellAnimator_TotalFrame":1}})";
    assets.documents["Gift"] = R"({"spllIsPassive":"spllIsPassive_True","spellMovable":0,"spellAnimator":{}})";
    assets.documents["Slow"] = R"({"spellCd":30,"spellIsCd":"spellIsCd_True","spellPreCd":20,"spellPreCdRandom":4})";
  }

  BaseSkill& Give(int id) { return *hero.spellMgr->AddSpellToList(id, false); }
  int Mana() const { return int(hero.magicMgr->GetCurMagicValue()); }

  struct ShotCounter {
    int shots = 0;
    Subscription subscription;
    explicit ShotCounter(Battle& battle) : subscription(battle.bus.Listen(this, &ShotCounter::OnShot)) {}
    void OnShot(const SendBulletEntityMsg&) { ++shots; }
  };

  Hero& hero = AddHero();
};

TEST_F(Skills, WindUpFireAndEnd) {
  BaseSkill& skill = Give(kBlast);
  ShotCounter counter(battle);
  skill.Trigger({3, 4}, true, true);
  EXPECT_EQ(hero.GetSpeed(), 2500);
  EXPECT_EQ(skill.GetFocusSetPosition(), (Vec2{3, 4}));
  EXPECT_TRUE(hero.focusMgr->lockState);
  EXPECT_EQ(Mana(), 40);
  Step(4);
  EXPECT_EQ(counter.shots, 0);
  Step();
  EXPECT_EQ(counter.shots, 1);
  EXPECT_FALSE(skill.IsEnd());
  Step();
  EXPECT_TRUE(skill.IsEnd());
  EXPECT_EQ(hero.GetSpeed(), 5000);
  EXPECT_FALSE(hero.focusMgr->lockState);
}

TEST_F(Skills, AreInterruptedBeforeTheyFire) {
  BaseSkill& skill = Give(kBlast);
  ShotCounter counter(battle);
  hero.spellMgr->TriggerSpell(kBlast, {}, false);
  Step(2);
  hero.spellMgr->CancelSpells();
  EXPECT_TRUE(skill.IsEnd() && hero.spellMgr->IsCurSpellEnd(0));
  EXPECT_FALSE(skill.charges.IsCooledDown());
  EXPECT_EQ(hero.GetSpeed(), 5000);
  Step(10);
  EXPECT_EQ(counter.shots, 0);
}

TEST_F(Skills, CoolDownAndGatherCharges) {
  BaseSkill& skill = Give(kBlast);
  EXPECT_TRUE(skill.charges.IsCooledDown());
  EXPECT_EQ(skill.charges.count(), 1);
  skill.Trigger({}, true, true);
  EXPECT_EQ(skill.charges.count(), 0);
  Step(9);
  EXPECT_FALSE(skill.CanRelease());  // no charge
  EXPECT_FALSE(skill.charges.IsCooledDown());
  EXPECT_TRUE(skill.charges.IsPauseOver());  // 8 frames
  Step();
  EXPECT_TRUE(skill.charges.IsCooledDown());
  Step(6);
  EXPECT_EQ(skill.charges.count(), 1);
  EXPECT_TRUE(skill.CanRelease());
  Step(30);
  EXPECT_EQ(skill.charges.count(), 2);

  hero.spellMgr->AddSpellStorageTimes(1);
  hero.spellMgr->AddSpellEnergy(0);
  EXPECT_EQ(skill.charges.count(), 3);
}

TEST_F(Skills, GatherChargesFasterUpToALimit) {
  BaseSkill& skill = Give(kBlast);
  for (const auto& [faster, time] : {std::pair{0, 30}, {200, 24}, {500, 12}}) {  // 600 is the limit
    hero.attrMgr->SetupTmpAttrData(AttrType::AT_COOL_DOWN, faster, 0);
    EXPECT_EQ(skill.charges.RefillTime(), time) << faster;
  }
}

TEST_F(Skills, FirstWaitForATimeWithinItsSpread) {
  for (int i = 0; i < 20; ++i) {
    const Counted<BaseSkill> skill = battle.Make<BaseSkill>(hero);
    ASSERT_TRUE(skill->Init(kSlow));
    const int start = battle.frameCount();
    while (!skill->charges.IsCooledDown()) Step();
    EXPECT_GE(battle.frameCount() - start, 15 + 6);
    EXPECT_LT(battle.frameCount() - start, 15 + 14);
  }
}

TEST_F(Skills, CostManaWhileTheyAreOn) {
  BaseSkill& aura = Give(kAura);
  aura.Trigger({}, true, true);
  EXPECT_TRUE(aura.GetActiveSkillState());
  EXPECT_EQ(Mana(), 50);
  Step(15);
  EXPECT_EQ(Mana(), 30);
  Step(15);
  EXPECT_EQ(Mana(), 10);
  EXPECT_FALSE(aura.GetActiveSkillState());  // the next second can't be paid
  Step(30);
  EXPECT_EQ(Mana(), 10);
}

TEST_F(Skills, ThatArePassiveLeaveTheBodyAlone) {
  BaseSkill& gift = Give(kGift);
  gift.Trigger({3, 4}, true, true);
  EXPECT_EQ(gift.GetFocusSetPosition(), Vec2());
  EXPECT_EQ(hero.GetSpeed(), 5000);
  Step();
  EXPECT_EQ(Last<AnimationPlayed>(), nullptr);
}

TEST_F(Skills, WithoutADocumentAreNone) {
  for (const int id : {0, 5, 99}) EXPECT_EQ(hero.spellMgr->AddSpellToList(id, false), nullptr) << id;
  EXPECT_TRUE(hero.spellMgr->GetSkills().empty());
}

TEST_F(Skills, DealDamage) {
  BaseSkill& skill = Give(kGift);
  BaseSkill& strong = Give(kBlast);  // half as much again
  Monster& monster = AddMonster({3, 0});
  const auto hit = [&](BaseSkill& by, const DamageRequest& request) { return by.GetDmgRate(monster, request).damage; };
  EXPECT_EQ(hit(skill, {.dmgRate = 1000}), 100);
  EXPECT_EQ(hit(skill, {.dmgRate = 9}), 0);
  EXPECT_EQ(hit(skill, {.dmgValue = 7, .dmgRate = 500}), 57);
  EXPECT_EQ(hit(strong, {.dmgRate = 1000}), 150);
  const DamageAnswer answer = strong.GetDmgRate(monster, {.dmgType = 8, .dmgRate = 1000});
  EXPECT_EQ(answer.realDmgType, 1);  // without a weapon
}
}  // namespace
