#include <algorithm>
#include <vector>

#include "config/tables/shopitemsevent.h"
#include "core/common/screens/activityshopinfopopview.h"
#include "engine/app.h"
#include "net/activity_purchases.h"
#include "net/commands/shop.h"
#include "net/messages/shop.pb.h"
#include "player/user_info_manager.h"
#include "ui/activity/activity_panel.h"
#include "ui/framework/lists.h"
#include "ui/rewards/rewards.h"
#include "ui/shop/goods.h"

// A shop that takes a currency of its event.

class ActivityShopInfoPopView final : public GoodsPopView {
 private:
  void Buy(const Goods& goods, std::uint32_t number) override {
    BuyActivityShopItemsRequest request;
    request.set_tplid(goods.shop);
    request.set_goodsid(goods.id);
    request.set_count(number);
    SendHearingRefusals<BuyActivityShopItems>(std::move(request), &ActivityShopInfoPopView::OnBought);
  }
  void OnBought(const BuyActivityShopItemsResponse& reply) {
    if (IsSold(reply.result())) ShowRewardList(reply.reward());
  }
};
REGISTER_VIEW(ActivityShopInfoPopView);

class ItemShopActivity final : public BannerPanel {
 public:
  Picture moneyPlate{*this, "moneyPlate", "Ui|pill"};
  Picture moneyIcon{*this, "moneyIcon"};
  Text money{*this, "money"};
  Button more{*this, "more", " ", &ItemShopActivity::ShowSources};
  Picture plus{*this, "more/plus", "Ui|plus"};
  GridList<GoodsCell> goods{*this, "goods", GoodsCell::kSize, 18};

 private:
  int Currency() const { return Int(Row().uiParam); }

  void Renew() override {
    ShowBanner(Row().activityAdInfo, Row().activityInfo);
    const auto currency = ConfigUtility::GetItemData(Currency());
    moneyIcon.Set(GetApp().assets.LoadSprite(currency->iconPath));
    money.Set(std::to_string(User().items.GetItemNum(Currency())));
    slots_ = InTheirPlaces();
    goods.growth = 1.5f;
    goods.Renew(static_cast<int>(slots_.size()), [this](GoodsCell& cell, int i) {
      const Goods& entry = slots_[i];
      cell.GetObject().SetActive(entry.id != 0);
      if (entry.id != 0) cell.InitItem(entry);
    });
  }

  // A place whose number no row has stays empty.
  std::vector<Goods> InTheirPlaces() const {
    std::vector<const ShopitemseventData*> rows;
    for (const ShopitemseventData& row : GetConfigDic<ShopitemseventData>()) {
      if (row.groupId == Id()) rows.push_back(&row);
    }
    const auto page = PageData<ItemShopActivityJson>();
    std::vector<Goods> places(rows.size());
    for (std::size_t i = 0; i < places.size(); ++i) {
      const auto found = std::ranges::find(rows, static_cast<int>(i) + 1, &ShopitemseventData::sort);
      if (found != rows.end()) places[i] = GoodsOf(**found, page);
    }
    return places;
  }
  Goods GoodsOf(const ShopitemseventData& row, const ItemShopActivityJson& page) const {
    Goods goods{.id = row.id,
                .shop = Id(),
                .item = row.rewardShow,
                .cost = row.cost,
                .buyLimit = row.buyLimit,
                .left = row.buyLimit,
                .guardianLv = row.guardianLv,
                .counter = Screens::ActivityShopInfoPopView::kType};
    for (const auto& bought : page.allShopItemBuyCount) {
      if (bought.tplId == row.id) goods.left -= bought.count;
    }
    return goods;
  }

  void ShowSources() {
    Item currency(Currency(), static_cast<std::uint64_t>(User().items.GetItemNum(Currency())));
    ShowItemTip(currency);
  }

  std::vector<Goods> slots_;
};
REGISTER_COMPONENT(ItemShopActivity);
