#include "battle/mode/guide_pve_battle_logic.h"

#include "base/messages/battleviewmsg.h"
#include "base/messages/maptriggermsg.h"
#include "battle/arg_helper.h"
#include "battle/battle.h"
#include "battle/entity/hero.h"
#include "battle/map/map.h"

// The guide shows the controls one by one.
void GuidePveBattleLogic::LoadBattle() {
  PveBattleLogic::LoadBattle();
  battle_.Show(BattleViewMsg::HideBattleUi());
}

void GuidePveBattleLogic::Begin() {
  PveBattleLogic::Begin();
  Room* born = battle_.map->GetBornRoom();
  if (born) born->SetupFsmActive(true);  // all happens here: there is no door to walk through
  battle_.Show(MapTriggerMsg::DoorTrigger{.room = born ? born->roomId : 0});
}

// The servant is ready from the beginning: the guide lets the player call it when it is needed.
void GuidePveBattleLogic::SetupPlayerExtDatas(Hero& hero, bool) {
  hero.AddServantEnergy(battle_.argHelper->transformCost, 0);
}

void GuidePveBattleLogic::OnInput(const BattleInput& input) {
  if (input.kind != InputKind::kChoice || isGameOver_) return PveBattleLogic::OnInput(input);
  isGameOver_ = true;
  battle_.bus.Send(RoomFlowMsg{.id = MessageId::kRoomGameOver});
}
