#include <algorithm>

#include "base/messages/surviverogueviewmsg.h"
#include "config/enums/trialtype.h"
#include "config/tables/surviverogue.h"
#include "config/tables/surviveroguesub.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "config/texts/commontips.h"
#include "core/common/screens/battleroguepveendview.h"
#include "core/common/screens/surviveinfoview.h"
#include "core/common/screens/surviverewardhelppopview.h"
#include "core/common/screens/survivetaskpopview.h"
#include "net/commands/rogue.h"
#include "net/messages/rogue.pb.h"
#include "net/room/room_client.h"
#include "player/models/survive_info.h"
#include "player/models/task_model.h"
#include "player/rules/abilities.h"
#include "player/rules/rewards.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "session/sdk_interface.h"
#include "session/start_trial.h"
#include "ui/parts/red_point.h"
#include "ui/parts/stage_info_panel.h"
#include "ui/rogue/sweep.h"

// A grade of the survival trials before its fight, beside the map.
class SurviveInfoView final : public View {
 public:
  PanelOf<StageInfoPanel> stage{*this, "stage"};
  Button goals{*this, "goals", Lang::Chapter::SurviveGoals, &SurviveInfoView::ShowGoals};
  Text goalShare{*this, "goals/share"};
  RedPoint goalMark{*this, "goals/mark", [] { return CountGoals(StageTaskStatus::Finish) > 0; }};
  Button details{*this, "details", Lang::Chapter::RewardDetails, &SurviveInfoView::ShowDetails};
  Button back{*this, "back", &SurviveInfoView::HideView};
  On rewarded{*this, SurviveRogueViewMsg::SurviveStageTaskUpdate::kId, &SurviveInfoView::TellMap};

  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  static std::vector<TaskInfoData>& Tasks() { return OwnTasks()[TaskFamily::Survive]; }
  static std::ptrdiff_t CountGoals(StageTaskStatus status) {
    return std::ranges::count(Tasks(), status, &TaskInfoData::taskStatus);
  }
  std::string_view Name() const { return Utility::GetLangValueByLine(grade_->name); }
  bool CanSweep() const { return std::ranges::count(OwnSurvive().recordFightIdList, grade_->id) > 0; }
  Refusal IsLocked() const {
    return {int(User().guardianData.guardianLevel) < grade_->guardianLevel,
            Format(Lang::Chapter::GuardianLevelLock.Get(), grade_->guardianLevel)};
  }

  SurviveInfo::Coins& Coins() const {
    const auto group = GetConfigDic<SurviverogueData>().Find(grade_->groupId);
    return OwnSurvive().CoinsOf(group ? group->type : SurviveInfo::kOrdinary);
  }
  std::string Rewards() const;

  void ShowStage();
  void OnTasks(const SurviveRogueGetGradeTaskResponse& reply);
  void TellMap();
  void ShowGoals() { OpenScreen(Screens::SurviveTaskPopView()); }
  void ShowDetails() { OpenScreen(Screens::SurviveRewardHelpPopView{.grade = grade_}); }

  void Fight();
  void ExecuteFight();
  void OnAllowed();
  void Sweep();
  void SendSweep();
  void OnSwept(const SurviveRogueSweepResponse& reply);

  Ref<const SurviveroguesubData> grade_;
};
REGISTER_VIEW(SurviveInfoView);

void SurviveInfoView::BeginShow(const Args& args) {
  const Screens::SurviveInfoView opened = args;
  grade_ = opened.grade;
  stage->CloseByTouchBeside(*this);
  stage->onFight = [this] { Fight(); };
  stage->onSweep = [this] { Sweep(); };
  ShowStage();
  Tasks().clear();
  SurviveRogueGetGradeTaskRequest request;
  request.set_groupid(std::uint32_t(grade_->gradeTask));
  Send<SurviveRogueGetGradeTask>(std::move(request), &SurviveInfoView::OnTasks);
}

// Of the summon points what the week still allows.
std::string SurviveInfoView::Rewards() const {
  std::string rewards;
  for (const ItemCount& reward : ItemList(grade_->rewardShow)) {
    std::int64_t count = reward.count;
    if (reward.item == kLotteryPointId) count = std::min<std::int64_t>(count, Coins().cap - Coins().current);
    if (count > 0) rewards += Format("{0}{1},{2}", rewards.empty() ? "" : "|", reward.item, count);
  }
  return rewards;
}

void SurviveInfoView::ShowStage() {
  const std::string rewards = Rewards();
  stage->Show({.name = Utility::GetLangValueByLine(grade_->titleName),
               .text = Utility::GetLangValueByLine(grade_->info),
               .picture = grade_->bigIcon,
               .effects = IntList(grade_->mapBuff),
               .monsters = {},
               .rewards = rewards,
               .energy = grade_->apCost,
               .power = grade_->rolePowerShow,
               .ability = grade_->abilityParam,
               .warnFrom = grade_->abilityShowParam,
               .canSweep = CanSweep()});
}

void SurviveInfoView::Renew() {
  const auto all = std::ssize(Tasks());
  goalShare.Set(Format("{0}%", all == 0 ? 0 : CountGoals(StageTaskStatus::GetReward) * 100 / all));
}

// ----- Goals -----

void SurviveInfoView::OnTasks(const SurviveRogueGetGradeTaskResponse& reply) {
  OwnTasks().Setup(TaskFamily::Survive, reply.gradetask());
  TellMap();
}

// It shows the share of the goals that have been rewarded, too.
void SurviveInfoView::TellMap() {
  auto& groups = OwnSurvive().groupTaskProgressList;
  const auto progress = std::ranges::find(groups, grade_->gradeTask, &SurviveInfo::GroupProgress::groupId);
  if (progress != groups.end()) progress->current = int(CountGoals(StageTaskStatus::GetReward));
}

// ----- Fight -----

void SurviveInfoView::Fight() {
  if (Refuses({{RoomClient::Instance().InRoom(), Lang::Chapter::NotInTeam}, IsLocked(), LacksEnergy(grade_->apCost)}))
    return;
  stage->FightOrWarn(Bind<&SurviveInfoView::ExecuteFight>(this));
}

void SurviveInfoView::ExecuteFight() {
  SurviveRogueFightRequest request;
  request.set_fightid(std::uint32_t(grade_->id));
  Send<SurviveRogueFight>(std::move(request), &SurviveInfoView::OnAllowed);
}

void SurviveInfoView::OnAllowed() {
  BattleData battle;
  battle.battleType = BattleType::BT_SURVIVE_ROGUE;
  battle.battleId = grade_->mapId;
  battle.trialType = int(TrialType::Survive_Rogue);
  battle.trialTplId = grade_->groupId;
  battle.trialGradeId = grade_->grade;
  battle.growthAbility = int(AbilityGap(grade_->abilityParam));
  StartTrial(std::move(battle), Screens::SurviveInfoView::kType);
  TrackMgr::SendGameTrackWithParam("Uju_Dugen2_Start", {{"track_type", "Uju_Dugen2_Start"}});
}

// ----- Sweep -----

void SurviveInfoView::Sweep() {
  if (Refuses({IsLocked(), {!CanSweep(), Lang::CommonTips::SweepNeedsClear}})) return;
  AskForSweep(SweepOffer{grade_->apCost, grade_->rushCost, Name()}, Bind<&SurviveInfoView::SendSweep>(this));
}

void SurviveInfoView::SendSweep() {
  SurviveRogueSweepRequest request;
  request.set_fightid(std::uint32_t(grade_->id));
  Send<SurviveRogueSweep>(std::move(request), &SurviveInfoView::OnSwept);
}

void SurviveInfoView::OnSwept(const SurviveRogueSweepResponse& reply) {
  BattleResult& result = BattleManager::Instance().result;
  result = {};
  AddKnown(result.winItems, reply.itemlist());
  for (const Item& item : result.winItems) {
    if (item.tplId() == kLotteryPointId) Coins().current += int(item.num());
  }
  ShowStage();
  OpenScreen(Screens::BattleRoguePveEndView{.hasWon = true});
}
