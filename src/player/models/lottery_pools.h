#pragma once
#include <cstdint>
#include <map>
#include <vector>

#include "base/ref.h"
#include "config/enums/closetype.h"
#include "config/tables/gacha.h"

namespace Messages {
class GetLotteryInfoResponse;
}
class Preferences;

struct LotteryPartInfo {
  std::int32_t tplId = 0;
  Ref<const GachaData> tplData;
  CloseType closeType{};
  std::uint64_t closeCondition = 0;  // server seconds, or draws
  std::uint64_t freeTime = 0;        // server seconds of the next free draw
  bool newActiveMinimum = false;
  std::uint32_t newActiveMinimumLeftNum = 0;
  bool shareRarityMinimum = false;
  std::uint32_t shareRarityMinimumCount = 0;
  bool haveDiscount = false;
  bool isIndependentRarityMinimum = false;
  std::uint32_t independentRarityMinimumCount = 0;
};

// The pools of the lottery, and for which of them the player skips the drawing. That choice is kept on the device.
class LotteryPools {
 public:
  explicit LotteryPools(Preferences& preferences) : preferences_(preferences) { ReadChoices(); }

  std::vector<LotteryPartInfo> pools;  // in the order in which they are shown
  void Setup(const Messages::GetLotteryInfoResponse& reply);

  void ReadChoices();  // at each login
  bool SkipsAnime(int pool) const;
  void SetSkipAnime(int pool, bool skips);

 private:
  Preferences& preferences_;
  std::map<std::int32_t, bool> skips_;
};

LotteryPools& OwnLotteryPools();
