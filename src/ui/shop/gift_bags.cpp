#include <algorithm>

#include "base/messages/shopviewmsg.h"
#include "config/arguments.h"
#include "config/rules/gift_bags.h"
#include "config/tables/groupshopbagtab.h"
#include "config/tables/item.h"
#include "config/tables/rechargegoods.h"
#include "config/text_reference.h"
#include "config/texts/picture.h"
#include "config/texts/shopinfo.h"
#include "core/common/screens/groupshopbagmanypopview.h"
#include "core/common/screens/groupshopbagsinglepopview.h"
#include "core/common/time_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/shop.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/login/pay.h"
#include "ui/parts/free_by_advert.h"
#include "ui/parts/time_left.h"
#include "ui/rewards/rewards.h"
#include "ui/shop/price.h"
#include "ui/shop/shop_panels.h"

namespace {
using namespace ShopBag;

bool IsForDays(const GroupshopbagData& row) { return row.refreshType == kForDays && row.shopBagType == kManyDays; }
bool ComesAnew(const GiftBag& bag) { return bag.row->refreshType == kEachDay || bag.row->refreshType == kEachWeek; }
TimeSpan LeftOf(const GiftBag& bag) { return {bag.until - TimeManager::Instance().GetCurrentTime()}; }
bool IsLocked(const GiftBag& bag) { return User().guardianData.guardianLevel < bag.row->guardianLv; }

std::string TimeText(const GiftBag& bag) {
  static const TimeLeftRow kRows[] = {{TimeSpan::Of(99, 0, 0, 1), Lang::ShopInfo::LongTerm},
                                      {kDay, Lang::ShopInfo::ResetsInDays},
                                      {kHour, Lang::ShopInfo::ResetsInHours},
                                      {kMinute, Lang::ShopInfo::ResetsInMinutes},
                                      {kSecond, Lang::ShopInfo::ResetsInSeconds}};
  const TimeSpan left = LeftOf(bag);
  if (ComesAnew(bag)) return TimeLeftText(left, kRows);
  if (!bag.IsRunning()) return {};
  if (left < kSecond) return Lang::ShopInfo::LastDay;
  return Format(Lang::ShopInfo::DaysLeft.Get(), left.Days() + (left.Hours() > 4));
}

std::string MoneyText(const GroupshopbagData& row) {
  return std::string(Utility::GetLangValueByLine(ConfigUtility::GetRechargegoodsData(Int(row.costArg))->moneyText));
}

// The price on a button: a word, or an item and how many.
void ShowCost(const GroupshopbagData& row, Button& buy, Picture& icon, Text& count) {
  const bool isItems = row.costType == kItems;
  icon.Show(isItems);
  count.Show(isItems);
  buy.SetText(isItems ? " " : row.costType == kMoney ? MoneyText(row) : std::string(Lang::ShopInfo::Free));
  if (isItems) ShowPrice(SingleItem(row.costArg), icon, count);
}
}  // namespace

bool GiftBag::IsRunning() const { return IsForDays(*row) && left < row->buyLimit; }

void GiftBagCell::InitItem(const GiftBag& bag) {
  bag_ = bag;
  const GroupshopbagData& row = *bag.row;
  const bool isLocked = IsLocked(bag);
  GetObject().name = "bag" + std::to_string(row.id);
  name.Set(Utility::GetLangValueByLine(row.name));
  icon.Set(GetApp().assets.LoadSprite(row.picPath));
  noAdverts.Show(Int(Arg(GameArg::kAdvertFreeMonthCard)) == row.id);
  noAdverts.Set(GetApp().assets.LoadSprite(Lang::Picture::ShopNoAdvert.Get()));
  soldOut.Set(GetApp().assets.LoadSprite(Lang::Picture::ShopSoldOut.Get()));
  lock.Show(isLocked);
  lockText.Show(isLocked);
  lockText.Set(Format(Lang::ShopInfo::GuardianLevel.Get(), row.guardianLv));
  time.Set({});
  left.Set(isLocked || row.buyLimit < 1 ? std::string() : Format(Lang::ShopInfo::Stock.Get(), bag.left, row.buyLimit));
  ShowTime();
  soldOut.Show(!isLocked && bag.IsSoldOut() && !bag.IsRunning());
  buy.Show(!isLocked && !bag.IsSoldOut());
  ShowCost(row, buy, priceIcon, price);
  Kit::SetLook(*buy, row.costType == kFree ? Kit::Look::Accent : Kit::Look::Normal);
  // What it holds can be looked up when it is sold out, too.
  GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) { Open(); };
}

// The days of a bought one take the place of its stock.
void GiftBagCell::ShowTime() {
  if (!IsLocked(bag_)) (bag_.IsRunning() ? left : time).Set(TimeText(bag_));
}

void GiftBagCell::Open() {
  if (IsLocked(bag_)) return ScreenManager::Instance().ShowTip(Lang::ShopInfo::LevelTooLow.Get());
  if (bag_.row->shopBagType == kSingle) OpenScreen(Screens::GroupShopBagSinglePopView{.bag = &bag_});
  if (bag_.row->shopBagType == kManyDays) OpenScreen(Screens::GroupShopBagManyPopView{.bag = &bag_});
}
REGISTER_COMPONENT(GiftBagCell);

void GiftPanel::Begin() {
  std::vector<std::string> names;
  for (const GroupshopbagtabData& tab : GetConfigDic<GroupshopbagtabData>()) {
    names.emplace_back(Utility::GetLangValueByLine(tab.name));
  }
  tabs->InitTabGroup(names, 0);
}

void GiftPanel::Keep(std::vector<GiftBag> bags) {
  bags_ = std::move(bags);
  RenewSoon();
}

void GiftPanel::OnTab(int) {
  bags->ShowStart();
  RenewSoon();
}

// The first tab has all of them.
void GiftPanel::Renew() {
  const int tab = tabs->Selected();
  shown_.clear();
  for (const GiftBag& bag : bags_) {
    if (tab == 0 || bag.row->tabNode == tab) shown_.push_back(bag);
  }
  bags.Renew(static_cast<int>(shown_.size()), [this](GiftBagCell& cell, int i) { cell.InitItem(shown_[i]); });
}

// Filling the list anew each second would take the cells from below the player's finger.
void GiftPanel::ShowTimeLeft() {
  for (GiftBagCell* cell : bags.GetObject().GetInChildren<GiftBagCell>()) cell->ShowTime();
}

bool GiftPanel::IsSomethingOver() const {
  return std::ranges::any_of(
      shown_, [](const GiftBag& bag) { return ComesAnew(bag) && !IsLocked(bag) && LeftOf(bag) <= TimeSpan(); });
}
REGISTER_COMPONENT(GiftPanel);

// ---------------------------------------------------------------------------------------------------------------------

// What a gift bag holds, and the way to get it.
class GiftBagPopView : public View {
 public:
  Text title{*this, "title"};
  Button close{*this, "close", &GiftBagPopView::HideView};
  Picture icon{*this, "icon"};
  Text left{*this, "left"};
  Text atOnceLabel{*this, "atOnceLabel", Lang::ShopInfo::Instant};
  ItemCells atOnce{*this, "atOnce"};
  Button buy{*this, "buy", " ", &GiftBagPopView::OnBuy};
  Picture priceIcon{*this, "buy/priceIcon"};
  Text price{*this, "buy/price"};

  void BeginShow(const Args& args) override {
    const Screens::GroupShopBagSinglePopView opened = args;  // or GroupShopBagManyPopView: they open with the same
    bag_ = *opened.bag;
    title.Set(Utility::GetLangValueByLine(Row().name));
    icon.Set(GetApp().assets.LoadSprite(Row().picPath));
    const std::string stock =
        Row().buyLimit < 1 ? std::string() : Format(Lang::ShopInfo::Stock.Get(), bag_.left, Row().buyLimit);
    left.Set(bag_.IsRunning() ? TimeText(bag_) : stock);
    buy.Show(!bag_.IsRunning() || !bag_.IsSoldOut());
    atOnce.ShowItems(Row().rewardShow);
    moneyTopInfo_ = Row().costType == kItems ? MoneyFor(SingleItem(Row().costArg)) : MoneyTopInfo();
    ShowEconomy();
  }
  void Renew() override {
    ShowCost(Row(), buy, priceIcon, price);
    Kit::SetLook(*buy, bag_.IsSoldOut() ? Kit::Look::Normal : Kit::Look::Accent);
    if (!bag_.IsSoldOut()) return;
    buy.SetText(Lang::ShopInfo::SoldOut.Get());
    for (Widget* part : std::initializer_list<Widget*>{&priceIcon, &price}) part->Show(false);
  }

 protected:
  const GroupshopbagData& Row() const { return *bag_.row; }

  bool RefuseSoldOut() {
    if (bag_.IsSoldOut()) ScreenManager::Instance().ShowTip(Lang::ShopInfo::NoPurchasesLeft.Get());
    return bag_.IsSoldOut();
  }

  void SendBuy() {
    BuyGroupShopRequest request;
    request.set_tplid(static_cast<std::uint32_t>(Row().id));
    request.set_paysdk(static_cast<std::uint32_t>(SdkInterface::Instance().GetPayLogicId()));
    Send<BuyGroupShop>(std::move(request), &GiftBagPopView::OnReply);
  }

  GiftBag bag_;

 private:
  void OnBuy() {
    if (RefuseSoldOut()) return;
    if (Row().costType != kItems) return SendBuy();
    const ItemCount cost = SingleItem(Row().costArg);
    if (!User().items.Has(cost)) {
      ScreenManager::Instance().ShowTip(Lang::ShopInfo::NotEnoughItems.Get());
      Item lacking(cost.item, static_cast<std::uint64_t>(cost.count));
      return ShowItemTip(lacking);
    }
    const auto item = ConfigUtility::GetItemData(cost.item);
    const std::string words = Format("{0} ×{1}", Utility::GetLangValueByLine(item->nameTextPath), cost.count);
    ScreenManager::Instance().ShowDialog(
        Format(Lang::ShopInfo::BuyFor.Get(), words, Utility::GetLangValueByLine(Row().name)), [self = Weak(this)] {
          if (self) self->SendBuy();
        });
  }

  void OnReply(const BuyGroupShopResponse& reply) {
    if (reply.costtype() != kMoney || reply.param().empty()) {
      HideView();
      return ShowWon(RewardItems{GetRewardItems(Row().rewardShow)});
    }
    Pay::Instance().StartPayWithParam(reply.param(), [self = Weak(this), id = Row().id](const Purchased& purchased) {
      if (self && self->Row().id == id) self->HideView();  // the player may look at another bag by now
      ShowWon(ItemsOf(purchased));
    });
  }

  static void ShowWon(const RewardItems& won) {
    Tell(ShopViewMsg::UpdateShopInfo());
    ShowRewardList(won);
  }
};

class GroupShopBagSinglePopView final : public GiftBagPopView {
 public:
  FreeByAdvert free{*this, "free", Lang::ShopInfo::Free, &GroupShopBagSinglePopView::SendBuy,
                    FreeByAdvert::Otherwise::Free};

  void BeginShow(const Args& args) override {
    GiftBagPopView::BeginShow(args);
    free.isWorthIt = [this] { return !RefuseSoldOut(); };
    free.Show(Row().costType == kFree && !bag_.IsSoldOut());
    buy.Show(!free.Shown());
  }
};
REGISTER_VIEW(GroupShopBagSinglePopView);

class GroupShopBagManyPopView final : public GiftBagPopView {
 public:
  Text dailyLabel{*this, "dailyLabel", Lang::ShopInfo::EveryDay};
  ItemCells daily{*this, "daily"};
  Text totalLabel{*this, "totalLabel", Lang::ShopInfo::InTotal};
  ItemCells total{*this, "total"};

  void BeginShow(const Args& args) override {
    GiftBagPopView::BeginShow(args);
    daily.ShowItems(Row().timesReward);
    std::vector<ItemCount> all;  // in the order of the two lists above
    const auto add = [&all](int item, std::int64_t count) {
      const auto known = std::ranges::find(all, item, &ItemCount::item);
      known == all.end() ? all.push_back({item, count}) : void(known->count += count);
    };
    for (const auto& [item, count] : ItemList(Row().rewardShow)) add(item, count);
    for (const auto& [item, count] : ItemList(Row().timesReward)) add(item, count * Row().typeArg);
    total.ShowItems(all);
  }
};
REGISTER_VIEW(GroupShopBagManyPopView);
