#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "config/texts/spacetower.h"
#include "ui/parts/item_cells.h"

// A reward that waits for a number: of stars, of victories. What can't be had yet says so, what was taken, too.
class ClaimRow final : public UiPart {
 public:
  static constexpr float kHeight = 136;
  static constexpr bool kHasCard = false;

  enum class State { TooFew, Claimable, Claimed };

  Picture card{*this, "card", "Ui|card"};
  Picture icon{*this, "icon"};
  Text count{*this, "count"};
  Text label{*this, "label"};
  ItemCells rewards{*this, "rewards", {104, 104}, 12};
  Button claim{*this, "claim", Lang::SpaceTower::Claim, [](ClaimRow& row) { row.onClaim(); }};
  Picture done{*this, "done"};

  std::function<void()> onClaim;

  void OnCreate() override;
  void Show(State state, std::string_view sprite, std::string_view number, std::string_view text,
            std::string_view reward);
};

// "2 / 3" while some are missing, else just the number.
inline std::string StarsOf(int won, int needed) {
  return won < needed ? Format("{0} / {1}", won, needed) : std::to_string(needed);
}

// What can be had, else what comes next; as a place in a list.
template <class StateOf>
float FirstToClaim(int count, StateOf stateOf) {
  for (const ClaimRow::State wanted : {ClaimRow::State::Claimable, ClaimRow::State::TooFew}) {
    for (int i = 0; i < count; ++i) {
      if (stateOf(i) == wanted) return count > 1 ? float(i) / float(count - 1) : 0;
    }
  }
  return 0;
}
