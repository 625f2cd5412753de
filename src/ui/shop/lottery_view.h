#pragma once
#include <cstdint>

#include "base/messages/globalmsg.h"
#include "base/messages/lotterymsg.h"
#include "base/text.h"
#include "config/texts/gachainfo.h"
#include "core/common/date_time.h"
#include "net/messages/shop.pb.h"
#include "player/models/lottery_pools.h"
#include "player/rules/rewards.h"
#include "ui/framework/tab_group.h"
#include "ui/framework/view.h"
#include "ui/parts/free_by_advert.h"
#include "ui/shop/lottery_stage.h"
#include "ui/shop/patience.h"

// A pool in the list at the side.
class LotteryTab final : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  Picture frame{*this, "frame", "Ui|glass"};
  Text name{*this, "name"};
  Text closing{*this, "closing"};
  Picture mark{*this, "mark", "Ui|dot"};

  void InitTab(const LotteryPartInfo& pool, bool isChosen);
  void ShowState();  // what a draw or a second can change

 private:
  int pool_ = 0;
};

// Servants and gear by chance. Two groups of pools; each pool has its own prices, its own odds and its own guarantee.
class LotteryView final : public View {
 public:
  PanelOf<LotteryStage> stage{*this, "stage"};
  Button back{*this, "back", &LotteryView::HideView};
  Text heading{*this, "heading", Lang::GachaInfo::Title};
  Tabs groups{*this, "groups", &LotteryView::OnGroup};
  RowList<LotteryTab> tabs{*this, "tabs", 124};
  Picture title{*this, "title"};
  Text content{*this, "content"};
  Text featured{*this, "featured", Lang::GachaInfo::RewardPreview};
  Text condition{*this, "condition"};
  Text guarantee{*this, "guarantee"};
  Text leftToday{*this, "leftToday"};
  Button rates{*this, "rates", Lang::GachaInfo::Probability, &LotteryView::OnClickDetailBtn};
  Button tier{*this, "tier", &LotteryView::OnClickTierNoticeBtn};
  Toggle skip{*this, "skip", Lang::GachaInfo::SkipAnimation, &LotteryView::OnSkipAnimeChange};

  Text freeIn{*this, "freeIn"};
  Button one{*this, "one", Format(Lang::GachaInfo::SummonTimes.Get(), 1),
             [](LotteryView& view) { view.Draw(1, true); }};
  Picture onePlate{*this, "one/plate", "Ui|pill"};
  Picture oneIcon{*this, "one/icon"};
  Text onePrice{*this, "one/price"};
  FreeByAdvert free{*this, "free", Lang::GachaInfo::FreeOnce, &LotteryView::DrawFree, FreeByAdvert::Otherwise::Free};
  Button ten{*this, "ten", Format(Lang::GachaInfo::SummonTimes.Get(), 10),
             [](LotteryView& view) { view.Draw(10, true); }};
  Picture tenPlate{*this, "ten/plate", "Ui|pill"};
  Picture tenIcon{*this, "ten/icon"};
  Text tenPrice{*this, "ten/price"};
  Picture saleSign{*this, "ten/saleSign", "Ui|badge"};
  Text sale{*this, "ten/sale", Lang::GachaInfo::TenDiscount};

  On poolClosed{*this, LotteryMsg::RequestLotteryInfo::kId, &LotteryView::AskAgain};
  On newDay{*this, GlobalMsg::DailyRefresh::kId, &LotteryView::AskAgain};
  Every tick{*this, 1, &LotteryView::UpdateLotteryTime};

  LotteryView();
  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  // --- Pools
  void OnPools(const Messages::GetLotteryInfoResponse& reply);
  void OnRenewed(const Messages::GetLotteryInfoResponse& reply);
  void AskAgain();
  void OnGroup(int group);
  void Choose(int pool);
  void ShowState();  // what a draw or a second can change
  void ShowGuarantee(const LotteryPartInfo& pool);
  void ShowPrices(const LotteryPartInfo& pool);
  void UpdateLotteryTime();
  LotteryPartInfo* Chosen();  // null in a group without pools
  void OnClickDetailBtn();
  void OnClickTierNoticeBtn();
  void OnSkipAnimeChange(bool skips);

  // --- Draws
  bool HasReachedLimit(int draws) const;
  static std::string_view PricesOf(const LotteryPartInfo& pool, int draws);
  LotteryPartInfo* Called();  // that of the button; null when the list was renewed while the player was asked
  void Draw(int draws, bool isTapped);
  void DrawFree();
  void SendDraw();
  void OfferPoints();
  void BuyPoints(std::int64_t diamonds);
  void OnPointsBought() { Draw(drawCount_, false); }
  template <class Command>
  void SendDrawBy();
  template <class Reply>
  void OnDrawn(const Reply& reply);

  std::vector<int> shown_;  // ids of the group's pools
  int chosenPool_ = 0;      // that the screen shows
  int poolToDraw_ = 0;      // for which a button was pressed, and how often it draws
  int drawCount_ = 1;
  int onStage_ = 0;  // the pool whose figures stand there
  Patience patience_;
};
