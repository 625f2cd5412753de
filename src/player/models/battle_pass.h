#pragma once
#include <cstdint>
#include <vector>

namespace Messages {
class BattlePassGetInfoResponse;
class EnterPlaceResponse;
}  // namespace Messages

// The battle pass. A login only tells whether a season is open; its screen asks for the rest.
struct BattlePassInfo {
  BattlePassInfo() = default;
  explicit BattlePassInfo(const Messages::EnterPlaceResponse& login);
  explicit BattlePassInfo(const Messages::BattlePassGetInfoResponse& reply);

  bool isOpen = false;
  std::int32_t seasonTplId = 0;     // row of battlePassSeason
  std::uint64_t seasonEndTime = 0;  // server seconds
  std::uint32_t passLv = 0;
  std::uint32_t passExp = 0;
  bool payPlayer = false;
  bool payGain = false;       // what the purchase itself brings was taken
  bool payDayGain = false;    // today's reward was taken
  bool taskRedPoint = false;  // a task's reward waits
  // Levels that were reached and whose rewards wait.
  std::vector<std::uint32_t> levelFreeList, levelPayList;
};
