// Purchases as a distributor with a shop of its own sees them.

#include <gtest/gtest.h>

#include "base/json.h"
#include "base/messages/loadingmsg.h"
#include "hall_world.h"
#include "net/protocol/protocol_manager.h"
#include "session/sdk_interface.h"
#include "ui/login/pay.h"

namespace {
struct Shop final : SdkInterface {
  using SdkInterface::SdkInterface;
  bool HasAccountSystem() const override { return true; }
  void Buy(std::string_view order) override { bought = order; }
  std::string GetMsgData(SdkMessage message) const override {
    return message == SdkMessage::GetPayLogicId ? "4" : message == SdkMessage::GetSavedPayResult ? saved : "";
  }
  void SendMsg(SdkMessage message, std::string_view) override { isTold |= message == SdkMessage::GetSavePayResult; }

  std::string bought, saved;
  bool isTold = false;  // that the server knows of the purchase
};

struct Record {
  std::string orderID, userId;
};
JSON_FIELDS(Record, orderID, userId)

TEST(PurchasesTest, APurchaseThatTheGameMissedIsTakenUpAgainByWhoeverMadeIt) {
  HallWorld world;
  const ClientSettings settings;
  Shop shop(settings);
  const auto diamonds = [] { return User().diamond(); };
  const auto openHall = [&] {
    Tell(LoadingMsg::EndLoading());
    for (int i = 0; i < 90; ++i) world.Settle();
  };
  const auto before = diamonds();
  ASSERT_TRUE(Pay::Instance().StartPay(1));
  EXPECT_FALSE(Pay::Instance().StartPay(2)) << "one at a time";
  world.Settle();
  Record record;
  ASSERT_TRUE(ReadJson(shop.bought, record));
  Pay::Instance().Reset();  // the game ends before the server has heard of the payment

  record.userId = "7";
  shop.saved = WriteJson(record);
  openHall();
  shop.OnSdkSendMsgCallBack(
      WriteJson(SdkInterface::MsgInfo{int(SdkMessage::CheckSaveProductId), {}, {}, {}, shop.saved}));
  world.Settle();
  EXPECT_FALSE(shop.isTold) << "somebody else bought it";
  EXPECT_EQ(diamonds(), before);

  record.userId = std::to_string(User().playerInfo.id);
  shop.saved = WriteJson(record);
  openHall();
  EXPECT_TRUE(shop.isTold);
  EXPECT_EQ(diamonds(), before + 120);

  shop.isTold = false;
  openHall();
  EXPECT_TRUE(shop.isTold) << "a record of an order that is over isn't kept";
  EXPECT_EQ(diamonds(), before + 120);
}

// The lists of items and the whole reward name the same things.
TEST(PurchasesTest, WhatWasBoughtIsShownOnce) {
  HallWorld world;
  world.games.SetStandIn([](std::string_view, google::protobuf::Message& reply, const auto& perform) {
    const ErrorCodeEnum result = perform();
    if (auto* told = dynamic_cast<Purchased*>(&reply)) {
      told->mutable_reward()->mutable_itemlist()->CopyFrom(told->additem());
      told->mutable_reward()->mutable_itemlist()->MergeFrom(told->extraitem());
    }
    return result;
  });
  ASSERT_TRUE(Pay::Instance().StartPay(1));
  world.Play("wait object CommonRewardPopView\nwait still\nexpect text \"120\"\nexpect no text \"240\"");
}

TEST(PurchasesTest, ABareNumberForgetsNoPurchase) {
  HallWorld world;
  const ClientSettings settings;
  Shop shop(settings);
  ASSERT_TRUE(Pay::Instance().StartPay(1));
  world.Settle();
  Record record;
  ASSERT_TRUE(ReadJson(shop.bought, record));
  Pay::Instance().Reset();
  record.userId = std::to_string(User().playerInfo.id);
  shop.saved = WriteJson(record);
  Tell(LoadingMsg::EndLoading());
  ProtocolManager& line = ProtocolManager::Instance();
  int refused = 0;
  for (int i = 0; i < 60; ++i) {
    world.Frame();
    if (line.state() != ProtocolManager::State::Running) continue;
    line.OnHttpRequestResult({.status = 200, .error = {}, .body = "11"});
    ++refused;
  }
  EXPECT_GT(refused, 0);
  EXPECT_FALSE(shop.isTold) << "the distributor has forgotten a purchase that nobody judged";
}
}  // namespace
