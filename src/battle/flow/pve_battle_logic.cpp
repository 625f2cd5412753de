#include "battle/flow/pve_battle_logic.h"

#include "base/guard.h"
#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/flow/rules/battle_room_end_logic.h"
#include "battle/map/map.h"
#include "battle/mode/games/room_game.h"
#include "config/arguments.h"
#include "config/cells.h"

PveBattleLogic::PveBattleLogic(Battle& battle) : BaseBattleLogic(battle) {
  const auto [times, health] = CellFields<std::string_view, 2, '|'>(Arg(BattleArg::kReborn));
  const auto [first, step] = CellFields<int, 2>(times);
  rebornTime_ = first;
  rebornStepTime_ = step;
  rebornHpRate_ = Int(health) * 10;  // from per cent
}

PveBattleLogic::~PveBattleLogic() = default;

void PveBattleLogic::RegisterMsgs() {
  BaseBattleLogic::RegisterMsgs();
  BattleBus& bus = battle_.bus;
  subscriptions_.push_back(bus.Listen(this, &PveBattleLogic::OnAvatarDeadMsg));
  subscriptions_.push_back(bus.Listen(MessageId::kGameOver, this, &PveBattleLogic::GameOver));
  subscriptions_.push_back(bus.Listen(MessageId::kGameFailedOver, this, &PveBattleLogic::OnGameFailedOver));
  subscriptions_.push_back(bus.Listen(MessageId::kRoomEnd, this, &PveBattleLogic::OnRoomEndMsg));
  subscriptions_.push_back(bus.Listen(MessageId::kBossShow, this, &PveBattleLogic::OnBossShowMsg));
  subscriptions_.push_back(bus.Listen(MessageId::kBossShowEnd, this, &PveBattleLogic::OnBossShowEndMsg));
}

void PveBattleLogic::Begin() {
  endLogic_ = std::make_unique<BattleRoomEndLogic>(battle_);
  if (auto& start = battle_.counters.roomStartFrame) start = battle_.frameCount();  // a story may have come before
  for (const int id : battle_.entities->HeroEntityIds()) {
    if (IEntity* hero = battle_.entities->GetEntityByID(id)) hero->AsAvatar()->SetLockState(false);
  }
  if (Room* first = battle_.map->GetCurRoom()) game_ = RoomGame::Of(battle_, *first);  // nobody enters it
}

void PveBattleLogic::Frame() {
  Guard("a room's end rule", [&] { endLogic_->Update(); });
  if (game_) Guard("a room's game", [&] { game_->Update(); });
  const auto& rooms = battle_.map->roomList();
  for (std::size_t i = 0; i < rooms.size(); ++i) {  // a graph may add rooms
    Guard("a room's graph", [&] { rooms[i]->StepGraphs(); });
  }
}

void PveBattleLogic::OnRoomEnterMsg(const RoomFlowMsg& message) {
  battle_.counters.specialScore = 0;
  if (game_) game_->End();
  game_.reset();
  if (Room* room = battle_.map->GetRoom(message.roomId)) game_ = RoomGame::Of(battle_, *room);
  BaseBattleLogic::OnRoomEnterMsg(message);
}

void PveBattleLogic::OnRoomEndMsg(const RoomFlowMsg&) {
  if (game_) game_->End();
  ResetBattleDatas();
}
