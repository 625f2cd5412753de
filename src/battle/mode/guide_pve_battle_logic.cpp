#include "battle/mode/guide_pve_battle_logic.h"

#include "battle/battle.h"
#include "battle/map/map.h"

// The guide shows the controls one by one.
void GuidePveBattleLogic::LoadBattle() {
  PveBattleLogic::LoadBattle();
  battle_.Show(MessageSent{.name = "msg.BattleViewMsg.kHideBattleUiMsg"});
}

void GuidePveBattleLogic::StartGame() {
  PveBattleLogic::StartGame();
  Room* born = battle_.map->GetBornRoom();
  if (born) born->SetupFsmActive(true);  // all happens here: there is no door to walk through
  battle_.Show(MessageSent{.name = "Msg.MapTriggerMsg.kDoorTriggerMsg", .number = born ? born->roomId : 0});
}

void GuidePveBattleLogic::OnInput(const BattleInput& input) {
  if (input.kind != InputKind::kChoice || isGameOver_) return PveBattleLogic::OnInput(input);
  isGameOver_ = true;
  battle_.bus.Send(RoomFlowMsg{.id = MessageId::kRoomGameOver});
}
