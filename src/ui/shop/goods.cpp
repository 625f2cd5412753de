#include "ui/shop/goods.h"

#include "base/messages/shopviewmsg.h"
#include "config/tables/shopitemsbasic.h"
#include "config/texts/shopinfo.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/shop.h"
#include "player/user_info_manager.h"
#include "ui/parts/time_left.h"
#include "ui/rewards/rewards.h"
#include "ui/shop/shop_panels.h"

namespace {
bool IsLocked(const Goods& goods) { return User().guardianData.guardianLevel < goods.guardianLv; }
}  // namespace

std::unique_ptr<Item> SoldItem(const Goods& goods) {
  const ItemCount sold = SingleItem(goods.item);
  return std::make_unique<Item>(sold.item, static_cast<std::uint64_t>(sold.count));
}

std::string LeftText(const Goods& goods) {
  return goods.HasLimit() ? Format(Lang::ShopInfo::Stock.Get(), goods.left, goods.buyLimit) : std::string();
}

void ShowWhereToGet(const ItemCount& price) {
  Item lacking(price.item, static_cast<std::uint64_t>(price.count));
  ShowItemTip(lacking);
}

void ShowTimeOfGoods(Text& countdown, TimeSpan left) {
  static const TimeLeftRow kRows[] = {{TimeSpan::Of(99, 0, 0, 1), Lang::ShopInfo::NoTimeLimit},
                                      {kDay, Lang::ShopInfo::RefreshInDays},
                                      {kHour, Lang::ShopInfo::RefreshInHours},
                                      {kMinute, Lang::ShopInfo::RefreshInMinutes},
                                      {kSecond, Lang::ShopInfo::RefreshInSeconds}};
  if (left.seconds > 0) countdown.Set(TimeLeftText(left, kRows));
}

class ShopInfoPopView final : public GoodsPopView {
 private:
  void Buy(const Goods& goods, std::uint32_t number) override {
    BuyShopItemRequest request;
    request.set_shopid(static_cast<std::uint32_t>(goods.shop));
    request.set_shopitemid(static_cast<std::uint32_t>(goods.id));
    request.set_count(number);
    SendHearingRefusals<BuyShopItem>(std::move(request), &ShopInfoPopView::OnBought);
  }
  void OnBought(const BuyShopItemResponse& reply) {
    if (!IsSold(reply.result())) return;
    Messages::AllReward all;
    for (const Messages::AllReward& reward : reply.rewardlist()) all.MergeFrom(reward);
    Tell(ShopViewMsg::UpdateShopInfo());
    RevealRewards(all);
  }
};
REGISTER_VIEW(ShopInfoPopView);

// ---------------------------------------------------------------------------------------------------------------------

void GoodsCell::InitItem(const Goods& goods) {
  goods_ = goods;
  GetObject().name = "goods" + std::to_string(goods.id);
  item_ = SoldItem(goods);
  item.Set(*item_);
  name.Set(Utility::GetLangValueByLine(item_->tplConfig->nameTextPath));
  left.Set(LeftText(goods));
  for (Widget* part : std::initializer_list<Widget*>{&lock, &lockText}) part->Show(IsLocked(goods));
  for (Widget* part : std::initializer_list<Widget*>{&left, &buy}) part->Show(!IsLocked(goods));
  lockText.Set(Format(Lang::ShopInfo::GuardianLevel.Get(), goods.guardianLv));
  ShowPrice(SingleItem(goods.cost), priceIcon, price);
  GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) { Open(); };
}

void GoodsCell::Open() {
  if (IsLocked(goods_)) return ScreenManager::Instance().ShowTip(Lang::ShopInfo::LevelTooLow.Get());
  if (goods_.HasLimit() && goods_.left <= 0)
    return ScreenManager::Instance().ShowTip(Lang::ShopInfo::NoPurchasesLeft.Get());
  OpenScreen(goods_.counter, &std::as_const(goods_));
}
REGISTER_COMPONENT(GoodsCell);

void GoodsPanel::ShowShop(const Messages::Shop& shop) {
  goods_.clear();
  for (const Messages::ShopItem& record : shop.shopitems()) {
    const auto row = GetConfigDic<ShopitemsbasicData>().Find(static_cast<int>(record.tplid()));
    if (!row) continue;
    goods_.push_back({.id = row->id,
                      .shop = static_cast<int>(shop.tplid()),
                      .item = row->rewardShow,
                      .cost = row->cost,
                      .buyLimit = row->buyLimit,
                      .left = std::int64_t{row->buyLimit} - record.sellcount(),
                      .guardianLv = row->guardianLv});
  }
  goods.Renew(static_cast<int>(goods_.size()), [this](GoodsCell& cell, int i) { cell.InitItem(goods_[i]); });
}

REGISTER_COMPONENT(GoodsPanel);
