#include "buff_world.h"

namespace {
using LookBuffs = BuffWorld;

TEST_F(LookBuffs, LooksLastAsLongAsTheirBuff) {
  using Look = LookChanged::Look;
  const std::pair<std::string_view, Look> cases[] = {
      {"Mirage", Look::kTrail}, {"OutlineLight", Look::kOutline}, {"ColorBlink", Look::kBlink}};
  for (const auto& [kind, look] : cases) {
    const int uid = PutOnHero(kind, "");
    const auto* shown = Last<LookChanged>();
    ASSERT_TRUE(shown);
    EXPECT_TRUE(shown->isOn && shown->record);
    EXPECT_EQ(shown->look, look);
    End(hero, uid);
    EXPECT_FALSE(Last<LookChanged>()->isOn);
    Step(2);
    EXPECT_FALSE(Last<LookChanged>());  // its disposal shows nothing
  }
}
}  // namespace
