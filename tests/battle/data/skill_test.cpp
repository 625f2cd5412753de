#include "../../support/battle_world.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/data/skill/base_skill.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/focus_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/components/spell_mgr.h"

namespace {
// Skills 1 to 4 read the documents "Blast", "Aura", "Gift" and "Slow". Times of documents are in 1/30 s.
class Skills : public BattleWorld {
 protected:
  Skills()
      : BattleWorld({}, {{"spell", R"({"dataList":[
            {"id":1,"json":"Blast","energy":1,"attackRate":100},
            {"id":2,"json":"Aura","energy":1,"activeSpell":1},
            {"id":3,"json":"Gift"},
            {"id":4,"json":"Slow"},
            {"id":5,"json":"Missing"}]})"}}) {
    assets.documents["Blast"] = R"({"spellCd":20,"spellCastCD":30,"spellStorageTimes":2,"spellCostEnergy":10,
        "spellMovable":500,"spellFaceLock":"spellFaceLock_True",
        "spellAnimator":{"spellAnimator_Call":"2","spellAnimator_AtkFrame":4,"spellAnimator_TotalFrame":8},
        "spellAbilityCall":{"abilityShotMode":{},"abilityShotPoint":{},"abilityShotDirection":{}}})";
    assets.documents["Aura"] = R"({"spellCostEnergy":20,"spellAnimator":{"spellAnimator_TotalFrame":1}})";
    assets.documents["Gift"] = R"({"spllIsPassive":"spllIsPassive_True","spellAnimator":{}})";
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

TEST_F(Skills, CastWindUpFireAndEnd) {
  BaseSkill& skill = Give(1);
  ShotCounter counter(battle);
  EXPECT_TRUE(skill.IsInInvalid() && skill.IsReady());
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
  EXPECT_EQ(hero.GetSpeed(), 2500);
  Step();
  EXPECT_TRUE(skill.IsEnd());
  EXPECT_EQ(hero.GetSpeed(), 5000);
  EXPECT_FALSE(hero.focusMgr->lockState);
  EXPECT_EQ(counter.shots, 1);
}
}  // namespace
