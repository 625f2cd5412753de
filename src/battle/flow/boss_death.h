#pragma once
#include "base/owner.h"
#include "base/routine.h"
#include "base/vector.h"
#include "battle/messages.h"
#include "battle/signal.h"

class Battle;

// A boss has the stage to itself once more when it dies: all others fall with it, their shots with them, the heroes
// stand still, and the battle ends only when the players have seen it. That lasts a fixed time; whoever fights alone
// can cut it short by InputKind::kSceneOver.
class BossDeath : public Owner {
 public:
  static constexpr int kFrames = 42;

  explicit BossDeath(Battle& battle) : battle_(battle) {}

  void Listen();
  bool IsRunning() const { return endFrame_ > 0; }
  void End();

 private:
  void OnAvatarDeadMsg(const AvatarDeadMsg& message);
  Routine Play(int bossId, Vec2 place);
  void KillOthers(int bossId);
  void HoldHeroes(bool isHeld);

  Battle& battle_;
  Subscriptions subscriptions_;
  int startFrame_ = 0, endFrame_ = 0;
};
