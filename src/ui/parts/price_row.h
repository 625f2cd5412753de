#pragma once
#include <vector>

#include "config/cells.h"
#include "ui/framework/renewal.h"

// What something costs: a picture and a number for each item. What the player lacks is red.
class PriceRow final : public Renewed {
 public:
  void Show(const std::vector<ItemCount>& price);
  void Renew() override;

 private:
  std::vector<ItemCount> price_;
};
