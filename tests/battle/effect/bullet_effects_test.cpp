#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/bullet_bank_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/weapon/weapon.h"
#include "effect_world.h"

namespace {
class BulletEffects : public EffectWorld {
 protected:
  BulletEffects() {
    assets.documents["Rifle"] = Weapon("");
    assets.documents["Pistol"] =
        Weapon(R"("weaponBulletColor":"weaponBulletColor_White","weaponBulletExchangeRate":2,)");
  }
  // A volley every 4 frames.
  static std::string Weapon(std::string_view rest) {
    return Format(R"({{0}"weaponShotInterval":8,"weaponMagazineCapacity":10,"weaponAnimator":{},
        "weaponAbilityCall":{"abilityShotPoint":{"effectType":"effectSearchPosition"},
        "abilityShotDirection":{"abilityShotDirection_SceneCoordinate":0},"abilityBulletCall":{}}})",
                  rest);
  }
  // Lets a bullet meet a wall while it flies in that direction, in degrees.
  void Bounce(BaseBullet& bullet, int degrees) {
    const EffectOtherParam params{.dir = kRight2.Turned(degrees), .hitPos = {}};
    Start(hero, Effect("Bounce", "'effectBounce_Times':2"), &params, &bullet);
  }
  void Eject(BaseBullet& bullet, IEntity& hit) {
    Start(hit,
          Effect("Ejection", Format("'effectEjection_Times':3,'effectEjection_DamageChange':-200,"
                                    "'effectEjection_Range':5000,'effectEjection_CollisionTarget':{0}",
                                    Targets("SelfOpponent"))),
          nullptr, &bullet);
  }
};

TEST_F(BulletEffects, ABounceLeavesAtTheAngleThatPatternsCountOn) {
  struct Case {
    int in, out;
  };
  for (const auto& [in, out] :
       {Case{0, 180}, Case{45, 315}, Case{10, 210}, Case{90, 270}, Case{170, 10}, Case{100, 260}}) {
    const auto bullet = Fire("{}");
    Bounce(*bullet, in);
    EXPECT_NEAR(AngleFrom(kRight2, bullet->GetForward()).ToDouble(), out, 1e-4) << in;
  }
}

TEST_F(BulletEffects, ABulletBouncesBetweenWallsUntilItHasDoneSoOftenEnough) {
  EnterField({Box::Around({4, 0, 0}, {1, 9, 0}), Box::Around({-4, 0, 0}, {1, 9, 0})});
  const std::string wall = Targets("Self", "Wall");
  const std::string bounce =
      Effect("Bounce", Format("'effectBounce_Times':2,'effectPenetration_CollisionTarget':{0}", wall));
  const auto bullet = Fire(Format(R"({"bulletSpeed":15000,"bulletDestroy":{"bulletDestroy_Collision":{0}},
      "bulletEffect":{"bulletEffect_Collision":{"bulletEffect_Collision_Effect":{1}}}})",
                                  wall, bounce));
  std::vector<int> ways;
  for (int frame = 0; frame < 40 && !bullet->IsDead(); ++frame) {
    Step();
    const int way = bullet->GetForward().x > 0 ? 1 : -1;
    if (ways.empty() || ways.back() != way) ways.push_back(way);
  }
  EXPECT_EQ(ways, (std::vector{1, -1, 1}));
  EXPECT_TRUE(bullet->IsDead());
  EXPECT_GT(bullet->GetPosition().x, 2);
}

TEST_F(BulletEffects, AnEjectedBulletGoesFromOneToTheNextAndLosesPower) {
  Monster &a = AddMonster({1, 0}), &b = AddMonster({2, 0});
  AddMonster({9, 0});
  const auto bullet = Fire("{}");
  Eject(*bullet, a);
  EXPECT_EQ(bullet->GetTarget(), &b);
  EXPECT_EQ(bullet->fixedDmgRate, 0);
  Eject(*bullet, b);
  EXPECT_EQ(bullet->GetTarget(), &a);
  EXPECT_EQ(bullet->fixedDmgRate, -200);
  b.ForceDead();
  Eject(*bullet, a);
  EXPECT_EQ(bullet->fixedDmgRate, -360);
  EXPECT_TRUE(bullet->IsDead()) << "nobody else is near enough";
}

TEST_F(BulletEffects, ABurstEndsTheBuffsOfItsTypeAroundAPlace) {
  struct Case {
    int x, type;
    bool bursts;
  };
  for (const Case& one : {Case{3, 1, true}, Case{3, 2, false}, Case{8, 1, false}}) {
    Monster& monster = AddMonster({one.x, 0});
    const int uid = monster.buffMgr->SetupBuffWithData(
        &hero,
        Read<BehaviourData>(Format(R"({"behaviourType":"behaviourEotBuff","behaviourStackLifeTime":900,
            "behaviourEotBuff_Call":{"behaviourEotBuff_Type":{0}}})",
                                   one.type)),
        weapon);
    ASSERT_TRUE(monster.buffMgr->GetBuffByUid(uid));
    Start(hero, Effect("EotBurst", Format("'effectEotBurst_Type':1,'effectEotBurst_Range':5000,'effectEotBurst_Target':"
                                          "{0},'effectEotBurst_Position':{'effectType':'effectSearchPosition'},"
                                          "'effectEotBurst_ArtEffect':{1}",
                                          Targets("SelfOpponent"), Damage("Single"))));
    EXPECT_EQ(!monster.buffMgr->GetBuffByUid(uid), one.bursts) << one.x << one.type;
    Step(3);
    EXPECT_EQ(Hp(monster), one.bursts ? 90 : 100) << "what is shown comes with a burst only";
  }
}

TEST_F(BulletEffects, AShotOfItsOwnEndsWithItsMuzzle) {
  const std::string shot = R"({"effectType":"effectShot","effectShot_Call":{"effectShot_Structure":{
      "abilityShotPoint":{"effectType":"effectSearchPosition"},
      "abilityShotDirection":{"abilityShotDirection_SceneCoordinate":0},"abilityBulletCall":{},
      "abilityBulletSingleShot":{"abilityBulletSingleShot_SingleGroupNumber":2}}}})";
  const int uid = Start(hero, shot)->uid();
  Step(6);
  EXPECT_EQ(Bullets().size(), 2u);
  EXPECT_FALSE(hero.effectMgr->GetEffectByUid(uid));
  EXPECT_EQ(weapon->bulletsPaid, 0);

  BaseEffect* cut = Start(hero, shot);
  Step(3);
  EXPECT_EQ(Bullets().size(), 3u);
  cut->Finish();
  Step();
  EXPECT_EQ(Bullets().size(), 2u) << "what an unfinished muzzle has fired goes with it";
}

TEST_F(BulletEffects, ExtraVolleysKeepTheWeaponsPace) {
  Hero& armed = AddArmedHero(11);
  Step(10);
  Start(armed, Effect("ExtraShot", "'effectExtraShot_Num':3"));
  std::vector<std::size_t> flying;
  for (int frame = 0; frame < 14; ++frame) {
    Step();
    flying.push_back(Bullets().size());
  }
  EXPECT_EQ(flying, (std::vector<std::size_t>{0, 1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 3, 3, 3}));
}

TEST_F(BulletEffects, ReloadsFillTheMagazineOrTheBank) {
  const auto reload = [&](Hero& host, std::string_view rest) {
    Start(host, Effect("Reload", Format("'effectReload_AddValue':1,'effectReload_Rate':300{0}", rest)));
  };
  const std::string magazine = ",'effectReload_Type':'effectReload_Type_Current'";
  Hero& rifleman = AddArmedHero(11);
  ::Weapon& rifle = *rifleman.weaponMgr->GetActiveWeapon();
  rifle.UseBulletCount(9);
  reload(rifleman, magazine);
  EXPECT_EQ(rifle.magazine().bullets(), 5);
  reload(rifleman, ",'effectReload_LowerLimit':9" + magazine);
  EXPECT_EQ(rifle.magazine().bullets(), 10);

  Hero& gunman = AddArmedHero(12);
  const auto bank = [&] { return gunman.bulletBankMgr->GetBulletNumByType(BulletColorType::weaponBulletColor_White); };
  gunman.bulletBankMgr->UpdateBulletsByType(BulletColorType::weaponBulletColor_White, -50);
  const int before = bank();
  reload(gunman, "");
  EXPECT_EQ(bank(), before + 2 * (1 + 3));

  const auto drawn = battle.random.Drawn();
  reload(gunman, "");
  EXPECT_EQ(battle.random.Drawn(), drawn);
  reload(gunman, ",'effectReload_TriggerRate':999");
  EXPECT_EQ(battle.random.Drawn(), drawn + 1);
}
}  // namespace
