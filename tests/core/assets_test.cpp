#include <gtest/gtest.h>

#include "core/local_patch.h"
#include "core/resource_manager.h"
#include "core_world.h"

namespace {
TEST(UResourcesTest, AnInstalledPatchComesBeforeWhatTheClientWasInstalledWith) {
  CoreWorld world;
  world.AddBundle("common/texts.asset", {{"Old", "1"}, {"New", "old"}});
  world.AddBundle("common/texts.asset", {{"New", "new"}}, true);
  EXPECT_EQ(world.Text("Common/Texts/New"), "new");
  EXPECT_EQ(world.Text("Common/Texts/Old"), "none");
}

TEST(UResourcesTest, ADamagedBundleOfAPatchGivesWayToTheInstalledOneAndComesAnew) {
  CoreWorld world;
  world.AddBundle("common/texts.asset", {{"a", "installed"}});
  world.AddBundle("common/texts.asset", {{"a", "patched"}}, true);
  const std::string patched = world.folders.GetAssetPackPath() + "/common/texts.asset";
  std::string bytes = ReadFile(patched).value();
  bytes[bytes.find("patched")] ^= 1;
  WriteFile(patched, bytes);
  const std::string record = world.folders.WriteablePath() + "/patch.json";
  LocalPatch(record).SetPatchVersion(3);
  EXPECT_EQ(world.Text("Common/Texts/a"), "installed");
  EXPECT_EQ(LocalPatch(record).PatchVersion(), 0);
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

TEST_F(ResourceManagerTest, WhatIsHandedBackMayHandBackOthers) {
  struct Bearer final : Component {
    std::function<void()> onEnd;
    void OnDisable() override {
      if (onEnd) std::exchange(onEnd, {})();
    }
  };
  Object& flash = pool.CreateNewObj(kFlash);
  std::vector<Weak<Object>> sparks;
  for (int i = 0; i < 20; ++i) sparks.push_back(&pool.CreateNewObj(kFlash));
  flash.Add<Bearer>().onEnd = [&] {
    for (const auto& spark : sparks) pool.DelayDisposeObj(*spark, 0.5f);
  };
  pool.DelayDisposeObj(flash, 0.1f);
  Pass(0.25f);
  EXPECT_TRUE(sparks.back()->Active());
  Pass(1);
  EXPECT_FALSE(sparks.back()->Active());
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
  AddBundle("common/effect.asset", {{"Flash", R"({"template":{"name":"Flare"}})"}}, true);
  resources.ClearAllAsset();
  EXPECT_EQ(pool.CreateNewObj(kFlash).name, "Flare") << "a patch changed the template";
}

}  // namespace
