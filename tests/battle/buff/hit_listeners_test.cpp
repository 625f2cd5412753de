#include "base/messages/battleviewmsg.h"
#include "buff_world.h"

namespace {
// Hits are told without their damage.
class HitListeners : public BuffWorld {
 protected:
  struct Hit {
    bool isCrit = false;
    std::string_view weaponType = "rifle";
    IEntity* sender = nullptr;
    int attackerId = -1;
  };
  void Strike(IEntity& target, const Hit& hit) {
    battle.bus.Send(DamageHitMsg{.entity = &target,
                                 .attackerId = hit.attackerId < 0 ? hero.entityId : hit.attackerId,
                                 .isCrit = hit.isCrit,
                                 .weaponType = Keywords(hit.weaponType),
                                 .sender = hit.sender ? hit.sender : &hero});
  }
  void StrikeMany(int targets, IEntity* sender = nullptr, std::string_view keyword = "") {
    battle.bus.Send(DamageHitCountMsg{hero.entityId, targets, weapon, Keywords(keyword), sender ? sender : &hero});
  }
  static std::string To(std::string_view faction) {
    return Format("'_Target':{0},'_Effect':{1}", Targets(faction), kDing);
  }

  Monster& monster = AddMonster({2, 0});
  const std::string onHit = To("SelfOpponent") + ",'_FirstInterval':0,";
};

TEST_F(HitListeners, ADealtHitCountsAsItsListenerSays) {
  const Counted<BaseBullet> ice = MakeBullet(R"({"bulletKeyword":"ice"})");
  Monster& dead = AddMonster({3, 0});
  dead.RunDeadLogic();
  Monster& summon = AddMonster({4, 0});
  summon.ownerId = hero.entityId;
  PutOn(monster, Buff("AngleBundle", ""));
  const struct {
    const char* what;
    std::string conditions;
    Hit hit;
    Monster& target;
    int dings;
  } cases[] = {
      {"any hit", "", {}, monster, 1},
      {"another's hit", "", {.attackerId = 99}, monster, 0},
      {"no crit", "'_Type':'_Type_Crit'", {}, monster, 0},
      {"a crit", "'_Type':'_Type_Crit'", {.isCrit = true}, monster, 1},
      {"it lives", "'_Type':'_Type_Kill'", {}, monster, 0},
      {"it died", "'_Type':'_Type_Kill'", {}, dead, 1},
      {"the hero kills, no summon", "'_Type':'_Type_Summon_Kill'", {}, dead, 0},
      {"the summon kills", "'_Type':'_Type_Summon_Kill'", {.attackerId = summon.entityId}, dead, 1},
      {"by hand", "'_Type':'_Type_BulletHit'", {}, monster, 0},
      {"by a bullet", "'_Type':'_Type_BulletHit'", {.sender = ice}, monster, 1},
      {"that bullet", "'_BulletKeyword':'ice'", {.sender = ice}, monster, 1},
      {"another bullet", "'_BulletKeyword':'fire'", {.sender = ice}, monster, 0},
      {"no bullet at all", "'_BulletKeyword':'fire'", {}, monster, 1},
      {"one of the weapons", "'_WeaponType':'bow,rifle'", {}, monster, 1},
      {"another weapon", "'_WeaponType':'bow,gun'", {}, monster, 0},
      {"a skill", "'_WeaponOnly':1", {.weaponType = ""}, monster, 0},
      {"without such a buff", "'_TargetBuffType':'behaviourShield'", {}, monster, 0},
      {"with one of the buffs", "'_TargetBuffType':'behaviourShield,behaviourAngleBundle'", {}, monster, 1},
  };
  for (const auto& [what, conditions, hit, target, dings] : cases) {
    Step();
    const int uid = PutOnHero("HitListener", onHit + conditions);
    Strike(target, hit);
    EXPECT_EQ(Dings(&hero), dings) << what;
    End(hero, uid);
  }
}

TEST_F(HitListeners, ADealtHitWaitsForItsInterval) {
  PutOnHero("HitListener", To("SelfOpponent") + ",'_FirstInterval':1,'_TriggerInterval':8,'_EffectCarrier':'other'");
  for (const int dings : {0, 0, 0, 0, 1, 0, 0, 0, 1}) {
    Strike(monster, {});
    EXPECT_EQ(Dings(&monster), dings) << battle.frameCount();
    Step();
  }
}

TEST_F(HitListeners, ABlowThatHitsSeveralCountsForEachBeyondTheFirst) {
  PutOnHero("HitListener", onHit + "'_Type':'_Type_Different'");
  StrikeMany(1);
  EXPECT_EQ(Dings(), 0);
  StrikeMany(3);
  EXPECT_EQ(Dings(&hero), 2);
}

TEST_F(HitListeners, HitsAreCountedAndEachBulletOnce) {
  PutOnHero("HitCountNumberListener", To("SelfOnly") + ",'_Number':2,'_Keyword':'blade'");
  const Counted<BaseBullet> bullet = MakeBullet("{}");
  const auto count = [this] {
    const auto* message = Last<MessageSent>();
    return message ? message->As<BattleViewMsg::HitCountShow>()->hits : -1;
  };
  StrikeMany(1, nullptr, "fist");
  EXPECT_EQ(count(), -1);
  StrikeMany(1, bullet, "blade");
  StrikeMany(1, bullet, "blade");
  EXPECT_EQ(count(), 1);
  StrikeMany(1, nullptr, "blade");
  EXPECT_EQ(count(), 2);
  EXPECT_EQ(Dings(), 0);
  StrikeMany(1, nullptr, "blade");
  EXPECT_EQ(count(), 0);
  EXPECT_EQ(Dings(&hero), 1);
}

TEST_F(HitListeners, ATakenHitCountsByWhoFiredIt) {
  Monster& other = AddMonster({3, 0}, 2);
  PutOnHero("BeHitListener", To("SelfOnly") + ",'_specifyTargetIds':'7,2','_Interval':3");
  Strike(hero, {.sender = &monster});
  EXPECT_EQ(Dings(), 0);
  for (const int dings : {1, 0, 0, 1}) {
    Strike(hero, {.sender = &other});
    EXPECT_EQ(Dings(&hero), dings);
    Step();
  }
}

TEST_F(HitListeners, ADeathCountsByItsKiller) {
  const struct {
    std::string_view type;
    int byHero, byItself;
  } cases[] = {{"", 1, 1},
               {"'_Type':'_Type_Opponent'", 1, 0},
               {"'_Type':'_Type_Self'", 0, 1},
               {"'_Type':'_Type_Not_Self'", 0, 0},
               {"'_Type':'_Type_Neutral'", 0, 0},
               {"'_Type':'_Type_Neutral,_Type_All'", 1, 1}};
  for (const auto& [type, byHero, byItself] : cases) {
    for (const bool isByHero : {true, false}) {
      Step();
      Monster& dying = AddMonster({5, 0});
      PutOn(dying, Buff("DeadListener", Format("'_Effect':{0},{1}", kDing, type)));
      dying.killerId = isByHero ? hero.entityId : -1;
      dying.RunDeadLogic();
      EXPECT_EQ(Dings(), isByHero ? byHero : byItself) << type;
    }
  }
}

TEST_F(HitListeners, ADeathCountsUntilTheEndedListenerIsDisposed) {
  for (const bool isDisposed : {false, true}) {
    Step();
    Monster& dying = AddMonster({5, 0});
    const int uid = PutOn(dying, Buff("DeadListener", "'_Effect':" + kDing));
    End(dying, uid);
    if (isDisposed) dying.buffMgr->Update();
    dying.RunDeadLogic();
    EXPECT_EQ(Dings(), isDisposed ? 0 : 1);
  }
}

TEST_F(HitListeners, AnElementReactionCountsForTheOneWhoMadeIt) {
  PutOnHero("ElementListener", "'_Type':'_Type_Subject','_EffectCarrier':'_EffectCarrier_Object','_Effect':" + kDing);
  battle.bus.Send(ElementEffectTriggerMsg{&monster, &hero, weapon});
  EXPECT_EQ(Dings(), 0);
  battle.bus.Send(ElementEffectTriggerMsg{&hero, &monster, weapon});
  EXPECT_EQ(Dings(&monster), 1);
}
}  // namespace
