#include <algorithm>
#include <string>
#include <vector>

#include "base/messages/globalmsg.h"
#include "base/messages/taskmsg.h"
#include "config/cells.h"
#include "config/enums/guidelevelp.h"
#include "config/marks/dailytask.h"
#include "config/marks/stagetask.h"
#include "config/tables/dailytask.h"
#include "config/tables/dailytaskscore.h"
#include "config/tables/stagetask.h"
#include "config/tables/stagetaskgroup.h"
#include "config/text_reference.h"
#include "config/texts/picture.h"
#include "config/texts/task.h"
#include "core/common/screens/taskview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/task.h"
#include "net/messages/task.pb.h"
#include "player/models/task_model.h"
#include "player/rules/functions.h"
#include "player/rules/tasks.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/framework/navigation.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/page.h"
#include "ui/parts/task_node.h"
#include "ui/rewards/levelled_rewards.h"
#include "ui/rewards/reward_light.h"
#include "ui/rewards/rewards.h"

namespace {
constexpr int kNoTasks = 0, kShownFirst = 1;  // column type of a stage

std::string PlayerId() { return std::to_string(User().playerInfo.id); }
}  // namespace

// What so much daily score brings.
class TaskRewardNode final : public UiPart {
 public:
  Picture star{*this, "star", "Ui|star"};
  Text number{*this, "number"};
  Text score{*this, "score"};
  ItemCells rewards{*this, "rewards", {104, 104}};
  Picture done{*this, "done"};

  void Show(int place, const TaskModel::ScoreReward& reward) {
    number.Set(std::to_string(place));
    GetObject().name = std::to_string(reward.taskId);
    const auto row = ConfigUtility::GetDailytaskscoreData(reward.taskId);
    const bool isReached = OwnTasks().dailyScore >= row->score;
    score.Set(std::to_string(row->score));
    score->color = isReached ? Kit::kAccent : Kit::kQuiet;
    star->color = isReached ? Color() : Color::Hex(0x59617d);
    rewards.ShowItems(row->reward);
    done.Set(GetApp().assets.LoadSprite(Lang::Picture::DailyScore.Get()));
    done.Show(reward.isFinished);
  }
};
REGISTER_COMPONENT(TaskRewardNode);

// The tasks of the day, whose score brings rewards, and those of the player's stage, which open a box together.
// Argument: the tab, 0 or 1; else the one that matters more.
class TaskView final : public View {
 public:
  Button back{*this, "back", &TaskView::HideView};
  Text heading{*this, "heading", Lang::Task::Title};
  Tabs tabs{*this, "tabs", &TaskView::OnTab};
  RowList<TaskNode> tasks{*this, "tasks", TaskNode::kHeight};
  Text nothing{*this, "nothing"};
  Picture side{*this, "side", "Ui|glass"};
  Text sideTitle{*this, "sideTitle"};
  Text sideNumber{*this, "sideNumber"};
  ProgressBar sideProgress{*this, "sideProgress"};
  RowList<TaskRewardNode> scoreRewards{*this, "scoreRewards", 150};
  Picture box{*this, "box", "Ui|chest"};
  ItemCells boxRewards{*this, "boxRewards", {120, 120}};
  Text hint{*this, "hint"};
  Button claimAll{*this, "claimAll", Lang::Task::ClaimAll, &TaskView::ClaimAll};
  Button openBox{*this, "openBox", Lang::Task::OpenStageBox, &TaskView::OpenBox};
  On scoreAsked{*this, TaskMsg::GetScoreReward::kId, &TaskView::ClaimScore};
  On newDay{*this, GlobalMsg::DailyRefresh::kId, &TaskView::AskAgain};

  TaskView() {
    backdrop = Backdrop::Room;
    showMode = ViewShowMode::WaitNetwork;
    moneyTopInfo_ = {{MoneyType::Diamond}, {true}};
    tasks.emptyText = Lang::Task::NoTasks;
  }
  void BeginShow(const Args& args) override {
    const Screens::TaskView opened = args;
    wanted_ = opened.page;
    OpenWith<GetTaskInfo>({}, &TaskView::OnTasks);
  }
  void OnUncovered() override { Send<GetTaskInfo>({}, &TaskView::OnProgress, false); }
  void Renew() override {
    const UserInfoManager& user = User();
    if (Tab* tab = tabs->GetTab(kDaily)) {
      tab->ShowRedPoint(IsFunctionOpen(GuideLevelP::taskTabs) && user.RedTip(Marks::DailyTask));
    }
    if (Tab* tab = tabs->GetTab(kStage)) tab->ShowRedPoint(user.RedTip(Marks::StageTask));
    const bool isStage = tab_ == kStage;
    scoreRewards.Show(!isStage);
    for (Widget* part : std::initializer_list<Widget*>{&box, &boxRewards, &openBox}) part->Show(isStage);
    isStage ? ShowStage() : ShowDaily();
  }

 private:
  enum { kDaily, kStage };

  void AskAgain() {
    if (!GetObject().Active()) return;
    wanted_ = tab_;
    Send<GetTaskInfo>({}, &TaskView::OnTasks);
  }
  void OnTasks(const GetTaskInfoResponse& reply) {
    OwnTasks().Setup(reply);
    InitTabs();
  }
  void OnProgress(const GetTaskInfoResponse& reply) {
    OwnTasks().Setup(reply);
    Arrange();
  }

  void InitTabs() {
    const auto stage = GetConfigDic<StagetaskData>().Find(OwnTasks().stage);
    const bool isLocked = !IsFunctionOpen(GuideLevelP::taskTabs);
    int first = wanted_ == kDaily || wanted_ == kStage ? wanted_ : stage && stage->type == kShownFirst;
    if (isLocked) first = kStage;
    wanted_ = -1;
    tabs->InitTabGroup({Lang::Task::TabDaily, Lang::Task::TabStage}, first,
                       isLocked ? std::vector<int>{kDaily} : std::vector<int>());
  }

  void OnTab(int tab) {
    if (tab == kDaily && RefuseClosedFunction(GuideLevelP::taskTabs)) return;
    tab_ = tab;
    tasks->ShowStart();
    scoreRewards->ShowStart();
    Arrange();
    RenewSoon();
  }

  // What can be claimed comes first, what was claimed last. While the player claims one after another, all keep their
  // places.
  void Arrange() {
    std::vector<TaskInfoData> list = OwnTasks()[Family()];
    std::ranges::stable_sort(list, {}, [this](const TaskInfoData& task) {
      if (tab_ == kDaily) return std::pair(int{IsTaskFinished(TaskFamily::Daily, task)}, task.taskId);
      return std::pair(task.taskStatus == StageTaskStatus::Finish       ? 0
                       : task.taskStatus == StageTaskStatus::UnFinished ? 1
                                                                        : 2,
                       0);
    });
    order_.clear();
    for (const TaskInfoData& task : list) order_.push_back(task.taskId);
  }
  TaskFamily Family() const { return tab_ == kDaily ? TaskFamily::Daily : TaskFamily::Stage; }
  // The tasks in their order, for the list's fill.
  void CollectTasks() {
    const std::vector<TaskInfoData>& list = OwnTasks()[Family()];
    rows_.clear();
    for (const int id : order_) {
      const auto task = std::ranges::find(list, id, &TaskInfoData::taskId);
      if (task != list.end()) rows_.push_back(*task);
    }
  }

  // --- The day
  static bool IsClaimable(const TaskModel::ScoreReward& reward) {
    const auto row = GetConfigDic<DailytaskscoreData>().Find(reward.taskId);
    return row && !reward.isFinished && OwnTasks().dailyScore >= row->score;
  }

  void ShowDaily() {
    CollectTasks();
    nothing.Hide();
    for (Widget* part :
         std::initializer_list<Widget*>{&tasks, &side, &sideTitle, &sideNumber, &sideProgress, &hint, &claimAll}) {
      part->Show();
    }
    tasks.Renew(static_cast<int>(rows_.size()), [this](TaskNode& node, int i) {
      const TaskInfoData& task = rows_[i];
      const auto row = ConfigUtility::GetDailytaskData(task.taskId);
      const bool isDone = IsTaskFinished(TaskFamily::Daily, task);
      node.Show({.id = task.taskId,
                 .taskArg = row->taskArg,
                 .progress = task.taskProgress,
                 .status = isDone ? StageTaskStatus::GetReward : StageTaskStatus::UnFinished,
                 .production = row->production,
                 .score = row->score});
    });
    sideTitle.Set(Lang::Task::StageProgress.Get());
    sideNumber.Set(std::to_string(OwnTasks().dailyScore));
    hint.Set(Lang::Task::DailyReset.Get());

    scores_ = OwnTasks().taskScoreDatas;
    const auto score = [](const TaskModel::ScoreReward& reward) {
      const auto row = GetConfigDic<DailytaskscoreData>().Find(reward.taskId);
      return row ? row->score : 0;
    };
    std::ranges::sort(scores_, {}, score);
    const int most = scores_.empty() ? 0 : score(scores_.back());
    sideProgress->SetValueQuietly(most > 0 ? static_cast<float>(OwnTasks().dailyScore) / static_cast<float>(most) : 1);
    scoreRewards.Renew(static_cast<int>(scores_.size()),
                       [this](TaskRewardNode& node, int i) { node.Show(i + 1, scores_[i]); });
    ShowClaimAll(std::ranges::any_of(scores_, IsClaimable));
  }

  void ClaimScore() { Send<GetDailyTaskReward>({}, &TaskView::OnScoreClaimed); }
  void OnScoreClaimed(const GetDailyTaskRewardResponse& reply) {
    const auto before = OwnTasks().taskScoreDatas;
    OwnTasks().SetupDailyScoreTasks(reply.rewardlist());
    OwnTasks().Setup(TaskFamily::Stage, reply.stagetasklist());
    RewardItems won;
    std::string ids;
    for (const TaskModel::ScoreReward& old : before) {
      const auto now = std::ranges::find(OwnTasks().taskScoreDatas, old.taskId, &TaskModel::ScoreReward::taskId);
      if (now == OwnTasks().taskScoreDatas.end() || now->isFinished == old.isFinished) continue;
      ShowStamp(scoreRewards, old.taskId);
      ids += (ids.empty() ? "" : ",") + std::to_string(old.taskId);
      const auto row = GetConfigDic<DailytaskscoreData>().Find(old.taskId);
      if (row) std::ranges::move(GetRewardItems(row->reward), std::back_inserter(won.items));
    }
    ShowRewardTips(won);
    TrackMgr::SendGameTrackWithParam("af_daily_task", {{"RewardIDs", ids}, {"UserId", PlayerId()}});
  }

  // --- The stage
  void ShowStage() {
    const auto stage = GetConfigDic<StagetaskData>().Find(OwnTasks().stage);
    const bool isLast = !stage || stage->type == kNoTasks;
    CollectTasks();
    const bool hasTasks = !isLast && !rows_.empty();
    nothing.Show(!hasTasks);
    nothing.Set((isLast ? Lang::Task::NoStageTasks : Lang::Task::NoTasks).Get());
    for (Widget* part : std::initializer_list<Widget*>{&tasks, &side, &sideTitle, &sideNumber, &sideProgress, &box,
                                                       &boxRewards, &hint, &claimAll, &openBox}) {
      part->Show(hasTasks);
    }
    if (!hasTasks) return;

    const auto count = [&](StageTaskStatus status) {
      return std::ranges::count(rows_, status, &TaskInfoData::taskStatus);
    };
    const auto taken = count(StageTaskStatus::GetReward), all = static_cast<std::ptrdiff_t>(rows_.size());
    sideTitle.Set(Format(Lang::Task::StageNumber.Get(), OwnTasks().stage));
    sideNumber.Set(Format(Lang::Task::StageTasksDone.Get(), taken, all));
    sideProgress->SetValueQuietly(static_cast<float>(taken) / static_cast<float>(all));
    boxRewards.ShowItems(LevelledRewards(stage->rewardShow, stage->equipLevel));
    hint.Set(Lang::Task::StageBoxHint.Get());
    hint.Show(taken < all);
    claimAll.Show(taken < all);
    ShowClaimAll(count(StageTaskStatus::Finish) > 0);
    openBox.Show(taken == all);
    tasks.Renew(static_cast<int>(all), [this, level = stage->equipLevel](TaskNode& node, int i) {
      const TaskInfoData& task = rows_[i];
      const auto row = ConfigUtility::GetStagetaskgroupData(task.taskId);
      node.Show({.id = task.taskId,
                 .taskArg = row->taskArg,
                 .progress = task.taskProgress,
                 .status = task.taskStatus,
                 .production = row->production,
                 .rewards = LevelledRewards(row->reward, level),
                 .onClaim = [this, id = task.taskId] { ClaimTask(id); }});
      Kit::SetLook(*node.claim, Kit::Look::Normal);  // all at once is gold
    });
  }

  // What was claimed gets its stamp where the player looks.
  static void ShowStamp(const Widget& list, int id) {
    const Weak<Object> row = list.GetObject().FindDeep(std::to_string(id));
    if (const Weak<Object> stamp = row ? row->Find("done") : nullptr) PopIn(*stamp);
  }

  void ClaimTask(int id) {
    claimed_ = id;
    GetStageTaskRewardRequest request;
    request.set_tplid(id);
    Send<GetStageTaskReward>(std::move(request), &TaskView::OnTaskClaimed);
  }
  void OnTaskClaimed(const GetStageTaskRewardResponse& reply) {
    for (TaskInfoData& task : OwnTasks()[TaskFamily::Stage]) {
      if (task.taskId == claimed_) task.taskStatus = StageTaskStatus::GetReward;
    }
    ShowStamp(tasks, claimed_);
    ShowRewardTips(GetAllTypeItems(reply.reward()));
    TrackMgr::SendGameTrackWithParam("af_achievement_unlocked", {{"TaskID", std::to_string(claimed_)},
                                                                 {"StageIndex", std::to_string(OwnTasks().stage)},
                                                                 {"UserId", PlayerId()}});
  }

  void ShowClaimAll(bool isAny) {
    isClaimable_ = isAny;
    Kit::SetLook(*claimAll, isAny ? Kit::Look::Accent : Kit::Look::Normal);
  }
  void ClaimAll() {
    if (!isClaimable_) return ScreenManager::Instance().ShowTip(Lang::Task::NothingToClaimTip.Get());
    tab_ == kStage ? Send<GetAllStageTaskReward>({}, &TaskView::OnAllClaimed) : ClaimScore();
  }
  void OnAllClaimed(const GetAllStageTaskRewardResponse& reply) {
    for (const TaskInfoData& task : rows_) {
      if (task.taskStatus == StageTaskStatus::Finish) ShowStamp(tasks, task.taskId);
    }
    Keep(reply);
    ShowRewardTips(GetAllTypeItems(reply.reward()));
  }

  void OpenBox() { Send<GetStageReward>({}, &TaskView::OnBoxOpened); }
  void OnBoxOpened(const GetStageRewardResponse& reply) {
    const int opened = OwnTasks().stage;
    Keep(reply);
    InitTabs();
    RevealRewards(reply.reward());
    if (opened == 1) TrackMgr::SendGameTrackWithParam("Tuto_", {{"track_type", "Tuto_6"}});
  }

  void Keep(const auto& reply) {
    OwnTasks().Setup(TaskFamily::Stage, reply.stagetasklist());
    OwnTasks().stage = static_cast<int>(reply.stage());
  }

  int wanted_ = -1, tab_ = kDaily, claimed_ = 0;
  bool isClaimable_ = false;        // something of the tab
  std::vector<int> order_;          // ids, as they are shown
  std::vector<TaskInfoData> rows_;  // the tasks themselves
  std::vector<TaskModel::ScoreReward> scores_;
};
REGISTER_VIEW(TaskView);
