#include "engine/scene.h"

#include <algorithm>

#include "base/guard.h"
#include "engine/app.h"

Scenes::~Scenes() { Clear(); }

void Scenes::Clear() {
  while (!roots_.empty()) roots_.back()->DestroyNow();
  ended_.clear();
}

// ---------------------------------------------------------------------------------------------------------------------
// Change of scene

void Scenes::Load(std::string name) {
  for (size_t i = 0; i < roots_.size();) {
    if (roots_[i]->kept_) {
      ++i;
    } else {
      roots_[i]->DestroyNow();
    }
  }
  current_ = std::move(name);
  const std::string path = "Common/Scene/" + current_;
  const auto scene = std::dynamic_pointer_cast<Template>(app_.assets.load(path));
  if (!scene) return;
  for (const JsonValue& node : scene->tree["children"].Items()) InstantiateTree(node);
}

Weak<Scenes::Loading> Scenes::LoadInBackground(std::string name) {
  loading_ = std::make_unique<Loading>();
  loading_->scene = std::move(name);
  return loading_.get();
}

// ---------------------------------------------------------------------------------------------------------------------
// New objects

Object& Scenes::New(std::string_view name, Object* parent) {
  return Attach(std::make_unique<Object>(app_, name), parent, false);
}

Object& Scenes::Instantiate(std::string_view path, Object* parent, bool keepWorldPlace) {
  const auto found = app_.assets.Load<Template>(path);
  return found ? InstantiateTree(found->tree, parent, keepWorldPlace) : New(AssetName(path), parent);
}

Object& Scenes::InstantiateTree(const JsonValue& tree, Object* parent, bool keepWorldPlace) {
  std::unique_ptr<Object> root = Build(tree);
  ReadFields(tree, *root, *root);
  return Attach(std::move(root), parent, keepWorldPlace);
}

Object& Scenes::Copy(Object& live, Object* parent, bool keepWorldPlace) {
  std::unique_ptr<Object> root = CopyTree(live);
  const std::vector<Component*> from = live.GetInChildren<Component>(true);
  const std::vector<Component*> to = root->GetInChildren<Component>(true);
  for (size_t i = 0; i < from.size(); ++i) Fields::Copy(*from[i], *to[i], live, *root);
  return Attach(std::move(root), parent, keepWorldPlace);
}

Object& Scenes::Attach(std::unique_ptr<Object> object, Object* parent, bool keepWorldPlace) {
  Object& attached = *object;
  const Placement world = attached.WorldPlacement();
  attached.parent_ = parent;
  attached.rooted_ = true;
  attached.Siblings().push_back(std::move(object));
  if (keepWorldPlace) attached.SetWorldPlacement(world, attached.depth);
  attached.Refresh();
  return attached;
}

std::unique_ptr<Object> Scenes::Build(const JsonValue& node) {
  auto object = std::make_unique<Object>(app_, node["name"].Text());
  object->activeSelf_ = node["active"].Bool(true);
  for (const JsonValue& component : node["components"].Items()) {
    const ComponentClass* type = ComponentClass::Named(component["class"].Text());
    if (type) {
      object->Add(*type).enabled_ = component["enabled"].Bool(true);
    } else {
      Log::Error("{0} needs a component {1}, which there is none", object->name, component["class"].Text());
    }
  }
  for (const JsonValue& child : node["children"].Items()) {
    std::unique_ptr<Object> built = Build(child);
    built->parent_ = object.get();
    built->rooted_ = true;
    object->children_.push_back(std::move(built));
  }
  return object;
}

// In a second pass, because fields may name any object of the tree.
void Scenes::ReadFields(const JsonValue& node, Object& object, Object& root) {
  Fields::Read(object, node);
  size_t next = 0;
  for (const JsonValue& component : node["components"].Items()) {
    if (!ComponentClass::Named(component["class"].Text())) continue;
    Fields::Read(*object.components_[next++], component, root);
  }
  for (size_t i = 0; i < object.children_.size(); ++i) ReadFields(node["children"][i], *object.children_[i], root);
}

JsonValue Scenes::Write(Object& object) { return Write(object, object); }

JsonValue Scenes::Write(Object& object, Object& root) {
  JsonValue node = Fields::Write(object);
  node.Set("name", object.name);
  if (!object.activeSelf_) node.Set("active", false);
  JsonValue components{JsonValue::List{}}, children{JsonValue::List{}};
  for (const auto& component : object.components_) {
    JsonValue fields = Fields::Write(*component, root);
    fields.Set("class", component->class_->name);
    if (!component->enabled_) fields.Set("enabled", false);
    components.Add(std::move(fields));
  }
  if (!components.Items().empty()) node.Set("components", std::move(components));
  for (Object* child : object.Children()) children.Add(Write(*child, root));
  if (!children.Items().empty()) node.Set("children", std::move(children));
  return node;
}

std::unique_ptr<Object> Scenes::CopyTree(const Object& from) {
  auto copy = std::make_unique<Object>(app_, from.name);
  copy->layer = from.layer;
  copy->area = from.area;
  copy->depth = from.depth;
  copy->angles = from.angles;
  copy->scale = from.scale;
  copy->activeSelf_ = from.activeSelf_;
  for (const auto& component : from.components_) copy->Add(*component->class_).enabled_ = component->enabled_;
  for (const Object* child : from.Children()) {
    std::unique_ptr<Object> inner = CopyTree(*child);
    inner->parent_ = copy.get();
    inner->rooted_ = true;
    copy->children_.push_back(std::move(inner));
  }
  return copy;
}

// ---------------------------------------------------------------------------------------------------------------------
// Search

namespace {
void Collect(Object& object, std::vector<Weak<Object>>& all) {
  all.push_back(&object);
  for (Object* child : object.Children()) Collect(*child, all);
}
}  // namespace

Weak<Object> Scenes::Find(std::string_view path) const {
  const size_t slash = path.find('/');
  for (const auto& root : roots_) {
    if (!root->active_ || root->name != path.substr(0, slash)) continue;
    const Weak<Object> found = root->Find(slash == path.npos ? std::string_view() : path.substr(slash + 1));
    if (found && found->Active()) return found;
  }
  return {};
}

std::vector<Weak<Object>> Scenes::All() const {
  std::vector<Weak<Object>> all;
  for (const auto& root : roots_) {
    if (!root->ending_) Collect(*root, all);
  }
  return all;
}

// ---------------------------------------------------------------------------------------------------------------------
// The loop

void Scenes::Enlist(Component& component) {
  if (!component.started_) starting_.push_back(&component);
  if (component.listed_) return;
  component.listed_ = true;
  if (component.class_->onFixedStep) fixed_.push_back(&component);
  if (component.class_->onFrame) frame_.push_back(&component);
  if (component.class_->onAnimate) animated_.push_back(&component);
  if (component.class_->onLateFrame) late_.push_back(&component);
}

// What starts may bring others to start: they follow in the same pass.
void Scenes::RunStarts() {
  for (size_t i = 0; i < starting_.size(); ++i) {
    Component& component = *starting_[i];
    if (component.started_ || !component.running_ || component.object_->ending_) continue;
    component.started_ = true;
    component.Run("OnStart", &Component::OnStart);
  }
  starting_.clear();
}

// A component that joins during a pass has its first turn in the next one, after its start.
void Scenes::RunHooks(std::vector<Component*>& list, std::string_view name, void (Component::*hook)()) {
  const size_t count = list.size();
  for (size_t i = 0; i < count; ++i) {
    Component& component = *list[i];
    if (component.running_ && component.started_ && !component.object_->ending_) component.Run(name, hook);
  }
}

void Scenes::RunCalls(float seconds) {
  const size_t count = calls_.size();
  for (size_t i = 0; i < count; ++i) {
    calls_[i].left -= seconds;
    // A call may be cancelled, or the list grow, by what is called.
    while (calls_[i].component && calls_[i].left <= 0) {
      const Operation operation = calls_[i].component->FindOperation(calls_[i].operation);
      if (calls_[i].interval > 0) {
        calls_[i].left += calls_[i].interval;
      } else {
        calls_[i].component = {};
      }
      Guard(operation.Name(), [&] { operation(Args()); });
    }
  }
  std::erase_if(calls_, [](const TimedCall& call) { return !call.component; });
}

void Scenes::FinishEnds() {
  for (size_t i = 0; i < ending_.size(); ++i) {
    Object* object = ending_[i];
    if (object->leaving_) continue;
    object->RunEndHooks();
    ended_.push_back(object->Detach());
  }
  ending_.clear();

  for (auto* list : {&fixed_, &frame_, &animated_, &late_}) {
    std::erase_if(*list, [](Component* component) {
      if (!component->running_) component->listed_ = false;
      return !component->running_;
    });
  }
  std::erase_if(starting_, [](const Component* component) { return !component->running_; });
  endedComponents_.clear();
  ended_.clear();

  if (loading_ && !loading_->done) {
    Load(loading_->scene);
    loading_->done = true;
  }
}
