#pragma once
#include <cstdint>

#include "base/message_bus.h"
#include "base/messages/battlemsg.h"
#include "config/enums/battletype.h"
#include "net/protocol/requester.h"

namespace Messages {
class RogueStartResponse;
}
class Battle;
class BattleManager;

// Whoever leaves one of these gives it up.
constexpr bool IsRun(BattleType type) {
  return type == BattleType::BT_ROGUE_PVE || type == BattleType::BT_SURVIVE_ROGUE;
}

// What a battle has to settle with the game server: a revival that the player pays for, and the result, by the command
// of its type (a table in the source). What the server grants goes into BattleManager::result. It ends with its battle,
// so an answer that comes later reaches nobody. Simulated battles and replays settle everything by themselves.
class BattleRequests final : public Requester, public Owner {
 public:
  explicit BattleRequests(BattleManager& battles) : battles_(battles) {}

  // The hero is dead and may come back so often; in a race the player's records say how often. The screens hear what it
  // costs, and answer with "BattleMsg.kRogueRebirthCallMsg" (bool accepted, int way).
  void OfferRevival(int byItem, int byAdvert);

  // After the end. When the server has answered, whatever it said, the screens hear "msg.BattleViewMsg.kShowEndBtnMsg"
  // (bool won, text) and show the button that leads out; some victories open their result screen, too. A run that was
  // won shows the button at once, and its result screen waits for "BattleMsg.kSendEndProtocolMsg", which the screen
  // sends after its farewell. Result screens get the outcome as their argument.
  void ReportResult();
  bool IsReporting() const { return report_ == ReportState::kSent; }
  bool CanReportAgain() const { return report_ == ReportState::kRefused; }

  // The player leaves early. True for a run: the server is told, and the result screen follows.
  bool GiveUp();
  void ReportBeforeLeaving();  // a victory that nobody told yet

  // The last room of a run may have a shop, a wheel or supplies. They can be used until the player leaves, and are over
  // when the server hears of the victory.
  bool IsRoomInUse() const;

 private:
  enum class ReportState : std::uint8_t { kNone, kWaiting, kSent, kRefused, kDone };
  struct Ending;

  bool HasServer() const;
  void OnRogueRebirthMsg(const BattleMsg::RogueRebirthCall& answer);
  template <class Command>
  void AskRevival(typename Command::Request request);
  template <class Reply>
  void OnRevived(const Reply& reply);
  void AnswerRevival(bool isGranted);

  static const Ending* EndingOf(const Battle& battle);
  void NoteResult();
  void Send();
  void OnFarewell();
  template <class Command>
  void Report();
  template <class Reply>
  void OnReported(const Reply& reply);
  void ShowEnd(bool isTaken) const;
  void OnFirstRun(const Messages::RogueStartResponse& reply);

  BattleManager& battles_;
  bool isOffered_ = false;  // and nobody has answered yet
  int way_ = 0;             // how the player chose to pay
  bool hasGivenUp_ = false;
  bool isFarewellOver_ = false;  // of a run that was won
  ReportState report_ = ReportState::kNone;
  MessageManager::Subscription answers_{MessageManager::Instance(), Bind<&BattleRequests::OnRogueRebirthMsg>(this)};
  MessageManager::Subscription farewell_{MessageManager::Instance(), BattleMsg::SendEndProtocol::kId,
                                         Bind<&BattleRequests::OnFarewell>(this)};
};
