#pragma once
#include <stdexcept>
#include <string_view>

#include "base/type_name.h"

// A checked reference to something that may be missing: a config row, an asset, an object of the scene. Using a
// missing one throws, which ends the operation that needed it and nothing else (see "An error ends one operation" in
// docs/architecture.md). Test it first where its absence is expected.
struct MissingReference : std::runtime_error {
  explicit MissingReference(std::string_view type);
};

template <class T>
class Ref {
 public:
  constexpr Ref() = default;
  constexpr Ref(T* target) : target_(target) {}

  explicit operator bool() const { return target_; }
  T* operator->() const { return &**this; }
  T& operator*() const {
    if (!target_) throw MissingReference(TypeName<T>());
    return *target_;
  }
  constexpr T* get() const { return target_; }
  bool operator==(const Ref&) const = default;

 private:
  T* target_ = nullptr;
};
