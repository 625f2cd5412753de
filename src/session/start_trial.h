#pragma once
#include <cstdint>
#include <vector>

#include "battle/setup.h"

enum class ViewType;
namespace Messages {
class MainTrialFightResponse;
}

// Begins the fight of a trial that the server has allowed. The screen says what is fought; the player's record of the
// trial adds its row and what is special about the map. The server's answer brings the blessings, and what the boss
// will leave. Afterwards the lobby leads back to `returnView`.
//
//   void DailyInfoView::OnAllowed(const MainTrialFightResponse& reply) {
//     StartTrial(BattleOf(TeamGoal()), Screens::DailyInfoView::kType, reply);
//   }
void StartTrial(BattleData battle, ViewType returnView, const Messages::MainTrialFightResponse& allowed);

// One that needs no leave: to practise, or on the way.
void StartTrial(BattleData battle, ViewType returnView, std::vector<std::int32_t> blessings = {});
