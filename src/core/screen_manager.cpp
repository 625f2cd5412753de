#include "core/screen_manager.h"

#include <algorithm>

#include "config/texts/networkconfig.h"

namespace {
void SendWindow(const ConfirmStruct& text, WindowDialog kind, const Boxed& third = {}, const Boxed& fourth = {}) {
  MessageManager::Instance().Dispatch(MsgType::NoticeMsg::ShowWindowDialog, &text, kind, third, fourth);
}
}  // namespace

void ScreenManager::Lock(bool isShowCircle) {
  MessageManager::Instance().Dispatch(MsgType::NoticeMsg::ShowLockScreen, isShowCircle);
  ++lockRef_;
}

void ScreenManager::UnLock() {
  lockRef_ = std::max(0, lockRef_ - 1);
  if (lockRef_ == 0) UnLockAll();
}

void ScreenManager::UnLockAll() {
  lockRef_ = 0;
  MessageManager::Instance().Dispatch(MsgType::NoticeMsg::HideLockScreen);
}

void ScreenManager::ShowDialog(const ConfirmStruct& text, const NoticeAction& sure, const NoticeAction& cancel) {
  SendWindow(text, WindowDialog::WindowBox, &sure, &cancel);
}

void ScreenManager::ShowDialog(std::string_view text, const NoticeAction& sure, const NoticeAction& cancel) {
  ShowDialog({.content = std::string(text)}, sure, cancel);
}

void ScreenManager::ShowConfirm(std::string_view text, const NoticeAction& sure, bool isForce) {
  SendWindow({.content = std::string(text)}, WindowDialog::WindowOnlySureBox, &sure, isForce);
}

void ScreenManager::ShowRetry(std::string_view text, const NoticeAction& again) {
  const ConfirmStruct box{.content = std::string(text), .yesText = std::string(Lang::Networkconfig::TryAgain.Get())};
  SendWindow(box, WindowDialog::WindowOnlySureBox, &again, true);
}

void ScreenManager::ShowTip(std::string_view text, bool isRemain, bool playSound) {
  SendWindow({.content = std::string(text), .playSound = playSound}, WindowDialog::WindowTips, isRemain);
}

Routine ScreenManager::ShowDelayIconTip(std::vector<std::function<void()>> tips, float interval) {
  const int ends = iconTipEnds_;
  for (const auto& tip : tips) {
    if (ends != iconTipEnds_) co_return;
    tip();
    co_await Seconds(interval);
  }
}

void ScreenManager::EndIconTips() {
  ++iconTipEnds_;
  MessageManager::Instance().Dispatch(MsgType::NoticeMsg::CleanPool, WindowDialog::WindowIconTips);
}

namespace {
struct ScreenLock {
  ScreenLock() { ScreenManager::Instance().Lock(); }
  ~ScreenLock() {
    if (ScreenManager::Exists()) ScreenManager::Instance().UnLock();
  }
  ScreenLock(const ScreenLock&) = delete;
};
}  // namespace

Routine WaitLocked(const HttpTransfer& transfer) {
  const ScreenLock lock;
  while (!transfer.IsDone()) co_await NextFrame();
}
