#include <algorithm>
#include <map>
#include <string_view>
#include <vector>

#include "config/tables/production.h"
#include "config/tables/scheduletips.h"
#include "config/text_reference.h"
#include "config/texts/scheduletips.h"
#include "engine/app.h"
#include "net/commands/task.h"
#include "net/messages/task.pb.h"
#include "player/rules/rewards.h"
#include "player/rules/tasks.h"
#include "player/user_info_manager.h"
#include "ui/framework/navigation.h"
#include "ui/framework/view.h"
#include "ui/parts/item_cells.h"

// Not every server's data tells how much of each thing it brings.
static std::vector<Item> RewardsOf(const ScheduletipsData& row) {
  if (!row.reward.empty()) return GetRewardItems(row.reward);
  std::vector<Item> items;
  for (const int id : IntList(row.rewardShow)) items.emplace_back(id, 0);
  std::erase_if(items, [](const Item& item) { return !item.IsKnown(); });
  return items;
}

// Something worth doing today, how far it is, what it brings, and the way there.
class ScheduleTipsItem final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text count{*this, "count"};
  ItemCells rewards{*this, "rewards", {110, 110}};
  Text done{*this, "done", Lang::ScheduleTips::Done};
  Button go{*this, "go", Lang::ScheduleTips::Go, &ScheduleTipsItem::OnClickGoBtn};

  void InitScheduleTipsItem(const ScheduletipsData& row, bool isDone, std::optional<std::uint32_t> progress) {
    way_ = GetConfigDic<ProductionData>().Find(row.production);
    icon.Set(GetApp().assets.LoadSprite(row.icon));
    name.Set(Utility::GetLangValueByLine(row.name));
    std::string_view goal = row.typeArg;
    const int condition = Int(NextPart(goal, '|'));
    const auto needed = static_cast<std::uint32_t>(GetTaskNeedProgress(condition, goal));
    count.Show(isDone || progress);  // not every server tells it
    count.Set(Format("{0}/{1}", isDone ? needed : std::min(progress.value_or(0), needed), needed));
    rewards.ShowItems(RewardsOf(row));
    done.Show(isDone);
    go.Show(!isDone);
  }

 private:
  void OnClickGoBtn() {
    if (way_) FollowProduction(*way_);
  }

  Ref<const ProductionData> way_;
};
REGISTER_COMPONENT(ScheduleTipsItem);

// What the day still has for the player; what is done stands below.
class ScheduleTipsView final : public View {
 public:
  Text title{*this, "title", Lang::ScheduleTips::Title};
  Button back{*this, "back", &ScheduleTipsView::HideView};
  RowList<ScheduleTipsItem> tips{*this, "tips", 156};

  void BeginShow(const Args&) override { Ask(); }
  void OnUncovered() override { Ask(); }
  void Renew() override;

 private:
  void Ask() { Send<GetTaskInfo>({}, &ScheduleTipsView::OnTasks, false); }
  void OnTasks(const GetTaskInfoResponse& reply) {
    progress_.clear();
    for (const Messages::Task& task : reply.schedulelist()) progress_[task.tplid()] = task.progress();
    RenewSoon();
  }

  std::map<int, std::uint32_t> progress_;  // by row
};
REGISTER_VIEW(ScheduleTipsView);

void ScheduleTipsView::Renew() {
  struct Tip {
    bool isDone;
    const ScheduletipsData* row;
  };
  std::vector<Tip> shown;
  for (const ScheduleTipsInfo& info : User().scheduleTipsInfos) {
    const auto row = GetConfigDic<ScheduletipsData>().Find(info.tplId);
    if (row) shown.push_back({info.status == ScheduleTipsInfo::Status::Finish, row.get()});
  }
  std::ranges::stable_sort(shown, {}, [](const Tip& tip) { return std::pair(tip.isDone, tip.row->sort); });
  tips.Renew(static_cast<int>(shown.size()), [this, shown](ScheduleTipsItem& item, int i) {
    const Tip& tip = shown[i];
    const auto progress = progress_.find(tip.row->id);
    item.InitScheduleTipsItem(*tip.row, tip.isDone,
                              progress == progress_.end() ? std::nullopt : std::optional(progress->second));
  });
}
