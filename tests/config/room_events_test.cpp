#include "config/rules/room_events.h"

#include <gtest/gtest.h>

TEST(ShopEvent, ReadsItsGoodsAndSellsThem) {
  ShopEventData shop;
  ASSERT_TRUE(ReadJson(R"({"goods_info":[{"tpl_id":1,"item_id":5,"cost":199,"data":{"a":[1]}},{"item_id":6}]})", shop));
  ASSERT_EQ(shop.goods_info.size(), 2u);
  EXPECT_EQ(shop.goods_info[0].Price(25), 149);
  EXPECT_EQ(shop.goods_info[0].Price(0), 199);
  EXPECT_EQ(shop.Find(7), nullptr);
  EXPECT_FALSE(shop.HasSold());
  shop.Find(6)->is_complete = true;
  EXPECT_FALSE(shop.goods_info[0].is_complete);
  EXPECT_TRUE(shop.HasSold());
  EXPECT_EQ(WriteJson(ShopSendData{2, "buy \"it\""}), R"({"choose":2,"player_action":"buy \"it\""})");
}
