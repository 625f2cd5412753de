#include "engine/physics.h"

#include <gmock/gmock.h>

#include "test_app.h"

using testing::ElementsAre;

namespace {
class Touched final : public Component {
 public:
  std::vector<std::string> events;
  void OnTriggerBegin(Object& other) override { events.push_back("+" + other.name); }
  void OnTriggerEnd(Object& other) override { events.push_back("-" + other.name); }
};

struct Colliding : testing::Test {
  Object& Box(std::string_view name, Vec2f place) {
    Object& object = app.scenes.New(name);
    object.SetPosition(place);
    object.Add<BoxCollider>();
    return object;
  }
  TestApp app;
};

TEST_F(Colliding, ContactsBeginAndEndAsObjectsMove) {
  Touched& rune = Box("Rune", {0, 0}).Add<Touched>();
  Object& cell = Box("Cell", {5, 0});
  app.Steps(3);
  EXPECT_THAT(rune.events, ElementsAre());
  cell.SetPosition({0.5f, 0});
  app.Steps(3);
  EXPECT_THAT(rune.events, ElementsAre("+Cell"));
  app.Steps(120);  // at rest for long, and still noticed
  cell.SetPosition({5, 0});
  app.Steps(3);
  EXPECT_THAT(rune.events, ElementsAre("+Cell", "-Cell"));
}

TEST_F(Colliding, OffAndOnWithinOneCallReportsEveryContactAnew) {
  Object& rune = Box("Rune", {0, 0});
  Touched& touched = rune.Add<Touched>();
  Box("Cell", {0.5f, 0});
  app.Steps(3);
  touched.events.clear();
  rune.Get<BoxCollider>()->SetEnabled(false);
  rune.Get<BoxCollider>()->SetEnabled(true);
  app.Steps(3);
  EXPECT_THAT(touched.events, ElementsAre("-Cell", "+Cell"));
}

TEST_F(Colliding, RaysMeetTheNearestFirstAndOnlyTheirLayers) {
  Box("Far", {8, 0}).layer = Layer::Wall;
  Box("Near", {3, 0}).layer = Layer::Wall;
  Box("Role", {1.5f, 0}).layer = Layer::Role;
  const auto hits = app.physics.RayCast({0, 0}, {5, 0}, 20, LayerBit(Layer::Wall));
  ASSERT_EQ(hits.size(), 2u);
  EXPECT_EQ(hits[0].collider->GetObject().name, "Near");
  EXPECT_NEAR(hits[0].distance, 2.5f, 0.02f);
  EXPECT_EQ(app.physics.RayCast({0, 0}, {1, 0}, 20, ~0u, 1)[0].collider->GetObject().name, "Role");
  EXPECT_TRUE(app.physics.RayCast({0, 0}, {0, 0}, 20).empty());
}

TEST_F(Colliding, BoundsAndClosestPointsAreExactWhateverTheObjectsTurn) {
  Object& object = Box("Box", {10, 0});
  const Weak<BoxCollider> box = object.Get<BoxCollider>();
  box->size = {4, 2};
  object.angles.z = 90;
  EXPECT_NEAR(box->Bounds().width, 2, 1e-4);
  EXPECT_NEAR(box->Bounds().height, 4, 1e-4);
  EXPECT_NEAR(box->ClosestPoint({0, 1}).x, 9, 1e-4);
  EXPECT_EQ(box->ClosestPoint({10, 1}), (Vec2f{10, 1}));
  // Squeezed flat: no shape, no crash.
  object.scale = {0, 1, 1};
  app.Steps(2);
  object.scale = {-1, 1, 1};
  app.Steps(2);
}
}  // namespace
