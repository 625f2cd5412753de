/*
 * Works out lengths, angles and rotations of vectors in fixed-point numbers. Length and Normalize
 * serve both vector types. The angles, Slerp and FromTo normalize their directions first, so that
 * the products stay near 1 whatever the lengths.
 */
#include "base/vector.h"

#include <array>
#include <bit>

using UnsignedWide = unsigned __int128;

// Each square is at most 2^126, so three of them fit the unsigned type but not the signed one.
static UnsignedWide Square(int64_t raw) { return UnsignedWide(__int128(raw) * raw); }

// The root of a sum of squares, rounded down once.
template <class... Parts>
static Fixed Length(Parts... parts) {
  const uint64_t root = FloorSqrt((Square(parts.raw) + ...));
  // With three parts the root can reach 1.73 * 2^63, which would turn negative as a raw value.
  return Fixed::FromRaw(int64_t(std::min(root, uint64_t(INT64_MAX))));
}

// Brings a vector to length 1. It is scaled up first, so that a very short one keeps its direction.
template <class... Parts>
static void Normalize(Parts&... parts) {
  const uint64_t bits = (uint64_t(Abs(parts).raw) | ...);
  if (bits == 0) return;
  // Puts the top bit of the largest part at bit 45: a lone raw 1 has 63 zeros ahead of it and
  // moves left by 45. Larger values move right.
  const int shift = std::countl_zero(bits) - 18;
  ((parts.raw = shift < 0 ? parts.raw >> -shift : parts.raw << shift), ...);
  const Fixed length = Length(parts...);
  ((parts = parts / length), ...);
}

Fixed Vec2::Magnitude() const { return Length(x, y); }
Fixed Vec3::Magnitude() const { return Length(x, y, z); }

Vec2 Vec2::Normalized() const {
  Vec2 v = *this;
  Normalize(v.x, v.y);
  return v;
}

Vec3 Vec3::Normalized() const {
  Vec3 v = *this;
  Normalize(v.x, v.y, v.z);
  return v;
}

Vec2 Vec2::Turned(Fixed degrees) const {
  const auto [sin, cos] = SinCosOfDegrees(degrees);
  return {x * cos - y * sin, x * sin + y * cos};
}

Fixed Angle(Vec2 a, Vec2 b) {
  a = a.Normalized();
  b = b.Normalized();
  return Atan2Degrees(Abs(Cross(a, b)), Dot(a, b));
}

Fixed Angle(const Vec3& a, const Vec3& b) {
  const Vec3 from = a.Normalized(), to = b.Normalized();
  return Atan2Degrees(Cross(from, to).Magnitude(), Dot(from, to));
}

Fixed AngleFrom(Vec2 from, Vec2 to) {
  from = from.Normalized();
  to = to.Normalized();
  const Fixed angle = Atan2Degrees(Cross(from, to), Dot(from, to));
  // Clockwise turns come out negative: from up to right is -90, which becomes 270.
  return angle < 0 ? angle + 360 : angle;
}

Vec3 Slerp(const Vec3& a, const Vec3& b, Fixed t) {
  t = Clamp(t, 0, 1);
  const Vec3 from = a.Normalized(), to = b.Normalized();
  const Fixed cosine = Dot(from, to);
  const Vec3 side = (to - from * cosine).Normalized();  // at a right angle to from, towards to
  // Along one line there is no arc: straight ahead, also through the origin.
  if (side == Vec3()) return Lerp(a, b, t);
  const auto [sin, cos] = SinCosOf(Acos(cosine) * t);
  // Halfway from (2, 0, 0) to (0, 4, 0) this points at 45 degrees with length 3.
  return (from * cos + side * sin) * Lerp(a.Magnitude(), b.Magnitude(), t);
}

Quat Quat::AngleAxis(Fixed degrees, const Vec3& axis) {
  const auto [sin, cos] = SinCosOfDegrees(degrees * kHalf);
  const Vec3 part = axis.Normalized() * sin;
  return {part.x, part.y, part.z, cos};
}

Quat Quat::FromTo(const Vec3& from, const Vec3& to) {
  const Vec3 a = from.Normalized(), b = to.Normalized(), axis = Cross(a, b);
  // Along one line the axis is zero and only w can be left: 1 for the same direction, 0 for
  // opposite ones.
  return AngleAxis(Atan2Degrees(axis.Magnitude(), Dot(a, b)), axis);
}

Quat operator*(const Quat& a, const Quat& b) {
  return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
          a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}

Vec3 operator*(const Quat& q, const Vec3& v) {
  const Vec3 axis{q.x, q.y, q.z}, turn = Cross(axis, v) * 2;
  // Expects a rotation of length 1; one of all zeros leaves v as it is.
  return v + turn * q.w + Cross(axis, turn);
}
