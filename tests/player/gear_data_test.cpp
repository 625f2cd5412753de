#include <gtest/gtest.h>

#include "battle/data/build/build_rules.h"
#include "battle/setup.h"
#include "config/arguments.h"
#include "config/enums/itemtype.h"
#include "config/packed_config.h"
#include "config/rules/servant_rows.h"
#include "config/rules/smithy.h"
#include "config/tables/equipposgrade.h"
#include "config/tables/equipstartext.h"
#include "config/tables/equipstarup.h"
#include "config/tables/equiptier.h"
#include "config/tables/item.h"
#include "player/rules/fight_value.h"

// What players can make of the sample gear. A row that is missing silently leaves a piece without any value.

namespace {
class GearDataTest : public testing::Test {
 protected:
  GearDataTest() { ConfigManager::Instance().SetSource(PackedConfig(GAME_DATA)); }

  static std::vector<const ItemData*> Gear() {
    std::vector<const ItemData*> gear;
    for (const ItemData& row : GetConfigDic<ItemData>()) {
      if (row.type == static_cast<int>(ItemType::Equip)) gear.push_back(&row);
    }
    return gear;
  }

  // A hero with just this piece, in a slot of that level and grade.
  static AvatarData Wearing(const ItemData& row, int level, int grade, int tier, int star) {
    AvatarData hero;
    hero.equipPosLevels[row.equipPosType] = {static_cast<std::uint32_t>(grade), static_cast<std::uint32_t>(level)};
    hero.equipDatas.push_back({.equipId = row.id,
                               .equipLevel = static_cast<std::uint32_t>(level),
                               .curPos = static_cast<std::uint32_t>(row.equipPosType),
                               .equipStar = star,
                               .tier = tier});
    return hero;
  }
  // All values together.
  static std::int64_t ValueOf(const ItemData& row, int level, int grade, int tier, int star) {
    const AvatarData hero = Wearing(row, level, grade, tier, star);
    std::int64_t sum = 0;
    for (const AttrData& attr : BuildRules::GetEquipAttrDatas(hero.equipDatas[0], hero)) sum += attr.addValue;
    return sum;
  }
  static std::int64_t PowerOf(const ItemData& row, int level, int star) {
    BattlePlayerData player;
    player.avatarData = Wearing(row, level, 1, 0, star);
    player.avatarData.tplId = 1;
    return FightValueOf(player).gear;
  }
};

TEST_F(GearDataTest, AHigherLevelGradeOrTierIsWorthMore) {
  ASSERT_FALSE(Gear().empty());
  for (const ItemData* row : Gear()) {
    std::int64_t lower = 0;
    for (const EquipposgradeData& grade : GetConfigDic<EquipposgradeData>()) {
      const std::int64_t value = ValueOf(*row, grade.gradeLimit, grade.id, 0, 0);
      EXPECT_GT(value, lower) << row->id << " at grade " << grade.id;
      lower = value;
      std::int64_t lowerTier = 0;
      for (const EquiptierData& tier : GetConfigDic<EquiptierData>()) {
        const std::int64_t tierValue = ValueOf(*row, grade.gradeLimit, grade.id, tier.id, 0);
        EXPECT_GT(tierValue, lowerTier) << row->id << " at grade " << grade.id << " and tier " << tier.id;
        lowerTier = tierValue;
      }
    }
  }
}

// What a player pays for is never answered by a lower Power.
TEST_F(GearDataTest, LevelsAndStarsRaiseThePower) {
  const int stars = Int(Arg(ItemArg::kEquipStarMax));
  for (const ItemData* row : Gear()) {
    for (int level = 2; level <= 20; ++level) {
      EXPECT_GE(PowerOf(*row, level, 0), PowerOf(*row, level - 1, 0)) << row->id << " at level " << level;
    }
    EXPECT_GT(PowerOf(*row, 10, 0), PowerOf(*row, 1, 0)) << row->id;
    for (int star = 1; star <= stars; ++star) {
      EXPECT_GT(PowerOf(*row, 10, star), PowerOf(*row, 10, star - 1)) << row->id << " with star " << star;
    }
  }
  const auto first = GetConfigDic<ItemData>().Find(101010000);
  EXPECT_GT(PowerOf(*first, 2, 0), PowerOf(*first, 1, 0)) << "a new player raises his first slot";
}

TEST_F(GearDataTest, EachStarHasItsPriceItsTextAndItsUse) {
  const auto [slots, qualities] = CellFields<IntList, 2, '|'>(Arg(ItemArg::kStarUpLimit));
  const int most = Int(Arg(ItemArg::kEquipStarMax));
  for (const ItemData* row : Gear()) {
    if (!slots.Contains(row->equipPosType) || !qualities.Contains(row->quality)) continue;
    int texts = 0;
    for (const EquipstartextData& text : GetConfigDic<EquipstartextData>()) texts += text.groupId == row->starTextGroup;
    EXPECT_EQ(texts, most) << row->id;
    for (int star = 0; star < most; ++star) {
      EXPECT_TRUE(GetConfigDic<EquipstarupData>().Find(star)) << star;
      EXPECT_GT(StarMaterial(*row, star).item, 0) << row->id << " star " << star;
      const IntList rates(row->ATKChangeRate);  // of weapons
      const bool isStronger =
          rates[star + 1] > rates[star] || ValueOf(*row, 30, 1, 0, star + 1) > ValueOf(*row, 30, 1, 0, star);
      EXPECT_TRUE(isStronger) << row->id << " star " << star;
    }
  }
}

// The tip of a shard leads there.
TEST_F(GearDataTest, AShardShowsTheServantThatItRaises) {
  for (const HeroicsoulData& servant : GetConfigDic<HeroicsoulData>()) {
    const auto shard = GetConfigDic<ItemData>().Find(SingleItem(ServantRows::Star(servant, 0)->upCost).item);
    ASSERT_TRUE(shard);
    EXPECT_EQ(shard->type, static_cast<int>(ItemType::ServantShow));
    EXPECT_EQ(Int(shard->forgeDrawArg), servant.id);
  }
}
}  // namespace
