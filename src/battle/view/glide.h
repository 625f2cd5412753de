#pragma once
#include <utility>

#include "engine/geometry.h"

// What is seen between logic frames: a place or an angle on its last two ways. A share below 0 lies on the way before.
template <class T>
struct Glide {
  T before{}, from{}, to{};
  static Glide AtRest(T value) { return {value, value, value}; }
  void Rest() { before = std::exchange(from, to); }  // until something moves it
  T At(float share) const { return share < 0 ? Mix(from, before, -share) : Mix(from, to, share); }
};
