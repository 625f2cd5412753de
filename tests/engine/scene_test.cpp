#include "engine/scene.h"

#include <gmock/gmock.h>

#include "engine/painter.h"
#include "test_app.h"

using testing::ElementsAre;

namespace {
REGISTER_COMPONENT(Witness, &Witness::Tick);

class Failing final : public Component {
 public:
  void OnFrame() override { throw std::runtime_error("broken"); }
};

class Pointing final : public Component {
 public:
  Weak<Object> inside, outside;
  Weak<Pointing> other;
  int number = 0;
  std::vector<Vec2f> points;
  void Describe(Fields& fields) override {
    fields("inside", inside)("outside", outside)("other", other)("number", number)("points", points);
  }
};
REGISTER_COMPONENT(Pointing);

TEST(Scene, CreatesAtFirstActivationAndStartsBeforeTheFirstFrame) {
  TestApp app;
  Object& screen = app.scenes.New("Screen");
  screen.SetActive(false);
  Witness& witness = screen.NewChild("Panel").Add<Witness>();
  app.Steps(2);
  EXPECT_THAT(witness.calls, ElementsAre());

  screen.SetActive(true);
  EXPECT_THAT(witness.calls, ElementsAre("create", "enable"));
  witness.calls.push_back("shown");
  app.Steps(1);
  EXPECT_THAT(witness.calls, ElementsAre("create", "enable", "shown", "start", "frame", "late"));

  witness.calls.clear();
  screen.SetActive(false);
  screen.SetActive(true);
  app.Steps(1);
  EXPECT_THAT(witness.calls, ElementsAre("disable", "enable", "frame", "late"));
}

TEST(Scene, KeepsDestroyedChildrenUntilTheFrameEnds) {
  TestApp app;
  Object& list = app.scenes.New("List");
  Weak<Object> first = &list.NewChild("First");
  const Weak<Witness> witness = &first->NewChild("Inner").Add<Witness>();
  std::vector<std::string>& calls = witness->calls;
  calls.clear();
  list.DestroyChildren();
  EXPECT_FALSE(first);
  EXPECT_FALSE(witness);
  EXPECT_EQ(list.ChildCount(), 1);
  EXPECT_FALSE(list.Child(0));
  EXPECT_TRUE(list.Children().empty());
  EXPECT_FALSE(list.Find("First"));
  EXPECT_THAT(calls, ElementsAre());
  app.Steps(1);
  EXPECT_EQ(list.ChildCount(), 0);
}

// Destroys its own object in the middle of a frame, and a neighbour for good measure.
class Suicidal final : public Component {
 public:
  Weak<Object> victim;
  void OnFrame() override {
    victim->DestroyNow();
    GetObject().DestroyNow();
    ended = true;  // its memory is still there
  }
  void OnDestroy() override { ++destroyed; }
  bool ended = false;
  static inline int destroyed = 0;
};

TEST(Scene, ComponentsMayDestroyTheirObjectWhileTheyRun) {
  TestApp app;
  Object& parent = app.scenes.New("Parent");
  Suicidal& component = parent.NewChild("Child").Add<Suicidal>();
  component.victim = &parent.NewChild("Victim");
  component.victim->Destroy();  // asked for, and then done at once
  component.victim = &parent.NewChild("Other");
  app.Steps(2);
  EXPECT_EQ(parent.ChildCount(), 0);
  EXPECT_EQ(Suicidal::destroyed, 1);
}

TEST(Scene, AnErrorInOneHookEndsNothingElse) {
  TestApp app;
  app.scenes.New("Broken").Add<Failing>();
  Witness& witness = app.scenes.New("Sound").Add<Witness>();
  app.Steps(2);
  EXPECT_EQ(std::ranges::count(witness.calls, "frame"), 2);
}

TEST(Scene, DeactivationEndsRoutinesButNotTimedCalls) {
  TestApp app;
  Object& object = app.scenes.New("Object");
  Witness& witness = object.Add<Witness>();
  int steps = 0;
  const auto count = [](int& steps) -> Routine {
    for (;; ++steps) co_await NextFrame();
  };
  witness.StartRoutine(count(steps));
  witness.CallLater("Tick", 0.1f, 0.1f);
  app.Steps(2);
  EXPECT_EQ(steps, 2);
  object.SetActive(false);
  object.SetActive(true);
  witness.calls.clear();
  object.SetActive(false);
  app.Steps(31);
  EXPECT_EQ(steps, 2);
  EXPECT_THAT(witness.calls, ElementsAre("disable", "tick", "tick", "tick", "tick", "tick"));
  EXPECT_TRUE(witness.IsCallPending("Tick"));
  witness.CancelCalls();
  EXPECT_FALSE(witness.IsCallPending());
}

TEST(Scene, TimedCallsFollowTheScaledTime) {
  TestApp app;
  Witness& witness = app.scenes.New("Object").Add<Witness>();
  witness.CallLater("Tick", 0.5f);
  app.clock.scale = 0.0001f;
  app.Steps(120);
  EXPECT_TRUE(witness.IsCallPending("Tick"));
  app.clock.scale = 1;
  app.Steps(31);
  EXPECT_FALSE(witness.IsCallPending("Tick"));
}

TEST(Scene, RoutinesWaitForTheMomentsOfAFrame) {
  TestApp app;
  Witness& witness = app.scenes.New("Object").Add<Witness>();
  const auto wait = [](std::vector<std::string>& calls) -> Routine {
    calls.push_back("at once");
    co_await EndOfFrame();
    calls.push_back("end of frame");
    co_await FixedStep();
    calls.push_back("fixed step");
  };
  app.Steps(1);
  witness.calls.clear();
  witness.StartRoutine(wait(witness.calls));
  app.Steps(2);
  EXPECT_THAT(witness.calls, ElementsAre("at once", "frame", "late", "end of frame", "fixed step", "frame", "late"));
}

TEST(Scene, ReparentingKeepsThePlaceInTheWorldUnlessToldOtherwise) {
  TestApp app;
  Object& parent = app.scenes.New("Parent");
  parent.SetPosition({10, 5, 2});
  parent.angles.z = 90;
  parent.scale = {2, 2, 1};
  Object& child = app.scenes.New("Child");
  child.SetPosition({1, 2, 3});
  child.angles.z = 30;
  child.SetParent(&parent);
  EXPECT_NEAR(child.Position().x, 1, 1e-4);
  EXPECT_NEAR(child.Position().y, 2, 1e-4);
  EXPECT_NEAR(child.Position().z, 3, 1e-4);
  EXPECT_NEAR(child.Angle(), 30, 1e-3);
  EXPECT_NEAR(child.scale.x, 0.5f, 1e-4);
  child.SetParent(nullptr);
  child.SetParent(&parent, false);
  EXPECT_NEAR(child.LocalPosition().x, 1, 1e-4);
  child.SetParent(&child);  // into itself: refused
  EXPECT_EQ(child.Parent().get(), &parent);
}

TEST(Scene, CopiesLeadReferencesToTheCopy) {
  TestApp app;
  Object& world = app.scenes.New("World");
  Object& row = app.scenes.New("Row");
  row.NewChild("Gone").Destroy();
  Object& inner = row.NewChild("Icons").NewChild("Icon");
  Pointing& pointing = row.Add<Pointing>();
  pointing.inside = &inner;
  pointing.outside = &world;
  pointing.other = &inner.Add<Pointing>();
  pointing.number = 7;
  pointing.points = {{1, 2}, {3, 4}};

  const auto check = [&](Object& made, bool outsideToo) {
    const Weak<Pointing> copy = made.Get<Pointing>();
    EXPECT_EQ(copy->inside, made.Find("Icons/Icon"));
    EXPECT_EQ(copy->other, made.Find("Icons/Icon")->Get<Pointing>());
    EXPECT_EQ(copy->outside.get(), outsideToo ? &world : nullptr);
    EXPECT_EQ(copy->number, 7);
    EXPECT_EQ(copy->points, pointing.points);
    EXPECT_EQ(made.name, "Row");
  };
  check(app.scenes.Copy(row), true);
  // Through a template, which can name only what it holds.
  JsonValue document;
  ASSERT_TRUE(ReadJson(WriteJson(Scenes::Write(row)), document));
  check(app.scenes.InstantiateTree(document), false);
}

TEST(Scene, LoadingAnotherSceneKeepsOnlyWhatWasToldToStay) {
  TestApp app;
  app.scenes.New("Client").KeepAcrossScenes();
  const Weak<Object> old = &app.scenes.New("Old");
  const Weak<Scenes::Loading> loading = app.scenes.LoadInBackground("Lobby");
  EXPECT_FALSE(loading->done);
  app.Steps(1);
  EXPECT_TRUE(loading->done);
  EXPECT_FALSE(old);
  EXPECT_EQ(app.scenes.Current(), "Lobby");
  EXPECT_TRUE(app.scenes.Find("Client"));
}

TEST(Scene, FindsActiveObjectsByPath) {
  TestApp app;
  Object& canvas = app.scenes.New("UICanvasObj").NewChild("NearCanvas");
  EXPECT_TRUE(app.scenes.Find("UICanvasObj/NearCanvas"));
  canvas.SetActive(false);
  EXPECT_FALSE(app.scenes.Find("UICanvasObj/NearCanvas"));
  EXPECT_TRUE(app.scenes.Find("UICanvasObj")->Find("NearCanvas"));
  EXPECT_EQ(app.scenes.All().size(), 2u);
}

TEST(Scene, WhatAFigureHoldsLiesUponItWhereverItIsHeld) {
  TestApp app;
  Object& hero = app.scenes.New("Hero");
  hero.Add<StandsAsOne>();
  std::vector<std::string> drawn;
  for (Object* each : {&hero.NewChild("Body"), &hero.NewChild("Gun"), &app.scenes.New("Wolf")}) {
    each->Add<SpriteRenderer>();
  }
  hero.Find("Gun")->SetLocalPosition({0, 0.5f});
  app.scenes.Find("Wolf")->SetLocalPosition({0, 0.2f});  // behind him
  for (const Painter::Item& item : Painter(app).World()) drawn.push_back(item.visual->GetObject().name);
  EXPECT_THAT(drawn, ElementsAre("Wolf", "Body", "Gun"));
}
}  // namespace
