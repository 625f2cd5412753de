// The painted maps on which the hero travels.

#include <gtest/gtest.h>

#include "hall_world.h"
#include "ui/parts/stage_map.h"

namespace {
using enum MapStage::State;

struct StageMapTest : testing::Test, HallWorld {
  void Show(const std::vector<MapStage>& stages) {
    map.Show("Common/WorldMap/Quarry", stages);
    for (int i = 0; i < 90; ++i) app.Step(1 / 30.f);
  }
  Object& Part(std::string_view name) { return *map.GetObject().FindDeep(name); }
  bool IsHeroAt(std::string_view stage) {
    return (Part("Hero").area.position - Part(stage).area.position).Length() < 1;
  }

  StageMap& map = app.scenes.FindComponent<ViewManager>()->Canvas(ViewShowType::Near).NewChild("map").Add<StageMap>();
  int touched = -1;
};
}  // namespace

TEST_F(StageMapTest, ALockedStageBeforeOpenOnesStopsNobody) {
  map.onStage = [this](int stage) { touched = stage; };
  Show({{.state = Locked}, {.state = Next}, {.state = Locked}, {.state = Next}});
  EXPECT_TRUE(IsHeroAt("stage4"));
  Part("stage2").Get<ButtonWidget>()->Press();
  EXPECT_EQ(touched, 1);
}

TEST_F(StageMapTest, WhatIsStillTrueStays) {
  Show({{.state = Next, .remark = "1 / 8"}, {.state = Locked}});
  const Weak<Object> first = &Part("stage1");
  Show({{.state = Next, .remark = "2 / 8"}, {.state = Locked}});
  EXPECT_TRUE(first) << "a finger may rest on it";
  EXPECT_EQ(Part("remark").Get<TextWidget>()->text, "2 / 8");
  Show({{.state = Done}, {.state = Next}});
  EXPECT_TRUE(IsHeroAt("stage2"));
}
