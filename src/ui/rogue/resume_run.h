#pragma once
#include <vector>

#include "base/message_bus.h"
#include "engine/component.h"
#include "net/protocol/requester.h"

namespace Messages {
class RogueCleanResponse;
}

// A run that was left in the middle waits in the lobby: the player goes on with it, or gives it up and gets what it
// brought.
class ResumeRunQuestion final : public Component, public Requester {
 public:
  void OnCreate() override;

 private:
  void CheckRogueEnterData(const Args&);
  void GoOn();
  void GiveUp();
  void OnGivenUp(const Messages::RogueCleanResponse& reply);

  std::vector<MessageManager::Subscription> subscriptions_;
};
