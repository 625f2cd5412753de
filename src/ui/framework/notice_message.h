#pragma once
#include <optional>
#include <string>

#include "base/message_bus.h"
#include "base/messages/noticemsg.h"
#include "core/screen_manager.h"
#include "engine/component.h"
#include "engine/ui/widgets.h"
#include "player/item.h"

// The layer above all screens, on which tips, boxes and the lock appear that ScreenManager asks for. It lives as long
// as the client. What the notices look like stands in their templates, "Chinese/UI/View/NoticeView".
class NoticeMessage final : public Component {
 public:
  void OnCreate() override;

 private:
  void OnShowWindowTipsMsg(const NoticeMsg::ShowWindowDialog& message);
  void ShowTip(const ConfirmStruct& text, bool isRemain);
  void ShowIconTip(const ConfirmStruct& text, const Item& item);
  Weak<Object> CardInFront() const;
  void ShowLockScreen(const NoticeMsg::ShowLockScreen& message);
  void HideLockScreen();
  Routine DelayShowCircle();
  void CleanPool(const NoticeMsg::CleanPool& message);  // for the way back to the login

  Weak<Object> tips_, boxes_, lock_, circle_;
  RoutineHandle circleLater_;
  MessageManager::Subscription subscriptions_[4];
};

// A text that appears, rises and fades away.
class WindowTips : public Component, public Widgets {
 public:
  Text tips{*this, "Tips"};

  struct Times {
    float stay, rise, fade;  // seconds
  };
  struct Way {
    float place = 290;  // above the middle, where all else is
    float rise = 130;
  };
  void Play(const std::string& text, const Times& times, const Way& way);

  void OnCreate() override { BindWidgets(GetObject()); }
};

class WindowIconTips final : public WindowTips {
 public:
  Node place{*this, "Item"};

  void SetItem(const Item& item);

 private:
  std::optional<Item> item_;  // the one given may be gone before the tip
};

// A box stays until one of its buttons is pressed, or the player touches what lies around it, if that is allowed. The
// back key cancels it, or does what a touch beside it would.
class NoticeBox : public Component, public Widgets {
 public:
  Node mask{*this, "Mask"};
  Text tips{*this, "Tips"};
  Button sure{*this, "Sure", &NoticeBox::OnClickSureBtn};
  Text hint{*this, "Hint"};

  const std::string& Content() const { return text_.content; }

  void OnCreate() override;

 protected:
  void Fill(const ConfirmStruct& text, const NoticeAction& sure);
  void FitToText();
  void LetBackKeyPress(Object& button);
  virtual void OnClickSureBtn() = 0;
  virtual void ShowLabels();
  void Close() { GetObject().Destroy(); }

  ConfirmStruct text_;
  NoticeAction sureAction_;

 private:
  MessageManager::Subscription changeLanguage_;
};

// With two buttons. The action runs before the box closes.
class WindowBoxs final : public NoticeBox {
 public:
  Node plate{*this, "Plate"};
  Text title{*this, "Title"};
  Button cancel{*this, "Cancel", &WindowBoxs::OnClickCancelBtn};

  void Show(const ConfirmStruct& text, const NoticeAction& sure, const NoticeAction& cancel);

 private:
  void OnClickSureBtn() override;
  void OnClickCancelBtn();
  void Answer(const NoticeAction& action);
  void ShowLabels() override;

  NoticeAction cancelAction_;
};

// With one button. The box closes before the action runs, which may show the next one.
class WindowOnlySureBoxs final : public NoticeBox {
 public:
  void Show(const ConfirmStruct& text, const NoticeAction& sure, bool isForce);

 private:
  void OnClickSureBtn() override;
};
