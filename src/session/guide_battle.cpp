#include "session/guide_battle.h"

#include "battle/data/build/theme_race_build.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "player/battle_player.h"
#include "player/models/guide_data.h"
#include "session/battle_manager.h"

void StartGuideBattle() {
  std::string_view stage = Arg(GameArg::kGuideBattle);
  BattleData battle;
  battle.battleType = BattleType::BT_GUIDE_PVE;
  battle.battleId = Int(NextPart(stage, '|'));
  battle.specifyMonsterData = stage;

  BattlePlayerData player = OwnBattlePlayer();
  BattlePlayerData dressed = ThemeRaceBuild::Make(Int(Arg(GameArg::kGuideBattleHero)), player.avatarData);
  player.avatarData = std::move(dressed.avatarData);
  player.servantDatas = std::move(dressed.servantDatas);
  const auto dresses = IntList(Arg(GameArg::kGuideBattleDresses));
  player.avatarData.avatarSkins.assign(dresses.begin(), dresses.end());
  battle.curPlayers = {std::move(player)};

  OwnGuides().SetFirstBattleComplete(false);
  BattleManager::Instance().StartBattle({.data = std::move(battle)});
}
