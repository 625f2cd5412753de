#include "engine/tween.h"

#include <gmock/gmock.h>

#include "test_app.h"

namespace {
struct Tweening : testing::Test {
  Tween To(float end, float seconds) {
    return Tween(
               owner, [this] { return value; }, [this](float v) { value = v; }, end, seconds)
        .SetEase(Ease::Linear);
  }
  Tweens tweens;
  Owner owner;
  float value = 0;
  std::string calls;
};

TEST_F(Tweening, RetargetingStartsFromTheValueOfTheMoment) {
  const Weak<Tween> tween = tweens.Play(To(10, 1));
  tweens.Step(0.5f);
  EXPECT_FLOAT_EQ(value, 5);
  tween->Retarget(0.0f, 2);
  tweens.Step(1);
  EXPECT_FLOAT_EQ(value, 2.5f);
  tweens.Step(1);
  EXPECT_FLOAT_EQ(value, 0);
  EXPECT_FALSE(tween);
}

TEST_F(Tweening, SequencesRunTheirPartsInOrder) {
  const auto note = [this](const char* text) { return [this, text] { calls += text; }; };
  tweens.Play(Tween().Append(To(10, 1)).Call(note("a")).Wait(1).Append(To(20, 1)).Call(note("b")).SetLoops(2).OnDone(
      note("!")));
  tweens.Step(1.5f);
  EXPECT_FLOAT_EQ(value, 10);
  EXPECT_EQ(calls, "a");
  tweens.Step(1);
  EXPECT_FLOAT_EQ(value, 15);
  tweens.Step(1);  // into the second round
  EXPECT_FLOAT_EQ(value, 5);
  tweens.Step(10);
  EXPECT_FLOAT_EQ(value, 20);
  EXPECT_EQ(calls, "abab!");
}

TEST_F(Tweening, CompletingJumpsToTheEndWithOrWithoutCallbacks) {
  for (const bool withCallbacks : {false, true}) {
    value = 0;
    calls.clear();
    const auto note = [this] { calls += "x"; };
    tweens.Play(Tween().Append(To(10, 1)).Call(note).Append(To(20, 1)).OnDone(note))->Complete(withCallbacks);
    EXPECT_FLOAT_EQ(value, 20);
    EXPECT_EQ(calls, withCallbacks ? "xx" : "");
  }
}

TEST_F(Tweening, GoesBackAndForthUntilItsOwnerEnds) {
  auto target = std::make_unique<Owner>();
  const Weak<Tween> tween = tweens.Play(Tween(
                                            *target, [] { return 0.0f; }, [this](float v) { value = v; }, 1, 1)
                                            .SetEase(Ease::Linear)
                                            .SetLoops(Tween::kEndless, true));
  tweens.Step(1.25f);
  EXPECT_FLOAT_EQ(value, 0.75f);
  tweens.Step(1);
  EXPECT_FLOAT_EQ(value, 0.25f);
  target.reset();
  tweens.Step(0.25f);
  EXPECT_FLOAT_EQ(value, 0.25f);
  EXPECT_FALSE(tween);
}

TEST_F(Tweening, KillingAllOfATargetLeavesOthersAlone) {
  TestApp app;
  Object &one = app.scenes.New("One"), &other = app.scenes.New("Other");
  const Weak<Tween> first = app.tweens.Play(TurnTo(one, 720, 1)), second = app.tweens.Play(TurnTo(other, 720, 1));
  app.tweens.KillAllOf(one);
  EXPECT_FALSE(first);
  ASSERT_TRUE(second);
  app.Steps(61);
  EXPECT_FLOAT_EQ(other.angles.z, 720);
  EXPECT_FLOAT_EQ(one.angles.z, 0);
}
}  // namespace
