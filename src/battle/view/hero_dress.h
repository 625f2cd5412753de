#pragma once
#include <cstdint>
#include <span>
#include <string_view>

#include "engine/object.h"

// What a hero wears over his skin, in battles and in the hall: assets of the table dressHero, empty where he wears
// none.
struct HeroDress {
  std::string_view body;         // in place of the skin's own
  std::string_view head, cloak;  // hang on the points "dressHead" and "dressCloak" of the body
  std::string_view runEffect, dodgeEffect;
  std::string_view front, behind;  // light of the series that its servants or blessings make up; no dress brings it

  HeroDress() = default;
  explicit HeroDress(std::span<const std::int32_t> dresses);  // ids; an unknown one is logged
  bool operator==(const HeroDress&) const = default;
};

// The pieces that hang on a body. They come from the pool, so take them off before the body goes back there.
class DressPieces {
 public:
  void PutOn(Object& body, const HeroDress& dress);  // instead of those before
  void TakeOff();

 private:
  Weak<Object> pieces_[4];
};
