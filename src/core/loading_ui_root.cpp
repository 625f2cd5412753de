#include "core/loading_ui_root.h"

#include <algorithm>

#include "base/messages/globalmsg.h"
#include "base/messages/loadingmsg.h"
#include "base/text.h"
#include "config/texts/login.h"
#include "engine/app.h"

REGISTER_COMPONENT(LoadingUIRoot);

namespace {
constexpr float kDefaultValue = 0.1f;  // the least that the bar shows
constexpr float kWaitTime = 5;         // seconds for each tip
constexpr float kEaseTime = 1;
constexpr int kTips = 10;
}  // namespace

void LoadingUIRoot::OnCreate() {
  GetObject().KeepAcrossScenes();
  BindWidgets(GetObject());
  MessageManager& bus = MessageManager::Instance();
  subscriptions_[0] = {bus, GlobalMsg::ChangeLanguage::kId, Bind<&LoadingUIRoot::ChangeLanguage>(this)};
  subscriptions_[1] = {bus, LoadingMsg::StartLoading::kId, Bind<&LoadingUIRoot::StartLoading>(this)};
  subscriptions_[2] = {bus, LoadingMsg::EndLoading::kId, Bind<&LoadingUIRoot::EndLoading>(this)};
  subscriptions_[3] = {bus, Bind<&LoadingUIRoot::UpdateProcess>(this)};
  subscriptions_[4] = {bus, LoadingMsg::LockAutoUpdate::kId, Bind<&LoadingUIRoot::LockAutoUpdate>(this)};
  subscriptions_[5] = {bus, LoadingMsg::UnLockAutoUpdate::kId, Bind<&LoadingUIRoot::UnLockAutoUpdate>(this)};
  subscriptions_[6] = {bus, Bind<&LoadingUIRoot::ShowMsg>(this)};
}

// It covers the screen from the first frame on.
void LoadingUIRoot::OnStart() { StartLoading(); }

void LoadingUIRoot::StartLoading() {
  info.Show();
  caption.Set(Lang::Login::Loading.Get());
  // What follows while it is still open, as the login on a patch, has the rest of the bar.
  if (state_ != State::Loading) {
    SetBar(kDefaultValue);
    from_ = target_ = kDefaultValue;
    start_ = 0;
  } else {
    start_ = target_;
  }
  state_ = State::Loading;
  showsTips_ = true;
  ShowNextTip();
}

void LoadingUIRoot::EndLoading() {
  showsTips_ = false;
  state_ = State::Ending;
  Aim(1);
}

void LoadingUIRoot::Hide() {
  if (!info.Shown()) return;
  state_ = State::Idle;
  Tell(LoadingMsg::LoadingSceneDisable());
  info.Hide();
}

void LoadingUIRoot::OnFrame() {
  if (!info.Shown()) return;
  const float seconds = GetApp().clock.realDelta;  // a paused game may load, too
  if (value_ != target_) {
    easing_ = std::min(easing_ + seconds, kEaseTime);
    SetBar(Mix(from_, target_, Eased(kDefaultEase, easing_ / kEaseTime)));
  }
  runner.Set(GetApp().assets.LoadSprite(Format("Hero|Lorne_run{0}", 1 + int(GetApp().clock.realTime * 9) % 4)));
  tipSeconds_ += seconds;
  if (showsTips_ && tipSeconds_ >= kWaitTime) ShowNextTip();
  if (state_ == State::Ending && value_ >= 1 && GetApp().renderer.HasAllPictures()) Hide();
}

void LoadingUIRoot::Aim(float progress) {
  progress = std::min(progress, 1.0f);
  if (progress <= target_) return;  // what is done again takes nothing back
  from_ = value_;
  target_ = progress;
  easing_ = 0;
}

void LoadingUIRoot::SetBar(float value) {
  value_ = value;
  fill.GetObject().area.anchorMax.x = value;
  Area& place = runner.GetObject().area;
  place.anchorMin.x = place.anchorMax.x = value;
}

void LoadingUIRoot::ShowNextTip() {
  tipSeconds_ = 0;
  tip.Set(Lang::Login::LoadingTip1[nextTip_++ % kTips].Get());
}

void LoadingUIRoot::UnLockAutoUpdate() {
  showsTips_ = true;
  ShowNextTip();
}

void LoadingUIRoot::ChangeLanguage() {
  caption.Set(Lang::Login::Loading.Get());
  if (showsTips_) ShowNextTip();
}
