#include "battle/flow/custom_broken.h"

#include "battle_world.h"

namespace {
struct Announced {
  int count = 0;
  void OnBroken(const DestructObjectMsg&) { ++count; }
};

using Props = BattleWorld;

TEST_F(Props, BreakOnceByTheHitsThatCount) {
  Announced announced;
  const Subscription subscription = battle.bus.Listen(&announced, &Announced::OnBroken);
  PropAsset asset{.box = Box::Around({1, 1, 0}, {2, 2, 0}), .by = int(DestroyTrigger::Bullet)};
  CustomBroken prop(battle, 3, 0, asset, {10, 0});
  EXPECT_TRUE(prop.box().Contains({12, 2, 0}));
  EXPECT_FALSE(prop.Impact(100, DestroyTrigger::Actor));
  EXPECT_FALSE(prop.Impact(1, DestroyTrigger::Bullet));
  EXPECT_FALSE(prop.Impact(1, DestroyTrigger::Bullet));
  EXPECT_EQ(announced.count, 0);
  EXPECT_TRUE(prop.Impact(1, DestroyTrigger::Bullet));
  EXPECT_TRUE(prop.Impact(1, DestroyTrigger::Bullet));
  EXPECT_EQ(announced.count, 1);
}
}  // namespace
