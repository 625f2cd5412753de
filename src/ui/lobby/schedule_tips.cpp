#include <algorithm>
#include <vector>

#include "config/tables/production.h"
#include "config/tables/scheduletips.h"
#include "config/text_reference.h"
#include "config/texts/scheduletips.h"
#include "engine/app.h"
#include "player/user_info_manager.h"
#include "ui/framework/navigation.h"
#include "ui/framework/view.h"
#include "ui/parts/item_cells.h"

// Something worth doing today, what it yields, and the way there.
class ScheduleTipsItem final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  ItemCells rewards{*this, "rewards", {110, 110}};
  Text done{*this, "done", Lang::ScheduleTips::Done};
  Button go{*this, "go", Lang::ScheduleTips::Go, &ScheduleTipsItem::OnClickGoBtn};

  void InitScheduleTipsItem(const ScheduletipsData& row, bool isDone) {
    way_ = GetConfigDic<ProductionData>().Find(row.production);
    icon.Set(GetApp().assets.LoadSprite(row.icon));
    name.Set(Utility::GetLangValueByLine(row.name));
    std::vector<Item> items;
    for (const int item : IntList(row.rewardShow)) items.emplace_back(item, 0);
    rewards.ShowItems(std::move(items));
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

  void Renew() override;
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
  tips.Renew(static_cast<int>(shown.size()), [shown](ScheduleTipsItem& item, int i) {
    const Tip& tip = shown[static_cast<std::size_t>(i)];
    item.InitScheduleTipsItem(*tip.row, tip.isDone);
  });
}
