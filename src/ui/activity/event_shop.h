#pragma once
#include <cstdint>
#include <string>

#include "base/ref.h"
#include "config/tables/shopitemsevent.h"

// A shop that takes a currency of its event.

struct ActivityShopItemData {
  Ref<const ShopitemseventData> row;
  int activityId = 0;
  std::int64_t surplusCount = 0;  // that may still be bought, where the row has a limit

  bool HasLimit() const { return row->buyLimit > 0; }
  std::string LeftText() const;
};
