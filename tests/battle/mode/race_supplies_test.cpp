#include <gtest/gtest.h>

#include "battle/battle.h"
#include "battle/data/build/theme_race_build.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "config/cells.h"
#include "config/tables/themeracesup.h"
#include "recorded_battle.h"

namespace {
struct Strength {
  double damage = 0, health = 0;
};

// Within a minute, by somebody who lets go now and then, as guns that gather their shot ask for.
Strength StrengthOf(const BattlePlayerData& player) {
  BattleSetup setup;
  setup.data.battleType = BattleType::BT_WARRIOR_PVE;
  setup.data.battleId = 1;
  setup.data.curPlayers = {player};
  Battle battle(setup, GameAssets());
  const auto act = [&battle](const BattleInput& input) { battle.Step({&input, 1}); };
  act({.kind = InputKind::kStart});
  for (int i = 0; i < 15; ++i) battle.Step();
  const IEntity& hero = *battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[0]);
  const AvatarData foe{.tplId = 1099, .level = 1, .quality = 1};
  Avatar& target = *battle.entities->CreateMonster(foe, hero.GetPosition() + kRight2 * 3);
  target.attrMgr->AddBaseAttrs(AttrType::AT_HP, 100'000'000, 0);
  target.healthMgr->Reset();
  const auto before = target.healthMgr->curAvatarHp();
  act({.kind = InputKind::kAimEnter, .direction = kRight2, .flag = true});
  for (int i = 0; i < 900; ++i) act({.kind = i % 18 == 17 ? InputKind::kFireUp : InputKind::kFireDown});
  return {double(before - target.healthMgr->curAvatarHp()),
          double(static_cast<const Hero&>(hero).healthMgr->curMaxHp())};
}

TEST(RaceSupplies, MakeEachHeroStronger) {
  GameAssets();
  AvatarData own;
  own.tplId = own.level = own.quality = 1;
  for (const int role : {2, 3}) {
    const BattlePlayerData plain = ThemeRaceBuild::Make(role, own);
    const Strength before = StrengthOf(plain);
    for (const ThemeracesupData& row : GetConfigDic<ThemeracesupData>()) {
      const auto type = ThemeRaceSupplyType(row.type);
      const bool isWeapon = type == ThemeRaceSupplyType::TRST_WEAPON;
      if (!isWeapon && type != ThemeRaceSupplyType::TRST_EQUIP && type != ThemeRaceSupplyType::TRST_SHIELD_SOUL) {
        continue;
      }
      const auto [position, preset] = PairList(row.typeArg)[0];
      BattlePlayerData with = plain;
      ThemeRaceBuild::Take(with, {.type = type, .paramList = {position}, .tplId = {preset}});
      const Strength after = StrengthOf(with);
      EXPECT_GT(isWeapon ? after.damage / before.damage : after.health / before.health, 1.05)
          << "role " << role << ", supply " << row.id;
    }
  }
}
}  // namespace
