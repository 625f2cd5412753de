#pragma once
#include <algorithm>
#include <string_view>

#include "base/text.h"

// Whether a text that somebody looks for stands in another one, whatever the case of the letters A to Z.
inline bool HasInAnyCase(std::string_view text, std::string_view part) {
  const auto isSame = [](char a, char b) { return SameInAnyCase({&a, 1}, {&b, 1}); };
  return part.empty() || std::search(text.begin(), text.end(), part.begin(), part.end(), isSame) != text.end();
}
