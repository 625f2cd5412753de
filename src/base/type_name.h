#pragma once
#include <string_view>

// Names of types and methods as the source spells them, for the log and for whoever finds them by name. They are cut
// from what the compiler calls these functions.

// The last `parts` of a name such as "(anonymous namespace)::Screen::OnChosen".
constexpr std::string_view CutName(std::string_view function, std::string_view start, int parts) {
  function.remove_prefix(function.find(start) + start.size());
  function = function.substr(0, function.find_first_of(";]"));
  auto colon = function.rfind("::");
  while (--parts > 0 && colon != function.npos) colon = function.rfind("::", colon - 1);
  return colon == function.npos ? function : function.substr(colon + 2);
}

// "Screen::OnChosen"
template <auto kMethod>
constexpr std::string_view MethodName() {
  return CutName(__PRETTY_FUNCTION__, "kMethod = &", 2);
}

// "OnChosen"
template <auto kMethod>
constexpr std::string_view ShortMethodName() {
  return CutName(MethodName<kMethod>(), "", 1);
}

// "Screen"
template <class Type>
constexpr std::string_view TypeName() {
  return CutName(__PRETTY_FUNCTION__, "Type = ", 1);
}
