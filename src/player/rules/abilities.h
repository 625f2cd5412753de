#pragma once
#include <cstdint>
#include <string_view>

// The player's abilities: what all that has grown is worth, by the weights of the table growthAbility. Stages say how
// much they ask for.

std::int64_t OwnAbility();
std::int64_t NeededAbility(std::string_view abilityParam);  // of a cell with counts for each row of the table
inline std::int64_t AbilityGap(std::string_view abilityParam) { return NeededAbility(abilityParam) - OwnAbility(); }

// What is missing of each ability by itself: servants alone win no fight, however far they have grown.
std::int64_t MissingAbility(std::string_view abilityParam);
