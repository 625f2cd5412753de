/*
 * Pins down fixed-point arithmetic, roots, powers, integer conversions, random draws and the state
 * hash. A Fixed counts steps of 1/2^32 in a 64-bit integer, so raw values are compared where the
 * exact bit matters, while the trigonometry sweep allows a step or two against the double
 * functions. The last test chains vectors, roots, angles and hashing, so one number stands for the
 * whole calculation.
 */
#include "base/fixed.h"

#include <gtest/gtest.h>

#include <limits>

#include "base/random.h"
#include "base/state_hash.h"

static constexpr int64_t kOne = int64_t(1) << 32;
static constexpr double kNan = std::numeric_limits<double>::quiet_NaN();

// Peers and stored records rely on every digit of these.
TEST(Fixed, RawValuesNeverChange) {
  const Fixed third = Fixed(1) / 3;
  // The float 0.067f is already rounded when it is converted, hence 8 steps more than the double.
  // Minus two thirds is -2863311530.67 steps and goes to the nearest, -2863311531. A third of one
  // step is cut down to 0, and its negative down to -1.
  const struct {
    const char* what;
    Fixed value;
    int64_t raw;
  } rows[] = {
      {"integer", Fixed(-3), -3 * kOne},
      {"float", Fixed(0.067f), 287762816},
      {"double", Fixed(0.067), 287762808},
      {"negative floats are cut toward zero", Fixed(-0.000001), -4294},
      {"quotients go to the nearest", kPi / 180, 74961321},
      {"a third", third, 1431655765},
      {"minus two thirds", Fixed(-2) / 3, -2863311531},
      {"products go down", third * Fixed::FromRaw(1), 0},
      {"also below zero", -third * Fixed::FromRaw(1), -1},
      {"division by zero", Fixed(5) / 0, 0},
      {"root of 2", Sqrt(2), 6074000999},
      {"root of a large square", Sqrt(Fixed(46340) * 46340), 46340 * kOne},
      {"root below zero", Sqrt(-1), 0},
      {"sin 1", Sin(1), 3614090360},
      {"cos 1", SinCosOf(1).cos, 2320580734},
      {"sin -1000", Sin(-1000), -3551420584},
      {"acos 0.5", Acos(kHalf), 4497679234},
      {"acos beyond 1", Acos(Fixed::FromRaw(kOne + 1)), 0},
      {"acos -1", Acos(-1), kPi.raw},
      {"atan2 1 1", Atan2(1, 1), kPi.raw / 4},
      {"atan2 -1 -2", Atan2(-1, -2), -11501686386},
      {"atan2 0 0", Atan2(0, 0), 0},
      {"45 degrees", Atan2Degrees(7, 7), 45 * kOne},
      {"-90 degrees", Atan2Degrees(-2, 0), -90 * kOne},
      {"180 degrees", Atan2Degrees(0, -2), 180 * kOne},
      {"sine of 30 degrees", SinCosOfDegrees(30).sin, kOne / 2},
      {"sine of -90 degrees", SinCosOfDegrees(-90).sin, -kOne},
      {"cosine of 450 degrees", SinCosOfDegrees(450).cos, 0},
  };
  for (const auto& row : rows) EXPECT_EQ(row.value.raw, row.raw) << row.what;
}

TEST(Fixed, FloorsToIntegers) {
  EXPECT_EQ(Fixed(2.9).Floor(), 2);
  EXPECT_EQ(Fixed(-2.1).Floor(), -3);
  EXPECT_EQ(Fixed(-2).Floor(), -2);
}

TEST(Fixed, TrigonometryIsRightToTheLastDigits) {
  // One step of a Fixed. Acos and Atan2 are allowed two.
  constexpr double kDigit = 0x1p-32;
  for (int i = -4000; i <= 4000; ++i) {
    // The angles reach about 12.6 either way, two full turns, so angles beyond one turn are
    // covered too.
    const Fixed angle = Fixed(i) / 317;
    ASSERT_NEAR(Sin(angle).ToDouble(), std::sin(angle.ToDouble()), kDigit) << i;
    ASSERT_NEAR(SinCosOf(angle).cos.ToDouble(), std::cos(angle.ToDouble()), kDigit) << i;
    const Fixed cosine = Fixed(i) / 4000;
    ASSERT_NEAR(Acos(cosine).ToDouble(), std::acos(cosine.ToDouble()), 2 * kDigit) << i;
    // x runs from -9000 at i = 0 to about 198,792 at the ends and is negative while i lies within
    // 832 of zero, so the pairs reach all four quadrants.
    const Fixed x = Fixed(i) * i / 77 - 9000;
    ASSERT_NEAR(Atan2(angle, x).ToDouble(), std::atan2(angle.ToDouble(), x.ToDouble()), 2 * kDigit) << i;
  }
}

TEST(Fixed, RootIsExactOverTheWholeRange) {
  using Wide = unsigned __int128;
  Random random(1);
  for (int i = 0; i < 20000; ++i) {
    // Two draws give up to 63 bits, and shifting by 0 to 62 spreads the roots over all lengths.
    // The square then needs up to 126 bits, hence the wide type.
    const uint64_t root = (uint64_t(random.Next()) << 31 | random.Next()) >> (i % 63);
    const Wide square = Wide(root) * root;
    ASSERT_EQ(FloorSqrt(square), root);
    // The next square is square + 2 * root + 1, so adding root must not raise the result.
    ASSERT_EQ(FloorSqrt(square + root), root);
    // One below a square has the next smaller root, as 24 gives 4 and 25 gives 5. The comparisons
    // with 0 keep the numbers from going below zero.
    ASSERT_EQ(FloorSqrt(square - (root != 0)), root - (root != 0));
  }
}

TEST(Pow, AgreesWithMathematicsAndNeverGivesNan) {
  const double rows[][2] = {{0.5, 2}, {0.3, 1.7}, {2, 0.5}, {0.001, 0.1}, {7, -2.25},
                            {-2, 3},  {5, 0},     {0, 0},   {0, 1.5}};
  for (const auto& [x, y] : rows) EXPECT_DOUBLE_EQ(Pow(x, y), std::pow(x, y)) << x << " to the power of " << y;
  // Mathematics has no real answer here and std::pow gives NaN; Pow gives 0 instead.
  EXPECT_EQ(Pow(-2, 0.5), 0);
  EXPECT_EQ(Pow(kNan, 2), 0);
  EXPECT_EQ(Pow(2, kNan), 0);
  EXPECT_EQ(Pow(2, std::numeric_limits<double>::infinity()), std::numeric_limits<double>::infinity());
}

TEST(Integer, AnswersWhatThePlainOperatorsTrapOn) {
  constexpr int kLowest = std::numeric_limits<int>::min(), kHighest = std::numeric_limits<int>::max();
  constexpr int64_t kLowest64 = std::numeric_limits<int64_t>::min(), kHighest64 = std::numeric_limits<int64_t>::max();
  EXPECT_EQ(Div(7, 0), 0);
  // The true quotient is 2147483648, one more than an int holds, so the answer stays at the lowest
  // value.
  EXPECT_EQ(Div(kLowest, -1), kLowest);
  EXPECT_EQ(Div(kLowest64, -1), kLowest64);
  EXPECT_EQ(Div(-7, 2), -3);
  EXPECT_EQ(ToInt32(kNan), 0);
  EXPECT_EQ(ToInt32(-1.9), -1);
  // Numbers out of range stop at the nearest limit instead of wrapping.
  EXPECT_EQ(ToInt32(3e9), kHighest);
  EXPECT_EQ(ToInt32(-3e9), kLowest);
  EXPECT_EQ(ToInt64(9.3e18), kHighest64);
  EXPECT_EQ(ToInt64(-9.3e18), kLowest64);
}

TEST(Random, DrawsTheKnownSequence) {
  Random random;
  for (int i = 1; i < 10000; ++i) random.Next();
  EXPECT_EQ(random.Next(), 4123659995u);  // the generator's published check value
}

TEST(Random, RangesFollowTheirRule) {
  // plain has the same seed and is advanced by hand to work out what random should return.
  Random random(5122211), plain(5122211);
  EXPECT_EQ(random.Range(4, 4), 4);
  EXPECT_EQ(random.Drawn(), 0u);
  // Swapped bounds are put in order and the upper one is left out: the remainder of 20 gives -10
  // to 9.
  EXPECT_EQ(random.Range(10, -10), -10 + int((plain.Next() >> 1) % 20));
  const Fixed drawn = random.Range(Fixed(2), Fixed(-2));
  // Fractions come in thousandths, so a range 4 wide has 4000 possible values.
  EXPECT_EQ(drawn, -2 + Fixed(int((plain.Next() >> 1) % 4000)) / 1000);
  EXPECT_EQ(random.Range(kHalf, kHalf), kHalf);
  // One more than plain has drawn: the calls with Fixed bounds use up a number that shows in no
  // result above, and the count includes it.
  EXPECT_EQ(random.Drawn(), 3u);
  // The width is 4294967295, which doesn't fit an int.
  EXPECT_NO_THROW(random.Range(std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

TEST(StateHash, TellsOrderAndValuesApart) {
  StateHash a, b, c;
  a.Add(1).Add(2);
  b.Add(2).Add(1);
  c.Add(1).Add(2);
  EXPECT_NE(a.Value(), b.Value());
  EXPECT_EQ(a.Value(), c.Value());
  // A zero has to leave its mark, or states that differ only by added zeros would look the same.
  EXPECT_NE(StateHash().Add(0).Value(), StateHash().Value());
}

// A long chain of all that simulations use: any difference between builds grows until the hash shows it.
TEST(StateHash, OrbitEndsTheSameInEveryBuild) {
  Vec2 position{10, 0}, speed{0, 1};
  StateHash hash;
  for (int i = 0; i < 20000; ++i) {
    const Fixed distance = position.Magnitude();
    // At the start the pull is 10 / 100 = 0.1, just what a speed of 1 needs at distance 10, so the
    // orbit begins as a circle. The turns of 0 to 0.006 below then disturb it.
    speed -= position.Normalized() * (10 / (distance * distance)) * Fixed(0.067f);
    position += speed.Turned(Fixed(i % 7) / 1000) * Fixed(0.067f);
    hash.Add(position).Add(Atan2(position.y, position.x)).Add(Sqrt(distance));
  }
  EXPECT_EQ(hash.Value(), 16541283121418127997u);
}
