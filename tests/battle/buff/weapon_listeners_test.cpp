#include "buff_world.h"

namespace {
class WeaponListeners : public BuffWorld {
 protected:
  const std::string onHero = Format("'_Target':{0},'_Effect':{1},", Targets("SelfOnly"), kDing);
};

TEST_F(WeaponListeners, ShotsCountByIntervalAndChance) {
  const auto shoot = [&](std::string_view conditions) {
    const int uid = PutOnHero("ShotListener", Format("'_Effect':{0},{1}", kDing, conditions));
    std::string dings;
    for (int i = 0; i < 6; ++i) {
      battle.bus.Send(WeaponShotMsg{&hero, nullptr});
      dings += ToText(Dings(&hero));
      Step();
    }
    End(hero, uid);
    return dings;
  };
  const auto drawn = battle.random.Drawn();
  EXPECT_EQ(shoot(""), "111111");
  EXPECT_EQ(shoot("'_TriggerInterval':6"), "100100");
  EXPECT_EQ(shoot("'_TriggerInterval':6,'_FirstInterval':1"), "000100");
  EXPECT_EQ(shoot("'_TriggerInterval':6,'_FirstInterval':1,'_FirstIntervalValue':4"), "010010");
  EXPECT_EQ(battle.random.Drawn(), drawn);
  EXPECT_EQ(shoot("'_TriggerRate':0"), "000000");
  EXPECT_EQ(battle.random.Drawn(), drawn + 6);
}

TEST_F(WeaponListeners, ASwitchCountsToTheWeaponThatGaveTheBuff) {
  const Counted<Weapon> rifle = MakeWeapon(11), pistol = MakeWeapon(12);
  const auto& record = Read<BehaviourData>(Buff("SwitchWeaponListener", onHero));
  hero.buffMgr->SetupBuffWithData(&hero, record, rifle);
  battle.bus.Send(UpdateWeaponMsg{&hero, pistol, rifle});
  EXPECT_EQ(Dings(), 0);
  battle.bus.Send(UpdateWeaponMsg{&hero, rifle, pistol});
  EXPECT_EQ(Dings(&hero), 1);
}

TEST_F(WeaponListeners, EachLoadedBulletCountsButNotThoseThatItLoads) {
  PutOnHero("ReloadNumListener", "'_Effect':" + kDing);
  battle.bus.Send(WeaponReloadNumMsg{&hero, 5});
  battle.bus.Send(WeaponReloadNumMsg{&hero, 0});
  EXPECT_EQ(Dings(&hero), 5);
}

TEST_F(WeaponListeners, TheServantsFormGivesBuffsUntilItIsLeft) {
  const auto isBuffed = [this] { return hero.buffMgr->HasBuffType(BehaviourKind::behaviourAngleBundle); };
  PutOnHero("TransListener",
            Format("'_StartEffect':{0},'_EndEffect':{0},'_PeriodBuff':{1}", kDing, Buff("AngleBundle", "")));
  battle.bus.Send(ServantChangeModelMsg{true, 7, &hero, 1});
  EXPECT_EQ(Dings(&hero), 1);
  EXPECT_TRUE(isBuffed());
  battle.bus.Send(ServantChangeModelMsg{false, 7, &hero, 1});
  EXPECT_EQ(Dings(&hero), 2);
  EXPECT_FALSE(isBuffed());
}
}  // namespace
