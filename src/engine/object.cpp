#include "engine/object.h"

#include <algorithm>

#include "engine/app.h"
#include "engine/component.h"

namespace {
// Where a fraction of a rectangle lies, from its pivot.
Vec2f FromPivot(Vec2f fraction, Vec2f pivot, Vec2f size) { return (fraction - pivot) * size; }
}  // namespace

Object::Object(App& app, std::string_view name) : name(name), app_(app) {}
Object::~Object() = default;

// ---------------------------------------------------------------------------------------------------------------------
// Place

Vec2f Object::Size() const {
  const Vec2f span = area.anchorMax - area.anchorMin;
  if (span == Vec2f{} || !parent_) return area.size;
  return span * parent_->Size() + area.size;
}

void Object::SetSize(Vec2f size) {
  const Vec2f span = parent_ ? (area.anchorMax - area.anchorMin) * parent_->Size() : Vec2f{};
  area.size = size - span;
}

Rect Object::Rectangle() const {
  const Vec2f size = Size();
  return {-area.pivot.x * size.x, -area.pivot.y * size.y, size.x, size.y};
}

Vec2f Object::AnchorPoint() const {
  if (!parent_) return {};
  const Vec2f anchor = area.anchorMin + (area.anchorMax - area.anchorMin) * area.pivot;
  return FromPivot(anchor, parent_->area.pivot, parent_->Size());
}

Vec3f Object::LocalPosition() const { return {AnchorPoint() + area.position, depth}; }

void Object::SetLocalPosition(Vec3f position) {
  area.position = position.Flat() - AnchorPoint();
  depth = position.z;
}

Placement Object::LocalPlacement() const { return PlacementAt(LocalPosition().Flat()); }

// A half turn about x or y shows the back side: it mirrors the other axis.
Placement Object::PlacementAt(Vec2f position) const {
  constexpr float kRadians = 0.017453292f;
  Placement place = Placement::At(position, angles.z, scale.Flat());
  if (angles.x != 0) place.up = place.up * std::cos(angles.x * kRadians);
  if (angles.y != 0) place.right = place.right * std::cos(angles.y * kRadians);
  return place;
}

Placement Object::WorldPlacement() const {
  return parent_ ? parent_->WorldPlacement() * LocalPlacement() : LocalPlacement();
}

Vec3f Object::Position() const {
  float z = depth;
  for (const Object* object = parent_; object; object = object->parent_) z += object->depth;
  return {WorldPlacement().origin, z};
}

void Object::SetPosition(Vec3f position) {
  Vec3f local = position;
  if (parent_) {
    local = Vec3f(parent_->WorldPlacement().Inverse() * position.Flat(), position.z - parent_->Position().z);
  }
  SetLocalPosition(local);
}

void Object::SetWorldPlacement(const Placement& place, float worldDepth) {
  const Placement inner = parent_ ? parent_->WorldPlacement().Inverse() * place : place;
  const bool mirrored = inner.right.x * inner.up.y < inner.right.y * inner.up.x;
  SetPosition({place.origin, worldDepth});
  angles = {0, 0, inner.Angle()};
  scale = {inner.right.Length(), mirrored ? -inner.up.Length() : inner.up.Length(), scale.z};
}

float Object::Angle() const { return WorldPlacement().Angle(); }

void Object::SetAngle(float degrees) { angles = {0, 0, parent_ ? degrees - parent_->Angle() : degrees}; }

// ---------------------------------------------------------------------------------------------------------------------
// Activity

void Object::SetActive(bool active) {
  activeSelf_ = active;
  Refresh();
}

// Hooks may change the hierarchy and the activity while this runs, so both are asked for anew at every step.
void Object::Refresh() {
  const bool active = activeSelf_ && !ending_ && (parent_ ? parent_->active_ : rooted_);
  if (active == active_) return;
  active_ = active;
  for (size_t i = 0; i < components_.size(); ++i) components_[i]->Refresh();
  for (size_t i = 0; i < children_.size(); ++i) children_[i]->Refresh();
}

// ---------------------------------------------------------------------------------------------------------------------
// Hierarchy

std::vector<std::unique_ptr<Object>>& Object::Siblings() const {
  return parent_ ? parent_->children_ : app_.scenes.roots_;
}

Object& Object::NewChild(std::string_view name) { return app_.scenes.New(name, this); }

std::unique_ptr<Object> Object::Detach() {
  auto& siblings = Siblings();
  const auto place = std::ranges::find(siblings, this, &std::unique_ptr<Object>::get);
  std::unique_ptr<Object> self = std::move(*place);
  siblings.erase(place);
  return self;
}

void Object::SetParent(Object* parent, bool keepWorldPlace) {
  if (parent == parent_ || (parent && parent->IsBelow(*this))) return;
  const Placement world = WorldPlacement();
  const float worldDepth = Position().z;
  std::unique_ptr<Object> self = Detach();
  parent_ = parent;
  Siblings().push_back(std::move(self));
  if (keepWorldPlace) SetWorldPlacement(world, worldDepth);
  Refresh();
}

std::vector<Object*> Object::Children() const {
  std::vector<Object*> living;
  for (const auto& child : children_) {
    if (!child->ending_) living.push_back(child.get());
  }
  return living;
}

Weak<Object> Object::Child(int index) const {
  if (index < 0 || index >= ChildCount() || children_[index]->ending_) return {};
  return children_[index].get();
}

void Object::SetSiblingIndex(int index) {
  auto& siblings = Siblings();
  std::unique_ptr<Object> self = Detach();
  siblings.insert(siblings.begin() + std::clamp(index, 0, int(siblings.size())), std::move(self));
}

Weak<Object> Object::Find(std::string_view path) const {
  if (path.empty()) return ending_ ? nullptr : const_cast<Object*>(this);
  const size_t slash = path.find('/');
  const std::string_view first = path.substr(0, slash);
  for (const auto& child : children_) {
    if (child->ending_ || child->name != first) continue;
    if (slash == path.npos) return child.get();
    if (Weak<Object> found = child->Find(path.substr(slash + 1))) return found;
  }
  return {};
}

Weak<Object> Object::FindDeep(std::string_view wanted) const {
  for (const auto& child : children_) {
    if (child->ending_) continue;
    if (child->name == wanted) return child.get();
    if (Weak<Object> found = child->FindDeep(wanted)) return found;
  }
  return {};
}

std::string Object::Path() const { return parent_ ? parent_->Path() + "/" + name : name; }

bool Object::IsBelow(const Object& ancestor) const {
  for (const Object* object = this; object; object = object->parent_) {
    if (object == &ancestor) return true;
  }
  return false;
}

void Object::KeepAcrossScenes() { kept_ = true; }

// ---------------------------------------------------------------------------------------------------------------------
// Components

Component& Object::Add(const ComponentClass& type) {
  std::unique_ptr<Component> made = type.make();
  Component& component = *made;
  component.object_ = this;
  component.class_ = &type;
  components_.push_back(std::move(made));
  component.Refresh();
  return component;
}

// ---------------------------------------------------------------------------------------------------------------------
// The end

void Object::MarkEnding() {
  if (ending_) return;
  ending_ = true;
  Forget();
  for (const auto& component : components_) component->Forget();
  for (const auto& child : children_) child->MarkEnding();
}

void Object::Destroy() {
  if (ending_) return;
  MarkEnding();
  app_.scenes.ending_.push_back(this);
}

void Object::DestroyNow() {
  if (leaving_) return;  // asked for again by one of its own hooks
  MarkEnding();
  RunEndHooks();
  app_.scenes.ended_.push_back(Detach());
  parent_ = nullptr;
}

void Object::RunEndHooks() {
  leaving_ = true;
  for (size_t i = 0; i < children_.size(); ++i) {
    if (!children_[i]->leaving_) children_[i]->RunEndHooks();
  }
  active_ = false;
  for (size_t i = 0; i < components_.size(); ++i) components_[i]->End();
}

void Object::DestroyChildren() {
  for (const auto& child : children_) child->Destroy();
}
