#include "battle/entity/player_ctrl.h"

#include "battle/entity/hero.h"

void PlayerCtrlMgr::OnInput(const BattleInput&) {}
void PlayerCtrlMgr::Update() {}
void PlayerCtrlMgr::SetupLockState(bool) {}
void PlayerCtrlMgr::TriggerTransformSpell() {}
void PlayerCtrlMgr::OnReload() {}
void PlayerCtrlMgr::EnterDead() {}
void PlayerCtrlMgr::Dispose() {}
void PlayerCtrlMgr::SetState(FireState) {}
void PlayerCtrlRenderer::OnJoystickEnter() {}
void PlayerCtrlRenderer::OnJoystickMove(Vec2) {}
void PlayerCtrlRenderer::OnJoystickExit() {}
void PlayerCtrlRenderer::OnEnterChangeFocusState(Vec2, bool) {}
void PlayerCtrlRenderer::OnExistChangeFocusState() {}
void PlayerCtrlRenderer::Update() {}
void PlayerCtrlRenderer::ForceEndMoveState() {}
void PlayerCtrlRenderer::ResumeMoveState() {}
void PlayerCtrlRenderer::EndMoveState() {}
