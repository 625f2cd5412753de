#pragma once
#include <functional>
#include <string_view>

#include "config/texts/battlepve.h"
#include "ui/framework/view.h"
#include "ui/rewards/reward_light.h"

// The fight is decided: how, in large letters, and mostly the button that leads on. BattleEnd says when it is there.
class EndPanel final : public UiPart {
 public:
  Picture words{*this, "words"};
  Picture plate{*this, "plate", "Ui|pill"};
  Text reason{*this, "plate/reason"};
  Button end{*this, "end", Lang::BattlePve::EndBattle, [](EndPanel& panel) { panel.onEnd(); }};

  std::function<void()> onEnd;

  void OnCreate() override;
  void OnEnable() override;
  void Renew() override;

 private:
  Weak<RewardLight> light_;
  bool isTold_ = false;
};

// "Victory" or "Defeat", in the language of the moment.
void ShowOutcome(Picture& words, bool hasWon);
