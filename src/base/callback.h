#pragma once
#include <array>
#include <concepts>
#include <functional>
#include <string_view>
#include <type_traits>
#include <utility>

#include "base/owner.h"
#include "base/replacements.h"
#include "base/type_name.h"

// An operation of an object, to be called later:
//
//   Callback<int> callback = Bind<&Screen::OnChosen>(this);
//   callback(5);
//
// Callbacks are equal when they name the same method of the same object, so a list gives one up for a freshly made
// equal one. A callback whose object is gone does nothing. Making, copying and calling one allocates nothing.

// What Bind gives: it turns into a Callback of whatever parameters the method can take. A method without parameters
// fits every callback.
template <auto kMethod, class Object>
struct Bound {
  Object* object;
  const WeakLink& life;
};

template <class Method>
struct MethodOf;
template <class Class, class Signature>
struct MethodOf<Signature Class::*> {
  using Object = Class;
};

// The object must be an Owner...
template <auto kMethod, std::derived_from<Owner> T>
auto Bind(T* object) {
  return Bound<kMethod, typename MethodOf<decltype(kMethod)>::Object>{object, object->Life()};
}
// ...or `life` one that ends no later: a member of the object, or what holds it.
template <auto kMethod, class T>
auto Bind(T* object, const Owner& life) {
  return Bound<kMethod, typename MethodOf<decltype(kMethod)>::Object>{object, life.Life()};
}

// By which scripts can replace the method.
template <auto kMethod>
inline const Replacements::Known kKnownMethod{
    MethodName<kMethod>().substr(0, MethodName<kMethod>().size() - ShortMethodName<kMethod>().size() - 2),
    ShortMethodName<kMethod>()};

template <class... Parameters>
class Callback {
 public:
  Callback() = default;
  template <auto kMethod, class Object>
  Callback(const Bound<kMethod, Object>& bound)
      : object_(bound.life, bound.object), operation_(&kOperation<kMethod, Object>) {}

  // False when it holds nothing or its object is gone.
  explicit operator bool() const { return object_.get(); }

  // The callback itself may be destroyed by what it calls.
  void operator()(Parameters... parameters) const {
    void* object = object_.get();
    if (!object) return;
    if (const auto* replaced = Replacements::Find(operation_->known)) {
      const auto original = [&, life = object_, call = operation_->call] {
        if (life.get()) call(life.get(), std::forward<Parameters>(parameters)...);
      };
      CallReplaced(*replaced, original, parameters...);
    } else {
      operation_->call(object, std::forward<Parameters>(parameters)...);
    }
  }

  // "Class::Method", for the log.
  std::string_view Name() const { return operation_ ? operation_->name : "none"; }

  bool operator==(const Callback& other) const {
    return object_.get() == other.object_.get() && operation_ == other.operation_;
  }

 private:
  struct Operation {
    void (*call)(void*, Parameters...);
    std::string_view name;
    const Replacements::Known& known;
  };

  static void CallReplaced(const Replacements::Operation& replaced, const std::function<void()>& original,
                           const std::remove_cvref_t<Parameters>&... parameters) {
    if constexpr ((sizeof...(Parameters) == 1) && (std::is_same_v<Parameters, const Args&> && ...)) {
      replaced(parameters..., original);
    } else {
      const std::array<Boxed, sizeof...(Parameters)> boxed{Box(parameters)...};
      replaced(Args(boxed), original);
    }
  }
  template <class Value>
  static Boxed Box(const Value& value) {
    if constexpr (std::is_constructible_v<Boxed, const Value&>) return Boxed(value);
    return Boxed();
  }

  template <auto kMethod, class Object>
  static void Call(void* object, Parameters... parameters) {
    if constexpr (std::is_invocable_v<decltype(kMethod), Object&, Parameters...>) {
      (static_cast<Object*>(object)->*kMethod)(std::forward<Parameters>(parameters)...);
    } else {
      (static_cast<Object*>(object)->*kMethod)();
    }
  }

  // One for each method: its address tells methods apart.
  template <auto kMethod, class Object>
  static constexpr Operation kOperation{&Call<kMethod, Object>, MethodName<kMethod>(), kKnownMethod<kMethod>};

  WeakPointer object_;
  const Operation* operation_ = nullptr;
};
