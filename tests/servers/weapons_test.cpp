#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "asking_player.h"
#include "base/text.h"
#include "config/tables/autoaddmode.h"
#include "config/tables/weapontalentgroup.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"

// The talents are those of the first tree: 101 leads to 102, and that to 103 or 104, which exclude each other. 105 to
// 107 stand in the second stage, which opens with four points.

namespace {
constexpr int kTree = 1;
constexpr int kSquare = 311010001, kT = 311010003;

class WeaponsTest : public AskingPlayer {
 protected:
  WeaponsTest() {
    player_.set_guardianlevel(5);
    Ask<HeroWeaponTalentReset>(Of<HeroWeaponTalentResetRequest>());  // the player's first command completes him
  }

  Messages::Hero& Hero() { return *player_.mutable_herolist(0); }

  template <class Request>
  Request Of(int weapon = kTree) {
    Request request;
    request.set_tplid(Hero().tplid());
    request.set_weapontype(weapon);
    return request;
  }
  template <class C>
  ErrorCodeEnum Talent(int node) {
    auto request = Of<typename C::Request>();
    request.set_talentid(node);
    return Ask<C>(request);
  }
  ErrorCodeEnum Learn(int node) { return Talent<HeroWeaponTalentLevelUp>(node); }
  std::string Learned() {
    std::string learned;
    for (const auto& node : Hero().weapontalentlist(0).subtalentlist()) {
      if (node.level() > 0) learned += Format("{0}:{1} ", node.id(), node.level());
    }
    return learned;
  }

  ErrorCodeEnum Fit(int part, std::uint32_t slot) {
    WeaponPartsWearRequest request;
    request.set_tplid(part);
    request.set_heroid(Hero().tplid());
    request.set_equippos(1);
    request.set_index(slot);
    return Ask<WeaponPartsWear>(request);
  }
  Messages::WeaponParts& Own(int part) {
    auto& parts = *player_.mutable_weaponpartslist();
    if (auto* owned = FindIn(parts, &Messages::WeaponParts::tplid, part)) return *owned;
    parts.Add()->set_tplid(part);
    return parts[parts.size() - 1];
  }

  struct Place {
    int rune;
    std::uint32_t x, y;
  };
  ErrorCodeEnum Set(const std::vector<Place>& places) {
    auto request = Of<RuneGridSetRequest>(1);
    for (const Place& place : places) {
      Messages::Rune& rune = *request.add_runelist();
      const auto* owned = FindIn(player_.runelist(), &Messages::Rune::tplid, place.rune);
      rune.set_id(owned ? owned->id() : 0);
      rune.mutable_useinfo()->set_posx(place.x);
      rune.mutable_useinfo()->set_posy(place.y);
    }
    return Ask<RuneGridSet>(request);
  }
  ErrorCodeEnum Open(std::uint32_t x, std::uint32_t y) {
    auto request = Of<RuneCellUnlockRequest>(1);
    request.set_posx(x);
    request.set_posy(y);
    return Ask<RuneCellUnlock>(request);
  }
  int RunesSet() {
    int set = 0;
    for (const Messages::Rune& rune : player_.runelist()) set += rune.useinfo().weapontype() != 0;
    return set;
  }
};

TEST_F(WeaponsTest, TalentsOpenOneAnotherAsLongAsThereArePoints) {
  EXPECT_EQ(Learn(102), ERR_WEAPON_TALENT_CAN_NOT_ACTIVE) << "nothing leads there yet";
  EXPECT_EQ(Learn(105), ERR_WEAPON_TALENT_STAGE);
  EXPECT_EQ(Learn(201), ERR_WEAPON_TALENT_GROUP_ID) << "a talent of another tree";
  EXPECT_EQ(Learn(101), SUCCESSED);
  EXPECT_EQ(Learn(101), SUCCESSED);
  EXPECT_EQ(Learn(101), ERR_WEAPON_TALENT_SKILL_LEVEL_MAX);
  EXPECT_EQ(Learn(102), SUCCESSED);
  EXPECT_EQ(Learn(103), SUCCESSED);
  EXPECT_EQ(Learn(104), ERR_WEAPON_TALENT_CAN_NOT_ACTIVE) << "103 excludes it";
  for (const int node : {105, 105, 106}) EXPECT_EQ(Learn(node), SUCCESSED);
  EXPECT_EQ(Learn(106), ERR_WEAPON_TALENT_POINT_NOT_ENOUGH);
  EXPECT_EQ(Learned(), "101:2 102:1 103:1 105:2 106:1 ");
}

TEST_F(WeaponsTest, ATalentTakesThoseWithItThatNeedIt) {
  for (const int node : {101, 102, 103, 103, 105}) ASSERT_EQ(Learn(node), SUCCESSED);
  EXPECT_EQ(Talent<HeroWeaponTalentLevelDown>(101), SUCCESSED);
  EXPECT_EQ(Learned(), "105:1 ") << "other stages keep theirs";
  EXPECT_EQ(Talent<HeroWeaponTalentLevelDown>(101), ERR_WEAPON_TALENT_CAN_NOT_ACTIVE);
  EXPECT_EQ(Ask<HeroWeaponTalentReset>(Of<HeroWeaponTalentResetRequest>()), SUCCESSED);
  EXPECT_EQ(Learned(), "");
}

TEST_F(WeaponsTest, ABuildLeavesNoPointThatCouldBeSpent) {
  player_.set_guardianlevel(30);
  for (const AutoaddmodeData& build : GetConfigDic<AutoaddmodeData>()) {
    HeroAutoModeSetRequest request;
    request.set_tplid(Hero().tplid());
    request.set_modeid(build.id);
    ASSERT_EQ(Ask<HeroAutoModeSet>(request), SUCCESSED);
    for (const WeapontalentgroupData& node : GetConfigDic<WeapontalentgroupData>()) {
      auto learn = Of<HeroWeaponTalentLevelUpRequest>(build.weaponType);
      learn.set_talentid(node.id);
      EXPECT_NE(Ask<HeroWeaponTalentLevelUp>(learn), SUCCESSED) << build.id << ": " << node.id;
    }
  }
}

TEST_F(WeaponsTest, APartReplacesTheOneInItsSlot) {
  ActiveWeaponPartsRequest activate;
  activate.set_tplid(1);
  EXPECT_EQ(Ask<ActiveWeaponParts>(activate), SUCCESSED);
  EXPECT_EQ(Ask<ActiveWeaponParts>(activate), ERR_PARTS_IS_ACTIVE);
  activate.set_tplid(2);
  EXPECT_EQ(Ask<ActiveWeaponParts>(activate), ERR_ITEM_INSUFFICIENT);
  activate.set_tplid(5);
  EXPECT_EQ(Ask<ActiveWeaponParts>(activate), ERR_PARTS_IS_NOT_EXIST) << "it isn't offered";

  Own(2), Own(4);
  EXPECT_EQ(Fit(1, 2), ERR_PARTS_WEAR_INDEX);
  EXPECT_EQ(Fit(2, 2), SUCCESSED);
  EXPECT_EQ(Fit(4, 2), SUCCESSED) << "it fits in two slots";
  EXPECT_FALSE(Own(2).iswear());
  EXPECT_EQ(Own(4).index(), 2u);
  EXPECT_EQ(Fit(4, 4), ERR_PARTS_IS_USING);
}

TEST_F(WeaponsTest, AStarCostsOneOfTwoPrices) {
  Own(1).set_starlevel(4);
  WeaponPartsStarUpRequest request;
  request.set_tplid(1);
  request.set_costindex(1);
  EXPECT_EQ(Ask<WeaponPartsStarUp>(request), ERR_ITEM_INSUFFICIENT);
  request.set_costindex(2);
  const std::uint32_t before = CountOf(player_, kDiamond);
  EXPECT_EQ(Ask<WeaponPartsStarUp>(request), SUCCESSED);
  EXPECT_EQ(before - CountOf(player_, kDiamond), 200u);
  EXPECT_EQ(Ask<WeaponPartsStarUp>(request), ERR_PARTS_STAR_FULL);
}

// The four cells in the middle are open at first, from (2,2) to (3,3).
TEST_F(WeaponsTest, RunesLieOnOpenCellsOnly) {
  EXPECT_EQ(Set({{kSquare, 2, 2}}), SUCCESSED);
  EXPECT_EQ(Set({{kSquare, 3, 2}}), ERR_RUNE_SET);
  EXPECT_EQ(Set({{kSquare, 4000000000u, 2}}), ERR_RUNE_SET);
  EXPECT_EQ(Set({{kSquare, 2, 2}, {kSquare, 2, 2}}), ERR_RUNE_HAD_USED);

  EXPECT_EQ(Open(0, 0), ERR_RUNE_NOT_ADJACENT);
  EXPECT_EQ(Open(2, 2), ERR_RUNE_HAD_UNLOCK);
  EXPECT_EQ(Open(6, 2), ERR_RUNE_UNLOCK_POS);
  EXPECT_EQ(Open(4, 3), SUCCESSED);
  EXPECT_EQ(Set({{kSquare, 2, 2}, {kT, 3, 2}}), ERR_RUNE_SET) << "they overlap";
  EXPECT_EQ(Set({{kT, 3, 2}}), SUCCESSED) << "it stands where its first stone does";
  EXPECT_EQ(Set({}), SUCCESSED);
  EXPECT_EQ(RunesSet(), 0);
}

TEST_F(WeaponsTest, CellsOpenUpToTheLimitOfTheRuneLevel) {
  int opened = 0;
  for (std::uint32_t y = 1; y < 6; ++y) {
    for (std::uint32_t x = 1; x < 6; ++x) opened += Open(x, y) == SUCCESSED;
  }
  EXPECT_EQ(opened, 6) << "of ten, four are open from the start";
  EXPECT_EQ(Open(0, 0), ERR_RUNE_UNLOCK_COUNT_MAX);
}

TEST_F(WeaponsTest, SpareRunesMeltIntoANewOne) {
  ASSERT_EQ(Set({{kSquare, 2, 2}}), SUCCESSED);
  RuneFurnaceRequest request;
  RuneFurnaceResponse reply;
  EXPECT_NE(Ask<RuneFurnace>(request, reply), SUCCESSED) << "nothing is in it";
  for (const Messages::Rune& rune : player_.runelist()) request.add_runeidlist(rune.id());
  EXPECT_EQ(Ask<RuneFurnace>(request, reply), ERR_RUNE_HAD_USED);
  request.clear_runeidlist();
  for (const Messages::Rune& rune : player_.runelist()) {
    if (rune.tplid() != kSquare) request.add_runeidlist(rune.id());
  }
  ASSERT_EQ(Ask<RuneFurnace>(request, reply), SUCCESSED);
  ASSERT_EQ(reply.dropdata().runelist_size(), 1);
  EXPECT_EQ(player_.runelist_size(), 2);
  EXPECT_TRUE(FindIn(player_.runelist(), &Messages::Rune::id, reply.dropdata().runelist(0).id()));
}

TEST_F(WeaponsTest, TheCheapestRuneMeltsIntoDust) {
  RuneFurnaceRequest request;
  RuneFurnaceResponse reply;
  for (const Messages::Rune& rune : player_.runelist()) {
    if (rune.tplid() == kSquare) request.add_runeidlist(rune.id());
  }
  ASSERT_EQ(request.runeidlist_size(), 1);
  ASSERT_EQ(Ask<RuneFurnace>(request, reply), SUCCESSED);
  EXPECT_EQ(reply.dropdata().runelist_size(), 0);
  EXPECT_EQ(reply.dropdata().itemlist_size(), 1);
}
}  // namespace
