#include <algorithm>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/dailystamina.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/vip.h"
#include "config/text_reference.h"
#include "config/texts/gachainfo.h"
#include "config/texts/lobby.h"
#include "config/texts/login.h"
#include "config/texts/shopinfo.h"
#include "core/common/screens/shopview.h"
#include "core/common/screens/vipview.h"
#include "core/common/time_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/shop.h"
#include "net/commands/task.h"
#include "net/messages/shop.pb.h"
#include "net/messages/task.pb.h"
#include "player/user_info_manager.h"
#include "ui/parts/count_chooser.h"
#include "ui/parts/free_by_advert.h"
#include "ui/parts/props_tip_view.h"
#include "ui/parts/value_text.h"
#include "ui/shop/price.h"

// What the plus buttons of the money bar lead to: summon points and energy.

// Diamonds become summon points. Below it stand the other ways to get some.
class CurrencyExchangeView final : public View {
 public:
  Text title{*this, "title", Lang::GachaInfo::ExchangeTitle};
  Button back{*this, "back", &CurrencyExchangeView::HideView};
  Text info{*this, "info"};
  CountChooser count{*this, "count", &CurrencyExchangeView::ShowYield};
  Button exchange{*this, "exchange", Lang::GachaInfo::ExchangeButton, &CurrencyExchangeView::Exchange};
  Text waysLabel{*this, "waysLabel", Lang::GachaInfo::ExchangeSources};
  RowList<NavigationItem> ways{*this, "ways"};

  void BeginShow(const Args&) override {
    count->Choose((Most() + 1) / 2, Most());
    const IntList production(Arg(GachaArg::kPointSources));
    ways.Show(production.size(), [production](NavigationItem& way, int i) { way.InitItem(production[i]); });
  }

  void Renew() override { count->Choose(count->Value(), Most()); }

 private:
  static std::int64_t Most() {  // that a request can name
    return static_cast<std::int64_t>(std::clamp<std::uint64_t>(User().diamond(), 1, UINT32_MAX));
  }
  static std::int64_t PointsFor(std::int64_t diamonds) {
    return static_cast<std::int64_t>(static_cast<double>(diamonds) * Number(Arg(GachaArg::kPointsPerDiamond)));
  }
  void ShowYield(std::int64_t diamonds) {
    info.Set(Format(Lang::GachaInfo::ExchangeInfo.Get(), diamonds, PointsFor(diamonds)));
  }

  void Exchange() {
    if (static_cast<std::int64_t>(User().diamond()) < count->Value()) {
      return ScreenManager::Instance().ShowDialog(
          {.content = Lang::ShopInfo::BuyDiamonds, .yesText = Lang::ShopInfo::Go, .noText = Lang::ShopInfo::Cancel},
          [] { OpenScreen(Screens::ShopView()); });
    }
    const std::int64_t diamonds = count->Value();
    const std::string question = Format(Lang::GachaInfo::BuyPointsContent.Get(), diamonds, PointsFor(diamonds));
    ScreenManager::Instance().ShowDialog({.content = question,
                                          .yesText = Lang::GachaInfo::BuyPointsConfirm,
                                          .titleText = Lang::GachaInfo::ExchangeTitle},
                                         [self = Weak(this), diamonds] {
                                           if (self) self->Buy(diamonds);
                                         });
  }
  void Buy(std::int64_t diamonds) {
    bought_ = PointsFor(diamonds);
    BuyLotteryPointRequest request;
    request.set_money(static_cast<std::uint32_t>(diamonds));
    Send<BuyLotteryPoint>(std::move(request), &CurrencyExchangeView::OnExchanged);
  }
  void OnExchanged() {
    const Item points(kLotteryPointId, static_cast<std::uint64_t>(bought_));
    ScreenManager::Instance().ShowIconTip(Utility::GetLangValueByLine(points.tplConfig->nameTextPath), points);
    HideView();
  }

  std::int64_t bought_ = 0;
};
REGISTER_VIEW(CurrencyExchangeView);

// Energy comes back by itself, and some more can be had every day: first for nothing, then for items.
class BuyPowerPopView final : public View {
 public:
  Text title{*this, "title", Lang::Lobby::BuyEnergy};
  Button back{*this, "back", &BuyPowerPopView::HideView};
  Picture sign{*this, "sign", "ItemIcon|energy"};
  Text gain{*this, "gain"};
  ValueText held{*this, "held"};
  Text recovery{*this, "recovery"};
  Text left{*this, "left"};
  FreeByAdvert free{*this, "free", Lang::Login::FreeEnergy, &BuyPowerPopView::Get, FreeByAdvert::Otherwise::Free};
  Button buy{*this, "buy", Lang::Lobby::BuyEnergy, &BuyPowerPopView::Buy};
  Picture plate{*this, "buy/plate", "Ui|pill"};
  Picture priceIcon{*this, "buy/priceIcon"};
  Text price{*this, "buy/price"};
  Button vip{*this, "vip", Lang::Login::GoVip, &BuyPowerPopView::OpenVip};
  Every tick{*this, 1, &BuyPowerPopView::ShowHeld};

  BuyPowerPopView() { moneyTopInfo_ = {{MoneyType::Diamond}, {true}}; }
  void BeginShow(const Args&) override { held.SetValue(Energy()); }  // counts up what is bought
  void Renew() override;

 private:
  enum { kFree = 1 };

  static std::int64_t Energy() { return static_cast<std::int64_t>(User().power()); }

  int PurchasesLeft() const {
    const auto row = GetConfigDic<VipData>().Find(static_cast<int>(User().playerInfo.vipLevel));
    return row ? std::max(0, row->dailyStamina - static_cast<int>(User().powerBuyCount)) : 0;
  }

  void ShowHeld() {
    const auto level = GetConfigDic<GuardianlevelData>().Find(User().guardianData.guardianLevel);
    const int most = level ? level->apMax : 0;
    held.limit = Format("/{0}", most);
    held.CountTo(Energy());
    recovery.Show(Energy() < most);
    const CellList<std::string_view> rule(Arg(GameArg::kStaminaRecovery));
    const std::int64_t step = std::max<std::int64_t>(Long(rule[1]), 1);
    const std::int64_t since =
        TimeManager::Instance().GetCurrentTime() - static_cast<std::int64_t>(User().playerInfo.powerTime);
    const std::int64_t untilNext = step - (since % step + step) % step;
    recovery.Set(Format(Lang::Login::EnergyRecover.Get(), Format("{0:D2}:{1:D2}", untilNext / 60, untilNext % 60),
                        SingleItem(rule[0]).count));
  }

  void Buy() {
    if (User().items.Has(SingleItem(next_->cost))) return Get();
    ScreenManager::Instance().ShowTip(Lang::ShopInfo::NotEnoughItems.Get());
    Item diamonds(kDiamondId, User().diamond());
    ShowItemTip(diamonds);
  }
  void Get() { Send<GetActionPoint>({}, &BuyPowerPopView::OnGot); }
  void OnGot() {
    User().playerInfo.getPowerTime = static_cast<std::uint64_t>(TimeManager::Instance().GetCurrentTime());
    ++User().powerBuyCount;
    ScreenManager::Instance().ShowTip(Lang::Login::EnergyBoughtTip.Get());
  }
  void OpenVip() {
    OpenScreen(Screens::VipView());
    HideViewSelf();
  }

  Ref<const DailystaminaData> next_;
};

void BuyPowerPopView::Renew() {
  next_ = GetConfigDic<DailystaminaData>().Find(static_cast<int>(User().powerBuyCount) + 1);
  const bool canGet = next_ && PurchasesLeft() > 0;
  const bool canGetVip = static_cast<int>(User().playerInfo.vipLevel) < Int(Arg(GameArg::kMaxVipLv));
  left.Set(Format(Lang::Lobby::EnergyPurchasesLeft.Get(), next_ ? PurchasesLeft() : 0));
  gain.Set(next_ ? Format("+{0}", SingleItem(next_->reward).count) : std::string());
  free.Show(canGet && next_->type == kFree);
  buy.Show(canGet && next_->type != kFree);
  vip.Show(!canGet && canGetVip);
  if (buy.Shown()) ShowPrice(SingleItem(next_->cost), priceIcon, price, true);
  ShowHeld();
}
REGISTER_VIEW(BuyPowerPopView);
