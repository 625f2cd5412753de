#pragma once
#include <optional>
#include <string>
#include <vector>

#include "battle/setup_json.h"
#include "config/rules/room_events.h"

class Battle;
class Hero;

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
