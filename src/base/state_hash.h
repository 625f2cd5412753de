#pragma once
#include <concepts>
#include <cstdint>

#include "base/random.h"
#include "base/vector.h"

// Sums up the state of a simulation in one number, so that two runs can be compared frame by frame. The order of what
// is added counts. It must never change: hashes are recorded beside tests and battle records.
//
//   StateHash hash;
//   hash.Add(entity.id).Add(entity.position);
//   return hash.Value();
class StateHash {
 public:
  template <std::integral Int>
  constexpr StateHash& Add(Int value) {
    hash_ = (hash_ ^ uint64_t(value)) * 0x9E3779B97F4A7C15;
    hash_ ^= hash_ >> 32;
    return *this;
  }
  constexpr StateHash& Add(Fixed value) { return Add(value.raw); }
  constexpr StateHash& Add(Vec2 v) { return Add(v.x).Add(v.y); }
  constexpr StateHash& Add(const Vec3& v) { return Add(v.x).Add(v.y).Add(v.z); }
  constexpr StateHash& Add(const Quat& q) { return Add(q.x).Add(q.y).Add(q.z).Add(q.w); }
  StateHash& Add(const Random& random) { return Add(random.CurrentSeed()).Add(random.Drawn()); }

  constexpr uint64_t Value() const { return hash_; }

 private:
  uint64_t hash_ = 0xCBF29CE484222325;
};
