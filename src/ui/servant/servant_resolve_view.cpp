#include <optional>

#include "config/rules/servant_rows.h"
#include "config/text_reference.h"
#include "config/texts/shopinfo.h"
#include "net/commands/servant.h"
#include "net/messages/servant.pb.h"
#include "player/rules/servants.h"
#include "player/user_info_manager.h"
#include "ui/parts/props_item.h"
#include "ui/rewards/rewards.h"

// Items that nobody needs any more, what they turn into, and how many the player then has of that.
class ServantResolveItem final : public UiPart {
 public:
  ItemCell surplus{*this, "surplus"};
  Text name{*this, "name"};
  Picture arrow{*this, "arrow", "Ui|right"};
  ItemCell result{*this, "result"};
  Text count{*this, "count"};

  void Show(Item& item) {
    surplus.Set(item);
    name.Set(Utility::GetLangValueByLine(item.tplConfig->nameTextPath));
    const ItemCount each = ServantRows::Surplus(item.tplId());
    for (Widget* part : std::initializer_list<Widget*>{&arrow, &result, &count}) part->Show(each.item != 0);
    if (!each.item) return;
    const std::uint64_t won = static_cast<std::uint64_t>(each.count) * item.num();
    const std::uint64_t held = User().items.GetItemNum(each.item);
    result.Set(won_.emplace(each.item, won));
    count.Set(Format("{0} > <color=#7be05a>{1}</color>", held, held + won));
  }

 private:
  std::optional<Item> won_;
};
REGISTER_COMPONENT(ServantResolveItem);

// Turns all that is left over of servants at their top star into something useful.
class ServantResolveView final : public View {
 public:
  Text title{*this, "title", Lang::ShopInfo::SpareShards};
  Button back{*this, "back", &ServantResolveView::HideView};
  Text hint{*this, "hint", Lang::ShopInfo::ConvertHint};
  Text resultTitle{*this, "resultTitle", Lang::ShopInfo::YouReceive};
  RowList<ServantResolveItem> items{*this, "items", 164};
  Button convert{*this, "convert", Lang::ShopInfo::Convert, &ServantResolveView::Convert};

  void Renew() override {
    surplus_.clear();
    for (Item* item : Servants::Surplus()) surplus_.emplace_back(item);
    resultTitle.Show(!surplus_.empty());
    convert.Show(HasResult());
    items.emptyText = Lang::ShopInfo::NothingToConvert;
    items.Renew(static_cast<int>(surplus_.size()), [this](ServantResolveItem& row, int i) { row.Show(*surplus_[i]); });
  }

 private:
  bool HasResult() const {
    return std::ranges::any_of(surplus_,
                               [](const Weak<Item>& item) { return ServantRows::Surplus(item->tplId()).item != 0; });
  }

  void Convert() {
    ServantItemTrunRequest request;
    for (const Weak<Item>& item : surplus_) {
      if (!item) continue;
      ServantItemTrunRequest::ServantItem& sent = *request.add_servantitemlist();
      sent.set_itemid(static_cast<std::uint32_t>(item->tplId()));
      sent.set_count(static_cast<std::uint32_t>(item->num()));
    }
    Send<ServantItemTrun>(std::move(request), &ServantResolveView::OnConverted);
  }
  void OnConverted(const ServantItemTrunResponse& reply) {
    HideView();
    ShowRewardList(reply.reward(), Lang::ShopInfo::YouReceive.Get());
  }

  std::vector<Weak<Item>> surplus_;
};
REGISTER_VIEW(ServantResolveView);
