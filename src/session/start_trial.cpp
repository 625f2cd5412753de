#include "session/start_trial.h"

#include <algorithm>
#include <utility>

#include "net/messages/trial.pb.h"
#include "player/battle_player.h"
#include "player/models/trial_info.h"
#include "session/battle_manager.h"

namespace {
void Start(BattleData battle, ViewType returnView, std::vector<std::int32_t> blessings,
           std::vector<LootItem> bossLoot) {
  battle.curPlayers = {OwnBattlePlayer(std::move(blessings))};
  BattleSetup setup{.data = std::move(battle)};
  const BattleData& data = setup.data;
  TrialInfo& trials = OwnTrials();
  if (const TrialStruct* trial = trials.GetTrialStruct(TrialType(data.trialType), data.trialTplId)) {
    setup.basicTrial = trial->tplId;
    const auto map = std::ranges::find(trial->trialMapInfos, data.battleMapId, &TrialMap::mapId);
    if (map != trial->trialMapInfos.end()) setup.mapBuffIds = map->mapBuffIds;
  }
  BattleManager::Instance().StartBattle(std::move(setup), returnView, std::move(bossLoot));
}
}  // namespace

void StartTrial(BattleData battle, ViewType returnView, std::vector<std::int32_t> blessings) {
  Start(std::move(battle), returnView, std::move(blessings), {});
}

void StartTrial(BattleData battle, ViewType returnView, const Messages::MainTrialFightResponse& allowed) {
  std::vector<LootItem> loot;
  for (const Messages::PreDrop& drop : allowed.dropinfo()) loot.push_back({int(drop.id()), int(drop.num())});
  Start(std::move(battle), returnView, {allowed.bufflist().begin(), allowed.bufflist().end()}, std::move(loot));
}
