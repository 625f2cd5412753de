#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "base/messages/battlepassviewmsg.h"
#include "base/messages/globalmsg.h"
#include "config/tables/battlepasstask.h"
#include "config/texts/battlepass.h"
#include "config/texts/picture.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/shop.h"
#include "net/messages/shop.pb.h"
#include "player/models/battle_pass.h"
#include "player/models/task_model.h"
#include "player/rules/tasks.h"
#include "ui/parts/page.h"
#include "ui/rewards/rewards.h"

namespace {
constexpr int kPassExperience = 301000001;  // the item that stands for it

struct PassPage {
  TaskFamily family;
  LangText name;
};
constexpr std::array kPages{PassPage{TaskFamily::BattlePassDay, Lang::BattlePass::TabDaily},
                            PassPage{TaskFamily::BattlePassWeek, Lang::BattlePass::TabWeekly},
                            PassPage{TaskFamily::BattlePassSeason, Lang::BattlePass::TabSeason}};

std::vector<TaskInfoData>& TasksOf(const PassPage& page) { return OwnTasks()[page.family]; }
bool HasReward(const PassPage& page) {
  return std::ranges::find(TasksOf(page), StageTaskStatus::Finish, &TaskInfoData::taskStatus) != TasksOf(page).end();
}
}  // namespace

// What raises the pass, how far the player is with it, and what it is worth.
class BattlePassTaskItem final : public UiPart {
 public:
  static constexpr float kHeight = 132;

  Picture star{*this, "star", "Ui|star"};
  Text content{*this, "content"};
  Text experience{*this, "experience"};
  Text experienceLabel{*this, "experienceLabel", Lang::BattlePass::TaskExpLabel};
  ProgressBar progress{*this, "progress"};
  Text count{*this, "count"};
  Picture finished{*this, "finished", "Ui|dot"};
  Picture done{*this, "done"};
  Picture payLock{*this, "payLock", "Ui|lock"};

  void OnCreate() override {
    UiPart::OnCreate();
    done.Set(GetApp().assets.LoadSprite(Lang::Picture::DailyScore.Get()));
  }

  void Show(const TaskInfoData& task) {
    const auto row = ConfigUtility::GetBattlepasstaskData(task.taskId);
    std::string_view taskArg = row->taskArg;
    const int condition = Int(NextPart(taskArg, '|')), needed = GetTaskNeedProgress(condition, taskArg);
    const bool isTaken = task.taskStatus == StageTaskStatus::GetReward;
    content.Set(GetTaskContentInfo(condition, taskArg));
    content->color = isTaken ? Kit::kQuiet : Kit::kBright;
    count.Set(Format("{0}/{1}", task.taskProgress, needed));
    progress->SetValueQuietly(needed > 0 ? static_cast<float>(task.taskProgress) / static_cast<float>(needed) : 1);
    experience.Set(Format("+{0}", row->exp));
    done.Show(isTaken);
    finished.Show(task.taskStatus == StageTaskStatus::Finish);
    payLock.Show(row->isPay == 1 && !OwnBattlePass().payPlayer);
  }
};
REGISTER_COMPONENT(BattlePassTaskItem);

// The tasks of the pass: of the day, the week and the season. At the last level experience fills boxes instead.
class BattlePassTaskView final : public View {
 public:
  Text title{*this, "title", Lang::BattlePass::TaskTitle};
  Button back{*this, "back", &BattlePassTaskView::HideView};
  Tabs tabs{*this, "tabs", &BattlePassTaskView::OnTab};
  RowList<BattlePassTaskItem> tasks{*this, "tasks", BattlePassTaskItem::kHeight};
  Picture box{*this, "box", "Ui|chest"};
  Button openBox{*this, "openBox", &BattlePassTaskView::OpenBox};
  Button claimAll{*this, "claimAll", Lang::BattlePass::TaskClaimAll, &BattlePassTaskView::ClaimAll};
  On newDay{*this, GlobalMsg::DailyRefresh::kId, &BattlePassTaskView::AskAgain};

  BattlePassTaskView() { showMode = ViewShowMode::WaitNetwork; }
  void BeginShow(const Args&) override { OpenWith<BattlePassGetTaskInfo>({}, &BattlePassTaskView::OnTasks); }
  void Renew() override {
    ShowTasks();
    ShowMarks();
    ShowBoxes();
  }

 private:
  const PassPage& Chosen() const { return kPages.at(static_cast<std::size_t>(tab_)); }

  void AskAgain() {
    if (GetObject().Active()) Send<BattlePassGetTaskInfo>({}, &BattlePassTaskView::Keep);
  }
  void Keep(const BattlePassGetTaskInfoResponse& reply) {
    TaskModel& model = OwnTasks();
    model.Setup(TaskFamily::BattlePassDay, reply.dailytasklist());
    model.Setup(TaskFamily::BattlePassWeek, reply.weektasklist());
    model.Setup(TaskFamily::BattlePassSeason, reply.seasontasklist());
  }
  void OnTasks(const BattlePassGetTaskInfoResponse& reply) {
    Keep(reply);
    std::vector<std::string> names;
    for (const PassPage& page : kPages) names.emplace_back(page.name.Get());
    tabs->InitTabGroup(names, 0);
  }
  void OnTab(int tab) {
    tab_ = tab;
    tasks->ShowStart();
    RenewSoon();
  }

  void ShowTasks() {
    // What can be claimed comes first, what was claimed last.
    rows_ = TasksOf(Chosen());
    std::ranges::stable_sort(rows_, {}, [](const TaskInfoData& task) {
      const int place = task.taskStatus == StageTaskStatus::Finish      ? 0
                        : task.taskStatus == StageTaskStatus::GetReward ? 2
                                                                        : 1;
      return std::pair(place, ConfigUtility::GetBattlepasstaskData(task.taskId)->sort);
    });
    tasks.Renew(static_cast<int>(rows_.size()), [this](BattlePassTaskItem& item, int i) { item.Show(rows_[i]); });
    Kit::SetLook(*claimAll, HasReward(Chosen()) ? Kit::Look::Accent : Kit::Look::Normal);
  }
  void ShowMarks() {
    for (std::size_t i = 0; i < kPages.size(); ++i)
      tabs->GetTab(static_cast<int>(i))->ShowRedPoint(HasReward(kPages[i]));
  }

  // --- What lies beyond the last level
  static int BoxPrice() {
    const auto season = OwnBattlePass().Season();
    return season ? season->finalDropExp : 0;
  }
  static int Boxes() { return BoxPrice() > 0 ? static_cast<int>(OwnBattlePass().passExp) / BoxPrice() : 0; }
  void ShowBoxes() {
    const bool isFull = OwnBattlePass().Season() && OwnBattlePass().LevelsLeft() == 0;
    box.Show(isFull);
    openBox.Show(isFull);
    openBox.SetText(Format(Lang::BattlePass::MaxLevelBoxes.Get(), Boxes(), OwnBattlePass().passExp, BoxPrice()));
  }
  void OpenBox() {
    if (Boxes() > 0) Send<BattlePassGetMaxDrop>({}, &BattlePassTaskView::OnBoxOpened);
  }
  void OnBoxOpened(const BattlePassGetMaxDropResponse& reply) {
    OwnBattlePass().passExp = reply.exp();
    ShowRewardList(reply.dropdata());
  }

  void ClaimAll() {
    if (!HasReward(Chosen())) return ScreenManager::Instance().ShowTip(Lang::BattlePass::NoTaskRewardTip.Get());
    BattlePassGetTaskRewardRequest request;
    request.set_type(static_cast<std::uint32_t>(tab_ + 1));
    Send<BattlePassGetTaskReward>(std::move(request), &BattlePassTaskView::OnClaimed);
  }
  void OnClaimed(const BattlePassGetTaskRewardResponse& reply) {
    OwnBattlePass().Raise(reply);
    OwnTasks().Setup(Chosen().family, reply.tasklist());
    OwnBattlePass().taskRedPoint = std::ranges::any_of(kPages, HasReward);
    Tell(BattlePassViewMsg::RefreshPassView());
    ScreenManager::Instance().ShowIconTip(Format(Lang::BattlePass::ExpGained.Get(), reply.addexp()),
                                          Item(kPassExperience, 0));
  }

  int tab_ = 0;
  std::vector<TaskInfoData> rows_;
};
REGISTER_VIEW(BattlePassTaskView);
