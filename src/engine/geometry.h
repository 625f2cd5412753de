#pragma once
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The plane in which scenes are drawn: points, colours, rectangles and placements in single precision. x grows to the
// right and y upwards, in the world as on a canvas; angles are degrees, counter-clockwise. The battle simulation never
// uses these: its numbers are the fixed-point ones of base/.

struct Vec2f {
  float x = 0, y = 0;

  Vec2f operator+(Vec2f o) const { return {x + o.x, y + o.y}; }
  Vec2f operator-(Vec2f o) const { return {x - o.x, y - o.y}; }
  Vec2f operator*(Vec2f o) const { return {x * o.x, y * o.y}; }
  Vec2f operator*(float f) const { return {x * f, y * f}; }
  Vec2f operator/(float f) const { return {x / f, y / f}; }
  Vec2f operator-() const { return {-x, -y}; }
  Vec2f& operator+=(Vec2f o) { return *this = *this + o; }
  Vec2f& operator-=(Vec2f o) { return *this = *this - o; }
  bool operator==(const Vec2f&) const = default;

  float Length() const { return std::sqrt(x * x + y * y); }
  float Angle() const { return std::atan2(y, x) * 57.29578f; }  // of a direction; 0 is to the right
  Vec2f Normalized() const { return Length() > 0 ? *this / Length() : Vec2f{}; }
};

inline float Dot(Vec2f a, Vec2f b) { return a.x * b.x + a.y * b.y; }

// z takes no part in drawing; scenes use it to remember depths, and it survives every move in the plane.
struct Vec3f {
  float x = 0, y = 0, z = 0;

  Vec3f() = default;
  Vec3f(float x, float y, float z = 0) : x(x), y(y), z(z) {}
  Vec3f(Vec2f v, float z = 0) : x(v.x), y(v.y), z(z) {}

  Vec2f Flat() const { return {x, y}; }
  Vec3f operator+(Vec3f o) const { return {x + o.x, y + o.y, z + o.z}; }
  Vec3f operator-(Vec3f o) const { return {x - o.x, y - o.y, z - o.z}; }
  Vec3f operator*(float f) const { return {x * f, y * f, z * f}; }
  bool operator==(const Vec3f&) const = default;
};

inline float Mix(float a, float b, float t) { return a + (b - a) * t; }
inline Vec2f Mix(Vec2f a, Vec2f b, float t) { return a + (b - a) * t; }
inline Vec3f Mix(Vec3f a, Vec3f b, float t) { return a + (b - a) * t; }

// Not premultiplied; each channel from 0 to 1.
struct Color {
  float r = 1, g = 1, b = 1, a = 1;

  // Color::Hex(0x1d2633) or, with alpha last, Color::Hex(0x1d2633, 0.5f)
  static constexpr Color Hex(uint32_t rgb, float alpha = 1) {
    return {float(rgb >> 16 & 255) / 255, float(rgb >> 8 & 255) / 255, float(rgb & 255) / 255, alpha};
  }
  static std::optional<Color> Parse(std::string_view text);  // "#1d2633" or, with alpha, "#1d263380"
  std::string ToText() const;
  constexpr Color WithAlpha(float alpha) const { return {r, g, b, alpha}; }
  constexpr Color operator*(const Color& o) const { return {r * o.r, g * o.g, b * o.b, a * o.a}; }
  bool operator==(const Color&) const = default;
};

inline Color Mix(const Color& a, const Color& b, float t) {
  return {Mix(a.r, b.r, t), Mix(a.g, b.g, t), Mix(a.b, b.b, t), Mix(a.a, b.a, t)};
}

// Named by its lower left corner.
struct Rect {
  float x = 0, y = 0, width = 0, height = 0;

  static Rect Between(Vec2f min, Vec2f max) { return {min.x, min.y, max.x - min.x, max.y - min.y}; }
  Vec2f Min() const { return {x, y}; }
  Vec2f Max() const { return {x + width, y + height}; }
  Vec2f Size() const { return {width, height}; }
  Vec2f Center() const { return {x + width / 2, y + height / 2}; }
  bool Contains(Vec2f p) const { return p.x >= x && p.y >= y && p.x < x + width && p.y < y + height; }
  Rect Grown(float by) const { return {x - by, y - by, width + 2 * by, height + 2 * by}; }
  Rect Intersection(const Rect& o) const {
    Vec2f min{std::max(x, o.x), std::max(y, o.y)};
    Vec2f max{std::min(x + width, o.x + o.width), std::min(y + height, o.y + o.height)};
    return {min.x, min.y, std::max(0.0f, max.x - min.x), std::max(0.0f, max.y - min.y)};
  }
  bool operator==(const Rect&) const = default;
};

// Where something stands in the plane, turned, scaled and mirrored: point = x * right + y * up + origin.
struct Placement {
  Vec2f right{1, 0}, up{0, 1}, origin;

  static Placement At(Vec2f origin, float degrees = 0, Vec2f scale = {1, 1}) {
    float angle = degrees * 0.017453292f;
    Vec2f direction{std::cos(angle), std::sin(angle)};
    return {direction * scale.x, Vec2f{-direction.y, direction.x} * scale.y, origin};
  }
  Vec2f Turn(Vec2f v) const { return right * v.x + up * v.y; }  // a direction or distance
  Vec2f operator*(Vec2f p) const { return Turn(p) + origin; }   // a point
  Placement operator*(const Placement& inner) const {
    return {Turn(inner.right), Turn(inner.up), *this * inner.origin};
  }
  // A placement squeezed flat has no way back; it answers with one that sends everything to the centre.
  Placement Inverse() const {
    float area = right.x * up.y - right.y * up.x;
    if (area == 0) return {{}, {}, {}};
    Placement back{{up.y / area, -right.y / area}, {-up.x / area, right.x / area}, {}};
    back.origin = -back.Turn(origin);
    return back;
  }
  float Angle() const { return right.Angle(); }
  bool operator==(const Placement&) const = default;
};
