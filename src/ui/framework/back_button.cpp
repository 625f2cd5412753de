#include "ui/framework/back_button.h"

#include <algorithm>

#include "config/texts/notice.h"
#include "core/scene_load_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/controls.h"
#include "session/sdk_interface.h"
#include "ui/framework/view.h"

namespace {
// A screen may have more to do than to close when its player leaves.
Weak<Object> WayOutOf(const Object& screen) {
  for (const char* wayOut : {"Info/Panel/close", "Info/Panel/back"}) {
    const Weak<Object> button = screen.Find(wayOut);
    if (button && button->Get<ButtonWidget>()) return button;
  }
  return {};
}

// A screen that opens behind a pop-up waits until that is gone. Boxes lie even above the tutorial.
SortingLayer HeightOf(const UiBackButtonNode& node) {
  const Weak<Canvas> canvas = node.GetObject().GetInParents<Canvas>();
  return node.isGuideNode ? SortingLayer::Guide : canvas ? canvas->layer : SortingLayer::Default;
}
}  // namespace

void UiBackButtonNode::ComeFirst() {
  if (isBaseView || !Running()) return;
  OnDisable();
  OnEnable();
}

void UiBackButtonNode::OnEnable() {
  if (UiBackButtonMgr::Exists()) UiBackButtonMgr::Instance().nodes_.emplace_back(this);
}

void UiBackButtonNode::OnDisable() {
  if (UiBackButtonMgr::Exists()) std::erase(UiBackButtonMgr::Instance().nodes_, Weak(this));
}

void UiBackButtonNode::Describe(Fields& fields) {
  fields("backTargetObj", backTargetObj)("isBaseView", isBaseView)("isGuideNode", isGuideNode);
  fields("canBeClose", canBeClose);
}

REGISTER_COMPONENT(UiBackButtonNode);

UiBackButtonMgr::UiBackButtonMgr(App& app) : app_(app) {
  app.interface.onBack = [this] { Press(); };
}

void UiBackButtonMgr::Press() {
  if (isInWebState) return;
  // A question would outlast the change of scenes, and a fight would begin behind it.
  if (SceneLoadManager::Exists() && SceneLoadManager::Instance().IsLoading()) return;
  std::erase_if(nodes_, [](const auto& node) { return !node; });
  if (nodes_.empty()) return AskToQuit();
  std::ranges::stable_sort(nodes_, {}, [](const auto& node) { return HeightOf(*node); });
  const Weak<UiBackButtonNode> last = nodes_.back();
  if (!last->canBeClose) return;
  if (last->isBaseView) {
    if (!pauseBattle()) AskToQuit();
    return;
  }
  Act(*last);
}

// Distributors have their own way to ask.
void UiBackButtonMgr::AskToQuit() {
  if (SdkInterface::Instance().HasAccountSystem()) return SdkInterface::Instance().QuitGame();
  ScreenManager::Instance().ShowDialog(Lang::Notice::QuitGame.Get(), [this] { app_.Quit(); });
}

void UiBackButtonMgr::Act(UiBackButtonNode& node) {
  app_.interface.Play(kBackSound);
  const Weak<Object> target = node.backTargetObj ? node.backTargetObj : WayOutOf(node.GetObject());
  if (!target) {
    if (const Weak<View> view = node.Get<View>()) view->HideView();
    return;
  }
  const Weak<ButtonWidget> button = target->Get<ButtonWidget>();
  const Weak<ClickListener> listener = target->Get<ClickListener>();
  if (button) button->Press();  // which may end both
  if (listener && listener->onClick) listener->onClick({});
}
