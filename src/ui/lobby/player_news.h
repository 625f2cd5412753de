#pragma once
#include <vector>

#include "base/message_bus.h"
#include "base/messages/chatmsg.h"
#include "base/messages/globalmsg.h"
#include "base/messages/lobbyviewmsg.h"

// What happens to the player on its own, on whatever screen he is. His state tells it; this opens what shows it.
class PlayerNews : public Owner {
 public:
  PlayerNews();

  static void ShowRise();  // of the guardian, if there was one

 private:
  void OnAttackScore(const GlobalMsg::AttackScoreChange& message);
  void OnAbilityScore(const GlobalMsg::AbilityScoreChange& message);
  void OnGuardianExp(const LobbyViewMsg::GuardianExpGained& message);
  void OnRise(const LobbyViewMsg::PlayerLevelUp& message);
  void OnInvited(const ChatMsg::TeamInvited& message);
  void OnGuildRefused(const ChatMsg::GuildRefused& message);

  std::vector<MessageManager::Subscription> subscriptions_;
};
