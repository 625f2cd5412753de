#include "battle/entity/components/weapon_mgr.h"
#include "buff_world.h"

namespace {
class AmmunitionBuffs : public BuffWorld {
 protected:
  void Spend(int bullets, int left = 0, int capacity = 10) {
    hero.weaponMgr->bulletChangeEvent(left, capacity, bullets);
  }
  bool IsBuffed() const { return hero.buffMgr->HasBuffType(BehaviourKind::behaviourAngleBundle); }
};

TEST_F(AmmunitionBuffs, SpentBulletsAreCounted) {
  const struct {
    const char* what;
    std::string_view conditions, dings;  // after each frame's spending of 2, 2, 3 and 3 bullets
  } cases[] = {{"every four", "", "0101"},
               {"once a bullet", "'_MultipleTrigger':1", "0203"},
               {"bullets too soon are lost", "'_TriggerInterval':6,'_FirstInterval':1", "0000"},
               {"bullets too soon wait", "'_TriggerInterval':6,'_FirstInterval':1,'_TriggerCount':1", "0001"},
               {"the first comes sooner", "'_TriggerInterval':6,'_FirstInterval':1,'_FirstIntervalValue':4", "0010"},
               {"the interval doesn't matter", "'_TriggerInterval':60,'_FirstInterval':1,'_TriggerCount':2", "0101"}};
  for (const auto& [what, conditions, expected] : cases) {
    const int uid = PutOnHero("BulletShotNumberListener", Format("'_ShotNum':4,'_Effect':{0},{1}", kDing, conditions));
    std::string dings;
    for (const int bullets : {2, 2, 3, 3}) {
      Spend(bullets);
      dings += ToText(Dings(&hero));
      Step();
    }
    EXPECT_EQ(dings, expected) << what;
    End(hero, uid);
  }
}

TEST_F(AmmunitionBuffs, AMagazineInItsRangeGivesBuffs) {
  const struct {
    std::string_view range;
    int left, capacity;
    bool isIn;
  } cases[] = {{"'_Range':'0,0.3'", 3, 10, true},
               {"'_Range':'0,0.3'", 4, 10, false},
               {"'_Range':'0,0.3'", 0, 10, false},
               {"'_Type':1,'_Sequence':1,'_BulletNum':3", 2, 10, true},
               {"'_Type':1,'_Sequence':1,'_BulletNum':3", 3, 10, false},
               {"'_Type':1,'_BulletNum':6", 1, 7, false},
               {"'_Type':1,'_BulletNum':7", 1, 7, true}};
  for (const auto& [range, left, capacity, isIn] : cases) {
    const int uid =
        PutOnHero("MagazineBulletNumberListener", Format("{0},'_Behaviour':{1}", range, Buff("AngleBundle", "")));
    Spend(1, left, capacity);
    EXPECT_EQ(IsBuffed(), isIn) << range << left;
    Spend(0, capacity, capacity);  // loading isn't judged
    EXPECT_EQ(IsBuffed(), isIn);
    End(hero, uid);
    EXPECT_FALSE(IsBuffed());
  }
}

TEST_F(AmmunitionBuffs, AReloadCounts) {
  PutOnHero("ReloadListener", "'_Type':'_Type_RunOut','_TriggerInterval':2,'_Effect':" + kDing);
  hero.weaponMgr->reloadEvent(false);
  EXPECT_EQ(Dings(), 0);
  for (const int dings : {1, 0, 1}) {
    hero.weaponMgr->reloadEvent(true);
    EXPECT_EQ(Dings(&hero), dings);
    Step();
  }
}

TEST_F(AmmunitionBuffs, ABulletCarriesMoreDamageForEachStack) {
  const Counted<BaseBullet> bullet = MakeBullet("{}");
  const std::string buff =
      Buff("BulletDamage", "'_Value':10,'_Rate':100", ",'behaviourName':'more','behaviourStackTimes':3");
  const int uid = PutOn(*bullet, buff);
  EXPECT_EQ(bullet->fixedDmgValue, 10);
  PutOn(*bullet, buff);
  PutOn(*bullet, buff);
  EXPECT_EQ(bullet->fixedDmgValue, 30);
  EXPECT_EQ(bullet->fixedDmgRate, 300);
  End(*bullet, uid);
  EXPECT_EQ(bullet->fixedDmgValue, 0);
  PutOn(*bullet, buff);
  bullet->buffMgr->Dispose(true);
  EXPECT_EQ(bullet->fixedDmgValue, 10);  // its last hit is still to be worked out
}

TEST_F(AmmunitionBuffs, WeaponsBulletsGetAttributesAndBuffs) {
  PutOnHero("BulletExtraAttr",
            Format("'_Attr':'4,0,100|5,7,0','_Keyword':'ice|fire','_Behaviour':{0}", Buff("AngleBundle", "")),
            ",'behaviourStackTimes':2,'behaviourStackNumber':2");
  const Counted<BaseBullet> fire = MakeBullet(R"({"bulletKeyword":"fire"})"), plain = MakeBullet("{}");
  BaseBullet* const bullets[] = {fire, plain};
  battle.bus.Send(SendBulletEntityMsg{hero.entityId + 1, bullets, weapon});
  EXPECT_TRUE(fire->GetExtraAttrs().empty()) << "another one's";
  battle.bus.Send(SendBulletEntityMsg{hero.entityId, bullets, weapon});
  ASSERT_EQ(fire->GetExtraAttrs().size(), 2u);
  EXPECT_EQ(fire->GetExtraAttrs()[0].addRate, 200);
  EXPECT_EQ(fire->GetExtraAttrs()[1].addValue, 14);
  EXPECT_TRUE(fire->buffMgr->HasBuffType(BehaviourKind::behaviourAngleBundle));
  EXPECT_TRUE(plain->GetExtraAttrs().empty());
}

TEST_F(AmmunitionBuffs, TheWeaponPutAwayFillsUp) {
  const Counted<Weapon> rifle = MakeWeapon(11), pistol = MakeWeapon(12);
  rifle->UseBulletCount(20);
  PutOnHero("AutoReload", "'_BulletRate':100,'_Interval':6,'_Consume':0");
  battle.bus.Send(UpdateWeaponMsg{&hero, pistol, rifle});
  const int before = rifle->magazine().bullets();
  Step(4);
  EXPECT_EQ(rifle->magazine().bullets(), before + 3);
  Step(3);
  EXPECT_EQ(rifle->magazine().bullets(), before + 6);
  battle.bus.Send(UpdateWeaponMsg{&hero, rifle, nullptr});
  Step(6);
  EXPECT_EQ(rifle->magazine().bullets(), before + 6);
}
}  // namespace
