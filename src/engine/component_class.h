#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/boxed.h"
#include "base/callback.h"
#include "base/type_name.h"
#include "engine/fields.h"

// What the engine knows about a class of components: how one is made, which hooks of the loop it wants, and its
// operations by name. ClassOf<T>() is there for every class; REGISTER_COMPONENT lets data name the class, too.

class Component;

// An operation of a component, bound to it. A method may take the arguments or none.
using Operation = Callback<const Args&>;

struct ComponentClass {
  struct NamedOperation {
    std::string_view name;
    Operation (*bind)(Component&);
  };

  std::string name;
  std::unique_ptr<Component> (*make)();
  bool (*fits)(const Component&);  // of this class or derived from it
  bool onFixedStep, onFrame, onAnimate, onLateFrame;
  std::vector<NamedOperation> operations;
  mutable std::vector<int8_t> kinds{};  // see ComponentCast

  static const ComponentClass* Named(std::string_view name);  // null where none is registered

  // Each class that the client uses, registered or not.
  struct Known {
    Known(std::string_view name, ComponentClass& (*get)()) : name(name), get(get) {}
    std::string_view name;
    ComponentClass& (*get)();
    const Known* next = std::exchange(first, this);
    inline static const Known* first = nullptr;
  };

  bool Register(std::vector<NamedOperation> named);
};

// Whether a class has its own version of a hook. One that it keeps private can't be looked at, so it is its own.
#define COMPONENT_OVERRIDES(T, hook) (!requires { requires std::is_same_v<decltype(&T::hook), void (Component::*)()>; })

template <class T>
ComponentClass& ClassOf();
template <class T>
inline const ComponentClass::Known kKnownClass{TypeName<T>(), &ClassOf<T>};

template <class T>
ComponentClass& ClassOf() {
  (void)&kKnownClass<T>;  // it may not be there yet: classes enter themselves before the program begins
  static ComponentClass type{.name = std::string(TypeName<T>()),
                             .make = []() -> std::unique_ptr<Component> { return std::make_unique<T>(); },
                             .fits = [](const Component& c) { return dynamic_cast<const T*>(&c) != nullptr; },
                             .onFixedStep = COMPONENT_OVERRIDES(T, OnFixedStep),
                             .onFrame = COMPONENT_OVERRIDES(T, OnFrame),
                             .onAnimate = COMPONENT_OVERRIDES(T, OnAnimate),
                             .onLateFrame = COMPONENT_OVERRIDES(T, OnLateFrame),
                             .operations = {}};
  return type;
}

// Whether there is something for scripts to replace under a name such as "LoginView.start"; see base/replacements.h.
bool HasOperation(std::string_view name);

template <auto kMethod>
Operation BindOperation(Component& component) {
  return Bind<kMethod>(&static_cast<typename MethodOf<decltype(kMethod)>::Object&>(component));
}

template <auto... kMethods>
std::vector<ComponentClass::NamedOperation> Operations() {
  return {{ShortMethodName<kMethods>(), &BindOperation<kMethods>}...};
}

// REGISTER_COMPONENT(Door, &Door::Open, &Door::Close); in the source, outside of any function
#define REGISTER_COMPONENT(Type, ...) \
  [[maybe_unused]] static const bool registered##Type = ClassOf<Type>().Register(Operations<__VA_ARGS__>())
