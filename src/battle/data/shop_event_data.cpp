#include "battle/data/shop_event_data.h"

int ShopEventData::GoodsInfoData::Price(int discount) const {
  return int(std::int64_t(cost) * (1000 - 10 * discount) / 1000);
}

void ShopEventData::SetupSoldOut(int itemId) {
  for (GoodsInfoData& goods : goods_info) {
    if (goods.item_id != itemId) continue;
    goods.is_complete = true;
    return;
  }
}
