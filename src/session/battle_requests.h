#pragma once
#include <cstdint>
#include <vector>

#include "base/message_bus.h"
#include "net/protocol/requester.h"
#include "player/item.h"

namespace Messages {
class MainTrialFightCompleteResponse;
class SurviveRogueFightCompleteResponse;
}  // namespace Messages

class Battle;
class BattleManager;

// What a battle has to settle with the game server: a revival that the player pays for, and the result. It ends with
// its battle, so an answer that comes later reaches nobody. Simulated battles and replays settle everything by
// themselves.
class BattleRequests final : public Requester, public Owner {
 public:
  explicit BattleRequests(BattleManager& battles) : battles_(battles) {}

  // The hero is dead and may come back. The screens hear what it costs, and answer with
  // "BattleMsg.kRogueRebirthCallMsg" (bool accepted, int way).
  void OfferRevival(int left);

  // After the end. The button that leads out of the battle is shown when the server has answered, whatever it said.
  void ReportResult();
  bool CanReportAgain() const { return report_ == ReportState::kRefused; }

  // What the result brought, for its screens.
  std::vector<std::uint32_t> winBuffIds;
  std::vector<Item> winItems;

 private:
  enum class ReportState : std::uint8_t { kNone, kSent, kRefused, kDone };

  bool HasServer() const;
  void OnRogueRebirthMsg(const Args& args);
  template <class Command>
  void AskRevival(typename Command::Request request);
  template <class Reply>
  void OnRevived(const Reply& reply);
  void AnswerRevival(bool isGranted);

  // Each battle type has its command; what its answer brought is read by Take().
  template <class Command>
  void Report(typename Command::Request request);
  template <class Reply>
  void OnReported(const Reply& reply);
  void ReportTrial(const Battle& battle);
  void ReportSurvival(const Battle& battle);
  void Take(const Messages::MainTrialFightCompleteResponse& reply);
  void Take(const Messages::SurviveRogueFightCompleteResponse& reply);
  void ShowEndButton() const;

  BattleManager& battles_;
  bool isOffered_ = false;  // and nobody has answered yet
  int way_ = 0;             // how the player chose to pay
  ReportState report_ = ReportState::kNone;
  MessageManager::Subscription answers_{MessageManager::Instance(), MsgType::BattleMsg::kRogueRebirthCallMsg,
                                        Bind<&BattleRequests::OnRogueRebirthMsg>(this)};
};
