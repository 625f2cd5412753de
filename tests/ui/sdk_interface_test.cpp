#include "session/sdk_interface.h"

#include <gmock/gmock.h>

#include "base/messages/globalmsg.h"
#include "base/messages/sdkcallbackmsg.h"
#include "ui_world.h"

namespace {
using testing::ElementsAre;
using testing::IsEmpty;

// A distributor with a shop.
struct Shop final : SdkInterface {
  using SdkInterface::SdkInterface;
  std::string GetMsgData(SdkMessage message) const override {
    return message == SdkMessage::GetPayLogicId ? payLogicId : "";
  }
  void SendMsg(SdkMessage message, std::string_view argument) override {
    sent.push_back(std::to_string(int(message)) + ":" + std::string(argument));
  }
  std::string payLogicId;
  std::vector<std::string> sent;
};

class SdkInterfaceTest : public testing::Test, public Owner {
 protected:
  SdkInterfaceTest() { settings.channelId = 5; }

  void OnAd(const Args& args) { heard.push_back("ad " + args[0].As<std::string>() + (args[1].As<bool>() ? "+" : "-")); }
  void OnReview() { heard.push_back("review"); }
  void OnPurchase(const Args& args) { heard.push_back("purchase " + args[0].As<std::string>()); }

  UiWorld world;
  ClientSettings settings;
  Shop sdk{settings};
  std::vector<std::string> heard;
  MessageManager& bus = MessageManager::Instance();
  MessageManager::Subscription ad{bus, GlobalMsg::AdOver::kId, Bind<&SdkInterfaceTest::OnAd>(this)};
  MessageManager::Subscription review{bus, SdkCallbackMsg::AppReviewCallBack::kId,
                                      Bind<&SdkInterfaceTest::OnReview>(this)};
  MessageManager::Subscription purchase{bus, SdkCallbackMsg::CheckSaveProductID::kId,
                                        Bind<&SdkInterfaceTest::OnPurchase>(this)};
};

TEST_F(SdkInterfaceTest, NumberedMessagesReachWhoWaitsForThem) {
  sdk.OnSdkSendMsgCallBack(R"({"id": 7, "ret": "1"})");
  sdk.OnSdkSendMsgCallBack(R"({"id": 1001, "ret": "0"})");
  sdk.OnSdkSendMsgCallBack("no record at all");
  EXPECT_THAT(heard, IsEmpty());
  sdk.OnSdkSendMsgCallBack(R"({"id": 7, "ret": "0"})");
  sdk.OnSdkSendMsgCallBack(R"({"id": 6, "token": "{}"})");
  sdk.OnSdkSendMsgCallBack(R"({"id": 2, "ret": "2", "adId": "5"})");
  sdk.OnSdkSendMsgCallBack(R"({"id": 2, "ret": "0", "adId": "6"})");
  EXPECT_THAT(heard, ElementsAre("review", "purchase {}", "ad 5-", "ad 6+"));
}

TEST_F(SdkInterfaceTest, AShopIsKnownByItsNumberOrByTheChannel) {
  EXPECT_EQ(sdk.GetPayLogicId(), 5);
  for (const char* shop : {"abc", "6", "7", "9", "10"}) {
    sdk.payLogicId = shop;
    sdk.AppCommit();
  }
  EXPECT_EQ(sdk.GetPayLogicId(), 10);
  EXPECT_THAT(sdk.sent, ElementsAre("7:", "7:", "7:")) << "shops 7 to 9 have no reviews";
}
}  // namespace
