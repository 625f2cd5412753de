#include "engine/fields.h"

#include "engine/app.h"

namespace {
void DescribeObject(Fields& fields, Object& object) {
  fields("anchorMin", object.area.anchorMin)("anchorMax", object.area.anchorMax)("pivot", object.area.pivot);
  fields("position", object.area.position)("size", object.area.size)("depth", object.depth);
  fields("angles", object.angles)("scale", object.scale)("layer", object.layer);
}
}  // namespace

void DescribeFields(Fields& fields, Rect& rect) {
  fields("x", rect.x)("y", rect.y)("width", rect.width)("height", rect.height);
}

void Fields::Read(Object& object, const JsonValue& values) {
  Fields fields(Mode::Read, object);
  fields.in_ = &values;
  DescribeObject(fields, object);
}

JsonValue Fields::Write(Object& object) {
  Fields fields(Mode::Write, object);
  DescribeObject(fields, object);
  return std::move(fields.out_);
}

void Fields::Read(Component& component, const JsonValue& values, Object& root) {
  Fields fields(Mode::Read, root);
  fields.in_ = &values;
  component.Describe(fields);
}

JsonValue Fields::Write(Component& component, Object& root) {
  Fields fields(Mode::Write, root);
  component.Describe(fields);
  return std::move(fields.out_);
}

void Fields::Copy(Component& from, Component& to, Object& fromRoot, Object& toRoot) {
  Fields fields(Mode::Collect, toRoot);
  fields.fromRoot_ = &fromRoot;
  from.Describe(fields);
  fields.mode_ = Mode::Assign;
  to.Describe(fields);
}

bool Fields::Set(Component& component, std::string_view name, const JsonValue& value) {
  JsonValue values;
  values.Set(name, value);
  Fields fields(Mode::Read, component.GetObject());
  fields.in_ = &values;
  component.Describe(fields);
  return fields.found_ > 0;
}

Object* Fields::ReadObject(const JsonValue& path) const {
  return path.IsText() ? root_.Find(path.Text()).get() : nullptr;
}

JsonValue Fields::WriteObject(const Object* object) const {
  if (!object || !object->IsBelow(root_)) return {};
  std::string path;
  for (; object != &root_; object = object->Parent().get()) {
    path = path.empty() ? object->name : object->name + "/" + path;
  }
  return path;
}

Object* Fields::Redirected(Object* object) const {
  if (!object || !object->IsBelow(*fromRoot_)) return object;
  if (object == fromRoot_) return &root_;
  const std::vector<Object*> siblings = object->Parent()->Children();
  const auto place = std::ranges::find(siblings, object) - siblings.begin();
  return Redirected(object->Parent().get())->Children().at(place);
}

Component* Fields::Redirected(Component* component) const {
  if (!component) return nullptr;
  const Object& from = component->GetObject();
  if (!from.IsBelow(*fromRoot_)) return component;
  for (size_t i = 0; i < from.Components().size(); ++i) {
    if (from.Components()[i].get() != component) continue;
    return Redirected(&component->GetObject())->Components()[i].get();
  }
  return nullptr;
}

void Fields::ReadSprite(const JsonValue& key, Sprite& sprite) const {
  sprite = key.Text().empty() ? Sprite{} : root_.GetApp().assets.LoadSprite(key.Text());
}

std::shared_ptr<Asset> Fields::ReadAsset(const JsonValue& path) const {
  return path.Text().empty() ? nullptr : root_.GetApp().assets.Load<Asset>(path.Text());
}

const std::string& Fields::PathOf(const Asset& asset) { return asset.path; }
