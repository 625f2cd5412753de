#pragma once
#include <optional>
#include <string>
#include <vector>

#include "base/json.h"
#include "battle/data/shop_event_data.h"
#include "battle/setup_json.h"

class Battle;
class Hero;

// What waits in a room of a rogue run, as the game server writes it: 14 kinds of events, each with keys of its own.
// Those that a kind doesn't have are 0 or empty.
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

// A room, or goods of a shop: {"type":2,"data":{"add":100},"is_complete":false}.
struct RogueRoomData {
  std::int32_t type = 0;
  JsonValue data;
  bool is_complete = false;
};
JSON_FIELDS(RogueRoomData, type, data, is_complete)

struct WeaponEvolveSendSubData {
  std::int32_t weapon_id = 0, buff_id = 0;
};
JSON_FIELDS(WeaponEvolveSendSubData, weapon_id, buff_id)

// How the server left a run: these fields of the battle's description.
struct RunState {
  std::int32_t rogueStageIndex = 0, rogueRoomIndex = 0;
  std::optional<BattleRogueInfoData> rogueInfoData;
  std::vector<BattleRogueLayerData> battleRogueLayerDatas;
};
JSON_FIELDS(RunState, rogueStageIndex, rogueRoomIndex, rogueInfoData, battleRogueLayerDatas)

// What came of a step of a run: what the player chose, and how the server left the run. It reaches the battle as the
// text of InputKind::kChoice.
struct RunAnswer {
  enum class Step {
    kEvent,       // id: blessing, supply or prize; weapons
    kGoods,       // goods; and as above, of the event that was bought
    kNewOffer,    // of the room's event, which asks again
    kSmallShop,   // id: row of smallShop
    kSale,        // id: blessing
    kOrdeal,      // id: row of ordealBuff
    kHeal,        // the free one of a supply
    kSecondRoom,  // the way there was confirmed
    kNextRoom,    // the server lets the player pass
    kStay,        // or doesn't
    kNewPrize     // of the wheel, which stands open
  };
  Step step{};
  std::int32_t id = 0, goods = 0;
  std::vector<WeaponEvolveSendSubData> weapons;
  std::optional<RunState> run;
};
JSON_FIELDS(RunAnswer, step, id, goods, weapons, run)

// How the kinds differ.
struct RoomEventKind {
  // The way on is open at once, and the event waits at its place in the room until the player comes. Others act by
  // themselves, soon after the fight.
  bool waitsForPlayer = false;
  // What an answer does to the hero; null: nothing. The run is already as the server left it.
  void (*apply)(Battle& battle, Hero& hero, const RoomEventData& data, const RunAnswer& answer) = nullptr;
};
const RoomEventKind& KindOf(RogueEventType type);  // that of a plain event for one that nobody knows

// For all that rooms and shops give.
namespace RunGifts {
void Heal(Battle& battle, Hero& hero, int percent);
void HealPerMille(Battle& battle, Hero& hero, int rate);
void GiveBuff(Hero& hero, int otherBuffId);
void TakeBuff(Hero& hero, int otherBuffId);
void ShowGain(Hero& hero);
}  // namespace RunGifts
