#pragma once
#include <functional>
#include <string>
#include <vector>

#include "config/tables/giftbag.h"
#include "config/texts/activity.h"
#include "ui/framework/view.h"
#include "ui/parts/item_cells.h"

// Parts that several pages of activities have.

int TodayOf(std::uint64_t begin);  // the days that an activity has lasted by now; it begins with day 1

// A day of an activity and what it brings.
class DayRewardRow final : public UiPart {
 public:
  static constexpr float kHeight = 152;
  static constexpr bool kHasCard = false;

  enum class State : std::int8_t { Waiting, Locked, Recharge, Claimable, Claimed };
  struct Data {
    int day = 0;
    bool isToday = false;  // says so
    std::vector<Item> rewards{};
    std::string note{};
    State state{};
    std::function<void()> onClaim{};
  };

  Picture card{*this, "card", "Ui|card"};
  Text day{*this, "day"};
  Text today{*this, "today", Lang::Activity::Today};
  Text note{*this, "note"};
  ItemCells rewards{*this, "rewards", {126, 126}, 12};
  Button claim{*this, "claim", Lang::Activity::Claim, [](DayRewardRow& row) { row.data_.onClaim(); }};
  Button recharge{*this, "recharge", Lang::Activity::GoRecharge, &DayRewardRow::OpenShop};
  Picture done{*this, "done"};
  Text locked{*this, "locked", Lang::Activity::RewardLocked};

  DayRewardRow() { rewards.centred = false; }
  void Show(Data data);

 private:
  void OpenShop();

  Data data_;
};

// What a gift bag costs, on the button that buys it: money, an item or nothing. It asks before something is paid, and
// says what is missing.
class GiftPrice final : public UiPart {
 public:
  Button buy{*this, "buy", " ", &GiftPrice::Press};
  Picture icon{*this, "buy/icon"};
  Text count{*this, "buy/count"};

  void Show(const GiftbagData& bag, std::string_view name, bool isSoldOut, std::function<void()> onBuy);

 private:
  void Press();

  Ref<const GiftbagData> bag_;
  std::string name_;
  bool isSoldOut_ = false;
  std::function<void()> onBuy_;
};
