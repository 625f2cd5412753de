/*
 * Runs waves of monsters around a figure that is to be guarded. The player's start makes the game
 * ready; then a wave spawns, its rows report their ends, and a pause leads to the next, until
 * after the last wave the game waits for the monsters to be gone and sends the end of the waves.
 * The state decides which step a frame takes and which moves and reports still count.
 */
#include <algorithm>

#include "base/messages/battlemsg.h"
#include "battle/battle.h"
#include "battle/entity/hero.h"
#include "battle/flow/battle_logic.h"
#include "battle/flow/rules/battle_room_end_logic.h"
#include "battle/graph/battle_graph.h"
#include "battle/map/map.h"
#include "battle/mode/games/room_game.h"
#include "config/tables/games.h"

namespace {
// The rules by which screens say what is left to do.
void TellRule(Battle& battle, BattleEndType type, bool isOver, int count = 0) {
  battle.Show(BattleMsg::ProtectModeRoomStartSpawnLogic{.rule = type, .isOver = isOver, .count = count});
}
}  // namespace

// "figure|waves|seconds after each wave", the rows of each wave, and who else is a friend.
NpcProtectGame::NpcProtectGame(RoomGame& game) {
  const auto [figure, waves, pauses] = CellFields<std::string_view, 3, '|'>(game.row.parameter);
  npcMonsterId_ = Int(figure);
  maxWaveCount_ = Int(waves);
  pauses_ = IntList(pauses);
  friends_ = IntList(game.row.friendlyId);
  waves_ = CellList<IntList>(game.row.parameter2);
  game.battle.Show(BattleMsg::ProtectModeInfoInit{.monster = npcMonsterId_});
}

void NpcProtectGame::OnMove(RoomGame& game, GameMove move) {
  if (move == GameMove::kStart && !hasStarted_) {
    hasStarted_ = true;
    TellRule(game.battle, BattleEndType::BET_WAVECOUNT, false, maxWaveCount_);
  } else if (move == GameMove::kNextWave && state_ == SpawnState::kWait) {
    // Dates the pause back by its whole length, so that FramesToNextWave answers 0 and the next
    // Frame goes on to the new wave.
    endSpawnTime_ = game.battle.frameCount() - pauses_[wave_] * kFramesPerSecond;
  }
}

int NpcProtectGame::FramesToNextWave(const Battle& battle) const {
  if (state_ != SpawnState::kWait) return 0;
  // During the pause wave_ is still the wave that just spawned, so its own entry is the pause
  // after it.
  return std::max(endSpawnTime_ + pauses_[wave_] * kFramesPerSecond - battle.frameCount(), 0);
}

void NpcProtectGame::Frame(RoomGame& game) {
  switch (state_) {
    case SpawnState::kWait:
      if (FramesToNextWave(game.battle) > 0) return;
      ++wave_;
      state_ = SpawnState::kSpawn;
      return;
    case SpawnState::kSpawn:
      // Set before the spawning starts: OnSpawnEnd heeds reports only in this state, and a row
      // might be done at once.
      state_ = SpawnState::kSpawning;
      OnSpawnMonster(game);
      return;
    case SpawnState::kClear:
      if (CountMonsters(game.battle) > 0) return;
      // Left before the message goes out, so that it is sent once.
      state_ = SpawnState::kNone;
      game.battle.bus.Send(RoomFlowMsg{.id = MessageId::kRoomWaveEndSend});
      return;
    case SpawnState::kNone:
    case SpawnState::kSpawning:
      return;
  }
}

// All rows of a wave come side by side.
void NpcProtectGame::OnSpawnMonster(RoomGame& game) {
  game.battle.bus.Send(RoomFlowMsg{.id = MessageId::kWaveSpawnCount});
  game.battle.Show(BattleMsg::WaveSpawnCount{.wave = wave_});
  const IntList rows = waves_[wave_];
  // The full number is set before the first row starts. Counted up row by row, a row that ends at
  // once would bring it to 0 and close the wave too early.
  spawning_ = rows.size();
  // The last wave's spawners go only now, not in OnSpawnEnd, which is called from one of them.
  spawns_.clear();
  for (const int row : rows) {
    spawns_.push_back(std::make_unique<SpawnMonsterLogic>());
    spawns_.back()->StartSpawn(game.battle, &game.room, row, [this, &game] { OnSpawnEnd(game); });
  }
}

void NpcProtectGame::OnSpawnEnd(RoomGame& game) {
  // Of three rows only the third report passes. After End the state is kNone, so late reports
  // change nothing.
  if (--spawning_ > 0 || state_ != SpawnState::kSpawning) return;
  // The rows decide which wave is last, not maxWaveCount_: with three waves, wave_ 2 gives 3 >= 3.
  const bool isLast = wave_ + 1 >= waves_.size();
  game.battle.Show(BattleMsg::ProtectModeWaveEnd{.frames = pauses_[wave_] * kFramesPerSecond, .isLast = isLast});
  // The pause runs from the end of the spawning, whether or not the wave's monsters still live.
  endSpawnTime_ = game.battle.frameCount();
  state_ = isLast ? SpawnState::kClear : SpawnState::kWait;
  if (!isLast) return;
  TellRule(game.battle, BattleEndType::BET_WAVECOUNT, true);
  TellRule(game.battle, BattleEndType::BET_ALLCLEAR, false);
}

// Friends come with the waves, and turn to the player's side.
void NpcProtectGame::OnMonsterCreated(RoomGame& game, Avatar& monster) {
  const Hero* hero = game.player();
  // A living hero is needed to copy the camps from; without one the newcomer stays as it was made.
  if (!hero || !friends_.Contains(monster.avatarData.tplId)) return;
  monster.SetupSameCamps(hero->GetSameCampTypes());
  monster.entityType = EntityType::ET_PLAYER_NPC;
  monster.SetLogicEntityType(EntityType::ET_PLAYER);
  // Reached only by friends, so the guarded figure's id must stand in friendlyId as well.
  if (monster.avatarData.tplId != npcMonsterId_) return;
  guardian_ = &monster;
  game.battle.Show(BattleMsg::ProtectorCreate{.entity = monster.entityId});
}
