#include "core/screen_manager.h"

#include <algorithm>

#include "base/messages/noticemsg.h"
#include "config/texts/networkconfig.h"

void ScreenManager::Lock(bool isShowCircle) {
  Tell(NoticeMsg::ShowLockScreen{.hasCircle = isShowCircle});
  ++lockRef_;
}

void ScreenManager::UnLock() {
  lockRef_ = std::max(0, lockRef_ - 1);
  if (lockRef_ == 0) UnLockAll();
}

void ScreenManager::UnLockAll() {
  lockRef_ = 0;
  Tell(NoticeMsg::HideLockScreen());
}

void ScreenManager::ShowDialog(const ConfirmStruct& text, const NoticeAction& sure, const NoticeAction& cancel) {
  Tell(NoticeMsg::ShowWindowDialog{.text = &text, .kind = WindowDialog::WindowBox, .sure = &sure, .cancel = &cancel});
}

void ScreenManager::ShowDialog(std::string_view text, const NoticeAction& sure, const NoticeAction& cancel) {
  ShowDialog({.content = std::string(text)}, sure, cancel);
}

void ScreenManager::ShowConfirm(std::string_view text, const NoticeAction& sure, bool isForce) {
  const ConfirmStruct box{.content = std::string(text)};
  Tell(NoticeMsg::ShowWindowDialog{
      .text = &box, .kind = WindowDialog::WindowOnlySureBox, .sure = &sure, .isFirm = isForce});
}

void ScreenManager::ShowRetry(std::string_view text, const NoticeAction& again) {
  const ConfirmStruct box{.content = std::string(text), .yesText = std::string(Lang::Networkconfig::TryAgain.Get())};
  Tell(NoticeMsg::ShowWindowDialog{
      .text = &box, .kind = WindowDialog::WindowOnlySureBox, .sure = &again, .isFirm = true});
}

void ScreenManager::ShowTip(std::string_view text, bool isRemain, bool playSound) {
  const ConfirmStruct tip{.content = std::string(text), .playSound = playSound};
  Tell(NoticeMsg::ShowWindowDialog{.text = &tip, .kind = WindowDialog::WindowTips, .isFirm = isRemain});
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
  Tell(NoticeMsg::CleanPool{.onlyItems = true});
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
