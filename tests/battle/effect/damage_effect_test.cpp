#include "battle/effect/damage_area.h"
#include "effect_world.h"

namespace {
class DamageEffects : public EffectWorld {
 protected:
  // Health that each of the next frames takes.
  std::vector<int> Losses(const Avatar& avatar, int frames) {
    std::vector<int> losses;
    for (int i = 0; i < frames; ++i) {
      const int before = Hp(avatar);
      Step();
      losses.push_back(before - Hp(avatar));
    }
    return losses;
  }
  // A circle of 2 around a place that stays.
  static std::string Area(std::string_view occurrence, std::string_view timing, std::string_view rest = "") {
    return Damage(
        Format("Materialization{0}", occurrence),
        Format(",'effectDamage_Target':{0},'effectDamage_OccurrenceType_Materialization{1}':{"
               "'effectDamage_OccurrenceType_Materialization{1}_Shape':"
               "{'effectDamage_OccurrenceType_MaterializationSingle_Shape_Circle':2000},"
               "'effectDamage_OccurrenceType_Materialization{1}_Position':{'effectType':'effectSearchPosition',"
               "'effectSearchPosition_Call':{'effectSearchPosition_Type':"
               "{'effectSearchPosition_Type_SceneCoordinate':'5,0'}}}{2}}{3}",
               Targets("SelfOpponent"), occurrence, timing, rest));
  }
};

TEST_F(DamageEffects, StrikeTwoFramesAfterTheyBegan) {
  Monster& monster = AddMonster({3, 0});
  Start(monster, Damage("Single"));
  EXPECT_EQ(Losses(monster, 4), (std::vector{0, 10, 0, 0}));
  Start(monster, Damage("Repeat",
                        ",'effectDamage_OccurrenceType_Repeat':{'effectDamage_OccurrenceType_Repeat_Interval':2,"
                        "'effectDamage_OccurrenceType_Repeat_Time':3}"));
  EXPECT_EQ(Losses(monster, 8), (std::vector{0, 0, 10, 0, 10, 0, 10, 0}));
}
}  // namespace
