#include "ui/framework/view.h"

#include <algorithm>

#include "base/guard.h"
#include "base/messages/moneytopmsg.h"
#include "base/messages/viewmsg.h"
#include "config/texts/heroinfo.h"
#include "core/audio_mgr.h"
#include "core/common/view_type.h"
#include "engine/app.h"
#include "engine/clip.h"
#include "engine/ui/canvas.h"
#include "ui/framework/view_manager.h"

void UiPart::OnCreate() {
  const Weak<Object> panel = Find("Info/Panel");
  BindWidgets(panel ? *panel : GetObject());
  ApplyOwnLayout();
  for (On* listener : listeners_) listener->Begin();
}

namespace {
constexpr float kAppearing = 0.12f;  // seconds

// What several have in common stands in a layout of its own, which theirs name: {"like": "SeasonView", ...}
void ApplyLayoutNamed(Object& object, std::string_view name) {
  const auto file =
      std::dynamic_pointer_cast<TextAsset>(object.GetApp().assets.load("Chinese/UI/Layout/" + std::string(name)));
  JsonValue layout;
  if (!file || !ReadJson(file->content, layout)) return;
  JsonValue::Object parts = layout.Members();
  if (const std::string& shared = layout["like"].Text(); !shared.empty()) {
    ApplyLayoutNamed(object, shared);
    std::erase_if(parts, [](const JsonValue::Member& part) { return part.first == "like"; });
  }
  ApplyLayout(object, parts);
}
}  // namespace

void UiPart::ApplyOwnLayout() { ApplyLayoutNamed(GetObject(), LayoutName()); }

void UiPart::OnEnable() {
  for (Every* tick : ticks_) StartRoutine(tick->Run());
}

Routine Every::Run() {
  for (;;) {
    co_await RealSeconds(seconds_);
    Guard("a call at intervals", call_);
  }
}

std::string TouchToClose::OwnText() { return Lang::HeroInfo::TapToClose; }

// The cover takes the touches beside the card; around both lies what takes those on the card, too.
void TouchToClose::Bind(Object& object) {
  Text::Bind(object);
  for (Object* around = &object; around; around = around->Parent().get()) {
    if (!around->Find("Cover")) continue;
    ClickListener& listener = around->GetOrAdd<ClickListener>();
    listener.sound = {};
    listener.onClick = [this](const PointerEvent&) {
      if (!Shown()) return;
      GetObject().GetApp().interface.Play(kBackSound);
      onTouch_();
    };
    return;
  }
}

bool UiPart::IsReplaceable(std::string_view operation) const {
  return Renewed::IsReplaceable(operation) || operation == "Renew" ||
         std::ranges::any_of(listeners_, [&](const On* each) { return each->Name() == operation; });
}

std::string_view On::Name() const {
  const std::string_view text = message_.Text();
  return text.substr(text.rfind('.') + 1);
}

void On::Hear(const Args& args) {
  if (const auto* replaced = Replacements::Find(part_.Class().name, Name())) {
    (*replaced)(args, [&] { call_(args); });
  } else {
    call_(args);
  }
}

const ScreenInfo& GetScreenInfo(ViewType type) {
  const auto info = std::ranges::find(kScreens, type, &ScreenInfo::type);
  return info == std::end(kScreens) ? kScreens[0] : *info;
}

const ScreenInfo& View::Info() const {
  if (!info_) {
    const auto info = std::ranges::find(kScreens, Class().name, &ScreenInfo::view);
    info_ = info == std::end(kScreens) ? kScreens : info;
  }
  return *info_;
}

// ---------------------------------------------------------------------------------------------------------------------

void View::Describe(Fields& fields) {
  fields("showMode", showMode)("openSound", openSound)("openAnimation", openAnimation);
}

void View::OpenView(const Args& args) {
  for (ListWidget* list : GetObject().GetInChildren<ListWidget>(true)) {
    if (list->content) list->ShowStart();
  }
  holdsBack_ = false;
  const bool isMasked = showMode == ViewShowMode::WaitNetwork || showMode == ViewShowMode::NeedAnimation;
  hasCome_ = false;
  if (!isMasked) Come();
  if (showMode == ViewShowMode::Normal) Appear();
  if (isMasked) ShowContent(false);
  BeginShow(args);
  if (isMasked && !holdsBack_ && GetObject().Active()) LoadViewEnd();  // it has asked for nothing
}

void View::LoadViewEnd() {
  holdsBack_ = false;
  reveal_.Stop();
  reveal_ = StartRoutine(Reveal());
}

Routine View::Reveal() {
  co_await EndOfFrame();
  Come();
  if (showMode == ViewShowMode::WaitNetwork) Appear();
  if (showMode != ViewShowMode::NeedAnimation) co_return;
  ShowContent(true);
  const Weak<CanvasGroup> content = Find("Info")->Get<CanvasGroup>();
  if (content) content->alpha = 0;  // the first frame of the animation isn't its start yet
  co_await NextFrame();
  PlayViewSound();
  PlayViewAnimation();
}

void View::Come() {
  hasCome_ = true;
  const ViewType front = GetObject().GetInParents<ViewManager>()->currentView();
  if (showMode != ViewShowMode::None && front == viewType()) ShowEconomy();
  if (covered && front != covered->viewType()) covered->ShowTitle(false);
}

void View::ShowTitle(bool shown) const {
  const Weak<Object> plate = GetObject().FindDeep("TitlePlate");
  if (!plate) return;
  const Weak<Object> title = plate->Parent()->Find("title");
  for (const Weak<Object>& part : {plate, title}) {
    if (part) part->GetOrAdd<CanvasGroup>().alpha = shown ? 1.f : 0.f;
  }
}

// It stays active: the screen fills its lists while it waits, and rows exist only from when they are first active. What
// keeps the touches away meanwhile is seen only where that takes long; else each page would open with a dark flash. It
// goes as the page comes.
void View::ShowContent(bool shown) {
  constexpr float kSoon = 0.3f;
  if (dimming_) dimming_->Kill();
  if (const Weak<Object> mask = Find("Mask")) {
    CanvasGroup& group = mask->GetOrAdd<CanvasGroup>();
    group.touchable = !shown;
    if (shown && mask->ActiveSelf() && group.alpha > 0) {
      const auto hide = [&object = *mask] { object.SetActive(false); };
      dimming_ = GetApp().tweens.Play(FadeTo(group, 0, kAppearing).OnDone(hide));
    } else {
      mask->SetActive(!shown);
      group.alpha = 0;
      if (!shown) dimming_ = GetApp().tweens.Play(FadeTo(group, 1, kSoon).SetDelay(kSoon));
    }
  }
  if (const Weak<Object> info = Find("Info")) info->GetOrAdd<CanvasGroup>().alpha = shown ? 1 : 0;
}

void View::Appear() {
  ShowContent(true);
  PlayViewSound();
  const Weak<Object> info = Find("Info"), panel = info ? info->Find("Panel") : Weak<Object>();
  if (!panel) return;
  CanvasGroup& content = *info->Get<CanvasGroup>();
  content.alpha = 0;
  panel->scale = {0.93f, 0.93f, 1};
  GetApp().tweens.Play(FadeTo(content, 1, kAppearing));
  GetApp().tweens.Play(ScaleTo(*panel, {1, 1, 1}, 0.2f).SetEase(Ease::OutQuint));
}

void View::PlayViewSound() {
  const bool isScene = Info().layer == ViewShowType::Far;  // it is there already when the player comes
  if (!openSound.empty() && !isScene) AudioMgr::Instance().PlaySoundClip(openSound);
}

void View::PlayViewAnimation() {
  const Weak<Object> info = Find("Info");
  if (const auto content = info->Get<CanvasGroup>()) content->alpha = 1;
  const Weak<ClipPlayer> player = info->Get<ClipPlayer>();
  if (!player) return;
  player->Stop();
  player->SetTime(openAnimation, 0);
  player->SetSpeed(openAnimation, 1 / GetApp().clock.scale);  // a paused battle doesn't slow it down
  player->Play(openAnimation);
}

void View::HideView() {
  const ViewType parent = std::exchange(parentViewType, ViewType::None);
  if (parent == ViewType::None || parent == viewType()) return HideViewSelf();
  Tell(ViewMsg::ShowParent{.parent = parent, .child = viewType()});
}

void View::HideViewSoon() { StartRoutine(HideAfterRound()); }

// Closing opens what lies below, which a Renew must not do. Nothing is drawn before.
Routine View::HideAfterRound() {
  co_await EndOfFrame();
  HideView();
}

void View::HideViewSelf() { Tell(ViewMsg::HideSelf{.screen = viewType()}); }

void View::ShowEconomy() { Tell(MoneyTopMsg::ShowMoneyNodes{.money = &std::as_const(moneyTopInfo_)}); }
