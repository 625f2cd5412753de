#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/shared_reader.h"
#include "buff_world.h"

namespace {
class ModifyBuffs : public BuffWorld {
 protected:
  int Rate() {
    return GetSharedReader(&hero, shooter, weapon)->behaviourShotListener_Call()->behaviourShotListener_TriggerRate();
  }
  const BehaviourData& shooter = Read<BehaviourData>(Buff("ShotListener", "'_TriggerRate':100"));
};

TEST_F(ModifyBuffs, NumbersInDocumentsChangeWithTheStacks) {
  const std::string buff =
      Buff("ParamModify",
           "'_Type':'behaviour','_Param':'behaviourShotListener_Call|behaviourShotListener_TriggerRate','_AddValue':5",
           ",'behaviourName':'more','behaviourStackTimes':3,'behaviourStackNumber':2");
  const int uid = PutOn(hero, buff);
  Step(2);
  EXPECT_EQ(Rate(), 110);
  PutOn(hero, buff);
  EXPECT_EQ(Rate(), 115);
  hero.buffMgr->GetBuffByUid(uid)->ResetStackTimes(1);
  EXPECT_EQ(Rate(), 105);
  End(hero, uid);
  EXPECT_EQ(Rate(), 100);
}

TEST_F(ModifyBuffs, AModificationEndsAfterItsUses) {
  const int uid = PutOnHero("ParamModify",
                            "'_Type':'behaviour','_UseTime':2,'_AddValue':5,"
                            "'_Param':'behaviourShotListener_Call|behaviourShotListener_TriggerRate'");
  Step(2);
  EXPECT_EQ(Rate(), 105);
  PutOnHero("AngleBundle", "");
  EXPECT_FALSE(hero.buffMgr->GetBuffByUid(uid));
  EXPECT_EQ(Rate(), 100);
}

TEST_F(ModifyBuffs, RecordsInDocumentsComeAndGo) {
  const auto dings = [this] {
    Step();
    const int uid = PutOnHero("BulletShotNumberListener", "");
    hero.weaponMgr->bulletChangeEvent(0, 10, 1);
    End(hero, uid);
    return Dings();
  };
  const auto change = [this](int type, std::string_view field, std::string_view content) {
    return PutOnHero("PartModify", Format("'_Type':{0},'_Parent':'behaviour',{2},'_Param':'behaviourBulletShotNumber"
                                          "Listener_Call|behaviourBulletShotNumberListener_{1}'",
                                          type, field, content));
  };
  EXPECT_EQ(dings(), 0);
  const int one = change(1, "Effect", "'_Content_Type':'effect','_Content':" + kDing);
  EXPECT_EQ(dings(), 1);
  const int two = change(0, "Effect_Array", Format("'_Content_Type':'effect_array','_Content_Array':[{0},{0}]", kDing));
  const int three =
      change(0, "Effect_Array", Format("'_Content_Type':'effect_array','_Content_Array':[{0},{0},{0}]", kDing));
  EXPECT_EQ(dings(), 1 + 2 + 3);
  End(hero, three);
  EXPECT_EQ(dings(), 1 + 2);
  End(hero, one);
  EXPECT_EQ(dings(), 2);
  End(hero, two);
  EXPECT_EQ(dings(), 0);
}

TEST_F(ModifyBuffs, MoversGiveWayToOthersAndComeBack) {
  const Counted<BaseBullet> bullet = Fire(R"({"moverCall":{"moverName":"mover_Sin"}})");
  const BaseMover* own = bullet->GetMover()[0].get();
  const std::string buff = Buff("MoverModify", R"("behaviourMoverModify_Call":{"moverName":"mover_Sin"})");
  const int first = PutOn(*bullet, buff), second = PutOn(*bullet, buff);
  ASSERT_EQ(bullet->GetMover().size(), 1u);
  EXPECT_NE(bullet->GetMover()[0].get(), own);
  End(*bullet, first);
  EXPECT_NE(bullet->GetMover()[0].get(), own);
  End(*bullet, second);
  ASSERT_EQ(bullet->GetMover().size(), 1u);
  EXPECT_EQ(bullet->GetMover()[0].get(), own);
}
}  // namespace
