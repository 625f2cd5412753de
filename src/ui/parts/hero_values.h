#pragma once
#include <cstdint>

struct AvatarData;

// What screens tell of a hero, with all that the player has given him.
struct HeroValues {
  std::int64_t power = 0, gearPower = 0;                           // gear is a part of all
  std::int64_t attack = 0, critRate = 0, health = 0, defence = 0;  // critRate: per cent

  explicit HeroValues(const AvatarData& hero);
};
