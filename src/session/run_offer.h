#pragma once
#include <string>
#include <vector>

#include "battle/mode/run/room_events.h"
#include "config/enums/buffselecttype.h"
#include "config/enums/rogueshoptype.h"

enum class ViewType;

// One of those things that a run offers.
struct RunCard {
  int id = 0;  // row of randomBuffBasic, otherBuffBasic, surviveBuffBasic, ordealBuff, npcReward, npcWheel, npcShop...
  int level = 1, quality = 1;
  int price = 0;          // coupons
  int goods = 0;          // by which a shop knows it
  RogueRoomData event{};  // that the goods are
  bool isSold = false;
};

// What a run asks its player. Its screen reads it and says what was chosen.
struct RunOffer {
  ViewType screen{};
  BuffSelectType kind{};  // of a choice of cards
  RogueShopType shop = RogueShopType::INVALID;
  std::vector<RunCard> cards{};
  int bigType = 0;           // series of the blessings, or the weapon that is upgraded
  int choose = 0;            // the prize at which the wheel stops
  int resetsLeft = 0;        // for adverts
  bool isHealTaken = false;  // of a supply
};

// Reads what a run offers from the way in which the server left it. An offer without cards leaves nothing to choose.
namespace RunOffers {
// What was bought in a shop can't be changed for an advert.
RunOffer Blessings(const BattleData& data, const RoomEventData& event, bool isBought);
RunOffer Levels(const BattleData& data, const RoomEventData& event);  // of blessings that the player has
RunOffer Upgrade(const BattleData& data, const RoomEventData::WeaponBuffData& weapon, bool canReset);
RunOffer Wheel(const RoomEventData& event);
RunOffer Supplies(const BattleData& data, const RoomEventData& event, bool isHealTaken);
RunOffer Shop(const BattleData& data, const std::string& params);
RunOffer Stand(const BattleData& data);  // buys blessings
RunOffer SmallShop(const BattleData& data);
RunOffer Ordeal(const BattleData& data);
}  // namespace RunOffers
