#pragma once
#include <string>
#include <string_view>
#include <type_traits>

#include "base/owner.h"
#include "base/routine.h"
#include "engine/component_class.h"
#include "engine/object.h"

// What an object does or looks like. Screens, effects, widgets: all are components.
//
//   class Door : public Component {
//    public:
//     float speed = 1;
//     Weak<TextWidget> sign;
//     void Open();
//
//     void OnStart() override;
//     void Describe(Fields& fields) override { fields("speed", speed)("sign", sign); }
//   };
//   REGISTER_COMPONENT(Door, &Door::Open);      // in the source
//
// Described fields are set by templates and copied with the object; registered operations are called by name from
// timed calls, clips, events that a template binds, and state graphs.
class Component : public Owner {
 public:
  virtual ~Component() = default;

  // --- Hooks. An exception in one is logged and ends nothing else.
  virtual void OnCreate() {}     // when the object is first active; not when it is loaded
  virtual void OnEnable() {}     // each time the component begins to take part: active object, enabled component...
  virtual void OnStart() {}      // once, before the first of the four below: after whoever made the object set it up
  virtual void OnFixedStep() {}  // every 0.02 s of game time
  virtual void OnFrame() {}
  virtual void OnAnimate() {}    // after all frame hooks and routines
  virtual void OnLateFrame() {}  // after everything has moved
  virtual void OnDisable() {}    // ...and each time it ends
  virtual void OnDestroy() {}    // only if it was ever created
  virtual void OnTriggerBegin(Object& other) { (void)other; }
  virtual void OnTriggerEnd(Object& other) { (void)other; }

  virtual void Describe(Fields& fields) { (void)fields; }  // derived classes call their base's first

  // --- Where it is
  Object& GetObject() const { return *object_; }
  App& GetApp() const { return object_->GetApp(); }
  template <class T>
  Weak<T> Get() const {
    return object_->Get<T>();
  }
  Weak<Object> Find(std::string_view path) const { return object_->Find(path); }

  // --- Activity
  void SetEnabled(bool enabled);
  bool Running() const { return running_; }  // enabled, and its object active

  // --- Routines. The first part runs at once. All end when the object is deactivated, and none begins again.
  RoutineHandle StartRoutine(Routine routine);
  void StopRoutines() { routines_.Forget(); }

  // --- Timed calls of registered operations, in game time. They go on while the object is inactive, and end with it.
  void CallLater(std::string_view operation, float delay, float interval = 0);  // with an interval: again and again
  void CancelCalls(std::string_view operation = {});                            // none named: all
  bool IsCallPending(std::string_view operation = {}) const;

  // Whether scripts can replace it, besides widgets and what the compiler knows by name.
  virtual bool IsReplaceable(std::string_view operation) const;

  // The operation of that name, empty where there is none.
  Operation FindOperation(std::string_view name);
  const ComponentClass& Class() const { return *class_; }
  void Destroy();  // this component alone; its object stays

 private:
  friend class Object;
  friend class Scenes;

  void Refresh();
  void End();
  void Run(std::string_view hook, void (Component::*method)());

  Object* object_ = nullptr;
  const ComponentClass* class_ = nullptr;
  Owner routines_;  // what its routines live by
  bool enabled_ = true;
  bool created_ = false, running_ = false, started_ = false, over_ = false;
  bool listed_ = false;  // in the lists of the loop
};

// ---------------------------------------------------------------------------------------------------------------------

inline int NewComponentKind() {
  static int count = 0;
  return count++;
}

// The component as a T, or null. Each class remembers the answer, for every frame asks thousands of times, and
// dynamic_cast compares names.
template <class T>
T* ComponentCast(Component* component) {
  if constexpr (std::is_same_v<T, Component>) {
    return component;
  } else if constexpr (std::is_base_of_v<Component, T>) {
    static const size_t kind = size_t(NewComponentKind());
    enum : int8_t { kUnknown, kYes, kNo };
    std::vector<int8_t>& kinds = component->Class().kinds;
    if (kinds.size() <= kind) kinds.resize(kind + 1, kUnknown);
    if (kinds[kind] == kUnknown) kinds[kind] = dynamic_cast<T*>(component) ? kYes : kNo;
    return kinds[kind] == kYes ? static_cast<T*>(component) : nullptr;
  } else {
    return dynamic_cast<T*>(component);
  }
}

template <class T>
T& Object::Add() {
  return static_cast<T&>(Add(ClassOf<T>()));
}

template <class T>
Weak<T> Object::Get() const {
  if (ending_) return {};
  for (const auto& component : components_) {
    if (auto* found = ComponentCast<T>(component.get())) return found;
  }
  return {};
}

template <class T>
T& Object::GetOrAdd() {
  if (Weak<T> found = Get<T>()) return *found;
  return Add<T>();
}

template <class T>
std::vector<T*> Object::GetAll() const {
  std::vector<T*> all;
  for (const auto& component : components_) {
    if (auto* found = ComponentCast<T>(component.get())) all.push_back(found);
  }
  return all;
}

template <class T>
Weak<T> Object::GetInParents() const {
  for (const Object* object = this; object; object = object->parent_) {
    if (Weak<T> found = object->Get<T>()) return found;
  }
  return {};
}

template <class T>
std::vector<T*> Object::GetInChildren(bool inactiveToo) const {
  if (ending_ || !(active_ || inactiveToo)) return {};
  std::vector<T*> all = GetAll<T>();
  for (const auto& child : children_) {
    const std::vector<T*> below = child->GetInChildren<T>(inactiveToo);
    all.insert(all.end(), below.begin(), below.end());
  }
  return all;
}
