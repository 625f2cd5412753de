#pragma once
#include <cstdint>

struct AvatarData;
class Item;

// What screens tell of a hero, with all that the player has given him.
struct HeroValues {
  std::int64_t power = 0, attack = 0, critRate = 0, health = 0, defence = 0;  // critRate: per cent

  explicit HeroValues(const AvatarData& hero);
};

std::int64_t OwnPower();  // of the player's hero

// What its slot's power changes by, if the hero wore the piece.
std::int64_t PowerGain(const AvatarData& hero, const Item& piece);
