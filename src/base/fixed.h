#pragma once
#include <algorithm>
#include <cmath>
#include <compare>
#include <concepts>
#include <cstdint>

#include "base/integer.h"

// The number that battles are made of: 64 bits, 32 of them behind the point. It gives the same result on every
// machine, compiler and optimisation level, which no chain of floats does, so peers and replays stay in step.
//
// From an integer it is exact; from a float it is truncated: Fixed(0.067f) and Fixed(0.067) differ in their last
// digits. A product is rounded down, a quotient to the nearest, and dividing by zero gives zero. Range: +-2^31.
// The raw value may be read and set where a few operations in a row should round only once.
struct Fixed {
  int64_t raw = 0;

  constexpr Fixed() = default;
  template <std::integral Int>
  constexpr Fixed(Int value) : raw(int64_t(uint64_t(value) << 32)) {}
  constexpr explicit Fixed(double value) : raw(ToInt64(value * 0x1p32)) {}
  static constexpr Fixed FromRaw(int64_t raw) {
    Fixed result;
    result.raw = raw;
    return result;
  }

  constexpr int Floor() const { return int(raw >> 32); }
  constexpr float ToFloat() const { return float(ToDouble()); }
  constexpr double ToDouble() const { return double(raw) * 0x1p-32; }

  constexpr auto operator<=>(const Fixed&) const = default;
  constexpr Fixed operator-() const { return FromRaw(-raw); }
  friend constexpr Fixed operator+(Fixed a, Fixed b) { return FromRaw(a.raw + b.raw); }
  friend constexpr Fixed operator-(Fixed a, Fixed b) { return FromRaw(a.raw - b.raw); }
  friend constexpr Fixed operator*(Fixed a, Fixed b) { return FromRaw(int64_t((__int128(a.raw) * b.raw) >> 32)); }
  friend constexpr Fixed operator/(Fixed a, Fixed b) {
    if (b.raw == 0) return 0;
    const __int128 dividend = __int128(a.raw) << 32;
    const int64_t half = (b.raw < 0 ? -b.raw : b.raw) / 2;
    return FromRaw(int64_t((a.raw < 0 ? dividend - half : dividend + half) / b.raw));
  }
  constexpr Fixed& operator+=(Fixed b) { return *this = *this + b; }
  constexpr Fixed& operator-=(Fixed b) { return *this = *this - b; }
  constexpr Fixed& operator*=(Fixed b) { return *this = *this * b; }
  constexpr Fixed& operator/=(Fixed b) { return *this = *this / b; }
};

inline constexpr Fixed kPi = Fixed::FromRaw(13493037704);
inline constexpr Fixed kDegToRad = kPi / 180;
inline constexpr Fixed kHalf = Fixed::FromRaw(int64_t(1) << 31);

constexpr Fixed Abs(Fixed a) { return a.raw < 0 ? -a : a; }
constexpr Fixed Min(Fixed a, Fixed b) { return b < a ? b : a; }
constexpr Fixed Max(Fixed a, Fixed b) { return a < b ? b : a; }
constexpr Fixed Clamp(Fixed value, Fixed low, Fixed high) { return Max(low, Min(value, high)); }
// From a to b as t goes from 0 to 1; t beyond them stops at the end.
constexpr Fixed Lerp(Fixed a, Fixed b, Fixed t) { return a + (b - a) * Clamp(t, 0, 1); }

// The largest integer whose square is not above the value, which may be a sum of up to three squares of raw numbers.
inline uint64_t FloorSqrt(unsigned __int128 value) {
  const double estimate = std::sqrt(double(uint64_t(value >> 64)) * 0x1p64 + double(uint64_t(value)));
  uint64_t root = estimate < 0x1p64 ? uint64_t(estimate) : ~uint64_t(0);
  // A double holds 53 bits; above that one step of Newton's method brings the root to within one.
  if (root >> 50) root += int64_t(double(__int128(value - (unsigned __int128)root * root)) / (2 * estimate));
  while ((unsigned __int128)root * root > value) --root;
  while (value - (unsigned __int128)root * root > 2 * (unsigned __int128)root) ++root;
  return root;
}

// The root rounded down; of a negative number, 0.
inline Fixed Sqrt(Fixed a) {
  return a.raw <= 0 ? Fixed(0) : Fixed::FromRaw(int64_t(FloorSqrt((unsigned __int128)(a.raw) << 32)));
}

// Angles are in radians, or in degrees where the name says so. Whole multiples of 90 degrees are exact in degrees.
struct SinCos {
  Fixed sin, cos;
};
SinCos SinCosOf(Fixed radians);
SinCos SinCosOfDegrees(Fixed degrees);
inline Fixed Sin(Fixed radians) { return SinCosOf(radians).sin; }
Fixed Acos(Fixed cosine);              // 0 to pi; beyond +-1 as at +-1, for products of unit vectors may stray there
Fixed Atan2(Fixed y, Fixed x);         // above -pi, up to pi
Fixed Atan2Degrees(Fixed y, Fixed x);  // above -180, up to 180

// x to the power of y, for curves whose factors are stored as floats. The library's own differs between machines in
// the last bits; this one does not. Where there is no such power (the root of a negative number) it gives 0.
double Pow(double x, double y);
