#pragma once
#include <cstdint>
#include <vector>

#include "config/enums/element.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/item.h"
#include "config/tables/mainroguebuffguide.h"
#include "config/tables/soulhostels.h"
#include "player/player_info.h"

// Servants: which the hero in use can take, and which of the player's can grow. A weapon takes one that the hero turns
// into, and some as its shield, as many as there are slots and as their costs allow.
class Item;

namespace Servants {

// The player's own; null: not owned. Screens keep the id, since the records move when others come.
ServantData* Find(int tplId);
std::int64_t AttackOf(const ServantData& servant);
std::int64_t AttackAt(int weaponPos);  // of the shields that a weapon has use for

// --- At the weapon of a position
const ItemData* WeaponAt(int weaponPos);  // null: none is worn
int ActiveSlots(int weaponPos);           // of the shield, by the weapon's quality; the others give nothing
std::vector<const ServantData*> WornAt(int weaponPos, ServantType type);  // in the player's order
const ServantData* InSlot(int weaponPos, int index);                      // of the shield, from 1; null: empty
int FreeCost(int weaponPos);                                              // what of the shield's costs is left
bool FitsShield(const ServantData& servant, int weaponPos);               // nobody wears it, and the costs allow it
bool CanMorph(const ServantData& servant);                                // rare enough, and no hero turns into it
bool IsWorn(const ServantData& servant, ServantType type);                // by any hero

// What keeps a servant from working in a slot of the shield.
enum class Fault { None, NotOwned, SlotLocked, SlotIdle, Element };
Fault FaultAt(int weaponPos, int slot, const HeroicsoulData& servant);

// The row of the skill that the shield gives as a whole: its servants fill all four places of it. Null: none.
const MainroguebuffguideData* FinalSkill(int weaponPos);

// Who can have a slot that `worn` has now, or nobody: best first, and those whose element the weapon has before others.
std::vector<const ServantData*> Candidates(int weaponPos, ServantType type, const ServantData* worn);
bool CanCarry(int weaponPos, const ServantData& servant, const ServantData* inPlaceOf);  // as costs of the shield allow

// --- Marks
bool AtWeapon(int weaponPos);  // one can be set or raised there
bool CanLevelUp(const ServantData& servant);
bool CanGradeUp(const ServantData& servant);  // its level is at the grade's limit
bool CanStarUp(const ServantData& servant);
inline bool CanLevelOrGradeUp(const ServantData& servant) { return CanLevelUp(servant) || CanGradeUp(servant); }
bool AnyCanStarUp();

// --- Sets for a series, see BuildRules::GetSeriesSpells
struct Candidate {
  const HeroicsoulData* heroicsoulData = nullptr;
  const ServantData* servantData = nullptr;  // null: not owned
};
// All servants of a series. The best of each tag stand first: the player's own before others, and those whose element
// the weapon has before the rarer ones.
std::vector<Candidate> Assembly(const MainroguebuffguideData& series, int weaponPos);
int RarityOf(const std::vector<Candidate>& assembly);  // of the first four together

std::vector<const MainroguebuffguideData*> OfferedSkills();

// Those of the first four that work at the weapon, each in the slot of its tag. A slot is taken once.
std::vector<Candidate> Wearable(const std::vector<Candidate>& assembly, int weaponPos);

// --- Hostels
int HostelLevel(int hostel);
bool CanHostelRise(const SoulhostelsData& hostel);

// --- Items of servants at their top star, which nobody needs any more
std::vector<Item*> Surplus();

}  // namespace Servants
