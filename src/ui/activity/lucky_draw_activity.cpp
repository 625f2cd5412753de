#include <algorithm>
#include <vector>

#include "config/tables/luckydraw.h"
#include "config/text_reference.h"
#include "config/texts/activity.h"
#include "core/common/time_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/shop.h"
#include "net/messages/shop.pb.h"
#include "player/user_info_manager.h"
#include "ui/activity/activity_panel.h"
#include "ui/framework/lists.h"
#include "ui/parts/free_by_advert.h"
#include "ui/rewards/reward_light.h"
#include "ui/rewards/rewards.h"
#include "ui/shop/price.h"

// What can be drawn, and how many of it are left.
class LuckyDrawCell final : public UiPart {
 public:
  Picture card{*this, "card", "Ui|card"};
  Picture advanced{*this, "advanced", "Ui|cardChosen"};
  ItemCells prize{*this, "prize", {150, 150}};
  Text left{*this, "left"};

  void Show(const LuckyDrawActivityJson::Prize& data) {
    constexpr int kPlain = 1;
    const auto row = ConfigUtility::GetLuckydrawData(data.tplId);
    GetObject().name = "prize" + std::to_string(data.tplId);
    prize.ShowItems(row->rewardShow);
    left.Set(data.leftCount < 0 ? std::string() : Format(Lang::Activity::PrizesLeft.Get(), data.leftCount));
    advanced.Widget::Show(row->uiType != kPlain);
  }
};
REGISTER_COMPONENT(LuckyDrawCell);

// Each draw wins one of the prizes: for an item, or free once in a while.
class LuckyDrawActivity final : public BannerPanel {
 public:
  GridList<LuckyDrawCell> prizes{*this, "prizes", {420, 210}, 18};
  Picture ownedIcon{*this, "ownedIcon"};
  Text owned{*this, "owned"};
  Button more{*this, "more", " ", &LuckyDrawActivity::ShowSources};
  Picture plus{*this, "more/plus", "Ui|plus"};
  FreeByAdvert free{*this, "free", Lang::Activity::FreeDraw, &LuckyDrawActivity::DrawFree,
                    FreeByAdvert::Otherwise::Free};
  Button draw{*this, "draw", Lang::Activity::DrawOnce, &LuckyDrawActivity::Draw};
  Picture costIcon{*this, "draw/costIcon"};
  Text cost{*this, "draw/cost"};
  Every freeTick{*this, 1, &LuckyDrawActivity::CountDown};

 private:
  ItemCount Cost() const { return SingleItem(CellList<std::string_view>(Row().param)[1]); }

  void Renew() override {
    ShowBanner(Row().activityAdInfo, Row().activityInfo);
    shown_ = PageData<LuckyDrawActivityJson>();
    std::erase_if(shown_.allItemList,
                  [](const auto& prize) { return !GetConfigDic<LuckydrawData>().Find(prize.tplId); });
    std::ranges::stable_sort(shown_.allItemList, {}, &LuckyDrawActivityJson::Prize::sort);
    prizes.Renew(static_cast<int>(shown_.allItemList.size()),
                 [this](LuckyDrawCell& cell, int i) { cell.Show(shown_.allItemList[i]); });
    ShowPrice(Cost(), costIcon, cost);
    ownedIcon.Set(GetApp().assets.LoadSprite(ConfigUtility::GetItemData(Cost().item)->iconPath));
    owned.Set(std::to_string(User().items.GetItemNum(Cost().item)));
    ShowFree();
  }
  void OnChosen() override {
    free.advert = "82";  // in every hub
    free.isWorthIt = [this] {
      const bool isReady = IsFree();
      if (!isReady) ScreenManager::Instance().ShowTip(Lang::Activity::FreeDrawWaitTip.Get());
      return isReady;
    };
  }

  bool IsFree() const { return PageData<LuckyDrawActivityJson>().nextFreeTime == 0 || Wait() < TimeSpan(); }
  TimeSpan Wait() const {
    const TimeManager& time = TimeManager::Instance();
    return time.GetLeftTimeSpan(
        time.GetTime(static_cast<std::int64_t>(PageData<LuckyDrawActivityJson>().nextFreeTime)));
  }
  void ShowFree() {
    const TimeSpan left = Wait();
    Kit::SetLook(*free, IsFree() ? Kit::Look::Accent : Kit::Look::Normal);
    Kit::SetLook(*draw, IsFree() ? Kit::Look::Normal : Kit::Look::Accent);
    free.SetText(IsFree() ? std::string(Lang::Activity::FreeDraw)
                          : Format("{0:D2}:{1:D2}:{2:D2}", left.Hours(), left.Minutes(), left.Seconds()));
  }
  void CountDown() {
    auto data = PageData<LuckyDrawActivityJson>();
    if (EndTime() == kNoEnd || data.nextFreeTime == 0) return;
    ShowFree();
    if (!IsFree()) return;
    data.nextFreeTime = 0;  // the server is asked once
    Keep(data);
    UpdateHub();
  }

  void ShowSources() {
    Item item(Cost().item, 0);
    ShowItemTip(item);
  }

  void DrawFree() {
    FreeLuckDrawRequest request;
    request.set_tplid(Id());
    Send<FreeLuckDraw>(std::move(request), &LuckyDrawActivity::OnFreeDrawn);
  }
  void OnFreeDrawn(const FreeLuckDrawResponse& reply) {
    auto data = PageData<LuckyDrawActivityJson>();
    data.nextFreeTime = reply.nextfreetime();
    Keep(data);
    Take(reply.rewardid(), reply.reward());
  }

  void Draw() {
    if (User().items.Has(Cost())) {
      LuckDrawRequest request;
      request.set_tplid(Id());
      return Send<LuckDraw>(std::move(request), &LuckyDrawActivity::OnDrawn);
    }
    Item lacking(Cost().item, static_cast<std::uint64_t>(User().items.GetItemNum(Cost().item)));
    ShowItemTip(lacking);
  }
  void OnDrawn(const LuckDrawResponse& reply) { Take(reply.rewardid(), reply.reward()); }

  void Take(int prize, const Messages::AllReward& reward) {
    auto data = PageData<LuckyDrawActivityJson>();
    for (LuckyDrawActivityJson::Prize& each : data.allItemList) {
      if (each.tplId == prize && each.leftCount > 0) --each.leftCount;
    }
    Keep(data);
    if (const Weak<Object> cell = prizes.GetObject().FindDeep("prize" + std::to_string(prize))) PopIn(*cell);
    ShowRewardList(reward);
  }

  LuckyDrawActivityJson shown_;
};
REGISTER_COMPONENT(LuckyDrawActivity);
