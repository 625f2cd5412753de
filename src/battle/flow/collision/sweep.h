#pragma once
#include <bit>
#include <cstdint>

#include "base/vector.h"

// The battle plane in strips, one unit wide, along each axis: a bit for each, and the 33rd is the first again. Bodies
// without a common strip on both axes can't touch.
using Strips = std::uint32_t;
inline Strips StripsBetween(Fixed from, Fixed to) {
  const int first = from.Floor();
  const std::uint32_t count = to.Floor() - first + 1;
  return count < 32 ? std::rotl((1u << count) - 1, first & 31) : ~0u;
}

// Circles that only touch don't cross.
constexpr bool IsCircleCrossFP(Vec2 a, Fixed radiusA, Vec2 b, Fixed radiusB) {
  const Fixed sum = radiusA + radiusB;
  return (a - b).SqrMagnitude() < sum * sum;
}

// The circles that a body leaves on its way: nine, from where it was to where it is now; or the last one alone.
class Sweep {
 public:
  Sweep(Vec2 center, Fixed radius, Vec2 from, Vec2 to, bool isSingle)
      : center_(center), from_(from), to_(to), radius_(radius) {
    if (isSingle) {
      from_ = center;
      steps_ = 0;
      hasStep_ = true;
      SetBounds(center, center, 0);
    } else if (center == to) {
      SetBounds(from, to, Fixed::FromRaw(1 << 20));  // the steps between are rounded, so they may stray a little
    } else {
      SetStep();
      SetBounds(from, from + step_ * steps_, 0);
    }
  }

  // All that it may touch reaches into these.
  Strips Columns() const { return StripsBetween(min_.x - radius_, max_.x + radius_); }
  Strips Rows() const { return StripsBetween(min_.y - radius_, max_.y + radius_); }

  bool Touches(Vec2 center, Fixed radius) {
    const Fixed sum = radius_ + radius;
    // On one axis alone it is too far from all of them.
    if (center.x - max_.x >= sum || min_.x - center.x >= sum || center.y - max_.y >= sum || min_.y - center.y >= sum) {
      return false;
    }
    return AnyCircle([&](Vec2 circle) { return IsCircleCrossFP(circle, radius_, center, radius); });
  }
  bool Touches(const Box& box, Fixed reach) {
    return AnyCircle(
        [&](Vec2 circle) { return IsCircleCrossFP(circle, radius_, box.ClosestPoint(circle).Flat(), reach); });
  }

 private:
  template <class Test>
  bool AnyCircle(Test test) {
    if (!hasStep_) SetStep();
    Vec2 circle = from_;
    for (int i = 0; i <= steps_; ++i, circle += step_) {
      if (test(circle)) return true;
    }
    return false;
  }
  void SetBounds(Vec2 a, Vec2 b, Fixed slack) {
    min_ = {Min(a.x, b.x) - slack, Min(a.y, b.y) - slack};
    max_ = {Max(a.x, b.x) + slack, Max(a.y, b.y) + slack};
  }
  // Costs two roots, so it waits until something is near.
  void SetStep() {
    step_ = (to_ - from_).Normalized() * (Distance(center_, from_) / steps_);
    hasStep_ = true;
  }

  Vec2 center_, from_, to_, min_, max_, step_;
  Fixed radius_;
  int steps_ = 8;
  bool hasStep_ = false;
};
