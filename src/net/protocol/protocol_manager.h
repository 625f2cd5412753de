#pragma once
#include <cstdint>
#include <deque>
#include <limits>
#include <memory>
#include <string>
#include <string_view>

#include "base/callback.h"
#include "base/http.h"
#include "config/language_row.h"
#include "net/protocol/requester.h"

// The way to the game server: a queue of requests of which one at a time is on the line.
//
// Each request is a PUT to the server's address and the command's name. Its body is the encoded message, scrambled for
// some commands, and a sequence byte, by which the server knows a resend from a new request. A request that fails or
// gets no answer for 30 s goes out again with the same bytes, mostly after the player pressed a button. It ends with a
// usable reply, once its handler has run, or with the session; until then a mutex request holds one lock of the screen.
// In a team's fight a box would cover what goes on: there the player is asked only about what he waits for.
//
// Every way out of a session leads through BackToLogin. After it nothing is sent until the login scene calls Restart.

namespace Messages {
class LogoutResponse;
class PlayerAttrUpdate;
}  // namespace Messages

// What the queue needs from the parts of the client above it. app/ implements it.
class ProtocolHost {
 public:
  virtual ~ProtocolHost() = default;

  virtual void Lock() = 0;  // the screen takes no input until as many calls of UnLock
  virtual void UnLock() = 0;
  virtual void UnLockAll() = 0;
  virtual void ShowTip(std::string_view text) = 0;
  // A box above the locked screen, which only its one button closes.
  virtual void ShowConfirm(std::string_view text, const Callback<>& onButton) = 0;
  // One whose button tries again; with `onLogin` it has a second one, which leads to the login.
  virtual void ShowRetry(std::string_view text, const Callback<>& onRetry, const Callback<>& onLogin) = 0;
  virtual bool IsInTeamFight() const { return false; }  // which no box can pause

  // The changes that a reply brings to the player's state, before its handler hears of it.
  virtual void SynchronizationServerData(const Messages::PlayerAttrUpdate& update) = 0;
  // A handler has heard its reply, and may have written down what it says.
  virtual void OnHeard() {}

  virtual void GotoAppStore() = 0;
  virtual void ForgetLoginMethod() = 0;  // of last time, which logs in by itself at the next start
  virtual void SaveRecords() = 0;        // of the player who logs out
  // Ends all else that belongs to the session, and runs the start-up chain again.
  virtual void BackToLogin() = 0;
};

class ProtocolManager : public Requester, public Owner {
 public:
  enum class State : std::int8_t {
    Invalid,  // not started: requests wait
    Start,    // the next request goes out with the next frame
    Running,  // one is on the line
    Error,    // waits for the player to press a button; of new requests only those that lock the screen are kept
    Pause,    // no session: new requests are dropped
  };

  ProtocolManager(HttpClient& http, ProtocolHost& host);
  ~ProtocolManager();
  static ProtocolManager& Instance();  // the one that lives

  void Restart();  // the login scene is there
  State state() const { return state_; }

  void Send(std::unique_ptr<ProtocolRequest> request);

  // True for success. Any other result is shown to the player, and some of them end the session.
  bool ProcessResultCode(std::uint32_t result, bool showTip = true);

  void SetServer(std::string_view url);  // another one: it doesn't get to know the session with the last
  void InitProtocolHeader(std::string secret, std::string token);  // from the reply to LoginGame
  void StartTick();                                                // the heartbeat, once the player is in the game

  void LogoutGame();
  void BackToLogin();

  // Time comes from outside: scaled seconds of the frame from the normal update list, which pauses hold back...
  void Update(float seconds);
  // ...and the real ones, every frame.
  void Step(float realSeconds);

  // What came back for the request on the line; Step passes it on.
  void OnHttpRequestResult(const HttpResponse& response);

  bool isValidSession = false;  // the SDK has confirmed the player's login
  bool isStartHeartBeat = false;
  bool allowPlainHttp = false;  // also to other machines than this one, though each request holds secrets

 private:
  static constexpr double kNever = std::numeric_limits<double>::infinity();

  void SendHead();
  void HandOut(ProtocolRequest& request);
  bool TellAnswered(const ProtocolRequest& request, bool isGranted) const;  // whether the handler is to be called
  std::string CreateProtocolBody(const ProtocolRequest& request);
  std::uint8_t NextSequenceByte(std::string_view command);
  bool ReadReply(ProtocolRequest& request, std::string_view body);
  // The reply that is being handed out ended neither the session nor, for now, the sending.
  bool IsHandingOut() const { return state_ == State::Running; }

  void OnTimeOut();
  void ReSendData(LangText why);
  void SendProtocolAgain();
  void Fail(std::string_view text, const Callback<>& onButton);
  void OfferResend(std::string_view text);
  bool IsWaitedFor() const;
  void StopSending();

  void SendHeartbeat();
  void OnLogout(const Messages::LogoutResponse& reply);
  void UpgradeVersion();

  HttpClient& http_;
  ProtocolHost& host_;
  State state_ = State::Invalid;

  std::deque<std::unique_ptr<ProtocolRequest>> queue_;  // the first is the one on the line
  HttpTransfer transfer_;
  double time_ = 0;             // real seconds, for the reply times
  double sendsFrom_ = 0;        // on the same clock: until then nothing goes out
  double triesAgain_ = kNever;  // on it, too: when an error passes that the player isn't asked about
  float waited_ = 0;
  int timeOuts_ = 0;           // in a row
  int networkErrors_ = 0;      // since the last usable reply
  bool wasSentAgain_ = false;  // by the player, and the request has not ended since

  std::string serverUrl_;
  std::string secret_;
  std::string token_;
  std::uint8_t sequence_ = 0;
  std::uint8_t scrambleKey_ = 0;  // the last byte of each reply to a scrambled command is the next one

  float heartbeatWait_ = 0;
  std::uint32_t replies_ = 0;  // since the last heartbeat, which reports them
  float replyTime_ = 0;
};
