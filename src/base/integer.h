#pragma once
#include <concepts>
#include <cstdint>
#include <limits>

// Integer arithmetic on values that data or peers can set. The plain operators trap or are undefined for some of them;
// these functions answer every input, on every machine alike: a zero divisor or NaN gives 0, the lowest number divided
// by -1 wraps, and a float out of range gives the nearest integer there is.

// The quotient, truncated toward zero.
template <std::signed_integral A, std::signed_integral B>
constexpr auto Div(A a, B b) -> decltype(a / b) {
  using Result = decltype(a / b);
  if (b == 0) return 0;
  if (b == -1) return Result(0 - std::make_unsigned_t<Result>(a));
  return a / b;
}

template <std::signed_integral Int>
constexpr Int Truncate(double value) {
  // The bounds are powers of two, so a double holds them exactly; the highest integer itself may not fit.
  constexpr double end = -double(std::numeric_limits<Int>::min());
  if (value != value) return 0;
  if (value >= end) return std::numeric_limits<Int>::max();
  if (value < -end) return std::numeric_limits<Int>::min();
  return Int(value);
}

constexpr int32_t ToInt32(double value) { return Truncate<int32_t>(value); }
constexpr int64_t ToInt64(double value) { return Truncate<int64_t>(value); }
