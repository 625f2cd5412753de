#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "config/arguments.h"
#include "config/text_reference.h"
#include "config/texts/shopinfo.h"
#include "core/common/date_time.h"
#include "core/common/screens/shopinfopopview.h"
#include "net/protocol/protocol_manager.h"
#include "net/result_codes.h"
#include "ui/framework/view.h"
#include "ui/parts/count_chooser.h"
#include "ui/parts/item_cells.h"
#include "ui/shop/price.h"

// Goods for items, in whatever shop: their cells, and the pop-up in which the player says how many.

struct Goods {
  int id = 0;                                          // of the row of its table
  int shop = 0;                                        // its number
  std::string_view item{}, cost{};                     // cells of the row
  int buyLimit = 0;                                    // 0: there is none
  std::int64_t left = 0;                               // that may still be bought, where there is one
  int guardianLv = 0;                                  // that it asks for
  ViewType counter = Screens::ShopInfoPopView::kType;  // the screen that sells it

  bool HasLimit() const { return buyLimit > 0; }
};

class GoodsCell final : public UiPart {
 public:
  static constexpr Vec2f kSize{290, 350};
  static constexpr std::string_view kCard = "card";

  Text name{*this, "name"};
  ItemCell item{*this, "item"};
  Text left{*this, "left"};
  Button buy{*this, "buy", " ", &GoodsCell::Open};
  Picture priceIcon{*this, "buy/priceIcon"};
  Text price{*this, "buy/price"};
  Picture lock{*this, "lock", "Ui|lock"};
  Text lockText{*this, "lockText"};

  void InitItem(const Goods& goods);

 private:
  void Open();

  Goods goods_;
  std::unique_ptr<Item> item_;
};

void ShowTimeOfGoods(Text& countdown, TimeSpan left);  // until there are others
std::unique_ptr<Item> SoldItem(const Goods& goods);
std::string LeftText(const Goods& goods);  // empty without a limit
void ShowWhereToGet(const ItemCount& price);

// Buys some of one thing.
class GoodsPopView : public View {
 public:
  Text title{*this, "title"};
  Button close{*this, "close", &GoodsPopView::HideView};
  ItemCell item{*this, "item"};
  Text info{*this, "info"};
  Text left{*this, "left"};
  CountChooser count{*this, "count", &GoodsPopView::OnCount};
  Button buy{*this, "buy", Lang::ShopInfo::Buy, &GoodsPopView::OnClickBuy};
  Picture plate{*this, "buy/plate", "Ui|pill"};  // gold coins would be lost on gold
  Picture priceIcon{*this, "buy/priceIcon"};
  Text price{*this, "buy/price"};

  void BeginShow(const Args& args) override {
    const Screens::ShopInfoPopView opened = args;  // the other counters open with the same
    goods_ = *opened.goods;
    item_ = SoldItem(goods_);
    item.Set(*item_);
    title.Set(Utility::GetLangValueByLine(item_->tplConfig->nameTextPath));
    info.Set(Utility::GetLangValueByLine(item_->tplConfig->infoTextPath));
    left.Set(LeftText(goods_));
    count->Choose(1, goods_.HasLimit() ? goods_.left : Int(Arg(GameArg::kShopItemMaxTimes)));
    moneyTopInfo_ = MoneyFor(SingleItem(goods_.cost));
    ShowEconomy();
  }
  void Renew() override {
    ItemCount cost = SingleItem(goods_.cost);
    cost.count *= count->Value();
    ShowPrice(cost, priceIcon, price);
  }

 protected:
  virtual void Buy(const Goods& goods, std::uint32_t number) = 0;
  // True where it was granted; then the pop-up closes. Who lacks the money learns where to get more of it.
  bool IsSold(std::uint32_t result) {
    if (ProtocolManager::Instance().ProcessResultCode(result)) {
      HideView();
      return true;
    }
    if (result == ERR_ITEM_INSUFFICIENT) ShowWhereToGet(SingleItem(goods_.cost));
    return false;
  }

 private:
  std::string_view LayoutName() const override { return "ShopInfoPopView"; }
  void OnCount(std::int64_t) { RenewSoon(); }
  void OnClickBuy() { Buy(goods_, static_cast<std::uint32_t>(count->Value())); }

  Goods goods_;
  std::unique_ptr<Item> item_;
};
