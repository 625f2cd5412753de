#pragma once
#include <cstdint>

#include "base/text.h"
#include "engine/ui/widgets.h"

// How long the room server takes to answer somebody, and by the colour what that means.
inline void ShowPing(Text& text, std::int64_t milliseconds) {
  constexpr Color kGood = Color::Hex(0x6fd65c), kFair = Color::Hex(0xffd04f), kBad = Color::Hex(0xff5f5f);
  text->color = milliseconds <= 100 ? kGood : milliseconds <= 200 ? kFair : kBad;
  text.Set(milliseconds > 1000 ? ">1000ms" : Format("{0}ms", milliseconds));
}
