/*
 * Runs two pages of tasks: a plain list, and one that spreads its tasks over seven days and adds
 * boxes for the number claimed. Both copy their tasks from the page's data, put them through
 * SortTasks and then draw them with ShowTask, in that order, because ShowTask needs the config row
 * that SortTasks has checked for. A claim sends the task's id, and its handler marks the task in a
 * fresh copy of the data and passes it to Keep. Box claims go the same way with the id of the box.
 */
#include <algorithm>
#include <vector>

#include "config/tables/manytask.h"
#include "config/tables/sevendaytaskreward.h"
#include "config/text_reference.h"
#include "config/texts/activity.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/task.h"
#include "net/messages/task.pb.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/activity/activity_panel.h"
#include "ui/framework/lists.h"
#include "ui/framework/tab_group.h"
#include "ui/parts/task_node.h"
#include "ui/rewards/levelled_rewards.h"
#include "ui/rewards/rewards.h"

namespace {
// What can be claimed comes first, what was claimed last. Tasks that this client doesn't know are left out.
void SortTasks(auto& tasks) {
  // Must come before the sort, which reads the config row of every task that is left.
  std::erase_if(tasks, [](const auto& task) { return !GetConfigDic<ManytaskData>().Find(task.tplId); });
  // The state decides first and the row's sort second. Tasks equal in both may come out in any
  // order, as this sort isn't stable.
  std::ranges::sort(tasks, {}, [](const auto& task) {
    return std::pair(task.rewardState, ConfigUtility::GetManytaskData(task.tplId)->sort);
  });
}

// Turns the server's state into that of the node: Claimable becomes Finish, Claimed becomes
// GetReward, and anything else counts as UnFinished. The task must have a config row.
void ShowTask(TaskNode& node, const auto& task, std::function<void()> onClaim) {
  const auto row = ConfigUtility::GetManytaskData(task.tplId);
  node.Show({.id = task.tplId,
             .number = row->sort,
             .icon = row->icon,
             .taskArg = row->taskArg,
             .progress = task.finishProgress,
             .status = task.rewardState == ActivityTaskState::Claimable ? StageTaskStatus::Finish
                       : task.rewardState == ActivityTaskState::Claimed ? StageTaskStatus::GetReward
                                                                        : StageTaskStatus::UnFinished,
             .production = row->production,
             .rewards = LevelledRewards(row->rewardShow, row->equipLevel),
             .onClaim = std::move(onClaim)});
}

// Changes the list in place. An id that isn't in it changes nothing.
void MarkClaimed(auto& tasks, int id) {
  const auto task = std::ranges::find_if(tasks, [id](const auto& each) { return each.tplId == id; });
  if (task != tasks.end()) task->rewardState = ActivityTaskState::Claimed;
}

std::string PlayerId() { return std::to_string(User().playerInfo.id); }
}  // namespace

// A list of tasks.
class ManyTaskActivity final : public BannerPanel {
 public:
  RowList<TaskNode> tasks{*this, "tasks", TaskNode::kHeight};

 private:
  using Tasks = std::vector<ManyTaskActivityJson>;

  void Renew() override {
    ShowBanner(Row().activityName, Row().activityInfo);
    // A copy kept in the page, so that the list's callback can look tasks up by index. Sorting and
    // leaving out happen in this copy alone.
    tasks_ = PageData<Tasks>();
    SortTasks(tasks_);
    tasks.Renew(static_cast<int>(tasks_.size()), [this](TaskNode& node, int i) {
      const ManyTaskActivityJson& task = tasks_[i];
      // The id is captured by value, since tasks_ is replaced by the next Renew and a reference
      // into it would dangle.
      ShowTask(node, task, [this, id = task.tplId] { Claim(id); });
    });
  }
  std::string TimeText() const override { return EndTime() == kNoEnd ? std::string() : TimeTextOrZero(); }

  void Claim(int task) {
    ActivityManyTaskGetRewardRequest request;
    request.set_tplid(Id());
    request.set_taskid(task);
    Send<ActivityManyTaskGetReward>(std::move(request), &ManyTaskActivity::OnClaimed);
  }
  void OnClaimed(const ActivityManyTaskGetRewardResponse& reply, const ActivityManyTaskGetRewardRequest& request) {
    // Starts from the page's data and not from tasks_, which lacks the tasks unknown to this
    // client; keeping tasks_ would drop them from the data.
    auto data = PageData<Tasks>();
    MarkClaimed(data, request.taskid());
    Keep(data);
    ShowRewardTips(GetAllTypeItems(reply.reward()));
  }

  Tasks tasks_;
};
REGISTER_COMPONENT(ManyTaskActivity);

// ---------------------------------------------------------------------------------------------------------------------

// A box on the way of the seven days.
class SevenDayRewardNode final : public UiPart {
 public:
  Picture glow{*this, "glow", "Ui|glow"};
  Picture icon{*this, "icon", "Ui|chest"};
  Text number{*this, "number"};
  Picture taken{*this, "taken", "Ui|tick"};
};
REGISTER_COMPONENT(SevenDayRewardNode);

// Each of seven days opens tasks, and the claimed ones together open boxes.
class SevenDayTaskActivity final : public BannerPanel {
 public:
  Tabs days{*this, "days", &SevenDayTaskActivity::OnDay};
  RowList<TaskNode> tasks{*this, "tasks", TaskNode::kHeight};
  Node way{*this, "way"};
  ProgressBar progress{*this, "way/progress"};
  // Five fixed places along the way. ShowBoxes hides those without a config row, and rows after
  // the fifth aren't shown.
  PanelOf<SevenDayRewardNode> boxes[5]{
      {*this, "way/box1"}, {*this, "way/box2"}, {*this, "way/box3"}, {*this, "way/box4"}, {*this, "way/box5"}};

 private:
  static constexpr int kDays = 7;
  static constexpr float kTabWidth = 178;

  void Renew() override {
    ShowBanner(Row().activityName, Row().activityInfo);
    // Keeps the day within the tabs: an activityDay of 0 becomes 1, and 9 becomes 7.
    const int today = std::clamp(PageData<SevenDayTaskActivityJson>().activityDay, 1, kDays);
    if (day_ == 0) day_ = today;
    // Stores the number of open days and rebuilds the tabs only if it has changed. The store comes
    // first because ShowDays reads openDays_. After OnChosen it is 0 and today is at least 1, so
    // the tabs are then built anew.
    if (std::exchange(openDays_, today) != today) ShowDays();
    ShowTasks();
    ShowBoxes();
  }
  // 0 in both makes the next Renew go to today's tab and build the tabs again.
  void OnChosen() override { day_ = openDays_ = 0; }
  std::string TimeText() const override { return TimeTextOrZero(); }

  void ShowDays() {
    std::vector<std::string> names;
    std::vector<int> locked;
    for (int day = 1; day <= kDays; ++day) {
      names.push_back(Format(Lang::Activity::DayTitle.Get(), day));
      // Days count from 1 and tabs from 0. With three days open, days 4 to 7 are locked, which are
      // the tabs 3 to 6.
      if (day > openDays_) locked.push_back(day - 1);
    }
    days->InitTabGroup(names, day_ - 1, locked);
    for (Object* tab : days.GetObject().Children()) tab->area.size.x = kTabWidth;
  }

  void OnDay(int tab) {
    // openDays_ is also the index of the first locked tab: with three days open, tab 2 passes and
    // tab 3 only brings the tip.
    if (tab >= openDays_) return ScreenManager::Instance().ShowTip(Lang::Activity::DayNotOpen.Get());
    // Pressing the tab of the current day leaves the list where it was scrolled to.
    if (tab + 1 == day_) return;
    day_ = tab + 1;
    // Another day has another list, so it begins at its top.
    tasks->ShowStart();
    RenewSoon();
  }

  void ShowTasks() {
    const auto data = PageData<SevenDayTaskActivityJson>();
    tasks_.clear();
    for (int day = 1; day <= kDays; ++day) {
      // Each tab gets its dot from the full list, not from the tasks of the shown day. A claimable
      // task of a day that hasn't come yet gives no dot.
      const auto isClaimable = [&](const ActivityTaskJson& task) {
        return task.day == day && day <= data.activityDay && task.rewardState == ActivityTaskState::Claimable;
      };
      if (Tab* tab = days->GetTab(day - 1)) tab->ShowRedPoint(std::ranges::any_of(data.taskList, isClaimable));
    }
    std::ranges::copy_if(data.taskList, std::back_inserter(tasks_),
                         [this](const ActivityTaskJson& task) { return task.day == day_; });
    SortTasks(tasks_);
    tasks.Renew(static_cast<int>(tasks_.size()), [this](TaskNode& node, int i) {
      const ActivityTaskJson& task = tasks_[i];
      ShowTask(node, task, [this, id = task.tplId] { Claim(id); });
    });
  }

  void ShowBoxes() {
    const auto data = PageData<SevenDayTaskActivityJson>();
    // Counts over all the days, and straight from the data, so claimed tasks that SortTasks would
    // leave out still count towards the boxes.
    const auto claimed =
        static_cast<int>(std::ranges::count(data.taskList, ActivityTaskState::Claimed, &ActivityTaskJson::rewardState));
    std::vector<const SevendaytaskrewardData*> rows;
    int most = 0;
    for (const SevendaytaskrewardData& row : GetConfigDic<SevendaytaskrewardData>()) {
      if (row.groupId != CellList<std::int32_t>(Row().param)[1]) continue;
      rows.push_back(&row);
      // The highest number that a box asks for becomes the full length of the bar.
      most = std::max(most, row.taskNumber);
    }
    // With a most of 20, 5 claimed tasks give 0.25 and 25 give 1 because of the cap. Without any
    // rows most is 0, and the test avoids a division by zero.
    const auto share = [most](int number) {
      return most > 0 ? std::min(static_cast<float>(number) / static_cast<float>(most), 1.f) : 0;
    };
    progress->SetValueQuietly(share(claimed));
    // Boxes take the rows in the table's order, since nothing sorts them. The check on the size
    // comes before rows[i] is read.
    for (std::size_t i = 0; i < std::size(boxes); ++i) {
      boxes[i].Show(i < rows.size());
      if (i < rows.size()) ShowBox(*boxes[i], *rows[i], data, claimed, share(rows[i]->taskNumber));
    }
  }

  void ShowBox(SevenDayRewardNode& box, const SevendaytaskrewardData& row, const SevenDayTaskActivityJson& data,
               int claimed, float place) {
    const bool isTaken = std::ranges::find(data.getRewardTplIds, row.id) != data.getRewardTplIds.end();
    const bool isReady = !isTaken && claimed >= row.taskNumber;
    // place is on the same scale as the bar's value: of 20 tasks in all, the box for 5 sits at a
    // quarter of the way.
    box.GetObject().area = Area::At({place, 0.5f}, {0, 0}, {120, 120});
    box.icon.Set(GetApp().assets.LoadSprite(row.rewardIcon));
    box.icon->color.a = isTaken ? 0.5f : 1;
    box.number.Set(std::to_string(row.taskNumber));
    box.glow.Show(isReady);
    box.taken.Show(isTaken);
    // A ready box is claimed, one that isn't ready yet shows what is in it, and a taken one does
    // nothing. The flags are those of this drawing; assigning the handler replaces the one from
    // the drawing before.
    box.GetObject().GetOrAdd<ClickListener>().onClick = [this, &row, isReady, isTaken](const PointerEvent&) {
      if (isReady) return OpenBox(row.id);
      if (!isTaken) ShowPreviewList(RewardItems{LevelledRewards(row.rewardShow, row.equipLv)});
    };
  }

  void Claim(int task) {
    ActivityManyDayTaskGetRewardRequest request;
    request.set_tplid(Id());
    request.set_taskid(task);
    Send<ActivityManyDayTaskGetReward>(std::move(request), &SevenDayTaskActivity::OnClaimed);
  }
  void OnClaimed(const ActivityManyDayTaskGetRewardResponse& reply,
                 const ActivityManyDayTaskGetRewardRequest& request) {
    auto data = PageData<SevenDayTaskActivityJson>();
    // Marking the task also raises the count in ShowBoxes, so one claim can make a box ready.
    MarkClaimed(data.taskList, request.taskid());
    Keep(data);
    RevealRewards(reply.reward());
    TrackMgr::SendGameTrackWithParam(
        "af_7day_gol_task",
        {{"ActivityID", std::to_string(Id())}, {"TplId", std::to_string(request.taskid())}, {"UserId", PlayerId()}});
  }

  // The id is that of the config row, the same that ShowBox looks for in getRewardTplIds.
  void OpenBox(int box) {
    ActivityManyDayTaskGetBoxRequest request;
    request.set_tplid(Id());
    request.set_boxid(box);
    Send<ActivityManyDayTaskGetBox>(std::move(request), &SevenDayTaskActivity::OnBoxOpened);
  }
  void OnBoxOpened(const ActivityManyDayTaskGetBoxResponse& reply, const ActivityManyDayTaskGetBoxRequest& request) {
    auto data = PageData<SevenDayTaskActivityJson>();
    // Adding the id is what makes ShowBox treat the box as taken.
    data.getRewardTplIds.push_back(request.boxid());
    Keep(data);
    RevealRewards(reply.reward());
    TrackMgr::SendGameTrackWithParam(
        "af_7day_box_task",
        {{"ActivityID", std::to_string(Id())}, {"BoxIndex", std::to_string(request.boxid())}, {"UserId", PlayerId()}});
  }

  // The day shown and the number of open days, both counted from 1; 0 means not set yet.
  int day_ = 0, openDays_ = 0;
  // The shown day's tasks, sorted. The list's callback reads them by index, so the list is renewed
  // after each change.
  std::vector<ActivityTaskJson> tasks_;
};
REGISTER_COMPONENT(SevenDayTaskActivity);
