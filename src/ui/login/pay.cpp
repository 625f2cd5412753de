#include "ui/login/pay.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "base/json.h"
#include "base/log.h"
#include "base/messages/sdkcallbackmsg.h"
#include "config/texts/recharge.h"
#include "core/common/app_setting.h"
#include "core/scene_load_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/shop.h"
#include "net/protocol/protocol_manager.h"
#include "net/result_codes.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/rewards/rewards.h"

namespace {
constexpr double kAskingSeconds = 180;  // after the order was handed over
constexpr int kFramesBetween = 20;      // two questions
constexpr double kBetweenOrders = 3;    // seconds at most: a quick second tap is no order of its own
constexpr double kNever = std::numeric_limits<double>::infinity();

constexpr float kBetweenQuestions = 1, kAfterRefusal = 5;  // seconds, of a purchase that is taken up again

// What the distributor keeps of a purchase. The game server gets the text as it is.
struct PayResultData {
  std::string orderID, userId;
};
JSON_FIELDS(PayResultData, orderID, userId)
}  // namespace

RewardItems ItemsOf(const Purchased& purchased) {
  RewardItems rewards = GetAllTypeItems(purchased.reward());
  if (!rewards.items.empty()) return rewards;  // the lists only name some of them again
  AddKnown(rewards.items, purchased.additem());
  AddKnown(rewards.items, purchased.extraitem());
  return rewards;
}

// ---------------------------------------------------------------------------------------------------------------------

void RechargePoll::Ask(std::function<void(bool isGranted)> onAnswered) {
  using State = ProtocolManager::State;
  const State line = ProtocolManager::Instance().state();
  if (isAsking_ || line == State::Pause || line == State::Error) return;
  isAsking_ = true;
  SendTelling<NotifyRecharge>({}, &RechargePoll::OnAnswer, [this, onAnswered = std::move(onAnswered)](bool isGranted) {
    isAsking_ = false;
    if (onAnswered) onAnswered(isGranted);
  });
}

void RechargePoll::OnAnswer(const Purchased& reply) {
  Log::Info("IsPayBack: {0}", reply.ispayback());
  if (reply.ispayback()) onPaid_(reply);
}

// ---------------------------------------------------------------------------------------------------------------------

bool Pay::Begin(Reward onPaid) {
  if (!AppSetting::Instance().IsSwitchOpen(SwitchHandle::kRechargeHandle)) {
    ScreenManager::Instance().ShowTip(Lang::Recharge::PaymentClosed.Get());
    return false;
  }
  if (isBuying_) {
    ScreenManager::Instance().ShowTip(Lang::Recharge::PaymentRunning.Get());
    return false;
  }
  isBuying_ = true;
  nextOrderAt_ = kNever;
  onPaid_ = std::move(onPaid);
  return true;
}

bool Pay::StartPay(int pack, Reward onPaid) {
  if (!Begin(std::move(onPaid))) return false;
  Messages::RechargeRequest request;
  request.set_tplid(pack);
  request.set_paysdk(static_cast<std::uint32_t>(SdkInterface::Instance().GetPayLogicId()));
  SendTelling<Recharge>(std::move(request), &Pay::OnOrder, [this](bool isGranted) { isBuying_ = isGranted; });
  return true;
}

bool Pay::StartPayWithParam(std::string order, Reward onPaid) {
  if (!Begin(std::move(onPaid))) return false;
  order_ = std::move(order);
  return true;
}

void Pay::HandOver(const std::string& order) {
  nextOrderAt_ = app_.clock.realTime + kBetweenOrders;
  SdkInterface& sdk = SdkInterface::Instance();
  if (sdk.HasAccountSystem()) {
    sdk.Buy(order);
    TrackMgr::SendGameTrack("Purchase_Prepare", "Purchase_Prepare");
  }
  asksUntil_ = app_.clock.realTime + kAskingSeconds;
  frames_ = 0;
}

void Pay::Update(float) {
  if (const auto order = std::exchange(order_, std::nullopt)) HandOver(*order);
  if (app_.clock.realTime >= nextOrderAt_) isBuying_ = false;
  if (app_.clock.realTime >= asksUntil_ || SceneLoadManager::Instance().GetCurSceneName() != kLobbyScene) return;
  if (++frames_ % kFramesBetween != 0) return;
  poll_.Ask([this](bool) {
    if (nextOrderAt_ != kNever) isBuying_ = false;
  });
}

void Pay::OnPaid(const Purchased& purchased) {
  if (const Reward onPaid = std::exchange(onPaid_, nullptr)) return onPaid(purchased);
  ShowRewardList(ItemsOf(purchased));
}

void Pay::Reset() {
  isBuying_ = false;
  order_.reset();
  onPaid_ = nullptr;
  asksUntil_ = 0;
  poll_.Reset();
}

// ---------------------------------------------------------------------------------------------------------------------

void PayFix::Start() {
  const SdkInterface& sdk = SdkInterface::Instance();
  const int shop = sdk.GetPayLogicId();
  if (shop < 4 || shop > 8 || state_ != State::Idle) return;  // others know of each payment themselves
  saved_ = {MessageManager::Instance(), Bind<&PayFix::OnSavedProduct>(this)};
  const std::string record = sdk.GetMsgData(SdkMessage::GetSavedPayResult);
  if (record.empty()) {
    SdkInterface::Instance().SendMsg(SdkMessage::CheckSaveProductId, "");  // answered by OnSavedProduct
  } else {
    Check(record);
  }
}

void PayFix::OnSavedProduct(const SdkCallbackMsg::CheckSaveProductID& message) {
  if (state_ == State::Idle) Check(message.products);
}

void PayFix::Check(std::string_view record) {
  if (record.empty()) return;
  PayResultData purchase;
  if (!ReadJson(record, purchase)) return Log::Warning("the record of a purchase can't be read");
  const bool isOwn = purchase.userId == std::to_string(User().playerInfo.id);
  Log::Info("The purchase {0} is taken up again: {1}", purchase.orderID, isOwn);
  if (!isOwn) return;
  state_ = State::Checking;
  Messages::CheckRechargeCompleteRequest request;
  request.set_param(std::string(record));
  request.set_paysdk(static_cast<std::uint32_t>(SdkInterface::Instance().GetPayLogicId()));
  SendHearingRefusals<CheckRechargeComplete>(std::move(request), &PayFix::OnChecked);
}

// The distributor may forget a record that the server has judged. A refused one, as of an order that is over, would
// come back each time that the hall opens.
void PayFix::OnChecked(const Messages::CheckRechargeCompleteResponse& reply) {
  state_ = ProtocolManager::Instance().ProcessResultCode(reply.result()) ? State::Asking : State::Idle;
  untilQuestion_ = 0;
  // A session that is over says nothing about the purchase.
  if (state_ == State::Idle && GetResultCode(reply.result()).action != ResultAction::Tip) return;
  // Nor does a server that couldn't even read the question.
  constexpr std::uint32_t kNoVerdict[] = {ERR_UNKNOW, ERR_PARAMS, ERR_MSG_NOT_EXIST_HANDLE};
  if (std::ranges::count(kNoVerdict, reply.result())) return;
  SdkInterface::Instance().SendMsg(SdkMessage::GetSavePayResult, "");
}

void PayFix::Update(float seconds) {
  if (state_ != State::Asking || (untilQuestion_ -= seconds) > 0) return;
  untilQuestion_ = kBetweenQuestions;
  poll_.Ask([this](bool isGranted) {
    if (!isGranted) untilQuestion_ = kAfterRefusal;
  });
}

void PayFix::Show(const Purchased& purchased) {
  if (SceneLoadManager::Instance().GetCurSceneName() == kLobbyScene) ShowRewardList(ItemsOf(purchased));
}

void PayFix::Reset() {
  state_ = State::Idle;
  saved_ = {};
  poll_.Reset();
}
