#pragma once
#include <vector>

#include "config/tables/heroicsoul.h"
#include "config/tables/mainroguebuffguide.h"
#include "player/player_info.h"

// Servants: which the hero in use can take, and which of the player's can grow. A weapon takes one that the hero turns
// into, and some as its shield, as many as there are slots and as their costs allow.
namespace Servants {

// --- At the weapon of a position
std::vector<const ServantData*> WornAt(int weaponPos, ServantType type);  // in the player's order
const ServantData* InSlot(int weaponPos, int index);                      // of the shield, from 1; null: empty
int ShieldSlots(int weaponPos);                                           // open at the guardian's level
int FreeCost(int weaponPos);                                              // what of the shield's costs is left
bool FitsShield(const ServantData& servant, int weaponPos);               // nobody wears it, and the costs allow it
bool CanMorph(const ServantData& servant);                                // rare enough, and no hero turns into it

// --- Marks
bool AtWeapon(int weaponPos);  // one can be set or raised there
bool CanLevelUp(const ServantData& servant);
bool CanGradeUp(const ServantData& servant);  // its level is at the grade's limit
bool CanStarUp(const ServantData& servant);
bool CanSkillUp(const ServantData& servant);
bool CanShapeUp(const ServantData& servant);
inline bool CanLevelOrGradeUp(const ServantData& servant) { return CanLevelUp(servant) || CanGradeUp(servant); }
inline bool CanUpgrade(const ServantData& servant) { return CanStarUp(servant) || CanLevelOrGradeUp(servant); }
bool AnyCanUpgrade();
bool AnyCanStarUp();

// --- Sets for a series, see BuildRules::GetSeriesSpells
struct Candidate {
  const HeroicsoulData* heroicsoulData = nullptr;
  const ServantData* servantData = nullptr;  // null: not owned
};
// All servants of a series. The best of each tag stand first, the player's own before others.
std::vector<Candidate> Assembly(const MainroguebuffguideData& series);
int RarityOf(const std::vector<Candidate>& assembly);  // of the first four together

}  // namespace Servants
