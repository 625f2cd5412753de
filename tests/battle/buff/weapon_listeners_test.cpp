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

TEST_F(WeaponListeners, CastsCountByKeyword) {
  const struct {
    std::string_view conditions;
    int strike, bolt;
  } cases[] = {{"", 1, 1}, {"'_Keyword':'Wind,Fire'", 1, 0}, {"'_Keyword':'Wind'", 0, 0}};
  for (const auto& [conditions, strike, bolt] : cases) {
    const int uid = PutOnHero("SpellListener", onHero + std::string(conditions));
    for (const auto& [id, dings] : {std::pair(31, strike), std::pair(32, bolt)}) {
      Step();
      battle.bus.Send(ReleaseSkillMsg{id, 0, &hero, hero.spellMgr->AddSpellToList(id, false), true});
      EXPECT_EQ(Dings(&hero), dings) << conditions << id;
    }
    End(hero, uid);
  }
}

TEST_F(WeaponListeners, SkillsThatCoolDownGiveBuffs) {
  Hero& reader = AddReader();
  const auto isBuffed = [&] {
    Step(2);
    return reader.buffMgr->HasBuffType(BehaviourKind::behaviourAngleBundle);
  };
  const auto test = [&](std::string_view conditions) {
    const int uid = PutOn(reader, Buff("SpellCoolDownListener", Format("'_Keyword':'Fire,Storm','_Behaviour':{0},{1}",
                                                                       Buff("AngleBundle", ""), conditions)));
    const bool result = isBuffed();
    End(reader, uid);
    EXPECT_FALSE(isBuffed());
    return result;
  };
  reader.spellMgr->TriggerSpell(31, {}, false);
  Step(2);
  ASSERT_TRUE(reader.spellMgr->GetSkillById(31)->charges.IsRefilling());
  EXPECT_TRUE(test("'_Pos':'1'"));
  EXPECT_FALSE(test("'_Pos':'1,2'"));
  EXPECT_TRUE(test("'_Pos':'1,2','_And':0"));
  EXPECT_TRUE(test("'_Pos':'2','_Type':1"));
  EXPECT_TRUE(test("'_Pos':'9'"));  // nothing is tested
  EXPECT_FALSE(test("'_Pos':'9','_And':0"));
}
}  // namespace
