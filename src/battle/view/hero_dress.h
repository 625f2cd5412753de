#pragma once
#include <string>
#include <string_view>

#include "battle/avatar_data.h"
#include "config/enums/equippos.h"
#include "engine/object.h"

// What a hero wears over his skin, in battles, in the hall and on maps: assets, empty where he wears none.
struct HeroDress {
  std::string_view body;         // in place of the skin's own
  std::string_view head, cloak;  // hang on the points "dressHead" and "dressCloak" of the body
  std::string_view runEffect, dodgeEffect;
  std::string helmet, plate;       // of his gear, as far as a dress leaves it to see
  std::string_view front, behind;  // light of the series that its servants or blessings make up; no dress brings it

  HeroDress() = default;
  explicit HeroDress(const AvatarData& hero);  // an unknown dress is logged
  bool operator==(const HeroDress&) const = default;
};

// A coat covers all that is worn below it, and a crown the helmet.
bool IsGearSeen(const AvatarData& hero, EquipPos position);

// The pieces that hang on a body. They come from the pool, so take them off before the body goes back there.
class DressPieces {
 public:
  void PutOn(Object& body, const HeroDress& dress);  // instead of those before
  void TakeOff();

 private:
  Weak<Object> pieces_[6];
};
