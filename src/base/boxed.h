#pragma once
#include <array>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <utility>
#include <variant>

#include "base/fixed.h"
#include "base/ref.h"
#include "base/type_name.h"

// One argument of a message: a truth value, a whole number, a fraction, a text, or a pointer to an object.
// It owns nothing: texts and objects are the sender's, and last as long as the delivery. A listener that keeps one
// copies it. Reading an argument as another kind than was sent throws.
class Boxed {
 public:
  constexpr Boxed() = default;
  constexpr Boxed(std::nullptr_t) {}
  constexpr Boxed(bool value) : value_(value) {}
  constexpr Boxed(std::integral auto value) : value_(static_cast<std::int64_t>(value)) {}
  template <class E>
  requires std::is_enum_v<E>
  constexpr Boxed(E value) : value_(static_cast<std::int64_t>(value)) {}
  constexpr Boxed(std::floating_point auto value) : value_(static_cast<float>(value)) {}
  constexpr Boxed(Fixed value) : value_(value) {}
  constexpr Boxed(std::string_view text) : value_(text) {}
  constexpr Boxed(const char* text) : value_(std::string_view(text)) {}
  Boxed(const std::string& text) : value_(std::string_view(text)) {}
  template <class T>
  requires std::is_class_v<T>
  constexpr Boxed(T* object) {
    if (object) value_ = Object{object, &kType<std::remove_const_t<T>>, std::is_const_v<T>};
  }
  template <class T>
  constexpr Boxed(Ref<T> object) : Boxed(object.get()) {}

  // As<int>(), As<HpBarType>(), As<float>(), As<std::string_view>(), As<Hero*>()...
  // A pointer is read as the class that it was sent as; an argument without a value is a null pointer. Data has numbers
  // for truth values, and guides have texts for numbers.
  template <class T>
  T As() const {
    if constexpr (std::is_pointer_v<T>) {
      return AsObject<std::remove_pointer_t<T>>();
    } else if constexpr (std::is_enum_v<T>) {
      return static_cast<T>(Whole());
    } else if constexpr (std::same_as<T, bool>) {
      return Whole() != 0;
    } else if constexpr (std::integral<T>) {
      const std::int64_t value = Whole();
      if (!std::in_range<T>(value)) Refuse();
      return static_cast<T>(value);
    } else if constexpr (std::same_as<T, std::string>) {
      return std::string(Get<std::string_view>());
    } else {
      return Get<T>();
    }
  }

  // Whether it is a bool, std::int64_t, float, Fixed or std::string_view.
  template <class T>
  constexpr bool Is() const {
    return std::holds_alternative<T>(value_);
  }
  constexpr bool Empty() const { return std::holds_alternative<std::monostate>(value_); }

 private:
  struct Object {
    const void* pointer;
    const char* type;
    bool constant;
  };
  template <class T>
  static constexpr char kType = 0;  // its address stands for the class

  [[noreturn]] static void Refuse() { throw std::invalid_argument("an argument of a message is of another kind"); }

  std::int64_t Whole() const;
  template <class T>
  constexpr T Get() const {
    const T* value = std::get_if<T>(&value_);
    if (!value) Refuse();
    return *value;
  }

  template <class T>
  T* AsObject() const {
    if (Empty()) return nullptr;
    const auto object = Get<Object>();
    if (object.type != &kType<std::remove_const_t<T>> || (object.constant && !std::is_const_v<T>)) Refuse();
    return static_cast<T*>(const_cast<void*>(object.pointer));
  }

  std::variant<std::monostate, bool, std::int64_t, float, Fixed, std::string_view, Object> value_;
};

// The structs of messages and screens, generated from their lists, tell what their fields are.
template <class T>
concept HasFields = requires(T& value) {
  T::FieldsOf(value);
};

// The arguments of a message, by position. Asking for one that was not sent throws.
class Args {
 public:
  constexpr Args() = default;
  constexpr Args(std::span<const Boxed> values) : values_(values) {}

  const Boxed& operator[](std::size_t place) const {
    if (place >= values_.size()) throw std::out_of_range("a message came with fewer arguments");
    return values_[place];
  }
  std::size_t size() const { return values_.size(); }
  bool empty() const { return values_.empty(); }
  auto begin() const { return values_.begin(); }
  auto end() const { return values_.end(); }

  // They turn into the struct of their message or screen: const GlobalMsg::AdOver ad = args. A field keeps its default
  // where nothing was sent for it; what doesn't fit throws.
  template <HasFields Struct>
  operator Struct() const {
    Struct read;
    std::size_t place = 0;
    std::apply([&](auto&... fields) { (Read(fields, place++, TypeName<Struct>()), ...); }, Struct::FieldsOf(read));
    return read;
  }

 private:
  template <class Field>
  void Read(Field& field, std::size_t place, std::string_view owner) const {
    if (place >= values_.size() || values_[place].Empty()) return;
    try {
      if constexpr (requires { field.get(); }) {
        field = values_[place].template As<decltype(field.get())>();
      } else {
        field = values_[place].template As<Field>();
      }
    } catch (const std::invalid_argument&) {
      Refuse(owner, place);
    }
  }
  [[noreturn]] static void Refuse(std::string_view owner, std::size_t place);

  std::span<const Boxed> values_;
};
