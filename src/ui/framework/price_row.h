#pragma once
#include <map>

#include "engine/component.h"

// What something costs: a picture and a number for each item. What the player lacks is red.
class PriceRow final : public Component {
 public:
  void Show(const std::map<int, std::int64_t>& prices);  // counts by item
};
