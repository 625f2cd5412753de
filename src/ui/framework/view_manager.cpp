#include "ui/framework/view_manager.h"

#include <algorithm>
#include <utility>

#include "base/guard.h"
#include "base/log.h"
#include "base/messages/guidemsg.h"
#include "base/messages/lobbyviewmsg.h"
#include "base/messages/moneytopmsg.h"
#include "base/messages/viewmsg.h"
#include "config/texts/commontips.h"
#include "config/texts/heroinfo.h"
#include "core/common/screens/equiptipview.h"
#include "core/common/screens/growthabilitytipview.h"
#include "core/common/screens/growthattackscoretipview.h"
#include "core/common/screens/guardianexppopview.h"
#include "core/common/screens/propstipview.h"
#include "core/common/screens/servanttipview.h"
#include "core/scene_load_manager.h"
#include "core/screen_manager.h"
#include "core/u_resources.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "ui/framework/back_button.h"
#include "ui/framework/popup.h"
#include "ui/framework/safe_area.h"
#include "ui/framework/ui_depth.h"
#include "ui/parts/money_bar.h"

namespace {
constexpr std::string_view kViews = "Chinese/UI/View/";

Args ArgumentsFrom(const Args& args, std::size_t place) {
  return args.size() > place ? Args({args.begin() + place, args.end()}) : Args();
}

// They tell of a rise and go by themselves: what lies below them is still in front.
bool PassesBy(ViewType type) {
  return type == Screens::GrowthAbilityTipView::kType || type == Screens::GrowthAttackScoreTipView::kType ||
         type == Screens::GuardianExpPopView::kType;
}

// They don't cover what lies below.
bool IsTip(ViewType type) {
  return type == Screens::PropsTipView::kType || type == Screens::EquipTipView::kType ||
         type == Screens::ServantTipView::kType || PassesBy(type);
}

template <class Function>
void EachDepth(View& view, Function function) {
  for (UiDepth* depth : view.GetObject().GetInChildren<UiDepth>(true)) function(*depth);
}
}  // namespace

// ---------------------------------------------------------------------------------------------------------------------

ViewLoadManager::ViewLoadManager(App& app) : app_(app), cache_(&app.scenes.New("ViewCache")) {
  cache_->SetActive(false);
  cache_->KeepAcrossScenes();
  Kit::wordForNothing = [] { return std::string(Lang::HeroInfo::Nothing); };
}

std::string ViewLoadManager::GetPathByViewType(ViewType type) {
  return std::string(kViews) + std::string(GetScreenInfo(type).templatePath);
}

namespace {
const ComponentClass* ClassOf(const ScreenInfo& info) {
  return info.view.empty() ? nullptr : ComponentClass::Named(info.view);
}
}  // namespace

bool ViewLoadManager::Has(ViewType type) { return ClassOf(GetScreenInfo(type)); }

View* ViewLoadManager::Load(ViewType type) {
  if (View* view = loaded_[type].get()) return view;
  const ScreenInfo& info = GetScreenInfo(type);
  const ComponentClass* view = ClassOf(info);
  if (!view) {
    Log::Error("Load Erro! {0}", info.name);
    return nullptr;
  }
  return (loaded_[type] = Make(info, *view).Get<View>()).get();
}

Object& ViewLoadManager::Make(const ScreenInfo& info, const ComponentClass& view) {
  const std::string path = GetPathByViewType(info.type);
  if (std::dynamic_pointer_cast<Template>(app_.assets.load(path))) {
    Object& made = app_.scenes.Instantiate(path, cache_.get());
    made.SetActive(false);
    if (!made.Get<View>()) made.Add(view);
    return made;
  }
  return BuildScreen(*cache_, info.name, view, info.layer);
}

void ViewLoadManager::CleanCache() {
  for (const auto& [type, view] : std::exchange(loaded_, {})) {
    if (view) view->GetObject().Destroy();
  }
}

// ---------------------------------------------------------------------------------------------------------------------

void ViewManager::Describe(Fields& fields) { fields("isLobby", isLobby); }

void ViewManager::OnCreate() {
  const auto find = [this](std::string_view group, std::string_view name, SortingLayer layer) {
    Weak<Object> root = Find(group);
    if (!root) {
      root = &GetObject().NewChild(group);
      root->GetOrAdd<::Canvas>().layer = layer;
    }
    Weak<Object> canvas = root->Find(name);
    if (!canvas) {
      canvas = &root->NewChild(name);
      canvas->area = Area::Fill();
    }
    return canvas;
  };
  canvases_[static_cast<int>(ViewShowType::Far)] = find("UICanvasObj", "FarCanvas", SortingLayer::UI);
  canvases_[static_cast<int>(ViewShowType::Medium)] = find("UICanvasObj", "MediumCanvas", SortingLayer::UI);
  canvases_[static_cast<int>(ViewShowType::Near)] = find("UICanvasObj", "NearCanvas", SortingLayer::UI);
  canvases_[static_cast<int>(ViewShowType::Pop)] = find("PopCanvasObj", "UIPopCanvas", SortingLayer::PopUI);
  const Weak<Object> top = find("PopCanvasObj", "MoneyCanvas", SortingLayer::PopUI);
  top->GetOrAdd<UiAdaptive>();
  MoneyBar::Add(*top);

  const auto listen = [this](MsgId id, const MessageManager::Listener& listener) {
    subscriptions_.emplace_back(MessageManager::Instance(), id, listener);
  };
  listen(ViewMsg::Show::kId, Bind<&ViewManager::OnShow>(this));
  listen(ViewMsg::Hide::kId, Bind<&ViewManager::OnHide>(this));
  listen(ViewMsg::HideSelf::kId, Bind<&ViewManager::OnHideSelf>(this));
  listen(ViewMsg::ShowChild::kId, Bind<&ViewManager::OnShowChild>(this));
  listen(ViewMsg::ShowParent::kId, Bind<&ViewManager::OnShowParent>(this));
  listen(ViewMsg::HideAllViews::kId, Bind<&ViewManager::HideAllViews>(this));
}

void ViewManager::OnDestroy() { subscriptions_.clear(); }

ViewType ViewManager::currentView() const {
  for (const ViewShowType layer : {ViewShowType::Pop, ViewShowType::Near, ViewShowType::Medium, ViewShowType::Far}) {
    const std::vector<Object*> children = Canvas(layer).Children();
    for (auto child = children.rbegin(); child != children.rend(); ++child) {
      const Weak<View> view = (*child)->Active() ? (*child)->Get<View>() : Weak<View>();
      if (view && !PassesBy(view->viewType())) return view->viewType();
    }
  }
  return kNoScreen;
}

View* ViewManager::GetView(ViewType type) const {
  const auto view =
      std::ranges::find_if(existView_, [type](const auto& each) { return each && each->viewType() == type; });
  return view == existView_.end() ? nullptr : view->get();
}

Weak<Object> ViewManager::CardInFront() const {
  const View* front = GetView(currentView());
  return front && front->backdrop == Backdrop::Card ? front->GetObject().Find("Info/Panel") : Weak<Object>();
}

void ViewManager::ShowBase(const Request& request) {
  View* view = GetView(request.type);
  if (!view) view = ViewLoadManager::Instance().Load(request.type);
  if (!view) return ScreenManager::Instance().ShowTip(Lang::CommonTips::NotAvailable.Get());
  Object& object = view->GetObject();
  object.GetOrAdd<UiBackButtonNode>();
  object.GetOrAdd<UiAdaptive>();
  view->parentViewType = request.parent;
  view->childViewType = request.child;
  if (!GetView(request.type)) existView_.emplace_back(view);
  if (View* front = GetView(currentView()); front != view) view->covered = IsTip(request.type) ? nullptr : front;
  if (view->covered && isLobby) PushDown(*view->covered);

  object.SetParent(&Canvas(view->Info().layer), false);
  object.SetAsLastSibling();
  if (const ComponentClass* logic = request.logic.empty() ? nullptr : ComponentClass::Named(request.logic)) {
    if (const Weak<ViewLogicBase> old = object.Get<ViewLogicBase>()) old->Destroy();
    static_cast<ViewLogicBase&>(object.Add(*logic)).BeginShowLogic();
  }
  EachDepth(*view, [](UiDepth& depth) { depth.SetDepth(); });
  const bool isOpen = object.ActiveSelf();
  if (isOpen && view->covered) view->covered->ShowTitle(false);
  view->ShowTitle(true);
  if (isOpen) {
    object.Get<UiBackButtonNode>()->ComeFirst();
    view->UpdateView(request.args);
  } else {
    object.SetActive(true);
    if (!Guard(view->Info().name, [&] { view->OpenView(request.args); })) {  // half a screen would help nobody
      HideBase(request.type);
      return ScreenManager::Instance().ShowTip(Lang::CommonTips::NotAvailable.Get());
    }
  }
  Renewal::Open(object);
}

// What the covered screen lifted above its canvas goes below what now comes on top of it.
void ViewManager::PushDown(View& covered) {
  const SortingLayer layer = covered.Info().layer == ViewShowType::Pop ? SortingLayer::PopUI : SortingLayer::UI;
  EachDepth(covered, [layer](UiDepth& depth) {
    if (depth.isObserveRule) depth.ResetDepth(layer, 0);
  });
}

void ViewManager::HideBase(ViewType type) {
  View* view = GetView(type);
  if (!view) return;
  const bool wasInFront = currentView() == type;
  view->GetObject().SetActive(false);
  std::erase_if(existView_, [view](const auto& each) { return !each || each.get() == view; });
  const ViewType top = currentView();
  View* uncovered = GetView(top);
  if (uncovered) uncovered->ShowTitle(true);
  if (!isLobby) return;
  if (view->backdrop != Backdrop::Card) ScreenManager::Instance().EndIconTips();  // what was won there
  if (top == kNoScreen) {
    ShowLobbyView();
  } else if (uncovered) {
    uncovered->ShowEconomy();
    EachDepth(*uncovered, [](UiDepth& depth) { depth.SetDepth(); });
    if (wasInFront) uncovered->OnUncovered();
  }
}

void ViewManager::ShowLobbyView() {
  Tell(MoneyTopMsg::ShowMoneyNodes{.money = &kLobbyMoney});
  Tell(GuideMsg::StartLobbyGuideCheck());
  Tell(LobbyViewMsg::ShowLobbyView());
}

void ViewManager::OnShow(const Args& args) {
  const ViewMsg::Show message = args;  // what the screen opens with stands behind
  ShowBase({.type = message.screen, .logic = message.logic, .args = ArgumentsFrom(args, 2)});
}

void ViewManager::OnHide(const ViewMsg::Hide& message) {
  View* view = GetView(message.screen);
  if (view && view->GetObject().Active()) view->HideView();
}

void ViewManager::OnHideSelf(const ViewMsg::HideSelf& message) {
  HideBase(message.screen == kNoScreen ? currentView() : message.screen);
}

void ViewManager::OnShowChild(const Args& args) {
  const ViewMsg::ShowChild message = args;
  ShowBase({.type = message.child, .parent = message.parent, .logic = message.logic, .args = ArgumentsFrom(args, 3)});
  HideBase(message.parent);
}

void ViewManager::OnShowParent(const Args& args) {
  const ViewMsg::ShowParent message = args;
  HideBase(message.child);
  const View* known = GetView(message.parent);
  ShowBase({.type = message.parent,
            .parent = known ? known->parentViewType : kNoScreen,
            .child = message.child,
            .logic = message.logic,
            .args = ArgumentsFrom(args, 3)});
}

void ViewManager::HideAllViews() {
  // None leads back to the screen from which it was opened: that one closes too.
  for (const auto& view : existView_) {
    if (view) view->parentViewType = kNoScreen;
  }
  for (const auto& view : std::vector(existView_)) {
    if (view && view->GetObject().Active()) view->HideView();
  }
  std::erase_if(existView_,
                [](const auto& each) { return !each || !each->GetObject().Active(); });  // one may open another
}

REGISTER_COMPONENT(ViewManager, &ViewManager::HideAllViews);
