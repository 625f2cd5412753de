#pragma once
#include <cstdint>
#include <string>

#include "base/owner.h"
#include "base/routine.h"
#include "config/texts/login.h"
#include "net/messages/session.pb.h"
#include "net/protocol/requester.h"
#include "ui/framework/view.h"

// Tells a player who waits for a place in the game how many are before them.
class LoginQueuePanel final : public UiPart {
 public:
  Text text{*this, "text"};
  Button leave{*this, "leave", Lang::Login::LeaveQueue, &LoginQueuePanel::OnExit};

  void Show(const Messages::LoginQueueData& data);
  void Close() { GetObject().SetActive(false); }
  std::function<void()> onExit;

 private:
  void OnExit() { onExit(); }
};

class BanTipPanel final : public UiPart {
 public:
  Text title{*this, "title", Lang::Login::BanTitle};
  Text time{*this, "time"};
  Button sure{*this, "sure", Lang::Login::BanConfirm, &BanTipPanel::Close};

 private:
  void Close() { GetObject().SetActive(false); }
};

// From the start button into the game: login to the game server, the queue if there is one, and EnterPlace, whose reply
// fills the player's state. Then the first scene loads.
class GameLogin : public Requester, public Owner {
 public:
  using Account = Messages::LoginAccountResponse;

  explicit GameLogin(Component& view) : view_(view) {}
  void Start(const Account& account, const Account::Server& server);

  static constexpr float kLoginQueueTime = 15;  // seconds between two questions

 private:
  void OnLoginGame(const Messages::LoginGameResponse& reply);
  void OnRoles(const google::protobuf::RepeatedPtrField<Messages::User>& users);

  void Wait(const Messages::LoginQueueData& data);
  Routine UpdateLoginQueue();
  void OnQueue(const Messages::LoginQueueResponse& reply);
  void ExitQueue();
  void OnExited(const Messages::LoginQueueResponse& reply);
  void EndQueue();

  void EnterPlace();
  void OnEnterPlace(const Messages::EnterPlaceResponse& reply);
  void UpLoadUserInfo();

  Component& view_;
  Account account_;
  std::uint32_t serverId_ = 0;
  bool isNewPlayer_ = false;
  RoutineHandle queue_;  // runs while the player waits
};
