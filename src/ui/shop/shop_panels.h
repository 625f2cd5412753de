#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "config/tables/diamondshop.h"
#include "config/tables/groupshopbag.h"
#include "config/texts/shopinfo.h"
#include "core/common/screens/servantresolveview.h"
#include "net/messages/shop.pb.h"
#include "ui/framework/tab_group.h"
#include "ui/framework/view.h"
#include "ui/parts/item_cells.h"
#include "ui/shop/goods.h"

// The pages of the shop. It keeps what the server told, and hands each page its part.

// --- Goods for items, which are there anew after some time

class GoodsPanel final : public UiPart {
 public:
  Text countdown{*this, "countdown"};
  GridList<GoodsCell> goods{*this, "goods", GoodsCell::kSize, 18};
  Button resolve{*this, "resolve", Lang::ShopInfo::ConvertTitle, &GoodsPanel::OpenResolve};

  void ShowShop(const Messages::Shop& shop);
  void ShowTimeLeft(TimeSpan left) { ShowTimeOfGoods(countdown, left); }

 private:
  void OpenResolve() { OpenScreen(Screens::ServantResolveView()); }

  std::vector<Goods> goods_;
};

// --- Gift bags: free, for items or for money; some bring more on each of the days after

struct GiftBag {
  Ref<const GroupshopbagData> row;
  std::int64_t left = 0;   // the row's limit, which may be 0, less what was bought
  std::int64_t until = 0;  // server seconds when it is there anew, or is over

  bool IsSoldOut() const { return row->buyLimit > 0 && left <= 0; }
  bool IsRunning() const;  // it was bought, and brings something each day
};

class GiftBagCell final : public UiPart {
 public:
  static constexpr std::string_view kCard = "card";

  Text name{*this, "name"};
  Picture icon{*this, "icon"};
  Picture noAdverts{*this, "noAdverts"};
  Text time{*this, "time"};
  Text left{*this, "left"};
  Button buy{*this, "buy", " ", &GiftBagCell::Open};
  Picture priceIcon{*this, "buy/priceIcon"};
  Text price{*this, "buy/price"};
  Picture soldOut{*this, "soldOut"};
  Picture lock{*this, "lock", "Ui|lock"};
  Text lockText{*this, "lockText"};

  void InitItem(const GiftBag& bag);
  void ShowTime();

 private:
  void Open();

  GiftBag bag_;
};

class GiftPanel final : public UiPart {
 public:
  Tabs tabs{*this, "tabs", &GiftPanel::OnTab};
  GridList<GiftBagCell> bags{*this, "bags", {420, 276}, 20};

  void Begin();  // with the first tab
  void Keep(std::vector<GiftBag> bags);
  void Renew() override;
  void ShowTimeLeft();
  bool IsSomethingOver() const;

 private:
  void OnTab(int tab);

  std::vector<GiftBag> bags_, shown_;
};

// --- Diamonds for money. The first purchases of each pack bring some more.

struct DiamondPack {
  Ref<const DiamondshopData> row;
  std::uint32_t bought = 0;  // times so far
};

class RechargeItem final : public UiPart {
 public:
  static constexpr std::string_view kCard = "card";

  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Picture gem{*this, "gem", "Ui|gem"};
  Text diamonds{*this, "diamonds"};
  Picture bonusSign{*this, "bonusSign", "Ui|badge"};
  Text bonus{*this, "bonus"};
  Text left{*this, "left"};
  Button buy{*this, "buy", &RechargeItem::OnBuy};

  void InitItem(const DiamondPack& pack, std::function<void()> onBuy);

 private:
  void OnBuy() { onBuy_(); }

  std::function<void()> onBuy_;
};

class RechargePanel final : public UiPart {
 public:
  GridList<RechargeItem> packs{*this, "packs", {396, 276}, 20};

  void ShowPacks(const Messages::GetShopInfoResponse& reply);

 private:
  void Buy(int pack);

  std::vector<DiamondPack> packs_;
};
