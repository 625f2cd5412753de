#include "battle/data/weapon/weapon.h"

#include "../../support/battle_world.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/bullet_bank_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/weapon_mgr.h"

namespace {
class Weapons : public BattleWorld {
 protected:
  Weapons() {
    // Times are in 1/30 s: a volley every 2 frames, the first one after 1, 5 frames of reloading.
    assets.documents["Rifle"] = R"({"weaponShotInterval":4,"weaponReloadTime":10,"weaponMagazineCapacity":3,
        "weaponType":"rifle","weaponMoveable":500,"weaponAnimator":{"weaponAnimator_AtkFrame":2},
        "weaponAbilityCall":{"abilityBulletConsumption":1,"abilityShotPoint":{},"abilityShotDirection":{}}})";
    assets.documents["Pistol"] = R"({"weaponShotInterval":4,"weaponReloadTime":10,"weaponMagazineCapacity":10,
        "weaponBulletColor":"weaponBulletColor_White","weaponBulletExchangeRate":2,"weaponAnimator":{}})";
  }

  Hero& AddArmedHero() {
    AvatarData data;
    data.tplId = 1;
    data.level = 1;
    for (const int slot : {2, 1}) {
      EquipInfoData weapon;
      weapon.equipServerId = 100 + slot;
      weapon.equipId = 10 + slot;
      weapon.equipLevel = 1;
      weapon.curPos = slot;
      data.equipDatas.push_back(weapon);
    }
    Hero& hero = *battle.entities->CreateHero(data, {});
    hero.weaponMgr->SetupCurWeapon();
    return hero;
  }
};

TEST_F(Weapons, FireWhileTheTriggerIsHeldAndReloadWhenEmpty) {
  Hero& hero = AddArmedHero();
  Weapon* weapon = hero.weaponMgr->GetActiveWeapon();
  ASSERT_TRUE(weapon);
  EXPECT_EQ(weapon->GetEquipPos(), 1);
  Step(10);
  EXPECT_TRUE(hero.weaponMgr->ClickTrigger());
  EXPECT_EQ(hero.GetSpeed(), 2500);
  int shots = 0;
  for (int frame = 0; frame < 7; ++frame) {
    const int before = weapon->curBullets();
    Step();
    shots += weapon->curBullets() != before;
  }
  EXPECT_EQ(shots, 3);  // the last one empties the magazine, which is full again at once
  EXPECT_EQ(weapon->curBullets(), 3);
  EXPECT_TRUE(weapon->IsInReload());
  hero.weaponMgr->Trigger();
  EXPECT_EQ(hero.GetSpeed(), 5000);
}
}  // namespace
