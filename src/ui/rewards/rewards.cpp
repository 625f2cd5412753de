#include "ui/rewards/rewards.h"

#include <algorithm>

#include "config/text_reference.h"
#include "config/texts/commontips.h"
#include "core/common/screens/commonlookpopview.h"
#include "core/common/screens/commonrewardpopview.h"
#include "core/common/screens/lotteryanimview.h"
#include "core/common/screens/lotteryrewardview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/messages/records.pb.h"
#include "ui/framework/view.h"
#include "ui/parts/props_item.h"

std::vector<Item> Together(const std::vector<Item>& items) {
  std::vector<Item> sums;
  for (const Item& item : items) {
    const auto same = std::ranges::find_if(
        sums, [&](const Item& sum) { return IsStack(item.itemType()) && sum.tplId() == item.tplId(); });
    same == sums.end() ? void(sums.push_back(item)) : void(*same = Item(item.tplId(), same->num() + item.num()));
  }
  return sums;
}

void RevealRewards(const LotteryRewardInfo& rewards, bool withDraw) {
  LotteryRewardInfo shown = rewards;
  shown.extrItemDatas = Together(rewards.extrItemDatas);
  if (withDraw) return OpenScreen(Screens::LotteryAnimView{.draw = &shown});
  OpenScreen(Screens::LotteryRewardView{.draw = &shown});
}
void RevealRewards(const Messages::AllReward& reward) { RevealRewards(GetLotteryRewardInfo(reward)); }

void ShowRewardList(const RewardItems& rewards, std::string_view title) {
  if (rewards.items.empty()) return;
  title.empty() ? OpenScreen(Screens::CommonRewardPopView{.rewards = &rewards})
                : OpenScreen(Screens::CommonRewardPopView{.rewards = &rewards, .title = title});
}
void ShowRewardList(const Messages::AllReward& reward, std::string_view title) {
  ShowRewardList(GetAllTypeItems(reward), title);
}

static Routine ShowLater(float seconds, RewardItems rewards, std::string title) {
  co_await Seconds(seconds);
  ShowRewardList(rewards, title);
}
void ShowRewardListAfter(float seconds, const Object& page, RewardItems rewards, std::string_view title) {
  page.GetApp().routines.Start(*page.Parent(), ShowLater(seconds, std::move(rewards), std::string(title)));
}

void ShowPreviewList(const RewardItems& items, std::string_view title, std::function<void()> onClose) {
  const std::string words(title.empty() ? Lang::CommonTips::Rewards.Get() : title);
  onClose ? OpenScreen(Screens::CommonLookPopView{.rewards = &items, .title = words, .onClose = &onClose})
          : OpenScreen(Screens::CommonLookPopView{.rewards = &items, .title = words});
}

void ShowRewardTips(const RewardItems& rewards, float interval) {
  const std::vector<Item> items = Together(rewards.items);
  std::vector<std::string> names;
  for (const Item& item : items) {
    names.push_back(Format("{0} ×{1}", Utility::GetLangValueByLine(item.tplConfig->nameTextPath), item.num()));
  }
  ScreenManager::Instance().ShowIconTip(names, items, interval);
}
