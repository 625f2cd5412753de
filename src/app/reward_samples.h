#pragma once
#include "ui/parts/count_chooser.h"
#include "ui/parts/item_cells.h"

// The gallery's page of what is won and paid: cells, prices, counts, and the three ways to show a reward.
class RewardsPanel final : public UiPart {
 public:
  Text season{*this, "season"};
  CountChooser count{*this, "count", &RewardsPanel::OnCount};
  ItemCells price{*this, "price"};
  ItemCells yields{*this, "yields"};
  Button draw{*this, "draw", "Draw ten", &RewardsPanel::Draw};
  Button list{*this, "list", "Reward", &RewardsPanel::ShowList};
  Button tips{*this, "tips", "Tips", &RewardsPanel::ShowTips};

  void OnCreate() override;

 private:
  void OnCount(std::int64_t times);
  void Draw();
  void ShowList();
  void ShowTips();
};
