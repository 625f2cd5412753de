#pragma once
#include <functional>

#include "net/protocol/requester.h"

namespace Messages {
class RogueStartResponse;
}
class Battle;
class BattleManager;

// What the game server hears of a battle, by the command of its type (a table in the source). What it grants goes into
// BattleManager::result. It ends with its battle, so an answer that comes later reaches nobody.
class BattleReport final : public Requester, public Owner {
 public:
  explicit BattleReport(BattleManager& battles) : battles_(battles) {}

  bool IsWanted() const;  // false: this battle is nobody's business, or this outcome
  void Send();

  std::function<void(bool isTaken)> onAnswered;

 private:
  struct Line;
  static const Line* LineOf(const Battle& battle);

  template <class Command>
  void Report();
  template <class Reply>
  void OnReported(const Reply& reply);
  void OnFirstRun(const Messages::RogueStartResponse& reply);

  BattleManager& battles_;
};
