#include "session/start_run.h"

#include "config/tables/mainrogue.h"
#include "core/common/screens/rogueinfoview.h"
#include "net/messages/rogue.pb.h"
#include "player/models/trial_info.h"
#include "player/rogue_run.h"
#include "player/rules/abilities.h"
#include "session/battle_manager.h"

namespace {
BattleData RunOf(int grade) {
  const auto row = ConfigUtility::GetMainrogueData(grade);
  BattleData battle;
  battle.battleType = BattleType::BT_ROGUE_PVE;
  battle.trialType = int(TrialType::Rogue);
  battle.trialGradeId = grade;
  battle.growthAbility = row ? AbilityGap(row->abilityParam) : 0;
  return battle;
}

void Start(BattleData battle) {
  OwnTrials().rogueEnterData.reset();  // from now on the battle knows better
  BattleManager::Instance().StartBattle({.data = std::move(battle)}, Screens::RogueInfoView::kType);
}
}  // namespace

void StartRun(int grade, const Messages::RogueStartResponse& run, bool isFirst) {
  BattleData battle = RunOf(grade);
  battle.isGuideBattle = isFirst;
  RogueRun::ParseRogueInfo(battle, 1, run.curevent(), run.subevent(), run.nextstageinfo(), run.stageinfolist(),
                           run.rogueinfo());
  Start(std::move(battle));
}

void ResumeRun(const Messages::RogueEnterPlace& run) {
  BattleData battle = RunOf(int(run.grade()));
  battle.run.isResumed = true;
  battle.run.roomIndex = int(run.roomid());
  RogueRun::ParseRogueInfo(battle, int(run.stage()), run.curevent(), run.subevent(), run.nextstageinfo(),
                           run.stageinfolist(), run.rogueinfo());
  Start(std::move(battle));
}
