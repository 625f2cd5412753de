#pragma once
#include <string_view>

#include "base/message_bus.h"
#include "base/messages/loadingmsg.h"
#include "engine/component.h"
#include "engine/ui/widgets.h"

// The loading screen: a bar on which a hero runs towards the reported progress, and tips that take turns. It lives as
// long as the client and hears of everything by LoadingMsg. While a patch runs, its state stands in place of the tips.
class LoadingUIRoot final : public Component, public Widgets {
 public:
  Node info{*this, "Info"};  // all that can be seen
  Text tip{*this, "Tip"};
  Text caption{*this, "Caption"};
  Node fill{*this, "Fill"};
  Picture runner{*this, "Runner"};

  void OnCreate() override;
  void OnStart() override;
  void OnFrame() override;

 private:
  enum class State { Idle, Loading, Ending };

  void StartLoading();
  void UpdateProcess(const LoadingMsg::UpdateProcess& message) { Aim(start_ + (1 - start_) * message.share); }
  void EndLoading();
  void LockAutoUpdate() { showsTips_ = false; }
  void UnLockAutoUpdate();
  void ShowMsg(const LoadingMsg::Show& message) { tip.Set(std::string(message.tip)); }
  void ChangeLanguage();
  void ShowNextTip();
  void Aim(float progress);
  void SetBar(float value);
  void Hide();

  MessageManager::Subscription subscriptions_[7];
  State state_ = State::Idle;
  float value_ = 0, from_ = 0, target_ = 0;  // of the bar
  float start_ = 0;                          // what earlier loadings have filled of it
  float easing_ = 0;                         // seconds since the target changed
  bool showsTips_ = false;
  float tipSeconds_ = 0;
  int nextTip_ = 0;  // goes on with the next loading
};
