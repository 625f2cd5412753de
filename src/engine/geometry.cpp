#include "engine/geometry.h"

#include <charconv>

std::optional<Color> Color::Parse(std::string_view text) {
  if ((text.size() != 7 && text.size() != 9) || text[0] != '#') return {};
  uint32_t value = 0;
  const char* end = text.data() + text.size();
  if (std::from_chars(text.data() + 1, end, value, 16).ptr != end) return {};
  return text.size() == 7 ? Hex(value) : Hex(value >> 8, float(value & 255) / 255);
}

std::string Color::ToText() const {
  std::string text = "#";
  for (const float channel : {r, g, b, a}) {
    const int value = int(std::clamp(channel, 0.0f, 1.0f) * 255 + 0.5f);
    text += "0123456789abcdef"[value / 16];
    text += "0123456789abcdef"[value % 16];
  }
  return text;
}
