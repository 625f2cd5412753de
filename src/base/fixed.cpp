#include "base/fixed.h"

#include <array>
#include <bit>

// Trigonometry in integers. Inside, an angle is a fraction of a full turn in 64 bits: it wraps around by itself, and
// quarters of a turn are exact. Other fractions carry 62 bits behind the point.
using Wide = __int128;
using UnsignedWide = unsigned __int128;

static constexpr int64_t kOne = int64_t(1) << 62;
static constexpr int64_t kHalfPi = 7244019458077122842;          // pi / 2
static constexpr uint64_t kTurnPerRadian = 2935890503282001226;  // 2^64 / (2 pi)
static constexpr uint64_t kQuarterTurn = uint64_t(1) << 62, kHalfTurn = uint64_t(1) << 63;

// The tables hold 256 steps; what lies between two of them is small enough for the first two terms of a series.
static constexpr int kSteps = 256, kStepShift = 54;

static constexpr int64_t Multiply(int64_t a, int64_t b) { return int64_t((Wide(a) * b) >> 62); }

// The sine at each 256th of a quarter turn.
static constexpr auto kSine = [] {
  std::array<int64_t, kSteps + 1> table{};
  for (int i = 0; i <= kSteps; ++i) {
    const Wide angle = Wide(kHalfPi) * i / kSteps;
    Wide term = angle, sum = angle;
    for (int n = 3; n < 30; n += 2) {
      term = -(((term * angle) >> 62) * angle >> 62) / (Wide(n) * (n - 1));
      sum += term;
    }
    table[i] = int64_t(sum);
  }
  return table;
}();

// The angle, as a fraction of a turn, whose tangent is i / 256. Neighbours differ by the arc tangent of
// 256 / (256 * 256 + i * (i - 1)), which is small.
static constexpr auto kArcTangent = [] {
  std::array<uint64_t, kSteps + 1> table{};
  int64_t angle = 0;
  for (int i = 1; i <= kSteps; ++i) {
    const int64_t t = int64_t(Wide(kOne) * kSteps / (kSteps * kSteps + i * (i - 1)));
    const int64_t t2 = Multiply(t, t), t3 = Multiply(t2, t), t5 = Multiply(t3, t2), t7 = Multiply(t5, t2);
    angle += t - t3 / 3 + t5 / 5 - t7 / 7;
    table[i] = uint64_t((Wide(angle) * kTurnPerRadian) >> 62);
  }
  return table;
}();

static Fixed Round(Wide value) { return Fixed::FromRaw(int64_t((value + (Wide(1) << 91)) >> 92)); }

static SinCos SinCosOfTurn(uint64_t turn) {
  const uint64_t step = (turn + (uint64_t(1) << (kStepShift - 1))) >> kStepShift;
  const int64_t rest = Multiply(int64_t(turn - (step << kStepShift)), kHalfPi);
  const int64_t square = Multiply(rest, rest);
  const int64_t restSin = rest - Multiply(rest, square) / 6, restCos = kOne - square / 2;

  const int i = int(step % kSteps);
  const int64_t sin = kSine[i], cos = kSine[kSteps - i];
  const Fixed s = Round(Wide(sin) * restCos + Wide(cos) * restSin);
  const Fixed c = Round(Wide(cos) * restCos - Wide(sin) * restSin);
  switch (step / kSteps % 4) {
    case 0:
      return {s, c};
    case 1:
      return {c, -s};
    case 2:
      return {-s, -c};
    default:
      return {-c, s};
  }
}

SinCos SinCosOf(Fixed radians) { return SinCosOfTurn(uint64_t((Wide(radians.raw) * kTurnPerRadian) >> 32)); }

SinCos SinCosOfDegrees(Fixed degrees) {
  constexpr int64_t kFull = Fixed(360).raw;
  int64_t rest = degrees.raw % kFull;
  if (rest < 0) rest += kFull;
  return SinCosOfTurn((uint64_t(rest) << 22) / 45 << 7);  // rest * 2^64 / 360 / 2^32, without leaving 64 bits
}

// The angle between the direction (x, y) and the x axis, from none to half a turn, for a y that is not negative.
static uint64_t TurnOf(uint64_t y, int64_t x) {
  const uint64_t absX = x < 0 ? -uint64_t(x) : uint64_t(x);
  uint64_t low = std::min(absX, y), high = std::max(absX, y);
  if (high == 0) return 0;
  const int shift = std::countl_zero(high) - 10;
  low = shift < 0 ? low >> -shift : low << shift;
  high = shift < 0 ? high >> -shift : high << shift;

  const uint64_t step = (low * kSteps + high / 2) / high;
  const Wide rest = Wide(int64_t(low * kSteps - high * step)) << 62;
  const int64_t tangent = int64_t(rest / int64_t(high * kSteps + low * step));
  const int64_t angle = tangent - Multiply(tangent, Multiply(tangent, tangent)) / 3;
  uint64_t turn = kArcTangent[step] + uint64_t((Wide(angle) * kTurnPerRadian) >> 62);

  if (y > absX) turn = kQuarterTurn - turn;
  return x < 0 ? kHalfTurn - turn : turn;
}

static Fixed Radians(uint64_t turn) { return Fixed::FromRaw(int64_t((UnsignedWide(turn) * kHalfPi) >> 92)); }

static Fixed Degrees(uint64_t turn) {
  return Fixed::FromRaw(int64_t((UnsignedWide(turn) * 360 + (uint64_t(1) << 31)) >> 32));
}

static uint64_t Magnitude(int64_t raw) { return raw < 0 ? -uint64_t(raw) : uint64_t(raw); }

Fixed Acos(Fixed cosine) {
  const int64_t x = Clamp(cosine, -1, 1).raw;
  return Radians(TurnOf(FloorSqrt((UnsignedWide(1) << 64) - UnsignedWide(Wide(x) * x)), x));
}

Fixed Atan2(Fixed y, Fixed x) {
  const Fixed angle = Radians(TurnOf(Magnitude(y.raw), x.raw));
  return y.raw < 0 ? -angle : angle;
}

Fixed Atan2Degrees(Fixed y, Fixed x) {
  const Fixed angle = Degrees(TurnOf(Magnitude(y.raw), x.raw));
  return y.raw < 0 ? -angle : angle;
}

// Products and square roots are rounded alike everywhere, so the power is made of nothing else: the whole part of the
// exponent by squaring, its fraction bit by bit from the square root, the fourth root and so on.
double Pow(double x, double y) {
  if (x != x || y != y) return 0;
  if (y < 0) return 1 / Pow(x, -y);
  const double whole = std::floor(y);
  double fraction = std::isinf(y) ? 0 : y - whole, result = 1;
  if (x < 0 && fraction != 0) return 0;

  double factor = x;
  for (uint64_t n = uint64_t(ToInt64(whole)); n != 0; n >>= 1, factor *= factor) {
    if (n & 1) result *= factor;
  }
  for (double root = x; fraction != 0;) {
    root = std::sqrt(root);
    fraction *= 2;
    if (fraction < 1) continue;
    result *= root;
    fraction -= 1;
  }
  return result == result ? result : 0;
}
