#pragma once
#include <algorithm>
#include <cstdint>
#include <string>
#include <vector>

#include "base/json.h"

// What waits in a room of a rogue run, as the game server writes it and client and battle read it, and what goes back
// to the server.

// What the adventure hall changes in a run: more by so many per cent, or less.
constexpr int ChangedBy(int percent, std::int64_t amount) { return int(amount * (100 + percent) / 100); }

// A room's event, or goods of a shop: {"type":2,"data":{"add":100},"is_complete":false}.
struct RogueRoomData {
  std::int32_t type = 0;  // RogueEventType
  JsonValue data;         // RoomEventData, or ShopEventData of a shop
  bool is_complete = false;
};
JSON_FIELDS(RogueRoomData, type, data, is_complete)

// There are 14 kinds of events, each with keys of its own. Those that a kind doesn't have are 0 or empty.
struct RoomEventData {
  struct BuffChooseData {
    std::int32_t buff_id = 0, level = 0, quality = 0;
  };
  struct WeaponBuffData {
    std::int32_t weapon_id = 0;  // item
    std::vector<std::int32_t> buff_list;
  };
  struct RewardItemData {
    std::int32_t id = 0, num = 0;
  };
  std::int32_t add = 0;          // coupons; per mille of health; levels
  std::int32_t big_type_id = 0;  // series of the blessings
  bool is_level_up = false;      // of blessings that the player has
  std::vector<BuffChooseData> buff_choose;
  std::vector<std::int32_t> buff_level_up, buff;
  std::vector<WeaponBuffData> weapon_buff;
  RewardItemData item;
  std::vector<std::int32_t> all;  // rows of npcReward, or of npcWheel
  std::int32_t choose = 0;        // where the wheel stops
  bool is_refres = false;         // it was turned back already
};
JSON_FIELDS(RoomEventData::BuffChooseData, buff_id, level, quality)
JSON_FIELDS(RoomEventData::WeaponBuffData, weapon_id, buff_list)
JSON_FIELDS(RoomEventData::RewardItemData, id, num)
JSON_FIELDS(RoomEventData, add, big_type_id, is_level_up, buff_choose, buff_level_up, buff, weapon_buff, item, all,
            choose, is_refres)

// The shop that a room can hold.
struct ShopEventData {
  struct GoodsInfoData {
    std::int32_t tpl_id = 0;
    std::int32_t item_id = 0;
    std::int32_t cost = 0;
    JsonValue data;            // RogueRoomData
    bool is_complete = false;  // bought

    // discount: per cent off, from the run's control values
    int Price(int discount) const { return ChangedBy(-discount, cost); }
  };
  std::vector<GoodsInfoData> goods_info;

  GoodsInfoData* Find(int itemId) {
    const auto goods = std::ranges::find(goods_info, itemId, &GoodsInfoData::item_id);
    return goods == goods_info.end() ? nullptr : &*goods;
  }
  // The event is done with the first purchase, and open for more.
  bool HasSold() const { return std::ranges::any_of(goods_info, &GoodsInfoData::is_complete); }
};
JSON_FIELDS(ShopEventData::GoodsInfoData, tpl_id, item_id, cost, data, is_complete)
JSON_FIELDS(ShopEventData, goods_info)

// What a player chose in an event, in that of goods, and for his weapons: a list of these.
struct ChooseSendData {
  std::int32_t choose = 0;
};
JSON_FIELDS(ChooseSendData, choose)

struct ShopSendData {
  std::int32_t choose = 0;
  std::string player_action;
};
JSON_FIELDS(ShopSendData, choose, player_action)

struct WeaponEvolveSendSubData {
  std::int32_t weapon_id = 0, buff_id = 0;
};
JSON_FIELDS(WeaponEvolveSendSubData, weapon_id, buff_id)
