#include "ui/framework/notice_message.h"

#include <algorithm>

#include "base/messages/globalmsg.h"
#include "base/messages/noticemsg.h"
#include "config/texts/notice.h"
#include "core/audio_mgr.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "ui/framework/back_button.h"
#include "ui/framework/view_manager.h"
#include "ui/parts/props_item.h"

REGISTER_COMPONENT(NoticeMessage);
REGISTER_COMPONENT(WindowTips);
REGISTER_COMPONENT(WindowIconTips);
REGISTER_COMPONENT(WindowBoxs);
REGISTER_COMPONENT(WindowOnlySureBoxs);

namespace {
constexpr const char* kTipPath = "Chinese/UI/View/NoticeView/WindowsTips";
constexpr const char* kIconTipPath = "Chinese/UI/View/NoticeView/WindowsIconTips";
constexpr const char* kBoxPath = "Chinese/UI/View/NoticeView/WindowsBoxs";
constexpr const char* kOnlySureBoxPath = "Chinese/UI/View/NoticeView/WindowsOnlySureBoxs";
constexpr const char* kLockScreenPath = "Chinese/UI/ScreenLock/LockScreen";
constexpr const char* kWarning = "Common/Music/Ui/ui_Sound_CommonWarning";

constexpr float kOpening = 0.25f;  // seconds in which a tip's ground opens, before its text

template <class T>
T& Make(const char* path, Object& parent) {
  return parent.GetApp().scenes.Instantiate(path, &parent).template GetOrAdd<T>();
}

// A pop-up has its heading and tabs where tips else lie: there they stay below it, or on its content if it is high.
WindowTips::Way WayBeside(const Object& card) {
  constexpr float kHeight = 96, kOnContent = 150;
  const Object& screen = *card.Parent();
  const float room = card.LocalPosition().y + card.Rectangle().y - screen.Rectangle().y;
  return {.place = room < kHeight ? kOnContent : (room - screen.Size().y) / 2, .rise = 0};
}

// One message never opens a second box: the one that stands there gets the new actions, and comes to the front.
template <class Box>
Box& FindBox(const char* path, Object& boxes, const std::string& content) {
  for (Box* box : boxes.GetInChildren<Box>()) {
    if (box->Content() != content) continue;
    box->GetObject().SetAsLastSibling();
    return *box;
  }
  return Make<Box>(path, boxes);
}

}  // namespace

// ---------------------------------------------------------------------------------------------------------------------

void NoticeMessage::OnCreate() {
  GetObject().KeepAcrossScenes();
  Canvas& canvas = GetObject().GetOrAdd<Canvas>();
  canvas.layer = SortingLayer::Warn;
  canvas.order = 100;

  // The lock lies beneath the boxes: one that says why nothing goes on can still be answered.
  lock_ = &GetApp().scenes.Instantiate(kLockScreenPath, &GetObject());
  lock_->SetActive(false);
  circle_ = lock_->FindDeep("Circle");
  for (auto [node, name] : {std::pair{&boxes_, "Boxes"}, {&tips_, "Tips"}}) {
    *node = &GetObject().NewChild(name);
    (*node)->area = Area::Fill();
  }

  MessageManager& bus = MessageManager::Instance();
  subscriptions_[0] = {bus, Bind<&NoticeMessage::OnShowWindowTipsMsg>(this)};
  subscriptions_[1] = {bus, Bind<&NoticeMessage::ShowLockScreen>(this)};
  subscriptions_[2] = {bus, NoticeMsg::HideLockScreen::kId, Bind<&NoticeMessage::HideLockScreen>(this)};
  subscriptions_[3] = {bus, Bind<&NoticeMessage::CleanPool>(this)};
}

void NoticeMessage::OnShowWindowTipsMsg(const NoticeMsg::ShowWindowDialog& message) {
  const ConfirmStruct& text = *message.text;
  const auto sure = message.sure ? *message.sure : NoticeAction();
  switch (message.kind) {
    case WindowDialog::WindowTips:
      return ShowTip(text, message.isFirm);
    case WindowDialog::WindowIconTips:
      return ShowIconTip(text, *message.item);
    case WindowDialog::WindowBox:
      return FindBox<WindowBoxs>(kBoxPath, *boxes_, text.content)
          .Show(text, sure, message.cancel ? *message.cancel : NoticeAction());
    case WindowDialog::WindowOnlySureBox:
      return FindBox<WindowOnlySureBoxs>(kOnlySureBoxPath, *boxes_, text.content).Show(text, sure, message.isFirm);
  }
}

// A tip takes the place of the one before, unless it is to remain beside it.
void NoticeMessage::ShowTip(const ConfirmStruct& text, bool isRemain) {
  if (text.playSound) AudioMgr::Instance().PlaySoundClip(kWarning);
  if (!isRemain) {
    for (WindowTips* tip : tips_->GetInChildren<WindowTips>()) {
      if (dynamic_cast<WindowIconTips*>(tip)) continue;
      tip->GetObject().Destroy();
      break;
    }
  }
  const Weak<Object> card = CardInFront();
  Make<WindowTips>(kTipPath, *tips_)
      .Play(text.content, {.stay = 1, .rise = 0.2f, .fade = 2}, card ? WayBeside(*card) : WindowTips::Way());
}

void NoticeMessage::ShowIconTip(const ConfirmStruct& text, const Item& item) {
  WindowIconTips& tip = Make<WindowIconTips>(kIconTipPath, *tips_);
  tip.SetItem(item);
  // Several follow one another, so beside a pop-up they rise, too: from the edge below. So they do on the hall's pages,
  // whose tabs and first lines they would hide.
  constexpr float kAboveEdge = 64;
  const Weak<ViewManager> views = GetApp().scenes.FindComponent<ViewManager>();
  const bool isOnPage = views && views->isLobby && views->currentView() != kNoScreen;
  WindowTips::Way way;
  if (isOnPage || CardInFront()) way.place = kAboveEdge - tips_->Size().y / 2;
  tip.Play(text.content, {.stay = 0.5f, .rise = 0.8f, .fade = 1}, way);
}

Weak<Object> NoticeMessage::CardInFront() const {
  const Weak<ViewManager> views = GetApp().scenes.FindComponent<ViewManager>();
  return views ? views->CardInFront() : Weak<Object>();
}

void NoticeMessage::ShowLockScreen(const NoticeMsg::ShowLockScreen& message) {
  circleLater_.Stop();
  circle_->SetActive(false);
  lock_->SetActive(true);
  if (message.hasCircle) circleLater_ = StartRoutine(DelayShowCircle());
}

Routine NoticeMessage::DelayShowCircle() {
  co_await RealSeconds(0.5);
  circle_->SetActive(true);
  while (true) {
    circle_->angles.z -= 270 * GetApp().clock.realDelta;
    co_await NextFrame();
  }
}

void NoticeMessage::HideLockScreen() {
  circleLater_.Stop();
  lock_->SetActive(false);
}

void NoticeMessage::CleanPool(const NoticeMsg::CleanPool& message) {
  if (message.onlyItems) {
    for (WindowIconTips* tip : tips_->GetInChildren<WindowIconTips>()) tip->GetObject().Destroy();
    return;
  }
  tips_->DestroyChildren();
  boxes_->DestroyChildren();
}

// ---------------------------------------------------------------------------------------------------------------------

void WindowTips::Play(const std::string& text, const Times& times, const Way& way) {
  Object& object = GetObject();
  tips.Set({});
  object.scale = {0.1f, 1, 1};
  object.area.position.y = way.place;
  GetApp().tweens.Play(ScaleTo(object, {1, 1, 1}, kOpening)
                           .Call([this, text] { tips.Set(text); })
                           .Wait(times.stay)
                           .Append(MoveYTo(object, way.place + way.rise, times.rise))
                           .Append(FadeTo(object.GetOrAdd<CanvasGroup>(), 0, times.fade))
                           .OnDone([&object] { object.Destroy(); }));
}

void WindowIconTips::SetItem(const Item& item) {
  item_ = item;
  PropsItem& cell = AddPropsItem(place.GetObject());
  const Vec2f size = cell.GetObject().Size();
  const float scale = place.GetObject().Size().y / size.y;
  cell.GetObject().scale = {scale, scale, 1};
  cell.SetData({.item = &*item_, .showItemNum = true});
}

// ---------------------------------------------------------------------------------------------------------------------

void NoticeBox::OnCreate() {
  BindWidgets(GetObject());
  changeLanguage_ = {MessageManager::Instance(), GlobalMsg::ChangeLanguage::kId, Bind<&NoticeBox::ShowLabels>(this)};
  mask.GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) {
    if (text_.canClickMask) Close();
  };
}

void NoticeBox::Fill(const ConfirmStruct& text, const NoticeAction& action) {
  text_ = text;
  sureAction_ = action;
  tips.Set(text.content);
  FitToText();
  hint.Show(text.canClickMask);
  mask.GetObject().Get<ClickListener>()->sound = text.canClickMask ? kBackSound : "";
  ShowLabels();
}

// As high as what it says; long texts get smaller letters instead.
void NoticeBox::FitToText() {
  constexpr float kLeast = 300, kMost = 420;
  Object& box = *tips.GetObject().Parent();
  const float around = -tips.GetObject().area.size.y;
  box.area.size.y = std::clamp(tips->PreferredSize(tips.GetObject().Size().x).y + around, kLeast, kMost);
}

void NoticeBox::LetBackKeyPress(Object& button) {
  UiBackButtonNode& node = GetObject().GetOrAdd<UiBackButtonNode>();
  node.backTargetObj = &button;
}

void NoticeBox::ShowLabels() {
  sure.SetText(text_.yesText.empty() ? std::string(Lang::Notice::Confirm) : text_.yesText);
  hint.Set(Lang::Notice::TapToClose.Get());
}

void WindowBoxs::Show(const ConfirmStruct& text, const NoticeAction& sure, const NoticeAction& cancel) {
  Fill(text, sure);
  cancelAction_ = cancel;
  LetBackKeyPress((text.backIsYes ? this->sure : this->cancel).GetObject());
  plate.Show(!text.titleText.empty());
  title.Set(text.titleText);
}

void WindowBoxs::ShowLabels() {
  NoticeBox::ShowLabels();
  cancel.SetText(text_.noText.empty() ? std::string(Lang::Notice::Cancel) : text_.noText);
}

void WindowBoxs::OnClickSureBtn() { Answer(sureAction_); }
void WindowBoxs::OnClickCancelBtn() { Answer(cancelAction_); }

// The action may ask the same once more, which is a new box.
void WindowBoxs::Answer(const NoticeAction& action) {
  text_.content.clear();
  action();
  Close();
}

void WindowOnlySureBoxs::Show(const ConfirmStruct& text, const NoticeAction& sure, bool isForce) {
  ConfirmStruct own = text;
  own.canClickMask = !isForce;
  Fill(own, sure);
  LetBackKeyPress(isForce ? this->sure.GetObject() : mask.GetObject());
}

void WindowOnlySureBoxs::OnClickSureBtn() {
  Close();
  sureAction_();
}
