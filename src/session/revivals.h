#pragma once
#include "base/message_bus.h"
#include "base/messages/battlemsg.h"
#include "net/protocol/requester.h"

class BattleManager;

// A dead hero may come back for a price. The screens hear what it costs, and answer with
// "BattleMsg.kRogueRebirthCallMsg"; the battle waits meanwhile. It ends with its battle, so an answer that comes later
// reaches nobody.
class Revivals final : public Requester, public Owner {
 public:
  explicit Revivals(BattleManager& battles) : battles_(battles) {}

  void Offer(int byItem, int byAdvert);  // so often; in a race the player's records say how often

 private:
  void OnAnswer(const BattleMsg::RogueRebirthCall& answer);
  template <class Command>
  void Ask(typename Command::Request request);
  template <class Reply>
  void OnRevived(const Reply& reply);
  void Answer(bool isGranted);

  BattleManager& battles_;
  bool isOffered_ = false;  // and nobody has answered yet
  int way_ = 0;             // how the player chose to pay
  MessageManager::Subscription answers_{MessageManager::Instance(), Bind<&Revivals::OnAnswer>(this)};
};
