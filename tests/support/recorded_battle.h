#pragma once
#include <cstdint>

#include "battle/battle.h"
#include "battle/battle_record.h"
#include "game_assets.h"

// A hero of the sample data as every player begins: with a rifle.
inline BattlePlayerData Beginner() {
  EquipInfoData rifle;
  rifle.equipServerId = rifle.curPos = 1;
  rifle.equipId = 101010000;
  BattlePlayerData player;
  player.avatarData.tplId = player.avatarData.level = player.avatarData.quality = 1;
  player.avatarData.equipDatas = {rifle};
  return player;
}

// He alone, in a room where he can try his strength.
inline BattleSetup TrainingOf(const BattlePlayerData& player) {
  BattleSetup setup;
  setup.data.battleType = BattleType::BT_WARRIOR_PVE;
  setup.data.battleId = 1;
  setup.data.curPlayers = {player};
  return setup;
}

// A battle with the sample data that is recorded while it is fought: fought again, it has to come out the same.
class RecordedBattle {
  const BattleAssets& assets_ = GameAssets();

 public:
  explicit RecordedBattle(const BattleSetup& setup) : battle(setup, assets_) { record_.setup = setup; }

  // To its end, unless that takes longer. `play` gives what the first player does in each step.
  template <class Play>
  void Fight(Play play, int mostSeconds) {
    while (!battle.IsOver() && record_.steps < mostSeconds * kFramesPerSecond) {
      std::vector<BattleInput> inputs = play();
      for (BattleInput& input : inputs) input.userId = record_.setup.data.curPlayers[0].userId;
      record_.Add(inputs);
      battle.Step(inputs);
    }
  }

  std::uint64_t HashOfReplay() const {
    const BattleRecord read = ReadBattleRecord(WriteBattleRecord(record_));
    Battle again(read.setup, assets_);
    for (int step = 0; step < read.steps; ++step) again.Step(read.Inputs(step));
    return again.StateHash();
  }

  Battle battle;

 private:
  BattleRecord record_;
};
