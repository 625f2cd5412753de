#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

#include "base/callback.h"
#include "base/http.h"
#include "base/message_bus.h"
#include "base/messages/noticemsg.h"
#include "base/routine.h"
#include "base/singleton.h"

class Item;

// How any part of the client speaks to the player: tips that slide by, boxes with one button or two, and the lock that
// takes no input while something is under way. It only sends messages; ui/framework/notice_message.h shows them.

// What happens on a button. A bound method does nothing once its object is gone; a lambda must hold nothing that may
// be gone by then.
class NoticeAction {
 public:
  NoticeAction() = default;
  NoticeAction(std::nullptr_t) {}
  template <auto kMethod, class Object>
  NoticeAction(const Bound<kMethod, Object>& method) : call_(Callback<>(method)) {}
  template <class Function>
  requires std::is_invocable_v<Function&> NoticeAction(Function function) : call_(std::move(function)) {}

  void operator()() const {
    if (call_) call_();
  }

 private:
  std::function<void()> call_;
};

// The text side of a notice. Empty labels are the usual ones, an empty title is none.
struct ConfirmStruct {
  std::string content{}, yesText{}, noText{}, titleText{};
  bool canClickMask = false;  // a touch beside the box closes it, too
  bool backIsYes = false;     // the back key presses the first button, not the second
  bool playSound = false;     // of a tip
};

enum class WindowDialog { WindowTips, WindowBox, WindowOnlySureBox, WindowIconTips };

class ScreenManager : public OwnedSingleton<ScreenManager>, public Owner {
 public:
  explicit ScreenManager(Routines& routines) : routines_(routines) {}

  // --- The lock. It ends with as many calls of UnLock; the circle shows half a second later.
  void Lock(bool isShowCircle = true);
  void UnLock();
  void UnLockAll();

  // --- Boxes
  void ShowDialog(const ConfirmStruct& text, const NoticeAction& sure, const NoticeAction& cancel = {});
  void ShowDialog(std::string_view text, const NoticeAction& sure, const NoticeAction& cancel = {});
  // With one button; a forced one can't be closed by a touch beside it.
  void ShowConfirm(std::string_view text, const NoticeAction& sure = {}, bool isForce = false);
  void ShowRetry(std::string_view text, const NoticeAction& again);  // forced; its button says so

  // --- Tips. One that remains doesn't give way to the next.
  void ShowTip(std::string_view text, bool isRemain = false, bool playSound = true);

  // An item that was won; it is copied where it has to wait.
  void ShowIconTip(std::string_view text, const Item& item) {
    const ConfirmStruct content{.content = std::string(text)};
    Tell(NoticeMsg::ShowWindowDialog{.text = &content, .kind = WindowDialog::WindowIconTips, .item = &item});
  }
  // Several, one after another.
  template <class Won>
  void ShowIconTip(const std::vector<std::string>& texts, const std::vector<Won>& items, float interval) {
    std::vector<std::function<void()>> tips;
    for (size_t i = 0; i < texts.size(); ++i) tips.push_back(IconTip(texts[i], items.at(i)));
    routines_.Start(*this, ShowDelayIconTip(std::move(tips), interval));
  }
  void EndIconTips();  // also those that are still to come

 private:
  template <class Won>
  std::function<void()> IconTip(std::string text, Won item) {
    return [this, text = std::move(text), item = std::move(item)] { ShowIconTip(text, item); };
  }
  Routine ShowDelayIconTip(std::vector<std::function<void()>> tips, float interval);

  Routines& routines_;
  int lockRef_ = 0;
  int iconTipEnds_ = 0;  // how often that was
};

// Locks the screen until the answer is there, or until the routine that waits for it is stopped:
//
//   co_await WaitLocked(transfer);
Routine WaitLocked(const HttpTransfer& transfer);
