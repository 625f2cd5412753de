#pragma once
#include <functional>
#include <optional>
#include <string>

#include "base/message_bus.h"
#include "base/messages/sdkcallbackmsg.h"
#include "net/messages/shop.pb.h"
#include "net/protocol/requester.h"
#include "player/rules/rewards.h"

class App;

// What was bought for money, once the game server has seen the payment. Neither the distributor nor the client decide
// about that: the client hands over an order, and then asks.
using Purchased = Messages::NotifyRechargeResponse;
RewardItems ItemsOf(const Purchased& purchased);

// Asks whether a payment has come in. At most one question is under way.
class RechargePoll : public Requester, public Owner {
 public:
  explicit RechargePoll(std::function<void(const Purchased&)> onPaid) : onPaid_(std::move(onPaid)) {}

  void Ask(std::function<void(bool isGranted)> onAnswered = {});
  void Reset() { isAsking_ = false; }  // the session is over, and an open question with it

 private:
  void OnAnswer(const Purchased& reply);

  std::function<void(const Purchased&)> onPaid_;
  bool isAsking_ = false;
};

// Purchases for money, one at a time. What was bought is shown in a list, unless the screen has a way of its own:
//
//   Pay::Instance().StartPay(pack.id);                      // diamonds: the order is opened here
//   Pay::Instance().StartPayWithParam(reply.param(), [self = Weak(this)](const Purchased&) { ... });
//
// The player may have left the screen by then, so a function must hold nothing that can be gone.
class Pay : public OwnedSingleton<Pay>, public Requester, public Owner {
 public:
  using Reward = std::function<void(const Purchased&)>;

  explicit Pay(App& app) : app_(app) {}

  // False, after a tip, while purchases are switched off or another one begins; nothing is kept then.
  bool StartPay(int pack, Reward onPaid = {});
  bool StartPayWithParam(std::string order, Reward onPaid = {});  // the text that came with the reply to the purchase

  void Reset();            // the session is over
  void Update(float = 0);  // each frame

 private:
  bool Begin(Reward onPaid);
  void OnOrder(const Messages::RechargeResponse& reply) { order_ = reply.param(); }
  void HandOver(const std::string& order);
  void OnPaid(const Purchased& purchased);

  App& app_;
  bool isBuying_ = false;             // from the tap until the server was asked about the order
  double nextOrderAt_ = 0;            // real time; where no answer comes
  std::optional<std::string> order_;  // goes to the distributor with the next frame
  Reward onPaid_;
  double asksUntil_ = 0;  // real time
  int frames_ = 0;
  RechargePoll poll_{[this](const Purchased& purchased) { OnPaid(purchased); }};
};

// Where a shop takes the money, the game may end before the server has heard of it. The distributor keeps a record of
// such a purchase, and each time that the hall opens it is taken up again.
class PayFix : public Requester, public Owner {
 public:
  void Start();  // the hall has opened
  void Reset();  // the session is over
  void Update(float seconds);

 private:
  void OnSavedProduct(const SdkCallbackMsg::CheckSaveProductID& message);
  void Check(std::string_view record);
  void OnChecked(const Messages::CheckRechargeCompleteResponse& reply);

  enum class State { Idle, Checking, Asking } state_ = State::Idle;
  float untilQuestion_ = 0;
  RechargePoll poll_{[this](const Purchased& purchased) {
    state_ = State::Idle;
    Show(purchased);
  }};
  static void Show(const Purchased& purchased);
  MessageManager::Subscription saved_;
};
