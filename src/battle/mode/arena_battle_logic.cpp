/*
 * Turns the time left in a fight into the arena's score. The stage's row sets the time, the start
 * of a room's monsters starts the clock, and the frame asks whether it ran out, which ends the
 * game. Until the battle is over the score is worked out anew at each call; a win writes it to the
 * result, which is what callers read afterwards.
 */
#include "battle/mode/arena_battle_logic.h"

#include <algorithm>
#include <stdexcept>

#include "config/cells.h"
#include "config/tables/battlearenamapfix.h"
#include "config/tables/battlearenastage.h"

namespace {
const BattlearenastageData& StageOf(const Battle& battle) {
  const auto row = GetConfigDic<BattlearenastageData>().Find(battle.data.battleMapId);
  // The score divides by battleTime, so a stage without a whole second is refused here.
  if (!row || row->battleTime < 1) throw std::runtime_error("The arena has no such stage.");
  return *row;
}

// "30,0.5|60,1": up to so many seconds left, each point counts so much. More time counts as the last entry, and so does
// a rate below 0.
float RateFor(std::string_view cell, int seconds) {
  const CellList<std::array<double, 2>> entries(cell);
  for (const auto& [limit, rate] : entries) {
    if (seconds > int(limit)) continue;
    if (rate >= 0) return float(rate);
    break;
  }
  return float(entries.AtOrLast(entries.size())[1]);
}
}  // namespace

ArenaBattleLogic::ArenaBattleLogic(Battle& battle) : PveBattleLogic(battle), stage_(StageOf(battle)), clock_(battle) {}

void ArenaBattleLogic::RegisterMsgs() {
  PveBattleLogic::RegisterMsgs();
  subscriptions_.push_back(
      battle_.bus.Listen(MessageId::kRoomStartSpawnLogic, this, &ArenaBattleLogic::OnRoomStartSpawnMsg));
}

// Each room has the whole time again.
void ArenaBattleLogic::OnRoomStartSpawnMsg(const RoomFlowMsg&) { clock_.Start(stage_.battleTime * kFramesPerSecond); }

void ArenaBattleLogic::Frame() {
  // Set before the base takes its frame, so that it finds the game over in this same frame.
  if (!isGameOver_ && clock_.RunsOut()) isGameOver_ = true;
  PveBattleLogic::Frame();
}

void ArenaBattleLogic::SetupScore() {
  if (isWin_) battle_.result.arenaScore = GetBattleScore();
}

int ArenaBattleLogic::GetBattleLiveTime() const {
  return phase() == Phase::kOver ? battle_.result.arenaScore : GetBattleScore();
}

int ArenaBattleLogic::GetBattleScore() const {
  const int seconds = std::max(stage_.battleTime * kFramesPerSecond - clock_.Elapsed(), 0) / kFramesPerSecond;
  // With 45 of 60 seconds left and a basic score of 1000 this gives 750; a rate of 1 and one map
  // fix of 0.5 then make it 1125. The product is taken in 64 bits, and before the division, which
  // would otherwise round too early.
  const auto points = std::int64_t(seconds) * stage_.basicScore / stage_.battleTime;
  float bonus = 1;
  for (const int id : battle_.data.arena.mapFixTplIds) {
    if (const auto fix = GetConfigDic<BattlearenamapfixData>().Find(id)) bonus += fix->scoreRate;
  }
  return int(bonus * (RateFor(stage_.timeArg, seconds) * float(points)));
}
