#include "ui/activity/event_shop.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "config/arguments.h"
#include "config/text_reference.h"
#include "config/texts/shopinfo.h"
#include "core/common/screens/activityshopinfopopview.h"
#include "engine/app.h"
#include "net/activity_purchases.h"
#include "net/commands/shop.h"
#include "net/messages/shop.pb.h"
#include "net/protocol/protocol_manager.h"
#include "net/result_codes.h"
#include "player/user_info_manager.h"
#include "ui/activity/activity_panel.h"
#include "ui/framework/lists.h"
#include "ui/parts/count_chooser.h"
#include "ui/rewards/rewards.h"
#include "ui/shop/price.h"

std::string ActivityShopItemData::LeftText() const {
  return HasLimit() ? Format(Lang::ShopInfo::Stock.Get(), surplusCount, row->buyLimit) : std::string();
}

// Buys some of one thing.
class ActivityShopInfoPopView final : public View<ViewType::ActivityShopInfoPopView> {
 public:
  Text title{*this, "title"};
  Button close{*this, "close", &ActivityShopInfoPopView::HideView};
  ItemCell item{*this, "item"};
  Text info{*this, "info"};
  Text left{*this, "left"};
  CountChooser count{*this, "count", &ActivityShopInfoPopView::OnCount};
  Button buy{*this, "buy", Lang::ShopInfo::Buy, &ActivityShopInfoPopView::Buy};
  Picture priceIcon{*this, "buy/priceIcon"};
  Text price{*this, "buy/price"};

  void BeginShow(const Args& args) override {
    const Screens::ActivityShopInfoPopView opened = args;
    goods_ = *opened.goods;
    const ItemCount sold = SingleItem(goods_.row->rewardShow);
    item_ = std::make_unique<Item>(sold.item, static_cast<std::uint64_t>(sold.count));
    item.Set(*item_);
    title.Set(Utility::GetLangValueByLine(item_->tplConfig->nameTextPath));
    info.Set(Utility::GetLangValueByLine(item_->tplConfig->infoTextPath));
    left.Set(goods_.LeftText());
    count->Choose(1, goods_.HasLimit() ? goods_.surplusCount : Int(Arg(GameArg::kShopItemMaxTimes)));
    moneyTopInfo_ = MoneyFor(SingleItem(goods_.row->cost));
    ShowEconomy();
  }
  void Renew() override {
    ItemCount cost = SingleItem(goods_.row->cost);
    cost.count *= count->Value();
    ShowPrice(cost, priceIcon, price);
  }

 protected:
  std::string_view LayoutName() const override { return "ShopInfoPopView"; }

 private:
  void OnCount(std::int64_t) { RenewSoon(); }

  void Buy() {
    BuyActivityShopItemsRequest request;
    request.set_tplid(goods_.activityId);
    request.set_goodsid(goods_.row->id);
    request.set_count(static_cast<std::uint32_t>(count->Value()));
    SendHearingRefusals<BuyActivityShopItems>(std::move(request), &ActivityShopInfoPopView::OnBought);
  }
  void OnBought(const BuyActivityShopItemsResponse& reply) {
    if (ProtocolManager::Instance().ProcessResultCode(reply.result())) {
      HideView();
      return ShowRewardList(reply.reward());
    }
    if (reply.result() != ERR_ITEM_INSUFFICIENT) return;
    const ItemCount cost = SingleItem(goods_.row->cost);  // where to get more of it
    Item lacking(cost.item, static_cast<std::uint64_t>(cost.count));
    ShowItemTip(lacking);
  }

  ActivityShopItemData goods_;
  std::unique_ptr<Item> item_;
};
REGISTER_VIEW(ActivityShopInfoPopView);

// ---------------------------------------------------------------------------------------------------------------------

class ItemShopActivityNode final : public UiPart {
 public:
  Picture card{*this, "card", "Ui|card"};
  Text name{*this, "name"};
  ItemCell item{*this, "item"};
  Text left{*this, "left"};
  Button buy{*this, "buy", " ", &ItemShopActivityNode::Open};
  Picture priceIcon{*this, "buy/priceIcon"};
  Text price{*this, "buy/price"};
  Picture lock{*this, "lock", "Ui|lock"};
  Text lockText{*this, "lockText"};

  void InitItem(const ActivityShopItemData& goods) {
    goods_ = goods;
    GetObject().name = "goods" + std::to_string(goods.row->id);
    const ItemCount sold = SingleItem(goods.row->rewardShow);
    item_ = std::make_unique<Item>(sold.item, static_cast<std::uint64_t>(sold.count));
    item.Set(*item_);
    name.Set(Utility::GetLangValueByLine(item_->tplConfig->nameTextPath));
    const bool isLocked = User().guardianData.guardianLevel < goods.row->guardianLv;
    left.Set(isLocked ? std::string() : goods.LeftText());
    lock.Show(isLocked);
    lockText.Show(isLocked);
    lockText.Set(Format(Lang::ShopInfo::GuardianLevel.Get(), goods.row->guardianLv));
    buy.Show(!isLocked);
    buy->interactable = !goods.HasLimit() || goods.surplusCount > 0;
    ShowPrice(SingleItem(goods.row->cost), priceIcon, price);
  }

 private:
  void Open() {
    if (goods_.HasLimit() && goods_.surplusCount <= 0) return;
    OpenScreen(Screens::ActivityShopInfoPopView{.goods = &goods_});
  }

  ActivityShopItemData goods_;
  std::unique_ptr<Item> item_;
};
REGISTER_COMPONENT(ItemShopActivityNode);

class ItemShopActivity final : public BannerPanel {
 public:
  Picture moneyPlate{*this, "moneyPlate", "Ui|pill"};
  Picture moneyIcon{*this, "moneyIcon"};
  Text money{*this, "money"};
  Button more{*this, "more", " ", &ItemShopActivity::ShowSources};
  Picture plus{*this, "more/plus", "Ui|plus"};
  GridList<ItemShopActivityNode> goods{*this, "goods", {290, 350}, 18};

 private:
  int Currency() const { return Int(Row().uiParam); }

  void Renew() override {
    ShowBanner(Row().activityAdInfo, Row().activityInfo);
    const auto currency = ConfigUtility::GetItemData(Currency());
    moneyIcon.Set(GetApp().assets.LoadSprite(currency->iconPath));
    money.Set(std::to_string(User().items.GetItemNum(Currency())));

    std::vector<ActivityShopItemData> all;
    const auto data = PageData<ItemShopActivityJson>();
    for (const ShopitemseventData& row : GetConfigDic<ShopitemseventData>()) {
      if (row.groupId != Id()) continue;
      ActivityShopItemData& entry = all.emplace_back(ActivityShopItemData{&row, Id(), row.buyLimit});
      for (const auto& bought : data.allShopItemBuyCount) {
        if (bought.tplId == row.id && entry.HasLimit()) entry.surplusCount -= bought.count;
      }
    }
    // A place whose number no row has stays empty.
    slots_.assign(all.size(), {});
    for (std::size_t i = 0; i < slots_.size(); ++i) {
      const auto found = std::ranges::find_if(all, [i](const auto& entry) { return entry.row->sort == int(i) + 1; });
      if (found != all.end()) slots_[i] = *found;
    }
    goods.centred = true;
    goods.Renew(static_cast<int>(slots_.size()), [this](ItemShopActivityNode& node, int i) {
      const ActivityShopItemData& entry = slots_[static_cast<std::size_t>(i)];
      node.GetObject().SetActive(bool(entry.row));
      if (entry.row) node.InitItem(entry);
    });
  }

  void ShowSources() {
    Item currency(Currency(), static_cast<std::uint64_t>(User().items.GetItemNum(Currency())));
    ShowItemTip(currency);
  }

  std::vector<ActivityShopItemData> slots_;
};
REGISTER_COMPONENT(ItemShopActivity);
