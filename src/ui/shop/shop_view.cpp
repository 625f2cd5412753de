#include <algorithm>
#include <vector>

#include "config/enums/shoptype.h"
#include "config/marks/shop.h"
#include "config/texts/recharge.h"
#include "config/texts/shopinfo.h"
#include "core/common/screens/helppopview.h"
#include "core/common/screens/shopview.h"
#include "core/common/time_manager.h"
#include "net/commands/shop.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/shop/patience.h"
#include "ui/shop/shop_panels.h"

namespace {
constexpr int kChannelWithCancellations = 2;

// What stands behind a tab; goods have a shop of the server, whose number the server knows it by.
struct ShopTab {
  ShopType type;
  LangText name;
  int shop = 0;
};
constexpr ShopTab kTabs[] = {{ShopType::GroupBag, Lang::ShopInfo::GiftShop},
                             {ShopType::Multilayer, Lang::ShopInfo::GeneralShop, 2001},
                             {ShopType::ByTime, Lang::ShopInfo::TimedShop, 1001},
                             {ShopType::RaceShop, Lang::ShopInfo::VersusShop, 3001},
                             {ShopType::Recharge, Lang::ShopInfo::Diamonds}};
}  // namespace

// All that is sold. Argument: the ShopType to begin with, else the gift bags.
class ShopView final : public View {
 public:
  Text title{*this, "title", Lang::ShopInfo::Shop};
  Button back{*this, "back", &ShopView::HideView};
  Tabs tabs{*this, "tabs", &ShopView::OnTab};
  PanelOf<GiftPanel> gifts{*this, "gifts"};
  PanelOf<GoodsPanel> goods{*this, "goods"};
  PanelOf<RechargePanel> diamonds{*this, "diamonds"};
  Text cancellation{*this, "cancellation", Lang::Recharge::UnsubscribeHint};
  Button cancellationNotice{*this, "cancellationNotice", Lang::Recharge::UnsubscribeTitle, &ShopView::OnClickUnsubBtn};
  Every tick{*this, 1, &ShopView::OnTick};

  ShopView() {
    showMode = ViewShowMode::WaitNetwork;
    moneyTopInfo_ = {{MoneyType::Diamond, MoneyType::PsychicCoinA, MoneyType::PsychicCoinB, MoneyType::ArenaResA},
                     {false, true, true, true}};
  }

  void BeginShow(const Args& args) override {
    const Screens::ShopView opened = args;
    first_ = opened.page;
    OpenWith<GetShopInfo>({}, &ShopView::OnShopInfo);
  }
  void OnUncovered() override { AskAgain(); }
  void Renew() override {
    if (Tab* tab = tabs->GetTab(0)) tab->ShowRedPoint(User().RedTip(Marks::Shop));
    if (gifts.Shown()) gifts->Keep(GiftBags());
    if (diamonds.Shown()) diamonds->ShowPacks(reply_);
    if (!goods.Shown()) return;
    goods->ShowShop(ShopOf(tabs->Selected()));
    goods->ShowTimeLeft({TimeLeft(ShopOf(tabs->Selected()))});
  }
  // A way to something leads here from a screen above.
  void UpdateView(const Args& args) override {
    const Screens::ShopView opened = args;
    if (opened.page >= 0) tabs->SwitchToTab(opened.page);
  }

 private:
  void OnShopInfo(const GetShopInfoResponse& reply) {
    Keep(reply);
    std::vector<std::string> names;
    for (const ShopTab& tab : kTabs) names.emplace_back(tab.name.Get());
    tabs->InitTabGroup(names, std::clamp(first_, 0, static_cast<int>(std::size(kTabs)) - 1));
  }

  void OnUpdate(const GetShopInfoResponse& reply) {
    Keep(reply);
    RenewSoon();
  }

  void Keep(const GetShopInfoResponse& reply) {
    patience_.Answered();
    reply_ = reply;
    came_ = TimeManager::Instance().GetCurrentTime();
  }
  void AskAgain() {
    if (GetObject().Active() && patience_.MayAsk()) Send<GetShopInfo>({}, &ShopView::OnUpdate, false);
  }

  void OnTab(int tab) {
    const ShopType type = kTabs[tab].type;
    gifts.Show(type == ShopType::GroupBag);
    goods.Show(kTabs[tab].shop);
    diamonds.Show(type == ShopType::Recharge);
    const bool takesMoney = !goods.Shown();
    const bool canCancel = SdkInterface::Instance().channelId() == kChannelWithCancellations && takesMoney;
    cancellation.Show(canCancel);
    cancellationNotice.Show(canCancel);
    if (gifts.Shown()) gifts->Begin();
    if (diamonds.Shown()) diamonds->packs->ShowStart();
    if (goods.Shown()) goods->goods->ShowStart();
    RenewSoon();
  }

  // Without goods where the server has no such shop.
  Messages::Shop ShopOf(int tab) const {
    for (const Messages::Shop& shop : reply_.shoplist()) {
      if (static_cast<int>(shop.tplid()) == kTabs[tab].shop && !shop.shopitems().empty()) return shop;
    }
    return {};
  }
  std::int64_t TimeLeft(const Messages::Shop& shop) const {
    return came_ + shop.lefttime() - TimeManager::Instance().GetCurrentTime();
  }

  std::vector<GiftBag> GiftBags() const {
    std::vector<GiftBag> bags;
    for (const auto& record : reply_.groupshopitemlist()) {
      const auto row = GetConfigDic<GroupshopbagData>().Find(record.tplid());
      if (row && row->isShow == 1) {
        bags.push_back({row, std::int64_t{row->buyLimit} - record.count(), came_ + record.left_time()});
      }
    }
    return bags;
  }

  void OnTick() {
    patience_.Second();
    if (came_ == 0) return;
    if (gifts.Shown()) gifts->ShowTimeLeft();
    if (goods.Shown()) goods->ShowTimeLeft({TimeLeft(ShopOf(tabs->Selected()))});
    const bool isOver = std::ranges::any_of(reply_.shoplist(), [&](const auto& shop) { return TimeLeft(shop) <= 0; });
    if (isOver || (gifts.Shown() && gifts->IsSomethingOver())) AskAgain();
  }

  void OnClickUnsubBtn() {
    OpenScreen(Screens::HelpPopView{.text = Lang::Recharge::UnsubscribeContent.Get(),
                                    .title = Lang::Recharge::UnsubscribeTitle.Get()});
  }

  int first_ = 0;
  GetShopInfoResponse reply_;
  std::int64_t came_ = 0;  // server seconds
  Patience patience_;
};
REGISTER_VIEW(ShopView);
