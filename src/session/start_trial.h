#pragma once
#include <cstdint>
#include <vector>

#include "battle/setup.h"
#include "core/common/view_type.h"

// Begins the fight of a trial that the server has allowed. The screen says what is fought; the player's record of the
// trial adds its row and what is special about the map. The blessings are those of the server's answer. Afterwards the
// lobby leads back to `returnView`.
//
//   void DailyInfoView::OnAllowed(const MainTrialFightResponse& reply) {
//     BattleData battle;
//     battle.battleType = BattleType::BT_DAILY_PVE;
//     ...
//     StartTrial(std::move(battle), ViewType::DailyInfoView, {reply.bufflist().begin(), reply.bufflist().end()});
//   }
void StartTrial(BattleData battle, ViewType returnView, std::vector<std::int32_t> blessings = {});
