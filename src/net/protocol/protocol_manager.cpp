#include "net/protocol/protocol_manager.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "base/guard.h"
#include "base/log.h"
#include "base/message_bus.h"
#include "base/messages/globalmsg.h"
#include "base/text.h"
#include "config/black_tortoise.h"
#include "config/text_reference.h"
#include "config/texts/networkconfig.h"
#include "net/commands/session.h"
#include "net/known_rows.h"
#include "net/message_fields.h"
#include "net/messages/records.pb.h"
#include "net/messages/session.pb.h"
#include "net/result_codes.h"

namespace {
constexpr float kTimeOut = 30;  // scaled seconds without a reply
constexpr int kTimeOutTimes = 3;
constexpr int kSilentResends = 2;
constexpr double kBetweenResends = 2;  // real seconds, in which a line that broke for a moment comes back
constexpr float kHeartbeat = 120;      // real seconds

constexpr LangText kTimeOutText = Lang::Networkconfig::NetworkTimeOutMsg;
constexpr LangText kErrorText = Lang::Networkconfig::RequestErrorMsg;

ProtocolManager* current = nullptr;
}  // namespace

void Requester::Queue(std::unique_ptr<ProtocolRequest> request) {
  ProtocolManager::Instance().Send(std::move(request));
}

ProtocolManager::ProtocolManager(HttpClient& http, ProtocolHost& host) : http_(http), host_(host) { current = this; }

ProtocolManager::~ProtocolManager() {
  if (current == this) current = nullptr;
}

ProtocolManager& ProtocolManager::Instance() {
  if (!current) throw std::logic_error("requests are sent only while there is a ProtocolManager");
  return *current;
}

void ProtocolManager::Restart() {
  state_ = State::Start;
  Tell(GlobalMsg::CleanProtocolPool());
}

void ProtocolManager::Send(std::unique_ptr<ProtocolRequest> request) {
  // Behind a box a battle may go on and end: its result waits, while questions in the background come again anyway.
  const bool isWanted = state_ != State::Error || request->command.isMutex;
  if (state_ == State::Pause || !isWanted) return;
  if (request->command.isMutex) host_.Lock();
  queue_.push_back(std::move(request));
}

void ProtocolManager::SetServer(std::string_view url) {
  serverUrl_ = url;
  InitProtocolHeader({}, {});
}

void ProtocolManager::InitProtocolHeader(std::string secret, std::string token) {
  secret_ = std::move(secret);
  token_ = std::move(token);
}

void ProtocolManager::Update(float seconds) {
  if (state_ == State::Error && time_ >= triesAgain_) state_ = State::Start;
  if (state_ == State::Start && !queue_.empty() && time_ >= sendsFrom_) {
    SendHead();
  } else if (state_ == State::Running) {
    waited_ += seconds;
    if (waited_ > kTimeOut) OnTimeOut();
  }
}

void ProtocolManager::Step(float realSeconds) {
  time_ += realSeconds;
  if (state_ == State::Running && transfer_.IsDone()) {
    const HttpTransfer done = std::move(transfer_);
    timeOuts_ = 0;
    OnHttpRequestResult(done.Response());
  }
  if (!isStartHeartBeat) return;
  heartbeatWait_ += realSeconds;
  if (heartbeatWait_ >= kHeartbeat) SendHeartbeat();
}

// ---------------------------------------------------------------------------------------------------------------------
// A request and its reply.

void ProtocolManager::SendHead() {
  ProtocolRequest& request = *queue_.front();
  if (request.body.empty()) request.body = CreateProtocolBody(request);
  request.sendTime = time_;
  waited_ = 0;
  state_ = State::Running;
  transfer_ = http_.Send({.method = "PUT",
                          .url = Format("{0}/{1}", serverUrl_, request.command.name),
                          .headers = {{"SECRET", secret_}, {"TOKEN", token_}},
                          .body = request.body,
                          .secure = !allowPlainHttp});
}

std::string ProtocolManager::CreateProtocolBody(const ProtocolRequest& request) {
  std::string body = request.data->SerializeAsString();
  if (BlackTortoise::IsScrambled(request.command.name)) BlackTortoise::XOREncrypt(body, scrambleKey_);
  body += static_cast<char>(NextSequenceByte(request.command.name));
  return body;
}

std::uint8_t ProtocolManager::NextSequenceByte(std::string_view command) {
  if (command == EnterPlace::kInfo.name) sequence_ = 0;  // the server counts from here
  if (command == "LoginLoadingPoint") return sequence_;  // a report that doesn't count
  return sequence_++;
}

void ProtocolManager::OnHttpRequestResult(const HttpResponse& response) {
  if (!response.IsOk()) {
    Log::Info("protocol:{0}/{1} error:{2} code:{3}", serverUrl_, queue_.front()->command.name, response.error,
              response.status);
    return ReSendData(Utility::WhyUseless(response));
  }
  // Some refusals come as a bare number, without a message.
  const std::string_view body = response.body;
  const int bareCode = ToInt(body.substr(body.starts_with('+') ? 1 : 0));
  const bool isRefused = bareCode > int(SUCCESSED);
  if (!isRefused && !ReadReply(*queue_.front(), body)) return ReSendData(Utility::WhyUseless(response));
  networkErrors_ = 0;

  // Its place in the queue stays taken: what the handler sends comes behind it, and what ends the session empties the
  // queue under it.
  std::unique_ptr<ProtocolRequest> request = std::move(queue_.front());
  const auto code = static_cast<std::uint32_t>(bareCode);
  if (!isRefused) {
    HandOut(*request);
  } else if (request->hearsRefusals && request->object.get() && GetResultCode(code).action == ResultAction::Tip) {
    // It is heard like any other refusal: a fight, for one, doesn't end before its report is answered.
    request->reply->Clear();
    SetResult(*request->reply, code);
    HandOut(*request);
  } else {
    ProcessResultCode(code);
    if (IsHandingOut()) TellAnswered(*request, false);
  }
  if (state_ == State::Error) {
    queue_.front() = std::move(request);  // goes out again once the player has pressed the button
  } else if (IsHandingOut()) {
    queue_.pop_front();
    state_ = State::Start;
    wasSentAgain_ = false;
    if (request->command.isMutex) host_.UnLock();
  }
}

bool ProtocolManager::ReadReply(ProtocolRequest& request, std::string_view body) {
  ++replies_;
  replyTime_ += static_cast<float>(time_ - request.sendTime);
  if (BlackTortoise::IsScrambled(request.command.name)) {
    if (body.empty()) return false;
    scrambleKey_ = static_cast<std::uint8_t>(body.back());
    body.remove_suffix(1);
  }
  const bool isRead = request.reply->ParseFromArray(body.data(), static_cast<int>(body.size()));
  // A reply has its result at least, unless nobody reads that.
  const bool isReport = !request.handler || request.command.name == "HeartBeat";
  if (isRead && (!body.empty() || isReport || GetResult(*request.reply) == SUCCESSED)) return true;
  Log::Info("{0} process Deserialize failed, for:{1} bytes that are no such message", request.command.name,
            body.size());
  return false;
}

void ProtocolManager::HandOut(ProtocolRequest& request) {
  Guard("rows that the data lacks", [&] { DropUnknownRows(*request.reply); });
  if (const auto* update = FindAttrUpdate(*request.reply)) {
    Guard("the update of the player's state", [&] { host_.SynchronizationServerData(*update); });
  }
  if (!request.handler) return;
  const bool isGranted = request.hearsRefusals || ProcessResultCode(GetResult(*request.reply));
  if (!IsHandingOut()) return;
  if (!TellAnswered(request, isGranted) || !isGranted) return;
  if (void* object = request.object.get()) {
    Guard(request.command.name, [&] { request.handler(object, *request.reply, *request.data); });
    host_.OnHeard();
  }
}

bool ProtocolManager::TellAnswered(const ProtocolRequest& request, bool isGranted) const {
  bool isWanted = true;
  if (request.answered && request.object.get()) {
    Guard(request.command.name, [&] { isWanted = request.answered(isGranted); });
  }
  return isWanted;
}

// ---------------------------------------------------------------------------------------------------------------------
// What can go wrong.

void ProtocolManager::OnTimeOut() {
  if (++timeOuts_ < kTimeOutTimes || !IsWaitedFor()) return OfferResend(kTimeOutText.Get());
  timeOuts_ = 0;
  Fail(kErrorText.Get(), Bind<&ProtocolManager::BackToLogin>(this));
}

// The line failed, or the reply is of no use. Requests that run in the background go out again unnoticed.
void ProtocolManager::ReSendData(LangText why) {
  if (++networkErrors_ <= kSilentResends && !queue_.front()->command.isMutex) {
    state_ = State::Start;
    sendsFrom_ = time_ + kBetweenResends;
  } else {
    OfferResend(why.Get());
  }
}

void ProtocolManager::Fail(std::string_view text, const Callback<>& onButton) {
  StopSending();
  host_.ShowConfirm(text, onButton);
}

// A player whom it didn't help may go on trying, or begin anew at the login: with another region, or another day.
void ProtocolManager::OfferResend(std::string_view text) {
  StopSending();
  if (!IsWaitedFor()) {
    triesAgain_ = time_ + kBetweenResends;
    timeOuts_ = 0;
    return;
  }
  host_.ShowRetry(text, Bind<&ProtocolManager::SendProtocolAgain>(this),
                  wasSentAgain_ ? Callback<>(Bind<&ProtocolManager::BackToLogin>(this)) : Callback<>());
}

// A team's fight goes on below a box, and nobody stands at the player's side meanwhile.
bool ProtocolManager::IsWaitedFor() const {
  const auto isMutex = [](const auto& request) { return request && request->command.isMutex; };
  return !host_.IsInTeamFight() || std::ranges::any_of(queue_, isMutex);
}

void ProtocolManager::StopSending() {
  state_ = State::Error;
  triesAgain_ = kNever;
  transfer_ = {};
}

void ProtocolManager::SendProtocolAgain() {
  if (state_ != State::Error) return;
  state_ = State::Start;
  wasSentAgain_ = true;
}

bool ProtocolManager::ProcessResultCode(std::uint32_t result, bool showTip) {
  if (result == SUCCESSED) return true;
  const ResultCode& code = GetResultCode(result);
  Log::Info("protocol error number:{0}", code.name.empty() ? ToText(result) : std::string(code.name));
  const std::string_view text = Utility::GetTextByErrorCode(static_cast<int>(result));
  switch (code.action) {
    case ResultAction::Tip:
      if (showTip) host_.ShowTip(text);
      break;
    case ResultAction::ConfirmLogin:
      Fail(text, Bind<&ProtocolManager::BackToLogin>(this));
      break;
    case ResultAction::ForgetLogin:
      host_.ForgetLoginMethod();
      [[fallthrough]];
    case ResultAction::Login:
      BackToLogin();  // which ends all tips
      host_.ShowTip(text);
      break;
    case ResultAction::Upgrade:
      host_.ShowConfirm(text, Bind<&ProtocolManager::UpgradeVersion>(this));
      break;
    case ResultAction::Resend:
      OfferResend(kErrorText.Get());
      break;
  }
  return false;
}

// ---------------------------------------------------------------------------------------------------------------------
// The session.

void ProtocolManager::StartTick() {
  isStartHeartBeat = true;
  heartbeatWait_ = 0;
}

void ProtocolManager::SendHeartbeat() {
  heartbeatWait_ = 0;
  HeartBeatRequest request;
  request.set_isfrontdesk(true);
  request.set_requestcount(std::exchange(replies_, 0));
  request.set_requestcosttime(std::exchange(replyTime_, 0.0f));
  Requester::Send<HeartBeat>(std::move(request), false);
}

void ProtocolManager::LogoutGame() { SendHearingRefusals<Logout>({}, &ProtocolManager::OnLogout); }

void ProtocolManager::OnLogout(const LogoutResponse& reply) {
  if (!ProcessResultCode(reply.result())) return Log::Error("UpWard Fail");
  host_.SaveRecords();
  BackToLogin();
}

void ProtocolManager::UpgradeVersion() {
  host_.GotoAppStore();
  BackToLogin();
}

void ProtocolManager::BackToLogin() {
  isValidSession = false;
  isStartHeartBeat = false;
  InitProtocolHeader({}, {});
  state_ = State::Pause;
  transfer_ = {};
  queue_.clear();
  host_.UnLockAll();
  host_.BackToLogin();
}
