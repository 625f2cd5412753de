#include "battle/flow/rules/battle_room_end_logic.h"

#include "battle/battle.h"

BattleRoomEndLogic::BattleRoomEndLogic(Battle& battle) : battle_(battle) {}
void BattleRoomEndLogic::Update() {}
void BattleRoomEndLogic::OnAvatarDeadMsg(const AvatarDeadMsg&) {}
void BattleRoomEndLogic::OnShowHitWhiteMsg(const ShowHitWhiteMsg&) {}
void BattleRoomEndLogic::OnRoomEndMsg(const RoomEndEventMsg&) {}
void BattleRoomEndLogic::OnRoomStartSpawnMsg(const RoomFlowMsg&) {}
void BattleRoomEndLogic::OnSingleLineEnterMsg(const RoomFlowMsg&) {}
void BattleRoomEndLogic::OnSpecifyScoreMsg(const RoomFlowMsg&) {}
void BattleRoomEndLogic::OnRoomEnd() {}
