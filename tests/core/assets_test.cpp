#include <gmock/gmock.h>

#include "core/resource_manager.h"
#include "core_world.h"

namespace {
using testing::ElementsAre;

TEST(UResourcesTest, AnInstalledPatchComesBeforeWhatTheClientWasInstalledWith) {
  CoreWorld world;
  world.AddBundle("common/texts.asset", {{"Old", "1"}, {"New", "old"}});
  world.AddBundle("common/texts.asset", {{"New", "new"}}, true);
  EXPECT_EQ(world.Text("Common/Texts/New"), "new");
  EXPECT_EQ(world.Text("Common/Texts/Old"), "none");
}

TEST(UResourcesTest, AfterAPatchEverythingIsReadAnew) {
  CoreWorld world;
  world.AddBundle("common/texts.asset", {{"Tip", "old"}});
  EXPECT_EQ(world.Text("Common/Texts/Tip"), "old");
  world.AddBundle("common/texts.asset", {{"Tip", "new"}}, true);
  EXPECT_EQ(world.Text("Common/Texts/Tip"), "old");
  world.resources.ClearAllAsset();
  EXPECT_EQ(world.Text("Common/Texts/Tip"), "new");
}

TEST(UResourcesTest, CallsBackInTheOrderOfRequestsAlsoForWhatIsMissing) {
  CoreWorld world;
  world.AddBundle("common/texts.asset", {{"A", "a"}, {"B", "b"}});
  std::vector<std::string> loaded;
  const auto note = [&](AssetPtr asset) { loaded.push_back(asset ? asset->path : "none"); };
  world.resources.LoadFromABASync("Common/Texts/B", note);
  world.resources.LoadFromABASync("Common/Texts/A", [&](AssetPtr asset) {
    note(asset);
    world.resources.LoadFromABASync("Common/Texts/B", note);
  });
  world.resources.LoadFromABASync("Common/Missing/C", note);
  EXPECT_TRUE(loaded.empty());
  world.app.Steps(3);
  EXPECT_THAT(loaded, ElementsAre("Common/Texts/B", "Common/Texts/A", "Common/Texts/B", "none"));
  world.resources.LoadFromABASync("Common/Texts/A", note);
  EXPECT_EQ(loaded.back(), "Common/Texts/A");  // at once: it is open
}

TEST(UResourcesTest, ClosesWhatWasUsedLeastAndKeepsAFewOpen) {
  CoreWorld world;
  for (int i = 0; i < 60; ++i) {
    const std::string name = "bundle" + std::to_string(i);
    world.AddBundle(name + ".asset", {{"Text", "t"}});
    world.Text(name + "/Text");
  }
  world.resources.ClearUnUsedAsset();  // takes the credit of each
  EXPECT_EQ(world.resources.OpenBundles(), 60);
  world.Text("bundle0/Text");
  world.resources.ClearUnUsedAsset();
  EXPECT_EQ(world.resources.OpenBundles(), 49);
}

// ---------------------------------------------------------------------------------------------------------------------

class ResourceManagerTest : public testing::Test, protected CoreWorld {
 protected:
  ResourceManagerTest() { AddBundle("common/effect.asset", {{"Flash", R"({"template":{"name":"Flash"}})"}}); }

  void Pass(float seconds) {
    for (float left = seconds; left > 0; left -= 0.25f) {
      app.Step(0.25f);
      pool.Update();
    }
  }
  static constexpr const char* kFlash = "Common/Effect/Flash";
  ResourceManager pool{app};
};

TEST_F(ResourceManagerTest, HandsOutAgainWhatCameBack) {
  Object& one = pool.CreateNewObj(kFlash);
  Object& other = pool.CreateNewObj(kFlash);
  EXPECT_NE(&one, &other);
  EXPECT_TRUE(one.Active());
  pool.DisposeObj(one);
  EXPECT_NE(&pool.CreateNewObj(kFlash, true), &one);
  EXPECT_EQ(&pool.CreateNewObj(kFlash), &one);

  pool.DelayDisposeObj(one, 0.5f);
  Pass(0.25f);
  EXPECT_TRUE(one.Active());
  Pass(0.5f);
  EXPECT_FALSE(one.Active());
}

TEST_F(ResourceManagerTest, ThinsOutIdleOnesAndNeverThoseInUse) {
  std::vector<Weak<Object>> objects;
  for (int i = 0; i < 15; ++i) objects.push_back(&pool.CreateNewObj(kFlash));
  for (int i = 3; i < 15; ++i) pool.DisposeObj(*objects[size_t(i)]);
  Pass(121);
  std::string left;
  for (const auto& object : objects) left += object ? '+' : '-';
  EXPECT_EQ(left, "+++-----+++++++");
}

TEST_F(ResourceManagerTest, ASceneChangeEndsAllAndTheNextSceneMakesNewOnes) {
  const Weak<Object> used = &pool.CreateNewObj(kFlash);
  pool.DestroyAll();
  EXPECT_FALSE(used);
  EXPECT_TRUE(pool.CreateNewObj(kFlash).Active());
}

}  // namespace
