#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

// The shop that a room of a rogue run can hold, as the game server describes it, and what goes back to the server.
struct ShopEventData {
  struct GoodsInfoData {
    std::int32_t tpl_id = 0;
    std::int32_t item_id = 0;
    std::int32_t cost = 0;
    JsonValue data;            // passed on as it is
    bool is_complete = false;  // bought

    int Price(int discount) const;  // per cent off, from the run's control values
  };
  std::vector<GoodsInfoData> goods_info;

  void SetupSoldOut(int itemId);
};
JSON_FIELDS(ShopEventData::GoodsInfoData, tpl_id, item_id, cost, data, is_complete)
JSON_FIELDS(ShopEventData, goods_info)

// What a player chose in an event of a rogue run.
struct ChooseSendData {
  std::int32_t choose = 0;
};
JSON_FIELDS(ChooseSendData, choose)

struct ShopSendData {
  std::int32_t choose = 0;
  std::string player_action;
};
JSON_FIELDS(ShopSendData, choose, player_action)
