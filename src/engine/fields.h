#pragma once
#include <algorithm>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "base/json.h"
#include "base/owner.h"
#include "engine/geometry.h"
#include "engine/object.h"

// The fields of a component by name, as Component::Describe lists them. One list serves templates (read and written as
// JSON), copies of live objects, and whoever sets a field by its name.
//
// A field can be a truth value, number, enumeration, text, point, colour, a Weak pointer to an object or component of
// the same tree, a sprite or another asset, a record that lists its own fields, or a vector of these:
//
//   struct Slot { Weak<TextWidget> name; int level; };
//   inline void DescribeFields(Fields& fields, Slot& slot) { fields("name", slot.name)("level", slot.level); }
//
// Enumerations are numbers unless a function EnumNames(E) gives their names.

class Component;
struct Asset;
struct Sprite;
class Fields;
void DescribeFields(Fields& fields, Rect& rect);  // x, y, width, height

class Fields {
 public:
  template <class T>
  Fields& operator()(std::string_view name, T& value);

  // The place and layer of an object.
  static void Read(Object& object, const JsonValue& values);
  static JsonValue Write(Object& object);

  // References are paths from `root`, the outermost object of the tree.
  static void Read(Component& component, const JsonValue& values, Object& root);
  static JsonValue Write(Component& component, Object& root);
  // References into the tree of `fromRoot` lead to the same places below `toRoot`; all others stay.
  static void Copy(Component& from, Component& to, Object& fromRoot, Object& toRoot);
  // Sets one field, references as seen from the component's object. False where there is none of that name.
  static bool Set(Component& component, std::string_view name, const JsonValue& value);

 private:
  enum class Mode { Read, Write, Collect, Assign, Redirect };

  Fields(Mode mode, Object& root) : mode_(mode), root_(root) {}

  template <class T>
  void ReadValue(const JsonValue& json, T& value);
  template <class T>
  JsonValue WriteValue(T& value);
  template <class T>
  void Redirect(T& value);

  Object* ReadObject(const JsonValue& path) const;
  JsonValue WriteObject(const Object* object) const;
  Object* Redirected(Object* object) const;
  Component* Redirected(Component* component) const;
  void ReadSprite(const JsonValue& key, Sprite& sprite) const;  // of a type that isn't known here
  std::shared_ptr<Asset> ReadAsset(const JsonValue& path) const;
  static const std::string& PathOf(const Asset& asset);

  Mode mode_;
  Object& root_;
  Object* fromRoot_ = nullptr;
  const JsonValue* in_ = nullptr;
  JsonValue out_;
  std::vector<void*> from_;  // the fields of the component that is copied, in their order
  size_t next_ = 0;
  int found_ = 0;
};

// ---------------------------------------------------------------------------------------------------------------------

template <class T>
struct FieldTraits {
  static constexpr bool kVector = false, kWeak = false, kAsset = false, kOptional = false;
};
template <class T>
struct FieldTraits<std::vector<T>> : FieldTraits<void> {
  static constexpr bool kVector = true;
};
template <class T>
struct FieldTraits<std::optional<T>> : FieldTraits<void> {
  static constexpr bool kOptional = true;
};
template <class T>
struct FieldTraits<Weak<T>> : FieldTraits<void> {
  static constexpr bool kWeak = true;
  using Target = T;
};
template <class T>
struct FieldTraits<std::shared_ptr<T>> : FieldTraits<void> {
  static constexpr bool kAsset = true;
  using Target = T;
};

template <class T>
Fields& Fields::operator()(std::string_view name, T& value) {
  switch (mode_) {
    case Mode::Read:
      if (const JsonValue& json = (*in_)[name]; !json.IsNull()) {
        ReadValue(json, value);
        ++found_;
      }
      break;
    case Mode::Write:
      out_.Set(name, WriteValue(value));
      break;
    case Mode::Collect:
      from_.push_back(&value);
      break;
    case Mode::Assign:
      value = *static_cast<T*>(from_.at(next_++));
      Redirect(value);
      break;
    case Mode::Redirect:
      Redirect(value);
      break;
  }
  return *this;
}

template <class T>
void Fields::ReadValue(const JsonValue& json, T& value) {
  using Traits = FieldTraits<T>;
  if constexpr (std::is_same_v<T, bool>) {
    value = json.Bool(value);
  } else if constexpr (std::is_enum_v<T>) {
    value = static_cast<T>(json.Int(static_cast<int64_t>(value)));
    if constexpr (requires { EnumNames(value); }) {
      const auto names = EnumNames(value);
      const auto named = std::ranges::find(names, std::string_view(json.Text()));
      if (named != names.end()) value = static_cast<T>(named - names.begin());
    }
  } else if constexpr (std::is_integral_v<T>) {
    value = static_cast<T>(json.Int(value));
  } else if constexpr (std::is_floating_point_v<T>) {
    value = static_cast<T>(json.Number(value));
  } else if constexpr (std::is_same_v<T, std::string>) {
    value = json.Text();
  } else if constexpr (std::is_same_v<T, Vec2f>) {
    value = {float(json[0].Number(value.x)), float(json[1].Number(value.y))};
  } else if constexpr (std::is_same_v<T, Vec3f>) {
    value = {float(json[0].Number(value.x)), float(json[1].Number(value.y)), float(json[2].Number(value.z))};
  } else if constexpr (std::is_same_v<T, Color>) {
    value = Color::Parse(json.Text()).value_or(value);
  } else if constexpr (std::is_same_v<T, Sprite>) {
    ReadSprite(json, value);
  } else if constexpr (Traits::kWeak) {
    Object* object = ReadObject(json);
    if constexpr (std::is_same_v<typename Traits::Target, Object>) {
      value = object;
    } else {
      value = object ? object->template Get<typename Traits::Target>() : T{};
    }
  } else if constexpr (Traits::kAsset) {
    value = std::dynamic_pointer_cast<typename Traits::Target>(ReadAsset(json));
  } else if constexpr (Traits::kOptional) {
    ReadValue(json, value.emplace());
  } else if constexpr (Traits::kVector) {
    value.clear();
    for (const JsonValue& item : json.Items()) ReadValue(item, value.emplace_back());
  } else {
    const JsonValue* outer = std::exchange(in_, &json);
    DescribeFields(*this, value);
    in_ = outer;
  }
}

template <class T>
JsonValue Fields::WriteValue(T& value) {
  using Traits = FieldTraits<T>;
  if constexpr (std::is_enum_v<T>) {
    if constexpr (requires { EnumNames(value); }) return EnumNames(value)[size_t(value)];
    return static_cast<int64_t>(value);
  } else if constexpr (std::is_floating_point_v<T>) {
    return double(value);
  } else if constexpr (std::is_arithmetic_v<T> || std::is_same_v<T, std::string>) {
    return value;
  } else if constexpr (std::is_same_v<T, Vec2f>) {
    return JsonValue::List{double(value.x), double(value.y)};
  } else if constexpr (std::is_same_v<T, Vec3f>) {
    return JsonValue::List{double(value.x), double(value.y), double(value.z)};
  } else if constexpr (std::is_same_v<T, Color>) {
    return value.ToText();
  } else if constexpr (std::is_same_v<T, Sprite>) {
    return value.name;
  } else if constexpr (Traits::kWeak) {
    if constexpr (std::is_same_v<typename Traits::Target, Object>) {
      return WriteObject(value.get());
    } else {
      return WriteObject(value ? &value->GetObject() : nullptr);
    }
  } else if constexpr (Traits::kAsset) {
    return value ? JsonValue(PathOf(*value)) : JsonValue();
  } else if constexpr (Traits::kOptional) {
    return value ? WriteValue(*value) : JsonValue();
  } else if constexpr (Traits::kVector) {
    JsonValue list{JsonValue::List{}};
    for (auto& item : value) list.Add(WriteValue(item));
    return list;
  } else {
    JsonValue outer = std::exchange(out_, JsonValue(JsonValue::Object{}));
    DescribeFields(*this, value);
    return std::exchange(out_, std::move(outer));
  }
}

template <class T>
void Fields::Redirect(T& value) {
  if constexpr (FieldTraits<T>::kWeak) {
    value = static_cast<typename FieldTraits<T>::Target*>(Redirected(value.get()));
  } else if constexpr (FieldTraits<T>::kVector) {
    for (auto& item : value) Redirect(item);
  } else if constexpr (requires { DescribeFields(*this, value); }) {
    const Mode outer = std::exchange(mode_, Mode::Redirect);
    DescribeFields(*this, value);
    mode_ = outer;
  }
}
