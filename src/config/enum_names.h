#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string_view>
#include <type_traits>
#include <utility>

// What all enumerations of config/enums/ share.

// The number of an enumerator, for tables, messages and places in arrays.
template <class E>
requires std::is_enum_v<E>
constexpr std::underlying_type_t<E> Number(E value) { return static_cast<std::underlying_type_t<E>>(value); }

// The members of the enumerations that data refers to by name.
template <class E>
struct NamedMembers;

// The member that data calls `name`, spelled exactly so.
template <class E>
constexpr std::optional<E> EnumByName(std::string_view name) {
  for (const auto& [value, text] : NamedMembers<E>::kList) {
    if (text == name) return value;
  }
  return std::nullopt;
}
