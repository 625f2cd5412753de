#pragma once
#include "base/fixed.h"

// Places, directions, turns and boxes of the battle. The battle plane is x and y; z is 0 in all that happens there,
// and only boxes and rotations have it. Angles are in degrees, counter-clockwise with y up.

struct Vec2 {
  Fixed x, y;

  constexpr bool operator==(const Vec2&) const = default;
  constexpr Vec2 operator-() const { return {-x, -y}; }
  friend constexpr Vec2 operator+(Vec2 a, Vec2 b) { return {a.x + b.x, a.y + b.y}; }
  friend constexpr Vec2 operator-(Vec2 a, Vec2 b) { return {a.x - b.x, a.y - b.y}; }
  friend constexpr Vec2 operator*(Vec2 a, Fixed s) { return {a.x * s, a.y * s}; }
  friend constexpr Vec2 operator*(Fixed s, Vec2 a) { return a * s; }
  friend constexpr Vec2 operator/(Vec2 a, Fixed s) { return {a.x / s, a.y / s}; }
  constexpr Vec2& operator+=(Vec2 b) { return *this = *this + b; }
  constexpr Vec2& operator-=(Vec2 b) { return *this = *this - b; }
  constexpr Vec2& operator*=(Fixed s) { return *this = *this * s; }
  constexpr Vec2& operator/=(Fixed s) { return *this = *this / s; }

  Fixed Magnitude() const;
  constexpr Fixed SqrMagnitude() const { return x * x + y * y; }
  Vec2 Normalized() const;  // of length 1; the zero vector stays zero

  // Turned by 90 degrees.
  constexpr Vec2 Perpendicular() const { return {-y, x}; }
  Vec2 Turned(Fixed degrees) const;
};

inline constexpr Vec2 kRight2{1, 0};
inline constexpr Vec2 kUp2{0, 1};

struct Vec3 {
  Fixed x, y, z;

  constexpr Vec3() = default;
  constexpr Vec3(Fixed x, Fixed y, Fixed z) : x(x), y(y), z(z) {}
  constexpr Vec3(Vec2 flat) : x(flat.x), y(flat.y) {}
  constexpr Vec2 Flat() const { return {x, y}; }

  constexpr bool operator==(const Vec3&) const = default;
  constexpr Vec3 operator-() const { return {-x, -y, -z}; }
  friend constexpr Vec3 operator+(const Vec3& a, const Vec3& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
  friend constexpr Vec3 operator-(const Vec3& a, const Vec3& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
  friend constexpr Vec3 operator*(const Vec3& a, Fixed s) { return {a.x * s, a.y * s, a.z * s}; }
  friend constexpr Vec3 operator*(Fixed s, const Vec3& a) { return a * s; }
  friend constexpr Vec3 operator/(const Vec3& a, Fixed s) { return {a.x / s, a.y / s, a.z / s}; }
  constexpr Vec3& operator+=(const Vec3& b) { return *this = *this + b; }
  constexpr Vec3& operator-=(const Vec3& b) { return *this = *this - b; }

  Fixed Magnitude() const;
  constexpr Fixed SqrMagnitude() const { return x * x + y * y + z * z; }
  Vec3 Normalized() const;
};

inline constexpr Vec3 kRight{1, 0, 0};
inline constexpr Vec3 kUp{0, 1, 0};
inline constexpr Vec3 kForward{0, 0, 1};  // the normal of the battle plane, about which things turn

constexpr Fixed Dot(Vec2 a, Vec2 b) { return a.x * b.x + a.y * b.y; }
constexpr Fixed Dot(const Vec3& a, const Vec3& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
// Above 0 when b lies counter-clockwise of a.
constexpr Fixed Cross(Vec2 a, Vec2 b) { return a.x * b.y - a.y * b.x; }
constexpr Vec3 Cross(const Vec3& a, const Vec3& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline Fixed Distance(Vec2 a, Vec2 b) { return (a - b).Magnitude(); }
inline Fixed Distance(const Vec3& a, const Vec3& b) { return (a - b).Magnitude(); }

// The angle between two directions, 0 to 180, whichever comes first. The lengths don't matter.
Fixed Angle(Vec2 a, Vec2 b);
Fixed Angle(const Vec3& a, const Vec3& b);
// How far to turn counter-clockwise to get from one direction to the other, 0 up to but not including 360.
Fixed AngleFrom(Vec2 from, Vec2 to);

// From a to b as t goes from 0 to 1; t beyond them stops at the end.
constexpr Vec2 Lerp(Vec2 a, Vec2 b, Fixed t) { return a + (b - a) * Clamp(t, 0, 1); }
constexpr Vec3 Lerp(const Vec3& a, const Vec3& b, Fixed t) { return a + (b - a) * Clamp(t, 0, 1); }
// The same along an arc about the origin: the direction turns evenly while the length grows evenly.
Vec3 Slerp(const Vec3& a, const Vec3& b, Fixed t);

// A rotation. The default one leaves everything as it is.
struct Quat {
  Fixed x, y, z, w = 1;

  static Quat AngleAxis(Fixed degrees, const Vec3& axis);
  // Turns the first direction onto the second by the shortest way. Between opposite directions there is no shortest
  // way: all four components are 0, and the caller chooses (in the battle plane: half a turn about kForward).
  static Quat FromTo(const Vec3& from, const Vec3& to);

  constexpr bool operator==(const Quat&) const = default;
  friend Quat operator*(const Quat& second, const Quat& first);
  friend Vec3 operator*(const Quat& rotation, const Vec3& v);
};

// A box along the axes, its borders included.
struct Box {
  Vec3 min, max;

  static constexpr Box Around(const Vec3& center, const Vec3& size) {
    return {center - size * kHalf, center + size * kHalf};
  }
  constexpr Vec3 Center() const { return (min + max) * kHalf; }
  constexpr Vec3 Size() const { return max - min; }
  constexpr bool operator==(const Box&) const = default;

  constexpr bool Contains(const Vec3& p) const {
    return min.x <= p.x && p.x <= max.x && min.y <= p.y && p.y <= max.y && min.z <= p.z && p.z <= max.z;
  }
  enum class Relation { kDisjoint, kContains, kIntersects };
  // Whether the other box lies outside of this one, wholly inside, or partly.
  constexpr Relation Compare(const Box& other) const {
    if (!Intersects(other)) return Relation::kDisjoint;
    return Contains(other.min) && Contains(other.max) ? Relation::kContains : Relation::kIntersects;
  }
  constexpr bool Intersects(const Box& other) const {
    return min.x <= other.max.x && other.min.x <= max.x && min.y <= other.max.y && other.min.y <= max.y &&
           min.z <= other.max.z && other.min.z <= max.z;
  }
  constexpr Vec3 ClosestPoint(const Vec3& p) const {
    return {Clamp(p.x, min.x, max.x), Clamp(p.y, min.y, max.y), Clamp(p.z, min.z, max.z)};
  }

  // In the battle plane alone, whatever the z: whether the way from start to start + way touches the box.
  constexpr bool TouchesSegment(Vec2 start, Vec2 way) const;
};

// Narrows [entry, exit], the part of the way from start to start + way that lies within [low, high] on one axis; false
// when nothing is left. A way shorter than a thousandth counts as standing still.
constexpr bool ClipToRange(Fixed start, Fixed way, Fixed low, Fixed high, Fixed& entry, Fixed& exit) {
  constexpr Fixed kStill = Fixed(1) / 1000;
  if (way * way < kStill * kStill) return low <= start && start <= high;
  const Fixed a = (low - start) / way, b = (high - start) / way;
  const Fixed near = Min(a, b), far = Max(a, b);
  if (near > exit || far < entry) return false;
  entry = Max(entry, near);
  exit = Min(exit, far);
  return true;
}

constexpr bool Box::TouchesSegment(Vec2 start, Vec2 way) const {
  Fixed entry = 0, exit = 1;
  return ClipToRange(start.x, way.x, min.x, max.x, entry, exit) &&
         ClipToRange(start.y, way.y, min.y, max.y, entry, exit);
}
