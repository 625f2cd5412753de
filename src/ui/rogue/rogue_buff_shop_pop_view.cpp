#include "base/messages/battleviewmsg.h"
#include "battle/view/event_icon.h"
#include "config/tables/npcshop.h"
#include "config/tables/randombuffbasic.h"
#include "config/tables/smallshop.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "config/texts/chapter.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/free_by_advert.h"
#include "ui/parts/value_text.h"
#include "ui/rogue/run_pop.h"
#include "ui/rogue/run_texts.h"

// One thing that a shop of a run sells, or buys.
class RogueBuffShopPopItem final : public UiPart {
 public:
  static constexpr float kHeight = 148;

  Picture card{*this, "card", "Ui|card"};
  Picture icon{*this, "icon"};
  Text title{*this, "title"};
  Text content{*this, "content"};
  Button buy{*this, "buy", " ", &RogueBuffShopPopItem::Buy};
  Text action{*this, "buy/action"};
  Picture coupon{*this, "buy/coupon", "RunIcon|coupon"};
  Text price{*this, "buy/price"};
  Text soldOut{*this, "soldOut", Lang::Chapter::SoldOut};

  std::function<void()> onBuy;

  void Show(const RunCard& goods, RogueShopType shop, int coupons);

 private:
  void Buy() {
    if (onBuy) onBuy();
  }
};
REGISTER_COMPONENT(RogueBuffShopPopItem);

void RogueBuffShopPopItem::Show(const RunCard& goods, RogueShopType shop, int coupons) {
  const auto show = [this](std::string_view sprite, std::string_view name, std::string_view text) {
    icon.Set(GetApp().assets.LoadSprite(std::string(sprite)));
    title.Set(name);
    content.Set(text);
  };
  const bool isSale = shop == RogueShopType::SELL_SHOP;
  if (isSale) {
    const auto row = ConfigUtility::GetRandombuffbasicData(goods.id);
    const std::string name = row ? std::string(Utility::GetLangValueByLine(row->name)) : "";
    show(row ? row->icon : "", Format(Lang::BattlePve::QualityOneName[goods.quality - 1].Get(), name),
         BlessingText(goods.id, goods.quality, goods.level));
  } else if (shop == RogueShopType::SMALL_SHOP) {
    const auto row = GetConfigDic<SmallshopData>().Find(goods.id);
    if (row) show(row->icon, Utility::GetLangValueByLine(row->name), Utility::GetLangValueByLine(row->info));
  } else {
    const auto row = GetConfigDic<NpcshopData>().Find(goods.id);
    show(EventIcon(RogueEventType(goods.event.type), WriteJson(goods.event.data)),
         row ? Utility::GetLangValueByLine(row->name) : "", row ? Utility::GetLangValueByLine(row->info) : "");
  }
  action.Set((isSale ? Lang::BattlePve::Sell : Lang::BattlePve::Buy).Get());
  price.Set(std::to_string(goods.price));
  price->color = isSale || coupons >= goods.price ? Kit::kBright : UiConfig::kLoss;
  buy.Show(!goods.isSold);
  soldOut.Show(goods.isSold);
}

// ---------------------------------------------------------------------------------------------------------------------

// The shops of a run: the great one, whose goods are events; the travelling trader; the stand that buys blessings back.
// All of them count in coupons. RunEvents has the offer.
class RogueBuffShopPopView final : public OfferPop {
 public:
  Text title{*this, "title"};
  Button closeBtn{*this, "close", &RogueBuffShopPopView::Leave};
  Picture purse{*this, "purse", "Ui|pill"};
  Picture coupon{*this, "purse/icon", "RunIcon|coupon"};
  ValueText coupons{*this, "purse/count"};
  Text info{*this, "info"};
  RowList<RogueBuffShopPopItem> goods{*this, "goods", RogueBuffShopPopItem::kHeight};
  FreeByAdvert adBtn{*this, "adBtn", Lang::Chapter::AdRefresh, &RogueBuffShopPopView::DealAgain};
  On paid{*this, BattleViewMsg::RogueInfoUpdate::kId, &RogueBuffShopPopView::OnPaid};

  void Renew() override;

 private:
  void ShowOffer() override;
  static int Coupons();
  void OnPaid() { RenewSoon(); }  // in the battle, whose changes the player's state doesn't count
  void Trade(int place);
};
REGISTER_VIEW(RogueBuffShopPopView);

int RogueBuffShopPopView::Coupons() {
  const Battle* battle = BattleManager::Instance().battle();
  return battle && battle->data.run.info ? int(battle->data.run.info->coupon) : 0;
}

void RogueBuffShopPopView::ShowOffer() {
  const RunOffer* offer = Offer();
  const bool isSale = offer->shop == RogueShopType::SELL_SHOP;
  title.Set((isSale                                     ? Lang::BattlePve::SellShopTitle
             : offer->shop == RogueShopType::SMALL_SHOP ? Lang::BattlePve::SmallShopTitle
                                                        : Lang::BattlePve::RogueShopTitle)
                .Get());
  info.Set((isSale ? Lang::BattlePve::SellHint : Lang::BattlePve::BuyHint).Get());
  coupons.SetValue(Coupons());
  goods.emptyText = isSale ? Lang::BattlePve::NoBlessings.Get() : "";
}

void RogueBuffShopPopView::Renew() {
  const RunOffer* offer = Offer();
  if (!offer) return;
  coupons.CountTo(Coupons());
  adBtn.Show(offer->resetsLeft > 0);
  goods.Renew(int(offer->cards.size()), [this](RogueBuffShopPopItem& row, int i) {
    const RunOffer* shop = Offer();
    if (!shop || i >= int(shop->cards.size())) return;
    row.Show(shop->cards[i], shop->shop, Coupons());
    row.onBuy = [this, i] { Trade(i); };
  });
}

void RogueBuffShopPopView::Trade(int place) {
  const RunOffer* offer = Offer();
  if (!offer) return;
  const auto trade = [view = Weak(this), place] {
    if (view) view->Choose(place);
  };
  if (offer->shop != RogueShopType::SELL_SHOP) return trade();
  ScreenManager::Instance().ShowDialog(Lang::BattlePve::SellConfirm.Get(), trade);
}
