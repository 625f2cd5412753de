#include <algorithm>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "base/log.h"
#include "base/messages/guildviewmsg.h"
#include "config/tables/guildshop.h"
#include "config/texts/guild.h"
#include "core/common/screens/guildshopbuypopview.h"
#include "core/common/time_manager.h"
#include "core/screen_manager.h"
#include "net/commands/guild.h"
#include "net/messages/guild.pb.h"
#include "ui/guild/guild_page.h"
#include "ui/rewards/rewards.h"
#include "ui/shop/goods.h"

// Two shops for the coins that members earn, with other goods each day, or for a price at once.
class GuildShopView final : public AskingFirst<GuildPage> {
 public:
  Button back{*this, "back", &GuildShopView::HideView};
  Text title{*this, "title", Lang::Guild::GuildShop};
  Tabs tabs{*this, "tabs", &GuildShopView::OnClickGroupTab};
  Text countdown{*this, "countdown"};
  Button renew{*this, "renew", Lang::Guild::ShopRefresh, &GuildShopView::OnClickRefreshBtn};
  GridList<GoodsCell> goods{*this, "goods", GoodsCell::kSize, 18};
  On bought{*this, &GuildShopView::OnBought};
  Every tick{*this, 1, &GuildShopView::OnTick};

  GuildShopView() {
    moneyTopInfo_ = {{MoneyType::GuildCoin}, {false}};
    goods.growth = 1.5f;
  }
  void BeginShow(const Args&) override {
    isOpening_ = true;
    tabs->InitTabGroup({Lang::Guild::GuildShop, Lang::Guild::ActionShop}, 0);
  }
  void Renew() override {
    goods.Renew(static_cast<int>(goods_.size()), [this](GoodsCell& cell, int i) { cell.InitItem(goods_[i]); });
    ShowTimeOfGoods(countdown, TimeManager::Instance().GetTimeLeft());
  }

 private:
  void OnClickGroupTab(int tab) {
    GetGuildShopInfoRequest request;
    request.set_type(static_cast<std::uint32_t>(tab + 1));
    if (std::exchange(isOpening_, false)) {
      return OpenInGuild<GetGuildShopInfo>(&GuildShopView::OnShopInfo, std::move(request));
    }
    Send<GetGuildShopInfo>(std::move(request), &GuildShopView::OnShopInfo);
  }
  void OnShopInfo(const GetGuildShopInfoResponse& reply) {
    Keep(reply.shopitemlist());
    goods->ShowStart();
    renew.Show();
    day_.Begin();
  }
  void Keep(const google::protobuf::RepeatedPtrField<Messages::GuildShopItem>& items);

  void OnTick() {
    ShowTimeOfGoods(countdown, TimeManager::Instance().GetTimeLeft());
    if (day_.IsOver()) OnClickGroupTab(tabs->Selected());
  }

  void OnBought(const GuildViewMsg::GuildShopPanelRefresh& message) {
    for (Goods& one : goods_) {
      if (one.id == message.goods) one.left -= message.count;
    }
  }

  void OnClickRefreshBtn() {
    const ItemCount price = SingleItem(Arg(GuildArg::kShopRefreshCost));
    const std::string question =
        Format(Lang::Guild::ShopRefreshQuestion.Get(), price.count,
               Utility::GetLangValueByLine(ConfigUtility::GetItemData(price.item)->nameTextPath));
    ScreenManager::Instance().ShowDialog(question, Bind<&GuildShopView::OnSureRefresh>(this));
  }
  void OnSureRefresh() {
    GuildShopRefreshRequest request;
    request.set_type(static_cast<std::uint32_t>(tabs->Selected() + 1));
    SendHearingRefusals<GuildShopRefresh>(std::move(request), &GuildShopView::OnRefreshed);
  }
  void OnRefreshed(const GuildShopRefreshResponse& reply) {
    if (!AcceptGuildResult(reply.result(), {viewType()})) return;
    Keep(reply.shopitemlist());
    pause_ = GetApp().routines.Start(*this, Pause());
  }
  Routine Pause() {  // or one tap too many would pay again
    renew.Hide();
    co_await Seconds(static_cast<float>(Int(Arg(GuildArg::kRefreshButton))));
    renew.Show();
  }

  bool isOpening_ = false;
  std::vector<Goods> goods_;
  DayWatch day_;
  RoutineHandle pause_;
};
REGISTER_VIEW(GuildShopView);

void GuildShopView::Keep(const google::protobuf::RepeatedPtrField<Messages::GuildShopItem>& items) {
  const auto rows = GetConfigDic<GuildshopData>();
  std::vector<std::pair<int, Goods>> sorted;
  for (const Messages::GuildShopItem& record : items) {
    const auto row = std::ranges::find_if(rows, [&](const GuildshopData& good) {
      return good.groupId == static_cast<int>(record.groupid()) && good.sort == static_cast<int>(record.sort());
    });
    if (row == rows.end()) {
      Log::Warning("the guild's shop sells {0}/{1}, which no row tells of", record.groupid(), record.sort());
      continue;
    }
    sorted.push_back({row->sort,
                      {.id = row->id,
                       .shop = tabs->Selected() + 1,
                       .item = row->rewardShow,
                       .cost = row->cost,
                       .buyLimit = row->buyLimit,
                       .left = std::int64_t{row->buyLimit} - record.buycount(),
                       .guardianLv = row->guardianLv,
                       .counter = Screens::GuildShopBuyPopView::kType}});
  }
  std::ranges::stable_sort(sorted, std::less(), &std::pair<int, Goods>::first);
  goods_.clear();
  for (const auto& [place, good] : sorted) goods_.push_back(good);
}

class GuildShopBuyPopView final : public GoodsPopView {
 private:
  void Buy(const Goods& goods, std::uint32_t number) override {
    const auto row = ConfigUtility::GetGuildshopData(goods.id);
    GuildShopBuyItemRequest request;
    request.set_groupid(static_cast<std::uint32_t>(row->groupId));
    request.set_sort(static_cast<std::uint32_t>(row->sort));
    request.set_count(number);
    request.set_type(static_cast<std::uint32_t>(goods.shop));
    id_ = goods.id;
    SendHearingRefusals<GuildShopBuyItem>(std::move(request), &GuildShopBuyPopView::OnBought);
  }
  void OnBought(const GuildShopBuyItemResponse& reply, const GuildShopBuyItemRequest& request) {
    if (!IsSold(reply.result())) return;
    ShowRewardList(reply.reward());
    Tell(GuildViewMsg::GuildShopPanelRefresh{.goods = id_, .count = static_cast<int>(request.count())});
  }

  int id_ = 0;
};
REGISTER_VIEW(GuildShopBuyPopView);
