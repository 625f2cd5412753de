#include <gmock/gmock.h>

#include <string>

#include "asking_player.h"
#include "net/commands/session.h"
#include "net/commands/shop.h"
#include "net/messages/session.pb.h"
#include "net/messages/shop.pb.h"

namespace {
using testing::SizeIs;

struct AccountsTest : AskingPlayer {
  template <class C>
  ErrorCodeEnum Change(std::uint32_t kind, std::uint64_t account = 1) {
    typename C::Request request;
    request.set_accountid(account);
    request.set_logicid(kind);
    return Ask<C>(request);
  }
  std::string Order(int pack) {
    RechargeRequest request;
    request.set_tplid(pack);
    RechargeResponse reply;
    EXPECT_EQ(Ask<Recharge>(request, reply), SUCCESSED);
    return reply.param();
  }
  NotifyRechargeResponse Notify() {
    NotifyRechargeResponse reply;
    EXPECT_EQ(Ask<NotifyRecharge>({}, reply), SUCCESSED);
    return reply;
  }
  std::uint32_t Diamonds() { return CountOf(player_, kDiamond); }
};

TEST_F(AccountsTest, AnAccountKeepsAWayToLogInAndIsChangedByItsOwnerAlone) {
  EXPECT_EQ(Change<UnBindAccount>(2, 7), ERR_PARAMS) << "somebody else's";
  EXPECT_EQ(Change<UnBindAccount>(1), ERR_PARAMS) << "the last one";
  EXPECT_EQ(Ask<GetBindAccountReward>(), ERR_ACCOUNT_NOT_BIND);
  EXPECT_EQ(Change<BindAccount>(99), ERR_PARAMS) << "no such way";
  EXPECT_EQ(Change<BindAccount>(2), SUCCESSED);
  EXPECT_EQ(Change<BindAccount>(2), ERR_ACCOUNT_BIND_REPEATED);
  EXPECT_EQ(Ask<GetBindAccountReward>(), SUCCESSED);
  EXPECT_EQ(Ask<GetBindAccountReward>(), ERR_ACCOUNT_BIND_REWARD_REPEATED);
  EXPECT_EQ(Change<UnBindAccount>(2), SUCCESSED);
}

TEST_F(AccountsTest, APaidOrderBringsItsGoodsOnceAndTheFirstOfAPackSomeMore) {
  const std::uint32_t before = Diamonds();
  EXPECT_FALSE(Notify().ispayback()) << "nothing was ordered";
  const std::string order = Order(1);
  CheckRechargeCompleteRequest record;
  record.set_param(order);
  EXPECT_EQ(Ask<CheckRechargeComplete>(record), SUCCESSED);
  const NotifyRechargeResponse bought = Notify();
  EXPECT_TRUE(bought.ispayback());
  EXPECT_THAT(bought.additem(), SizeIs(1));
  EXPECT_THAT(bought.extraitem(), SizeIs(1));
  EXPECT_EQ(Diamonds(), before + 120);
  EXPECT_FALSE(Notify().ispayback());
  EXPECT_EQ(Ask<CheckRechargeComplete>(record), ERR_SDK_NOT_PAY) << "the order is over";

  EXPECT_NE(Order(1), order);
  EXPECT_THAT(Notify().extraitem(), SizeIs(0));
  EXPECT_EQ(Diamonds(), before + 180);
  EXPECT_EQ(player_.totalrecharge(), 12);
  Order(1);
  CancelOrderRequest third;
  third.set_orderid(3);
  EXPECT_EQ(Ask<CancelOrder>(third), SUCCESSED);
  EXPECT_FALSE(Notify().ispayback()) << "nobody paid for it";
  RechargeRequest unknown;
  unknown.set_tplid(99);
  EXPECT_EQ(Ask<Recharge>(unknown), ERR_NO_RECHARGE_ID);
}
}  // namespace
