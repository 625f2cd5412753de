#include <algorithm>

#include "config/arguments.h"
#include "config/text_reference.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/protocol/protocol_manager.h"
#include "net/result_codes.h"
#include "player/user_info_manager.h"
#include "ui/framework/count_chooser.h"
#include "ui/framework/rewards.h"
#include "ui/framework/time_left.h"
#include "ui/shop/price.h"
#include "ui/shop/shop_panels.h"

namespace {
bool HasLimit(const Goods& goods) { return goods.row->buyLimit > 0; }
bool IsLocked(const Goods& goods) {
  return UserInfoManager::Instance().guardianData.protectorLevel < goods.row->guardianLv;
}
std::string LeftText(const Goods& goods) {
  return HasLimit(goods) ? Format(Lang::Shopinfo(20).Get(), goods.left, goods.row->buyLimit) : std::string();
}
}  // namespace

// Buys some of one thing. Argument: the Goods.
class ShopInfoPopView final : public View<ViewType::ShopInfoPopView> {
 public:
  Text title{*this, "title"};
  Button close{*this, "close", &ShopInfoPopView::HideView};
  ItemCell item{*this, "item"};
  Text info{*this, "info"};
  Text left{*this, "left"};
  CountChooser count{*this, "count", &ShopInfoPopView::OnCount};
  Button buy{*this, "buy", Lang::Shopinfo(9), &ShopInfoPopView::Buy};
  Picture priceIcon{*this, "buy/priceIcon"};
  Text price{*this, "buy/price"};

  void BeginShow(const Args& args) override {
    ViewBase::BeginShow(args);
    goods_ = *args[0].As<const Goods*>();
    const ItemCount sold = SingleItem(goods_.row->rewardShow);
    item_ = std::make_unique<Item>(sold.item, static_cast<std::uint64_t>(sold.count));
    item.Set(*item_);
    title.Set(Utility::GetLangValueByLine(item_->tplConfig->nameTextPath));
    info.Set(Utility::GetLangValueByLine(item_->tplConfig->infoTextPath));
    left.Set(LeftText(goods_));
    count->Choose(1, HasLimit(goods_) ? goods_.left : Int(Arg(GameArg::kShopItemMaxTimes)));
    LoadViewEnd();
  }

 private:
  void OnCount(std::int64_t number) {
    ItemCount cost = SingleItem(goods_.row->cost);
    cost.count *= number;
    ShowPrice(cost, priceIcon, price);
  }

  void Buy() {
    BuyShopItemRequest request;
    request.set_shopid(static_cast<std::uint32_t>(goods_.shop));
    request.set_shopitemid(static_cast<std::uint32_t>(goods_.row->id));
    request.set_count(static_cast<std::uint32_t>(count->Value()));
    SendHearingRefusals<BuyShopItem>(std::move(request), &ShopInfoPopView::OnBought);
  }

  void OnBought(const BuyShopItemResponse& reply) {
    if (!ProtocolManager::Instance().ProcessResultCode(reply.result())) {
      if (reply.result() != ERR_ITEM_INSUFFICIENT) return;
      const ItemCount cost = SingleItem(goods_.row->cost);  // where to get more of it
      Item lacking(cost.item, static_cast<std::uint64_t>(cost.count));
      return ShowItemTip(lacking);
    }
    Messages::AllReward all;
    for (const Messages::AllReward& reward : reply.rewardlist()) all.MergeFrom(reward);
    HideView();
    MessageManager::Instance().Dispatch(MsgType::ShopViewMsg::kUpdateShopInfo);
    RevealRewards(all);
  }

  Goods goods_;
  std::unique_ptr<Item> item_;
};
REGISTER_VIEW(ShopInfoPopView);

// ---------------------------------------------------------------------------------------------------------------------

void GoodsCell::InitItem(const Goods& goods) {
  goods_ = goods;
  GetObject().name = "goods" + std::to_string(goods.row->id);
  const ItemCount sold = SingleItem(goods.row->rewardShow);
  item_ = std::make_unique<Item>(sold.item, static_cast<std::uint64_t>(sold.count));
  item.Set(*item_);
  name.Set(Utility::GetLangValueByLine(item_->tplConfig->nameTextPath));
  left.Set(LeftText(goods));
  for (Widget* part : std::initializer_list<Widget*>{&lock, &lockText}) part->Show(IsLocked(goods));
  for (Widget* part : std::initializer_list<Widget*>{&left, &buy}) part->Show(!IsLocked(goods));
  lockText.Set(Format(Lang::Shopinfo(21).Get(), goods.row->guardianLv));
  ShowPrice(SingleItem(goods.row->cost), priceIcon, price);
  GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) { Open(); };
}

void GoodsCell::Open() {
  if (IsLocked(goods_)) return ScreenManager::Instance().ShowTip(Lang::Shopinfo(45).Get());
  if (HasLimit(goods_) && goods_.left <= 0) return ScreenManager::Instance().ShowTip(Lang::Shopinfo(44).Get());
  MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, ViewType::ShopInfoPopView, nullptr,
                                      &std::as_const(goods_));
}
REGISTER_COMPONENT(GoodsCell);

void GoodsPanel::InitPanel(const Messages::Shop& shop) {
  goods_.clear();
  goods.Show(0, [this](GoodsCell& cell, int i) { cell.InitItem(goods_[static_cast<std::size_t>(i)]); });
  Update(shop);
}

void GoodsPanel::Update(const Messages::Shop& shop) {
  goods_.clear();
  for (const Messages::ShopItem& record : shop.shopitems()) {
    const auto row = GetConfigDic<ShopitemsbasicData>().Find(static_cast<int>(record.tplid()));
    if (row) goods_.push_back({row, static_cast<int>(shop.tplid()), std::int64_t{row->buyLimit} - record.sellcount()});
  }
  goods.Refresh(static_cast<int>(goods_.size()));
}

void GoodsPanel::ShowTimeLeft(std::int64_t seconds) {
  static const TimeLeftRow kRows[] = {{TimeSpan::Of(99, 0, 0, 1), Lang::Shopinfo(56)},
                                      {kDay, Lang::Shopinfo(57)},
                                      {kHour, Lang::Shopinfo(58)},
                                      {kMinute, Lang::Shopinfo(59)},
                                      {kSecond, Lang::Shopinfo(60)}};
  if (seconds > 0) countdown.Set(TimeLeftText({seconds}, kRows));
}
REGISTER_COMPONENT(GoodsPanel);
