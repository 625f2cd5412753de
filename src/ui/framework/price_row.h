#pragma once
#include <vector>

#include "config/cells.h"
#include "engine/component.h"

// What something costs: a picture and a number for each item. What the player lacks is red.
class PriceRow final : public Component {
 public:
  void Show(const std::vector<ItemCount>& price);
};
