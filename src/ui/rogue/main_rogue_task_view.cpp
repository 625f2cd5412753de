#include <algorithm>
#include <vector>

#include "config/marks/mainroguetask.h"
#include "config/tables/mainroguetask.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "engine/app.h"
#include "net/commands/task.h"
#include "net/messages/task.pb.h"
#include "player/models/task_model.h"
#include "player/rules/main_rogue.h"
#include "player/user_info_manager.h"
#include "ui/parts/item_cells.h"
#include "ui/rewards/rewards.h"

namespace {
std::vector<TaskInfoData>& Tasks() { return OwnTasks()[TaskFamily::MainRogue]; }
}  // namespace

// A task along the way through the worlds, and what it brings.
class MainRogueTaskNode final : public UiPart {
 public:
  static constexpr float kHeight = 148;
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|card"};
  Picture disc{*this, "disc", "Ui|disc"};
  Picture icon{*this, "icon"};
  Text info{*this, "info"};
  ItemCells reward{*this, "reward", {112, 112}, 0};
  Button receive{*this, "receive", Lang::Chapter::ScoreRewardClaim, &MainRogueTaskNode::Receive};
  Text received{*this, "received", Lang::Chapter::ScoreRewardClaimed};
  Picture lock{*this, "lock", "Ui|lock"};

  std::function<void()> onReceive;

  void InitNode(const MainroguetaskData& row, StageTaskStatus status, bool isLocked) {
    icon.Set(GetApp().assets.LoadSprite(std::string(row.icon)));
    info.Set(Utility::GetLangValueByLine(row.info));
    reward.ShowItems(row.showReward);
    receive.Show(status == StageTaskStatus::Finish);
    received.Show(status == StageTaskStatus::GetReward);
    lock.Show(isLocked);
    const float light = isLocked ? 0.5f : 1;
    icon->color = {light, light, light, 1};
  }

 private:
  void Receive() { onReceive(); }
};
REGISTER_COMPONENT(MainRogueTaskNode);

// The rewards along the way, up to the world that the player has reached.
class MainRogueTaskView final : public View {
 public:
  Text title{*this, "title", Lang::Chapter::RogueTasksTitle};
  Button close{*this, "close", &MainRogueTaskView::HideView};
  RowList<MainRogueTaskNode> nodes{*this, "nodes", MainRogueTaskNode::kHeight};
  Button oneKeyReward{*this, "oneKeyReward", Lang::Chapter::ClaimAll, &MainRogueTaskView::ReceiveAll};

  void BeginShow(const Args&) override { isOpening_ = true; }
  void Renew() override;

 private:
  struct Node {
    const MainroguetaskData* row;
    StageTaskStatus status;
  };
  static bool IsDone(const Node& node) { return node.status == StageTaskStatus::Finish; }

  void Collect();
  int FirstToSee() const;
  static void Finish(int task);  // 0: all that are done
  void OnReceived(const GetMainRogueTaskRewardResponse& reply, const GetMainRogueTaskRewardRequest& request);
  void ReceiveAll() { Send<GetAllMainRogueTaskReward>({}, &MainRogueTaskView::OnAllReceived); }
  void OnAllReceived(const GetAllMainRogueTaskRewardResponse& reply);

  std::vector<Node> nodes_;
  bool isOpening_ = false;  // the list begins with what can be had
  int firstOpen_ = 0;       // sort of the first task that isn't done; those behind it are locked
};
REGISTER_VIEW(MainRogueTaskView);

void MainRogueTaskView::Collect() {
  const auto best = GetConfigDic<MainrogueData>().Find(User().bestRun.grade);
  const int world = best ? MainRogue::World(*best) : 1;
  nodes_.clear();
  firstOpen_ = INT_MAX;
  for (const MainroguetaskData& row : GetConfigDic<MainroguetaskData>()) {
    const auto task = std::ranges::find(Tasks(), row.id, &TaskInfoData::taskId);
    if (row.groupId > world || task == Tasks().end()) continue;
    nodes_.push_back({&row, task->taskStatus});
    if (task->taskStatus == StageTaskStatus::UnFinished) firstOpen_ = std::min(firstOpen_, row.sort);
  }
}

void MainRogueTaskView::Renew() {
  Collect();
  nodes.Renew(int(nodes_.size()), [this](MainRogueTaskNode& node, int i) {
    const auto& [row, status] = nodes_[i];
    node.InitNode(*row, status, row->sort > firstOpen_);
    node.onReceive = [this, id = row->id] {
      GetMainRogueTaskRewardRequest request;
      request.set_tplid(std::uint32_t(id));
      Send<GetMainRogueTaskReward>(std::move(request), &MainRogueTaskView::OnReceived);
    };
  });
  oneKeyReward.Show(std::ranges::any_of(nodes_, IsDone));
  if (std::exchange(isOpening_, false)) nodes->JumpTo(FirstToSee());
}

// What can be had, or what comes next.
int MainRogueTaskView::FirstToSee() const {
  auto first = std::ranges::find_if(nodes_, IsDone);
  if (first == nodes_.end()) {
    first = std::ranges::find_if(nodes_, [this](const Node& node) { return node.row->sort == firstOpen_; });
  }
  return first == nodes_.end() ? int(nodes_.size()) - 1 : int(first - nodes_.begin());
}

void MainRogueTaskView::Finish(int id) {
  for (TaskInfoData& task : Tasks()) {
    const bool isMeant = id == 0 ? task.taskStatus == StageTaskStatus::Finish : task.taskId == id;
    if (isMeant) task.taskStatus = StageTaskStatus::GetReward;
  }
  const bool isMore = std::ranges::count(Tasks(), StageTaskStatus::Finish, &TaskInfoData::taskStatus) > 0;
  User().SetRedTip(Marks::MainRogueTask, isMore);
}

void MainRogueTaskView::OnReceived(const GetMainRogueTaskRewardResponse& reply,
                                   const GetMainRogueTaskRewardRequest& request) {
  Finish(int(request.tplid()));
  RevealRewards(reply.reward());
}

void MainRogueTaskView::OnAllReceived(const GetAllMainRogueTaskRewardResponse& reply) {
  Finish(0);
  ShowRewardList(reply.reward());
}
