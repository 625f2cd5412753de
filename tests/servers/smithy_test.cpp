#include <gtest/gtest.h>

#include <map>
#include <set>

#include "asking_player.h"
#include "base/random.h"
#include "config/tables/equipaffixdrop.h"
#include "net/commands/item.h"
#include "net/messages/hero.pb.h"
#include "net/messages/item.pb.h"
#include "servers/game/affixes.h"

namespace {
constexpr int kRifle = 101014001, kIron = 301010001, kStarOre = 301010003, kParts = 306010201, kShotgun = 101025001;

// The smithy, asked by a new player who got what he needs.
class SmithyTest : public AskingPlayer {
 protected:
  SmithyTest() {
    for (const int item : {kCoin, kIron, kStarOre, 301010002, 301030001}) Give(player_, item, 100000);
    for (const int hall : {1002, 1003}) {
      Messages::BuildLevel& building = *player_.add_buildlevellist();
      building.set_buildid(static_cast<std::uint32_t>(hall));
      building.set_level(2);
    }
  }

  std::uint64_t Rifle(std::uint32_t tier = 0) {
    Messages::EquipItem& piece = GiveEquip(player_, kRifle);
    piece.set_quality(tier);
    return piece.id();
  }
  const Messages::EquipItem* Piece(std::uint64_t id) {
    return FindIn(player_.equipitemlist(), &Messages::EquipItem::id, id);
  }
  ErrorCodeEnum BreakDown(std::vector<std::uint64_t> pieces) {
    EquipApartRequest request;
    request.mutable_idlist()->Assign(pieces.begin(), pieces.end());
    return Ask<EquipApart>(request);
  }
  ErrorCodeEnum StarUp(std::uint64_t piece, std::vector<std::uint64_t> copies) {
    EquipStarUpRequest request;
    request.set_equipid(piece);
    request.mutable_idlist()->Assign(copies.begin(), copies.end());
    return Ask<EquipStarUp>(request);
  }
};

TEST_F(SmithyTest, ForgesWhatTheSupportItemNames) {
  EquipForgeRequest request;
  request.set_tplid(1);
  request.set_raritylevel(2);
  EquipForgeResponse reply;
  ASSERT_EQ(Ask<EquipForge>(request, reply), SUCCESSED);
  ASSERT_EQ(reply.reward().equipitemlist_size(), 1);
  EXPECT_EQ(reply.reward().equipitemlist(0).tplid(), kRifle);
  EXPECT_TRUE(Piece(reply.reward().equipitemlist(0).id()));
  EXPECT_EQ(CountOf(player_, kStarOre), 99998u);
  request.set_tplid(2);  // takes a blueprint
  EXPECT_EQ(Ask<EquipForge>(request), ERR_FORGE_TYPE);
}

TEST_F(SmithyTest, NobodyLosesWhatHeWearsOrLocked) {
  const std::uint64_t worn = player_.herolist(0).equips(0).id(), spare = Rifle(), locked = Rifle();
  FindIn(*player_.mutable_equipitemlist(), &Messages::EquipItem::id, locked)->set_islock(true);
  EXPECT_EQ(BreakDown({worn}), ERR_EQUIP_HAS_USE);
  EXPECT_EQ(BreakDown({locked}), ERR_EQUIP_IS_LOCK);
  EXPECT_EQ(StarUp(spare, {locked}), ERR_EQUIP_IS_LOCK);
  EXPECT_EQ(StarUp(spare, {spare}), ERR_ITEM_TYPE);
  EXPECT_EQ(BreakDown({spare}), SUCCESSED);
  EXPECT_FALSE(Piece(spare));
}

TEST_F(SmithyTest, TiersChangePlaces) {
  const std::uint64_t low = Rifle(1), high = Rifle(3);
  EquipInheritRequest request;
  request.set_equipid(low);
  request.set_srcequipid(high);
  EXPECT_EQ(Ask<EquipInherit>(request), SUCCESSED);
  EXPECT_EQ(Piece(low)->quality(), 3u);
  EXPECT_EQ(Piece(high)->quality(), 1u);
  EXPECT_EQ(Ask<EquipInherit>(request), ERR_ITEM_TYPE);  // it is lower now
}

TEST_F(SmithyTest, ARefinedAffixCountsOnceItIsKept) {
  const std::uint64_t rifle = Rifle();
  EXPECT_EQ(Ask<EquipShullfeSave>(), ERR_EQUIP_SKILL_SAVE);
  EquipShuffleRequest request;
  request.set_equipid(rifle);
  request.set_index(1);
  EXPECT_EQ(Ask<EquipShuffle>(request), ERR_EQUIP_SKILL_INDEX);  // a fixed one
  request.set_index(2);
  EquipShuffleResponse reply;
  const int before = Piece(rifle)->skillids(1);
  ASSERT_EQ(Ask<EquipShuffle>(request, reply), SUCCESSED);
  EXPECT_EQ(Piece(rifle)->skillids(1), before);
  EXPECT_EQ(Ask<EquipShullfeSave>(), SUCCESSED);
  EXPECT_EQ(Piece(rifle)->skillids(1), static_cast<int>(reply.skillid()));
  EXPECT_EQ(Ask<EquipShullfeSave>(), ERR_EQUIP_SKILL_SAVE);
  ASSERT_EQ(Ask<EquipShuffle>(request), SUCCESSED);
  EXPECT_EQ(Ask<EquipShullfeCancel>(), SUCCESSED);
  EXPECT_EQ(Ask<EquipShullfeSave>(), ERR_EQUIP_SKILL_SAVE);
}

TEST_F(SmithyTest, EachAffixOfAGroupComesInItsTurn) {
  std::map<int, std::set<int>> groups;
  for (const EquipaffixdropData& row : GetConfigDic<EquipaffixdropData>()) {
    groups[row.affixRandomGroup].insert(row.affixGroup);
  }
  constexpr int kTier = 5;  // at which each has a skill of its own
  Random random(1);
  for (const auto& [group, affixes] : groups) {
    std::set<int> drawn;
    for (int i = 0; i < 100; ++i) drawn.insert(DrawAffix(random, group, kTier));
    EXPECT_EQ(drawn.size(), affixes.size()) << group;
  }
}

TEST_F(SmithyTest, PiecesMakeAWhole) {
  Give(player_, kParts, 65);
  ItemMergeRequest request;
  request.set_tplid(kParts);
  EXPECT_EQ(Ask<ItemMerge>(request), ERR_ITEM_INSUFFICIENT);  // none at all
  request.set_count(3);
  EXPECT_EQ(Ask<ItemMerge>(request), ERR_ITEM_INSUFFICIENT);
  request.set_count(2);
  ItemMergeResponse reply;
  ASSERT_EQ(Ask<ItemMerge>(request, reply), SUCCESSED);
  EXPECT_EQ(reply.reward().equipitemlist_size(), 2);
  EXPECT_EQ(reply.reward().equipitemlist(0).tplid(), kShotgun);
  EXPECT_EQ(CountOf(player_, kParts), 5u);
}
}  // namespace
