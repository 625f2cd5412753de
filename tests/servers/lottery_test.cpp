#include <gtest/gtest.h>

#include "asking_player.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "net/commands/shop.h"
#include "net/messages/shop.pb.h"

namespace {
constexpr int kTicket = 306010101, kPoints = 200000004;
constexpr std::uint32_t kCalm = 8, kCounted = 10, kCheaper = 11;  // pools of the sample data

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
