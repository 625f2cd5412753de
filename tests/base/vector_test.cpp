/*
 * Checks fixed-point vectors, rotations and boxes with small figures that can be worked out by
 * hand. Results that must be exact are compared directly, while those that pass through roots or
 * rotations go to ExpectNear, which allows a few raw units.
 */
#include "base/vector.h"

#include <gtest/gtest.h>

static void ExpectNear(const Vec3& a, const Vec3& b, int digits = 8) {
  EXPECT_LE(Distance(a, b).raw, digits) << a.x.ToDouble() << ' ' << a.y.ToDouble() << ' ' << a.z.ToDouble();
}

TEST(Vector, NormalizesEveryLength) {
  EXPECT_EQ(Vec2().Normalized(), Vec2());
  EXPECT_EQ((Vec2{-5, 0}.Normalized()), (Vec2{-1, 0}));
  const Vec2 direction{Fixed(3) / 5, Fixed(4) / 5};
  // Both lines keep the ratio 3 to 4 at the ends of the number range: plain squares would vanish
  // for the tiny vector and overflow for the huge one.
  ExpectNear((Vec2{Fixed::FromRaw(3), Fixed::FromRaw(4)}.Normalized()), direction);
  ExpectNear((Vec2{1500000000, 2000000000}.Normalized()), direction);
  EXPECT_EQ((Vec2{30000, 40000}.Magnitude()), 50000);
}

TEST(Vector, MeasuresAnglesInDegrees) {
  const Vec2 up{0, 3}, left{-2, 0}, slope{5, 5};
  EXPECT_EQ(Angle(up, left), 90);
  EXPECT_EQ(Angle(left, up), 90);
  EXPECT_EQ(Angle(kRight2, left), 180);
  EXPECT_EQ(Angle(Vec3(up), kForward), 90);
  EXPECT_EQ(AngleFrom(kRight2, up), 90);
  // AngleFrom counts counterclockwise from the first direction, so up to right is 270, where Angle
  // gives the smaller 90.
  EXPECT_EQ(AngleFrom(up, kRight2), 270);
  EXPECT_EQ(AngleFrom(slope, slope), 0);
  EXPECT_EQ(AngleFrom(kRight2, slope), 45);
}

TEST(Vector, TurnsCounterClockwise) {
  const Vec2 v{3, 1};
  EXPECT_EQ(v.Turned(90), (Vec2{-1, 3}));
  EXPECT_EQ(v.Turned(-90), (Vec2{1, -3}));
  EXPECT_EQ(v.Turned(720), v);
  ExpectNear(Quat::AngleAxis(30, kForward) * Vec3(v), v.Turned(30));
}

TEST(Vector, InterpolatesAndStopsAtTheEnds) {
  EXPECT_EQ(Lerp(Vec2{0, 0}, Vec2{4, 8}, kHalf), (Vec2{2, 4}));
  EXPECT_EQ(Lerp(Vec2{0, 0}, Vec2{4, 8}, 3), (Vec2{4, 8}));
  // Length and direction are blended apart: halfway from 2 to 4 is length 3, and at 45 degrees
  // each axis gets 3 times the root of one half.
  const Fixed diagonal = 3 * Sqrt(kHalf);
  ExpectNear(Slerp({2, 0, 0}, {0, 4, 0}, kHalf), {diagonal, diagonal, 0}, 16);
  EXPECT_EQ(Slerp({2, 0, 0}, {4, 0, 0}, kHalf), Vec3(3, 0, 0));
}

TEST(Quat, TurnsOneDirectionOntoAnother) {
  const Vec2 aims[] = {{1, 0}, {0, -7}, {Fixed(-0.6), Fixed(0.8)}, {Fixed(0.001), Fixed(0.0002)}, {-1000, 1}};
  for (const Vec2& aim : aims) ExpectNear(Quat::FromTo(kRight, aim) * kRight, aim.Normalized(), 16);
  EXPECT_EQ(Quat::FromTo(kRight, kRight), Quat());
  // Opposite directions have no single axis to turn about; the result is all zeros, which is not a
  // rotation.
  EXPECT_EQ(Quat::FromTo(kRight, -kRight), (Quat{0, 0, 0, 0}));
}

TEST(Box, TellsHowBoxesAndPointsLie) {
  const Box box = Box::Around({1, 1, 0}, {4, 2, 0});
  EXPECT_EQ(box, (Box{{-1, 0, 0}, {3, 2, 0}}));
  EXPECT_EQ(box.Center(), Vec3(1, 1, 0));
  EXPECT_EQ(box.Size(), Vec3(4, 2, 0));
  EXPECT_TRUE(box.Contains({3, 2, 0}));
  EXPECT_FALSE(box.Contains({3, 2, 1}));
  EXPECT_EQ(box.ClosestPoint({9, 1, 5}), Vec3(3, 1, 0));
  EXPECT_EQ(box.Compare(Box::Around({1, 1, 0}, {1, 1, 0})), Box::Relation::kContains);
  EXPECT_EQ(box.Compare(Box::Around({3, 1, 0}, {1, 1, 0})), Box::Relation::kIntersects);
  EXPECT_EQ(box.Compare(Box::Around({9, 1, 0}, {1, 1, 0})), Box::Relation::kDisjoint);
}

TEST(Box, IsTouchedBySegments) {
  const Box box{{0, 0, 0}, {2, 2, 0}};
  // The second argument is the way from the start, not the end point: this segment runs from x =
  // -1 to 3, while the next one stops at -1, short of the box.
  EXPECT_TRUE(box.TouchesSegment({-1, 1}, {4, 0}));
  EXPECT_FALSE(box.TouchesSegment({-3, 1}, {2, 0}));
  EXPECT_FALSE(box.TouchesSegment({-3, 0}, {4, 6}));
  EXPECT_TRUE(box.TouchesSegment({1, 1}, {0, 0}));
}
