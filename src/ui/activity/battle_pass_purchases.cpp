#include <string>
#include <vector>

#include "base/messages/battlepassviewmsg.h"
#include "config/tables/rechargegoods.h"
#include "config/text_reference.h"
#include "config/texts/battlepass.h"
#include "core/screen_manager.h"
#include "net/commands/shop.h"
#include "net/messages/shop.pb.h"
#include "player/changes.h"
#include "player/models/battle_pass.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/login/pay.h"
#include "ui/parts/count_chooser.h"
#include "ui/parts/item_cells.h"

// What the battle pass sells: levels for diamonds, and the pass itself for money.

// Levels that the player would rather pay for, and what they bring.
class BattlePassUpLevelView final : public View {
 public:
  Text title{*this, "title", Lang::BattlePass::BuyLevelsTitle};
  Button back{*this, "back", &BattlePassUpLevelView::HideView};
  Text target{*this, "target"};
  CountChooser count{*this, "count", &BattlePassUpLevelView::OnCount};
  Text hint{*this, "hint", Lang::BattlePass::BuyLevelsHint};
  Text freeLabel{*this, "freeLabel", Lang::BattlePass::FreeTrack};
  ItemCells freeRewards{*this, "free"};
  Text paidLabel{*this, "paidLabel", Lang::BattlePass::PaidTrack};
  ItemCells paidRewards{*this, "paid"};
  Picture payLock{*this, "payLock", "Ui|lock"};
  Button confirm{*this, "confirm", Lang::BattlePass::BuyLevelsConfirm, &BattlePassUpLevelView::Buy};
  Picture diamond{*this, "confirm/diamond", "Ui|gem"};
  Text price{*this, "confirm/price"};

  void BeginShow(const Args&) override { Begin(); }
  void Renew() override {
    const std::int64_t levels = count->Value();
    payLock.Show(!OwnBattlePass().payPlayer);
    const auto from = static_cast<std::int64_t>(OwnBattlePass().passLv), until = from + levels;
    target.Set(Format(Lang::BattlePass::BuyLevelsTarget.Get(), levels, until));
    std::vector<ItemCount> free, paid;
    price_ = 0;
    for (const BattlepasslevelData* row : OwnBattlePass().Levels()) {
      if (row->lv > from && row->lv <= until) {
        AddUp(free, row->freeRewardShow);
        AddUp(paid, row->paidRewardShow);
      }
      if (row->lv >= from && row->lv < until) price_ += SingleItem(row->buyCost).count;
    }
    freeRewards.ShowItems(free);
    paidRewards.ShowItems(paid);
    price.Set(std::to_string(price_));
    price->color = CanPay() ? Color::Hex(0x2b2140) : Color::Hex(0xb3261e);
  }

 private:
  void Begin() {
    if (OwnBattlePass().LevelsLeft() == 0) return HideView();
    count->Choose(1, OwnBattlePass().LevelsLeft());
  }
  void OnCount(std::int64_t) { RenewSoon(); }

  bool CanPay() const { return User().items.Has({kDiamondId, price_}); }

  void Buy() {
    if (!CanPay()) return ScreenManager::Instance().ShowTip(Lang::BattlePass::DiamondsShortTip.Get());
    BattlePassBuyLevelRequest request;
    request.set_newlevel(OwnBattlePass().passLv + static_cast<std::uint32_t>(count->Value()));
    Send<BattlePassBuyLevel>(std::move(request), &BattlePassUpLevelView::OnBought);
  }
  void OnBought(const BattlePassBuyLevelResponse& reply) {
    OwnBattlePass().Raise(reply);
    Begin();
    Tell(BattlePassViewMsg::RefreshPassView());
  }

  std::int64_t price_ = 0;
};
REGISTER_VIEW(BattlePassUpLevelView);

// Sells the pass of the season, with all that it would bring.
class BattlePassBuyView final : public View {
 public:
  Text title{*this, "title", Lang::BattlePass::BuyPassTitle};
  Button back{*this, "back", &BattlePassBuyView::HideView};
  Text atOnceLabel{*this, "atOnceLabel", Lang::BattlePass::BuyPassInstant};
  ItemCells atOnce{*this, "atOnce"};
  Text allLabel{*this, "allLabel", Lang::BattlePass::BuyPassAll};
  ItemCells all{*this, "all"};
  Button buy{*this, "buy", &BattlePassBuyView::Buy};

  void BeginShow(const Args&) override {
    if (!OwnBattlePass().Season()) HideView();
  }
  void Renew() override {
    const auto season = OwnBattlePass().Season();
    const auto goods = GetConfigDic<RechargegoodsData>().Find(season->payGoodsId);
    buy.SetText(OwnBattlePass().payPlayer || !goods ? Lang::BattlePass::PassOwned.Get()
                                                    : Utility::GetLangValueByLine(goods->moneyText));
    std::vector<ItemCount> first, rest;
    AddUp(first, season->payReward);
    for (const BattlepasslevelData* row : OwnBattlePass().Levels()) {
      if (row->lv >= 1 && row->lv <= season->maxLv) AddUp(rest, row->paidRewardShow);
    }
    atOnce.ShowItems(first);
    all.ShowItems(rest);
  }

 private:
  void Buy() {
    if (OwnBattlePass().payPlayer)
      return ScreenManager::Instance().ShowTip(Lang::BattlePass::PassAlreadyOwnedTip.Get());
    BattlePassBuyRequest request;
    request.set_tplid(static_cast<std::uint32_t>(OwnBattlePass().Season()->payGoodsId));
    request.set_paysdk(static_cast<std::uint32_t>(SdkInterface::Instance().GetPayLogicId()));
    Send<BattlePassBuy>(std::move(request), &BattlePassBuyView::OnOrder);
  }
  void OnOrder(const BattlePassBuyResponse& reply) {
    Pay::Instance().StartPayWithParam(reply.param(), [](const Purchased&) {
      OwnBattlePass().payPlayer = true;
      PlayerState::Changed();
      Tell(BattlePassViewMsg::RefreshViewAndData());
    });
  }
};
REGISTER_VIEW(BattlePassBuyView);

// What the purchase brings at once.
class BattlePassRewardView final : public View {
 public:
  Text title{*this, "title", Lang::BattlePass::PaidRewardTitle};
  ItemCells rewards{*this, "rewards"};
  Button confirm{*this, "confirm", Lang::BattlePass::PaidRewardConfirm, &BattlePassRewardView::HideView};

  void BeginShow(const Args&) override {
    if (!OwnBattlePass().Season()) return HideView();
    rewards.ShowItems(OwnBattlePass().Season()->payReward);
  }
};
REGISTER_VIEW(BattlePassRewardView);
