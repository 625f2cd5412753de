#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

#include "config/cells.h"
#include "config/tables/battlepasslevel.h"
#include "config/tables/battlepassseason.h"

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

  // The season's row and levels, in the order of the table. Both are empty before the screen has asked.
  Ref<const BattlepassseasonData> Season() const;
  std::vector<const BattlepasslevelData*> Levels() const;
  const BattlepasslevelData* Level(int level) const;  // null where the season has none
  int KeyLevel() const;                               // the next that matters, or the last of them

  int LevelsLeft() const;  // that can be bought
  bool HasLevelReward() const { return !levelFreeList.empty() || !levelPayList.empty(); }

  // What replies say that raise the pass.
  void Raise(const auto& reply) {
    passLv = reply.level();
    passExp = reply.exp();
    levelFreeList.assign(reply.levelfreelist().begin(), reply.levelfreelist().end());
    levelPayList.assign(reply.levelpaylist().begin(), reply.levelpaylist().end());
  }
};

// Adds the items of a cell to those that are there, each item once.
void AddUp(std::vector<ItemCount>& sum, std::string_view itemList);

BattlePassInfo& OwnBattlePass();
