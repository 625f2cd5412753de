#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "config/cells.h"
#include "config/enums/equippos.h"

class Item;
struct AvatarData;
struct EquipInfoData;

// What can be done with equipment, by the player's state at this moment. What it costs and yields stands in
// config/rules/smithy.h and config/rules/costs.h; whether a position can grow at all, in upgrades.h.

bool IsWorn(const Item& piece);  // by any hero
bool IsWornBy(const AvatarData& hero, const Item& piece);
const EquipInfoData* GearAt(const AvatarData& hero, EquipPos position);  // also of another player; null: nothing
Item* WornAt(const AvatarData& hero, EquipPos position);                 // the same in the player's own bag
EquipPos PositionOf(const Item& piece);

// Whether a piece beats what is worn in its place: by tier first, then by quality.
bool IsBetter(const Item& piece, const AvatarData& hero);

bool IsSlotClosed(const Item& piece);                          // beginners have one weapon
bool IsSlotTooLow(const AvatarData& hero, const Item& piece);  // for what the piece asks
// Which of the two it is, as a text. Empty: the hero can wear it.
std::string WhyNotWear(const AvatarData& hero, const Item& piece);

std::uint32_t AverageGearLevel(const AvatarData& hero);  // over all slots; an empty one counts as level 0

// --- Levels of a position. They cost as much for whatever is worn there.
struct SlotGrowth {
  enum class Limit { None, Grade, Guardian, Items };

  int levels = 0;                // that can be had now
  Limit limit{};                 // why not one
  std::vector<ItemCount> price;  // of all of them; without any, of the next
};
SlotGrowth GrowthOfSlot(const AvatarData& hero, int position);
std::vector<ItemCount> PriceOfLevels(const AvatarData& hero, int position, int levels);

// --- What the smithy lists, in the order of its lists
std::vector<Item*> PiecesToBreakDown();  // neither locked nor worn
std::vector<Item*> PiecesToStar();
std::vector<Item*> PiecesToInherit();
std::vector<Item*> PiecesToRefine();                    // those that the hero in use wears come first
std::vector<Item*> CopiesFor(const Item& piece);        // that it can take in for its next star
std::vector<Item*> TierSourcesFor(const Item& target);  // whose tier it can take over

bool HasAllStars(const Item& piece);

// Something that comes in pieces: the bag has enough of them.
bool CanPutTogether(const Item& pieces);

// What all these pieces of equipment yield.
std::vector<ItemCount> YieldOf(const std::vector<Item*>& pieces);
