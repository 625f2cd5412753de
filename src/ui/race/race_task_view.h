#pragma once
#include <algorithm>
#include <vector>

#include "player/rules/rewards.h"
#include "player/user_info_manager.h"
#include "ui/parts/race_task_item.h"
#include "ui/rewards/rewards.h"

// The tasks of a race, read anew each time. `Mode` names what differs:
//
//   struct Mode {
//     using Info = ThemeRaceGetTaskInfo;       // commands
//     using Reward = ThemeRaceGetTaskReward;
//     using Row = ThemeracetaskData;
//     static constexpr TaskFamily kFamily = TaskFamily::ThemeRace;
//     static constexpr TipPlace kTip = Marks::ThemeRaceTask;
//     static constexpr LangText kTitle = Lang::ThemeRace::TaskTitle, kHint = Lang::ThemeRace::TaskHint;
//   };
template <class Mode>
class RaceTaskView : public View {
 public:
  Text title{*this, "title", Mode::kTitle};
  Button close{*this, "close", &RaceTaskView::HideView};
  RowList<RaceTaskItem> tasks{*this, "tasks", RaceTaskItem::kHeight};
  Text hint{*this, "hint", Mode::kHint};

  RaceTaskView() { this->showMode = ViewShowMode::WaitNetwork; }
  void BeginShow(const Args&) override {
    typename Mode::Info::Request request;
    request.set_id(1);
    this->template OpenWith<typename Mode::Info>(std::move(request), &RaceTaskView::OnTasks);
  }
  void Renew() override {
    tasks.Renew(int(Tasks().size()), [this](RaceTaskItem& item, int i) {
      const TaskInfoData& task = Tasks()[i];
      const auto row = GetConfigDic<typename Mode::Row>().Find(task.taskId);
      item.Show(task, row ? row->taskArg : std::string_view(), row ? row->rewardShow : std::string_view());
      item.onClaim = [this, id = task.taskId] { Claim(id); };
    });
  }

 protected:
  std::string_view LayoutName() const override { return "RaceTaskView"; }

 private:
  static std::vector<TaskInfoData>& Tasks() { return OwnTasks()[Mode::kFamily]; }

  void OnTasks(const typename Mode::Info::Response& reply) {
    OwnTasks().Setup(Mode::kFamily, reply.tasklist());
    SortTasks<typename Mode::Row>(Tasks());  // a task stays where it is when the player takes its reward
  }

  void Claim(int task) {
    typename Mode::Reward::Request request;
    request.set_tplid(std::uint32_t(task));
    this->template Send<typename Mode::Reward>(std::move(request), &RaceTaskView::OnClaimed);
  }
  void OnClaimed(const typename Mode::Reward::Response& reply, const typename Mode::Reward::Request& request) {
    const auto task = std::ranges::find(Tasks(), int(request.tplid()), &TaskInfoData::taskId);
    if (task != Tasks().end()) task->taskStatus = StageTaskStatus::GetReward;
    ShowRewardTips(GetAllTypeItems(reply.reward()));
    const bool isMore = std::ranges::any_of(
        Tasks(), [](const TaskInfoData& other) { return other.taskStatus == StageTaskStatus::Finish; });
    User().SetRedTip(Mode::kTip, isMore);
  }
};
