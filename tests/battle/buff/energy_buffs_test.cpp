#include "buff_world.h"

namespace {
using EnergyBuffs = BuffWorld;

TEST_F(EnergyBuffs, RatesMultiplyAndDeathTakesThemBack) {
  for (const std::string_view name : {"a", "b"}) {
    const std::string rest = Format(",'behaviourName':'{0}'", name);
    PutOnHero("TransferEnergyModify", "'_EnergyRate':1200,'_Energy':50", rest);
    PutOnHero("ElementEnergyModify", "'_EnergyRate':500,'_Energy':10", rest);
  }
  EXPECT_EQ(hero.GetTransferEnergyRate(), 1440 + 100);
  EXPECT_EQ(hero.GetElementEnergyRate(), 250 + 20);
  hero.buffMgr->Dispose(false);
  EXPECT_EQ(hero.GetTransferEnergyRate(), 1000);
  EXPECT_EQ(hero.GetElementEnergyRate(), 1000);
}

TEST_F(EnergyBuffs, TheServantIsFedOnceOrAgainAndAgain) {
  const struct {
    std::string_view conditions;
    int fed;  // in 7 frames
  } cases[] = {{"", 1}, {"'_RecoverInterval':6", 3}, {"'_RecoverInterval':6,'_RecoverAtOnce':0", 2}};
  for (const auto& [conditions, fed] : cases) {
    hero.ClearServantEnergy(0);
    const int uid = PutOnHero("TransferEnergyModify", Format("'_RecoverValue':20,{0}", conditions));
    Step(1 + 7);
    EXPECT_EQ(hero.GetServantEnergy(1), 10 * fed) << conditions;
    End(hero, uid);
  }
}

TEST_F(EnergyBuffs, AnElementInHandGivesBuffs) {
  const Counted<Weapon> fire = MakeWeapon(11), wind = MakeWeapon(12);
  const int uid = PutOnHero("WeaponElement", Format("'_Element':3,'_Behaviour':{0}", Buff("AngleBundle", "")));
  for (Weapon* weapon : {fire.get(), wind.get(), wind.get(), fire.get(), wind.get()}) {
    battle.bus.Send(UpdateWeaponMsg{&hero, weapon, nullptr});
    List<BaseBehaviour*> given;
    hero.buffMgr->GetBuffsByType(BehaviourKind::behaviourAngleBundle, given);
    EXPECT_EQ(given.size(), weapon == wind ? 1u : 0u);
  }
  End(hero, uid);
  EXPECT_FALSE(hero.buffMgr->HasBuffType(BehaviourKind::behaviourAngleBundle));
}
}  // namespace
