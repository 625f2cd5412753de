#include "battle/flow/pve_battle_logic.h"

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/entity/avatar.h"
#include "battle/entity/hero.h"
#include "battle/flow/rules/battle_room_end_logic.h"

PveBattleLogic::PveBattleLogic(Battle& battle) : BaseBattleLogic(battle) {}
PveBattleLogic::~PveBattleLogic() = default;
void PveBattleLogic::LoadBattle() {}
void PveBattleLogic::OnInput(const BattleInput&) {}
std::pair<std::string, std::string> PveBattleLogic::GetMonsterAbility() { return {}; }
void PveBattleLogic::SetupMonsterMapBuffs(Avatar&) {}
std::pair<int, int> PveBattleLogic::GetGrowthAbilityDatas(bool) { return {}; }
void PveBattleLogic::RegisterMsgs() {}
void PveBattleLogic::StartGame() {}
void PveBattleLogic::InRun() {}
void PveBattleLogic::EndGame() {}
void PveBattleLogic::OnRoomEnterMsg(const RoomFlowMsg&) {}
void PveBattleLogic::LoadMapResources() {}
void PveBattleLogic::LoadHeroRes() {}
void PveBattleLogic::SetupBlessBuff(Hero&, const BattlePlayerData&) {}
void PveBattleLogic::SetupMapBuffs(Hero&) {}
void PveBattleLogic::SetupRoomBounds() {}
void PveBattleLogic::SetupAllRoomAStarDatas() {}
void PveBattleLogic::SetupAllRoomFsms() {}
void PveBattleLogic::UpdateRoomFsms() {}
void PveBattleLogic::OnAvatarDeadMsg(const AvatarDeadMsg&) {}
void PveBattleLogic::GameOver(const RoomFlowMsg&) {}
void PveBattleLogic::OnGameFailedOver(const RoomFlowMsg&) {}
void PveBattleLogic::OnRoomEndMsg(const RoomFlowMsg&) {}
bool PveBattleLogic::SendRebirthMsg() { return {}; }
void PveBattleLogic::SetupScore() {}
void PveBattleLogic::StartReviveState(Hero&) {}
void PveBattleLogic::RebirthPlayer(Hero&) {}
void PveBattleLogic::CleanAllMonsters() {}
void PveBattleLogic::ResetBattleDatas() {}
Routine PveBattleLogic::OnReviveCoroutine(int, Counted<Hero>) { co_return; }
