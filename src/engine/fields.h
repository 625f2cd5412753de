#pragma once
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "base/json.h"
#include "base/owner.h"
#include "engine/geometry.h"

// The fields of a component by name, as Component::Describe lists them. One list serves templates (read and written as
// JSON), copies of live objects, and whoever sets a field by its name.
//
// A field can be a truth value, number, enumeration, text, point, colour, a Weak pointer to an object or component of
// the same tree, an asset, a record with a Describe of its own, or a vector of these.

class App;
class Component;
class Object;

class Fields {
 public:
  template <class T>
  Fields& operator()(std::string_view name, T& value);

  // `root`: the outermost object of the tree; references are written as paths from it.
  static void Read(Component& component, const JsonValue& values, Object& root);
  static JsonValue Write(Component& component, Object& root);
  // Gives `to` the values of `from`. References into the tree of `fromRoot` lead to the same places below `toRoot`.
  static void Copy(Component& from, Component& to, Object& fromRoot, Object& toRoot);
  // False where there is no such field.
  static bool Set(Component& component, std::string_view name, const JsonValue& value);

 private:
  enum class Mode { Read, Write, Collect, Assign };

  explicit Fields(Mode mode) : mode_(mode) {}

  template <class T>
  void ReadValue(const JsonValue& json, T& value);
  template <class T>
  JsonValue WriteValue(T& value);
  template <class T>
  void Redirect(T& value);

  Object* ReadObject(const JsonValue& json) const;
  Component* ReadComponent(const JsonValue& json, bool (*fits)(Component&)) const;
  JsonValue WriteObject(const Object* object) const;
  Object* Redirected(Object* object) const;
  Component* Redirected(Component* component) const;

  Mode mode_;
  const JsonValue* in_ = nullptr;
  JsonValue out_;
  std::vector<void*> from_;  // the fields of the component that is copied, in their order
  size_t next_ = 0;
  bool found_ = false;
  Object* fromRoot_ = nullptr;
  Object* root_ = nullptr;
};
