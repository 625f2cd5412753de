/*
 * Joins the pools that the server lists with their config rows, and remembers for which pools the
 * player skips the animation. Setup rebuilds the pools from each reply. The choices go their own
 * way: ReadChoices loads them from the preferences, and SetSkipAnime writes them back at once.
 */
#include "player/models/lottery_pools.h"

#include <algorithm>

#include "base/json.h"
#include "base/preferences.h"
#include "net/messages/shop.pb.h"

namespace {
constexpr std::string_view kChoices = "LotteryViewSkipAnime";
}

void LotteryPools::Setup(const Messages::GetLotteryInfoResponse& reply) {
  pools.clear();
  for (const Messages::LotteryInfo& record : reply.lotteryinfolist()) {
    const int id = static_cast<int>(record.tplid());
    const auto row = GetConfigDic<GachaData>().Find(id);
    // A pool without a config row is left out, so tplData can be followed without a check in the
    // sort below.
    if (!row) continue;
    pools.push_back({.tplId = id,
                     .tplData = row,
                     .closeType = static_cast<CloseType>(record.closetype()),
                     .closeCondition = record.closecondition(),
                     .freeTime = record.freetime(),
                     .newActiveMinimum = record.isnewactiveminimum(),
                     .newActiveMinimumLeftNum = record.newactiveminimumleftcount(),
                     .shareRarityMinimum = record.issharerarityminimum(),
                     .shareRarityMinimumCount = record.sharerarityminimumcount(),
                     .haveDiscount = record.istencostdiscount(),
                     .isIndependentRarityMinimum = record.isindependentrarityminimum(),
                     .independentRarityMinimumCount = record.independentrarityminimumcount()});
  }
  // Pools with an equal sort value keep the server's order.
  std::ranges::stable_sort(pools, {}, [](const LotteryPartInfo& pool) { return pool.tplData->sort; });
}

void LotteryPools::ReadChoices() {
  std::map<std::int32_t, bool> choices;  // none where the text is damaged
  ReadJson(preferences_.GetText(kChoices), choices);
  skips_ = std::move(choices);
}

bool LotteryPools::SkipsAnime(int pool) const {
  // A pool without a stored choice isn't skipped, and find, unlike [], adds no entry for it.
  const auto choice = skips_.find(pool);
  return choice != skips_.end() && choice->second;
}

void LotteryPools::SetSkipAnime(int pool, bool skips) {
  skips_[pool] = skips;
  // The map is stored whole, as one text for all pools.
  preferences_.SetText(kChoices, WriteJson(skips_));
}
