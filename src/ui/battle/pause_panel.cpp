#include "ui/battle/pause_panel.h"

#include "battle/battle.h"
#include "battle/flow/score.h"
#include "config/texts/battlepve.h"
#include "core/common/screens/settingpopview.h"
#include "engine/app.h"
#include "net/room/room_client.h"
#include "session/battle_manager.h"
#include "session/room_steps.h"
#include "ui/battle/stage_name.h"
#include "ui/framework/back_button.h"
#include "ui/parts/clock_text.h"
#include "ui/rewards/reward_light.h"

REGISTER_COMPONENT(PausePanel);

namespace {
bool HasTeam() { return BattleManager::Instance().battle()->setup.isTeam && HasOthers(RoomClient::Instance()); }
}  // namespace

void PausePanel::OnCreate() {
  UiPart::OnCreate();
  buffs.centred = true;
  buffs.emptyText = Lang::BattlePve::NoBlessingsYet;
  UiBackButtonNode& back = GetObject().GetOrAdd<UiBackButtonNode>();
  back.backTargetObj = &resume.GetObject();
}

void PausePanel::Open() {
  if (GetObject().Active()) return;
  GetObject().SetActive(true);
  GetObject().SetAsLastSibling();
  BattleManager::Instance().Pause(true);
  holdsBattle_ = true;
  ShowFight();
  PopIn(card.GetObject());
}

void PausePanel::ShowFight() {
  const Battle& battle = *BattleManager::Instance().battle();
  isShared_ = HasTeam();
  title.Set((isShared_ ? Lang::BattlePve::TeamFightsOn : Lang::BattlePve::PauseTitle).Get());
  stage.Set(StageName(battle.data));
  home.SetText((IsRun(battle.data.battleType) ? Lang::BattlePve::GiveUpRun : Lang::BattlePve::BackToLobby).Get());
  home.Show(battle.data.battleType != BattleType::BT_GUIDE_PVE);  // or it would begin anew with each login
  const int seconds = SecondsFought(battle);
  time.Set(ClockText(seconds));
  hits.Set(std::to_string(HitsTaken(battle)));

  const auto rows = ScoreGoals(battle.data);
  FitToGoals(goals, int(rows.size()));
  goals.Show(int(rows.size()), [rows, &battle](BattleScoreCellNode& cell, int i) {
    cell.SetupData(*rows[i], IsConditionCompleted(battle, *rows[i]));
  });
  held_ = HeldBuffs(battle);
  buffs.Show(int(held_.size()), [this](RogueBuffNode& node, int i) { node.InitData(held_[i]); });
}

// The fight of a team goes on behind it, and may end; but when the last friend leaves, it can wait.
void PausePanel::OnFrame() {
  const Battle* battle = BattleManager::Instance().battle();
  if (battle && battle->IsOver()) return Resume();
  if (!isShared_ || !battle || HasTeam()) return;
  BattleManager::Instance().Input({.kind = InputKind::kPause, .flag = true});
  ShowFight();
}

void PausePanel::Resume() { GetObject().SetActive(false); }

void PausePanel::OnDisable() {
  if (std::exchange(holdsBattle_, false)) BattleManager::Instance().Pause(false);
}

void PausePanel::GoHome() {
  Resume();
  if (onHome) onHome();
}

void PausePanel::OpenSettings() { OpenScreen(Screens::SettingPopView()); }
