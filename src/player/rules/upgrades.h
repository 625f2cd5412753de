#pragma once
#include <initializer_list>
#include <span>
#include <string_view>

#include "config/cells.h"

// What the player can raise right now. Red marks ask these, and so do the buttons that raise it; all of them read the
// player's state anew. Servants have theirs in servants.h, skill books in skill_books.h.

// Each entry by itself: a price that names an item twice asks only for the larger count.
bool CanPay(std::string_view price);
bool CanPay(std::span<const ItemCount> price);
bool CanGrow(int level, std::initializer_list<int> limits, std::string_view price);

// Of the hero in use.
namespace Upgrades {

// --- Equipment positions. An empty one can't grow.
bool AnySlot();
bool Slot(int equipPos);       // its level, or its grade once the level is at that grade's limit
bool SlotLevel(int equipPos);  // also of an empty one
bool SlotGrade(int equipPos);
bool BetterGear();  // the bag has a better piece than the hero wears; another hero may wear it

// --- What is set on the hero or its weapons
bool Chips(bool withQuality);
bool WeaponTalents();  // points are left that a worn weapon has a use for
bool Runes();          // another cell can be opened
bool WeaponParts(int weaponPos);
bool WeaponPart(int weaponPos, int slot);  // 1 to 4: it is empty, and a part would fit
bool NewWeaponPart();                      // one that the player hasn't can be paid

}  // namespace Upgrades
