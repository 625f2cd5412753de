#include "app/reward_samples.h"

#include "config/tables/heroicsoul.h"
#include "config/texts/battlepass.h"
#include "ui/parts/time_left.h"
#include "ui/rewards/rewards.h"

namespace {
constexpr TimeLeftRow kSeason[] = {{kDay, Lang::BattlePass::SeasonDaysHours},
                                   {kHour, Lang::BattlePass::SeasonHoursMinutes},
                                   {kMinute, Lang::BattlePass::SeasonMinutesSeconds}};
}  // namespace

void RewardsPanel::OnCreate() {
  UiPart::OnCreate();
  season.Set(TimeLeftText(TimeSpan::Of(2, 5, 0, 0), kSeason));
  yields.ShowItems("200000001,100|200000002,25000|101014001,1|308010001,1");
  count->Choose(3, 250);
}

void RewardsPanel::OnCount(std::int64_t times) {
  price.ShowPrice({Item(kCoinId, static_cast<std::uint64_t>(4000 * times)),
                   Item(kDiamondId, static_cast<std::uint64_t>(10 * times))});
}

// Places take turns between servants and things; the last is a rare one.
void RewardsPanel::Draw() {
  LotteryRewardInfo info;
  info.type = LotteryType::Ten;
  info.extrItemDatas = yields.Items();
  for (const HeroicsoulData& row : GetConfigDic<HeroicsoulData>()) {
    if (info.posType.size() == 10) break;
    info.posType.push_back(true);
    info.servantDatas.emplace_back().servant.tplId = row.id;
    info.servantDatas.back().isConvert = row.id % 3 == 0;
    info.posType.push_back(false);
    info.equipDatas.push_back(yields.Items()[info.posType.size() % 4]);
  }
  RevealRewards(info, true);
}

void RewardsPanel::ShowList() { ShowRewardList(RewardItems{yields.Items()}); }
void RewardsPanel::ShowTips() { ShowRewardTips(RewardItems{yields.Items()}); }

REGISTER_COMPONENT(RewardsPanel);
