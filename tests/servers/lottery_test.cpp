#include <gtest/gtest.h>

#include <map>
#include <vector>

#include "asking_player.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/item.h"
#include "net/commands/shop.h"
#include "net/messages/shop.pb.h"

namespace {
constexpr int kTicket = 306010101, kPoints = 200000004;
constexpr std::uint32_t kCalm = 8, kForge = 9, kCounted = 10, kCheaper = 11;  // pools of the sample data

// Things name themselves.
int DrawnId(const Messages::Lottery& result) {
  if (result.isservant()) return int(result.tplid());
  return result.equips().empty() ? result.items(0).tplid() : result.equips(0).tplid();
}

class LotteryTest : public AskingPlayer {
 protected:
  template <class C>
  ErrorCodeEnum Draw(std::uint32_t pool, typename C::Response& reply) {
    typename C::Request request;
    request.set_tplid(pool);
    return Ask<C>(request, reply);
  }
  const Messages::LotteryInfo* Pool(std::uint32_t id) {
    pools_.Clear();
    Ask<GetLotteryInfo>({}, pools_);
    return FindIn(pools_.lotteryinfolist(), &Messages::LotteryInfo::tplid, id);
  }
  GetLotteryInfoResponse pools_;
};

TEST_F(LotteryTest, OneDrawADayIsFree) {
  FreeLotteryResponse reply;
  EXPECT_EQ(Draw<FreeLottery>(kCalm, reply), SUCCESSED);
  EXPECT_TRUE(reply.lottyerlist(0).isservant() && !reply.lottyerlist(0).isconvert()) << "the first one is new";
  EXPECT_GT(reply.freenexttime(), now_);
  EXPECT_EQ(Draw<FreeLottery>(kCalm, reply), ERR_LOTTERY_ONT_IN_FREE_TIME);
  now_ += 86400;
  EXPECT_EQ(Draw<FreeLottery>(kCalm, reply), SUCCESSED);
}

TEST_F(LotteryTest, TenDrawsTakeTicketsBeforePointsAndCountForTheGuarantee) {
  TenLotteryResponse reply;
  EXPECT_EQ(Draw<TenLottery>(kCalm, reply), ERR_ITEM_INSUFFICIENT);
  Give(player_, kTicket, 10);
  Give(player_, kPoints, 900);
  EXPECT_EQ(Draw<TenLottery>(kCalm, reply), SUCCESSED);
  EXPECT_EQ(reply.lottyerlist_size(), 10);
  EXPECT_EQ(CountOf(player_, kTicket), 0u);
  EXPECT_EQ(CountOf(player_, kPoints), 900u);
  EXPECT_EQ(player_.lotterycount(), 10u);
}

TEST_F(LotteryTest, AServantThatOneHasBecomesSomethingElse) {
  Give(player_, kTicket, 500);
  for (int i = 0; i < 50; ++i) {
    SingleLotteryResponse reply;
    const std::string before = player_.SerializeAsString();
    ASSERT_EQ(Draw<SingleLottery>(kCheaper, reply), SUCCESSED);
    const Messages::Lottery& result = reply.lottyerlist(0);
    if (!result.isservant()) continue;
    Player then;
    then.ParseFromString(before);
    const bool wasOwned = FindIn(then.servantlist(), &Messages::Servant::tplid, result.tplid());
    EXPECT_EQ(result.isconvert(), wasOwned);
    EXPECT_EQ(result.servanttoitems().empty(), !wasOwned);
    EXPECT_TRUE(FindIn(player_.servantlist(), &Messages::Servant::tplid, result.tplid()));
  }
}

TEST_F(LotteryTest, ThePromisedServantComesInTimeAndTheEmptyPoolIsGone) {
  constexpr std::uint32_t kPromised = 6;
  Give(player_, kTicket, 100);
  for (int i = 0; i < 3; ++i) {
    TenLotteryResponse reply;
    ASSERT_EQ(Draw<TenLottery>(kCounted, reply), SUCCESSED);
  }
  EXPECT_TRUE(FindIn(player_.servantlist(), &Messages::Servant::tplid, kPromised));
  EXPECT_EQ(Pool(kCounted), nullptr);
  TenLotteryResponse reply;
  EXPECT_EQ(Draw<TenLottery>(kCounted, reply), ERR_LOTTERY_NOT_ACTIVE);

  now_ += 7 * 86400;
  bool comesAgain = false;
  for (int i = 0; i < 3; ++i) {
    reply.Clear();
    ASSERT_EQ(Draw<TenLottery>(kCounted, reply), SUCCESSED);
    for (const Messages::Lottery& result : reply.lottyerlist()) comesAgain |= result.tplid() == kPromised;
  }
  EXPECT_TRUE(comesAgain) << "the pool says so each week";
}

TEST_F(LotteryTest, WhoWaitsForThePromisedServantDoesNotBeginAnewEachWeek) {
  Give(player_, kTicket, 1);
  SingleLotteryResponse reply;
  ASSERT_EQ(Draw<SingleLottery>(kCounted, reply), SUCCESSED);
  EXPECT_EQ(Pool(kCounted)->newactiveminimumleftcount(), 29u);
  now_ += 7 * 86400;
  EXPECT_EQ(Pool(kCounted)->newactiveminimumleftcount(), 29u);
}

// Pools with a guarantee say that a rare servant comes, or rare gear. Draws of others don't count for it.
TEST_F(LotteryTest, NobodyWaitsLongerForSomethingRareThanPoolsSay) {
  const int promised = Int(Arg(GachaArg::kGuaranteedDraws));
  Give(player_, kTicket, 100'000);
  std::map<std::uint32_t, int> waited;
  for (int i = 0; i < 250; ++i) {
    player_.clear_equipitemlist();
    for (const std::uint32_t pool : {kCalm, kForge, kCheaper}) {
      SingleLotteryResponse reply;
      ASSERT_EQ(Draw<SingleLottery>(pool, reply), SUCCESSED);
      const Messages::Lottery& result = reply.lottyerlist(0);
      const int id = DrawnId(result);
      const bool isRare = result.isservant() ? ConfigUtility::GetHeroicsoulData(id)->rarity >= 5
                                             : pool == kForge && ConfigUtility::GetItemData(id)->quality >= 5;
      waited[pool] = isRare ? 0 : waited[pool] + 1;
      ASSERT_LT(waited[pool], promised) << pool;
    }
  }
}

TEST_F(LotteryTest, PlayersHaveTheirOwnLuck) {
  const Player beginner = player_;
  const auto draws = [&](std::uint64_t id) {
    id_ = id, player_ = beginner, own_ = {};
    Give(player_, kTicket, 100);
    std::vector<int> drawn;
    for (int i = 0; i < 5; ++i) {
      TenLotteryResponse reply;
      Draw<TenLottery>(kCalm, reply);
      for (const Messages::Lottery& result : reply.lottyerlist()) drawn.push_back(DrawnId(result));
    }
    return drawn;
  };
  const auto first = draws(1), neighbour = draws(2);
  EXPECT_EQ(first, draws(1));
  EXPECT_NE(first, neighbour);
}

TEST_F(LotteryTest, TheFirstTenOfADayCostLess) {
  Give(player_, kTicket, 18);
  TenLotteryResponse reply;
  EXPECT_TRUE(Pool(kCheaper)->istencostdiscount());
  EXPECT_EQ(Draw<TenLottery>(kCheaper, reply), SUCCESSED);
  EXPECT_EQ(CountOf(player_, kTicket), 10u);
  EXPECT_FALSE(Pool(kCheaper)->istencostdiscount());
  now_ += 86400;
  EXPECT_TRUE(Pool(kCheaper)->istencostdiscount());
}

TEST_F(LotteryTest, PointsCostDiamondsAndNothingIsSoldForNone) {
  BuyLotteryPointRequest request;
  EXPECT_EQ(Ask<BuyLotteryPoint>(request), ERR_PARAMS);
  request.set_money(5);
  EXPECT_EQ(Ask<BuyLotteryPoint>(request), SUCCESSED);
  EXPECT_EQ(CountOf(player_, kPoints), 5 * std::uint32_t(Number(Arg(GachaArg::kPointsPerDiamond))));
  request.set_money(UINT32_MAX);
  EXPECT_NE(Ask<BuyLotteryPoint>(request), SUCCESSED);
}
}  // namespace
