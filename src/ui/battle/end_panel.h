#pragma once
#include <functional>

#include "ui/framework/reward_light.h"
#include "ui/framework/view.h"

// The fight is decided: how, in large letters, and the button that leads on.
class EndPanel final : public UIPanelBase {
 public:
  Picture words{*this, "words"};
  Button end{*this, "end", Lang::Battlepve(15), [](EndPanel& panel) { panel.onEnd(); }};

  std::function<void()> onEnd;

  void Tell(bool hasWon);
  void OnCreate() override;

 private:
  Weak<RewardLight> light_;
};

// "Victory" or "Defeat", in the language of the moment.
void ShowOutcome(Picture& words, bool hasWon);
