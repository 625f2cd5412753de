#include "engine/component.h"

#include <algorithm>
#include <map>

#include "base/guard.h"
#include "base/replacements.h"
#include "engine/app.h"
#include "engine/ui/widgets.h"

namespace {
std::map<std::string_view, ComponentClass*>& ClassesByName() {
  static std::map<std::string_view, ComponentClass*> classes;
  return classes;
}
}  // namespace

const ComponentClass* ComponentClass::Named(std::string_view name) {
  const auto found = ClassesByName().find(name);
  return found == ClassesByName().end() ? nullptr : found->second;
}

bool ComponentClass::Register(std::vector<NamedOperation> named) {
  operations = std::move(named);
  return ClassesByName().emplace(name, this).second;
}

// ---------------------------------------------------------------------------------------------------------------------

void Component::Run(std::string_view hook, void (Component::*method)()) {
  try {
    if (const auto* replaced = Replacements::Find(class_->name, hook)) {
      (*replaced)(Args(), [&] { (this->*method)(); });
    } else {
      (this->*method)();
    }
  } catch (const std::exception& error) {
    Log::Error("{0}.{1} of {2} failed: {3}", class_->name, hook, object_->Path(), error.what());
  }
}

void Component::Refresh() {
  const bool active = object_->active_ && !over_;
  if (!active) routines_.Forget();
  if (active && !created_) {
    created_ = true;
    Run("OnCreate", &Component::OnCreate);
  }
  const bool running = object_->active_ && enabled_ && !over_;  // OnCreate may have changed that
  if (running == running_) return;
  running_ = running;
  if (running) {
    GetApp().scenes.Enlist(*this);
    Run("OnEnable", &Component::OnEnable);
  } else {
    Run("OnDisable", &Component::OnDisable);
  }
}

void Component::End() {
  if (over_) return;
  over_ = true;
  Refresh();
  if (created_) Run("OnDestroy", &Component::OnDestroy);
  Forget();
}

void Component::SetEnabled(bool enabled) {
  enabled_ = enabled;
  Refresh();
}

void Component::Destroy() {
  auto& siblings = object_->components_;
  const auto place = std::ranges::find(siblings, this, &std::unique_ptr<Component>::get);
  if (over_ || place == siblings.end()) return;
  Forget();
  End();
  // The hooks may have changed the list.
  const auto now = std::ranges::find(siblings, this, &std::unique_ptr<Component>::get);
  GetApp().scenes.endedComponents_.push_back(std::move(*now));
  siblings.erase(now);
}

RoutineHandle Component::StartRoutine(Routine routine) {
  if (!object_->active_) {
    Log::Warning("{0} starts no routine while {1} is inactive", class_->name, object_->Path());
    return {};
  }
  return GetApp().routines.Start(routines_, std::move(routine));
}

Operation Component::FindOperation(std::string_view name) {
  for (const auto& operation : class_->operations) {
    if (operation.name == name) return operation.bind(*this);
  }
  for (const auto& [className, other] : ClassesByName()) {
    if (!other->fits(*this)) continue;
    for (const auto& operation : other->operations) {
      if (operation.name == name) return operation.bind(*this);
    }
  }
  return {};
}

bool Component::IsReplaceable(std::string_view operation) const {
  constexpr std::string_view kHooks[] = {"OnCreate", "OnEnable", "OnStart", "OnDisable", "OnDestroy"};
  return std::ranges::find(kHooks, operation) != std::end(kHooks);
}

// Only a component knows its widgets and messages, so one is made. That can't be done for a class that others derive
// from: there any name passes.
bool HasOperation(std::string_view name) {
  const std::string_view owner = name.substr(0, name.find('.'));
  const std::string_view operation = name.substr(std::min(owner.size() + 1, name.size()));
  if (operation.empty()) return false;
  if (Replacements::IsKnown(owner, operation)) return true;
  const ComponentClass::Known* type = ComponentClass::Known::first;
  while (type && type->name != owner) type = type->next;
  if (!type) return Replacements::IsKnown(owner, {});
  const std::unique_ptr<Component> made = type->get().make();
  if (made->IsReplaceable(operation)) return true;
  const auto* widgets = dynamic_cast<const Widgets*>(&*made);
  return widgets && std::ranges::count(widgets->DeclaredWidgets(), operation, &Widget::Name) != 0;
}

void Component::CallLater(std::string_view operation, float delay, float interval) {
  if (!FindOperation(operation)) {
    Log::Error("{0} has no operation {1} to call", class_->name, operation);
    return;
  }
  GetApp().scenes.calls_.push_back({this, std::string(operation), delay, interval});
}

void Component::CancelCalls(std::string_view operation) {
  for (auto& call : GetApp().scenes.calls_) {
    if (call.component.get() == this && (operation.empty() || call.operation == operation)) call.component = {};
  }
}

bool Component::IsCallPending(std::string_view operation) const {
  return std::ranges::any_of(GetApp().scenes.calls_, [&](const auto& call) {
    return call.component.get() == this && (operation.empty() || call.operation == operation);
  });
}
