#pragma once
#include <string_view>
#include <vector>

#include "config/cells.h"
#include "config/tables/forgeequip.h"
#include "config/tables/item.h"

// What the smithy asks and gives, as client and server read it from the tables.

// --- Forging. A higher rarity needs a support item, and makes something better; 0 goes without.
const ForgeequipData* ForgeRow(int group, int smithyLevel);    // null: nothing of it is forged at that level
ItemCount SupportItem(const ForgeequipData& row, int rarity);  // none: item 0
int ForgedPiece(const ForgeequipData& row, int rarity);        // 0: nobody knows before
int BlueprintGroup(const ItemData& blueprint);
bool IsBlueprint(const ItemData& item);

// --- Breaking down. The level is the piece's own or that of its slot, whichever is higher.
std::vector<ItemCount> YieldOf(const ItemData& piece, int level, int star);

// --- Stars: coins, and either copies of the piece or a material.
ItemCount StarMaterial(const ItemData& piece, int star);  // none: item 0

// --- Tiers: of all the steps from one to another, for a piece of that quality.
ItemCount TierPrice(int quality, int from, int to);

// --- Affixes: the skill that a group of them gives at a tier. 0: none reaches it.
int AffixOf(int affixGroup, int tier);

// --- Refining: dearer the more often the piece was refined.
std::string_view RefinePrice(const ItemData& piece, int times);
bool CanRefine(const ItemData& piece, int entry);  // from 1; a fixed one can't

// --- Pieces of something that are put together. 0: it doesn't consist of pieces.
std::int64_t PiecesNeeded(const ItemData& item);
int WholeOf(const ItemData& pieces);
