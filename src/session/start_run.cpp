#include "session/start_run.h"

#include "base/preferences.h"
#include "base/text.h"
#include "config/tables/mainrogue.h"
#include "core/common/screens/rogueinfoview.h"
#include "net/messages/rogue.pb.h"
#include "player/models/trial_info.h"
#include "player/rogue_run.h"
#include "player/rules/abilities.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"

namespace {
constexpr const char* kWonRun = "wonRun";

// Two runs of a player hardly ever lead through the same rooms.
std::string SignOf(const BattleData& run) {
  std::string sign = Format("{0}:{1}", User().playerInfo.id, run.trialGradeId);
  for (const BattleRogueLayerData& stage : run.run.stages) {
    for (const BattleRogueRoomData& room : stage.roomDatas) sign += Format(" {0}", room.mapId);
  }
  return sign;
}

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

void Start(int grade, const Messages::RogueStartResponse& run, bool isFirst) {
  BattleData battle = RunOf(grade);
  battle.isGuideBattle = isFirst;
  if (isFirst) battle.growthAbility = 0;  // a beginner isn't weaker for not having grown
  RogueRun::ParseRogueInfo(battle, 1, run.curevent(), run.subevent(), run.nextstageinfo(), run.stageinfolist(),
                           run.rogueinfo());
  Start(std::move(battle));
}
}  // namespace

void StartRun(int grade, const Messages::RogueStartResponse& run, Preferences& device) {
  device.Delete(kWonRun);
  Start(grade, run, false);
}

void StartFirstRun(int grade, const Messages::RogueStartResponse& run) { Start(grade, run, true); }

void ResumeRun(const Messages::RogueEnterPlace& run, const Preferences& device) {
  BattleData battle = RunOf(int(run.grade()));
  battle.run.isResumed = true;
  battle.run.roomIndex = int(run.roomid());
  RogueRun::ParseRogueInfo(battle, int(run.stage()), run.curevent(), run.subevent(), run.nextstageinfo(),
                           run.stageinfolist(), run.rogueinfo());
  if (device.GetText(kWonRun) == SignOf(battle)) {
    for (BattleRogueRoomData& room : battle.run.stages.back().roomDatas) room.isComplete |= !room.isTwiceEvent;
  }
  Start(std::move(battle));
}

void NoteVictory(const BattleData& run, Preferences& device) {
  device.SetText(kWonRun, SignOf(run));
  device.Save();
}
