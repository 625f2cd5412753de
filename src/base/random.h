#pragma once
#include <algorithm>
#include <cstdint>
#include <random>

#include "base/fixed.h"

// A source of random numbers that gives the same sequence for the same seed on every machine (the Mersenne Twister,
// seeded as its authors do). A battle owns one, and every draw of its simulation comes from there: which draws are
// made, and in which order, decides all that follow. What is only shown draws elsewhere.
class Random {
 public:
  explicit Random(uint32_t seed = 5489) { Seed(seed); }
  void Seed(uint32_t seed) {
    twister_.seed(seed);
    seed_ = seed;
    drawn_ = 0;
  }

  uint32_t Next() {
    ++drawn_;
    return uint32_t(twister_());
  }

  // From the lower bound up to but not including the higher one, whichever comes first. Equal bounds draw nothing.
  int Range(int a, int b) {
    if (a == b) return a;
    const int64_t low = std::min(a, b), high = std::max(a, b);
    return int(low + (Next() >> 1) % (high - low));
  }
  // In steps of a thousandth from the lower bound. Always draws once.
  Fixed Range(Fixed a, Fixed b) {
    const Fixed low = Min(a, b);
    const int64_t steps = (__int128(Max(a, b).raw) - low.raw) * 1000 >> 32;
    const int64_t draw = Next() >> 1;
    return steps == 0 ? low : low + Fixed(draw % steps) / 1000;
  }

  // Seed and draws so far: two sources that agree here give the same numbers from now on.
  uint32_t CurrentSeed() const { return seed_; }
  uint64_t Drawn() const { return drawn_; }

 private:
  std::mt19937 twister_;
  uint32_t seed_;
  uint64_t drawn_;
};
