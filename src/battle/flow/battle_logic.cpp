#include "battle/flow/battle_logic.h"

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/entity/avatar.h"

void BaseBattleLogic::Start() {}
void BaseBattleLogic::Update() {}
void BaseBattleLogic::RegisterMsgs() {}
void BaseBattleLogic::InRun() {}
void BaseBattleLogic::OnRoomEnterMsg(const RoomFlowMsg&) {}
void BaseBattleLogic::SetupSoulHostelAttrDatas(Avatar&, const BattlePlayerData&) {}
void BaseBattleLogic::SetState(State) {}
void BaseBattleLogic::OnWaveCountMsg(const RoomFlowMsg&) {}
void BaseBattleLogic::OnStartWaveCountMsg(const RoomFlowMsg&) {}
std::unique_ptr<BaseBattleLogic> GetBattleLogic(Battle&, BattleType) { return {}; }
