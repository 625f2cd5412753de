/*
 * Walks once through a text and gives each character the size, colour, weight and link that hold
 * where it stands. At each step the reader first tries the front of what is left as a tag. Tags
 * holds what is open and answers whether it understood; a tag that it refuses is read on as plain
 * characters.
 */
#include "engine/draw/rich_text.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "base/text.h"

namespace {
// Red is what the player lacks: pure, it couldn't be read on the dark cards.
constexpr std::pair<std::string_view, uint32_t> kColors[] = {
    {"black", 0x000000}, {"blue", 0x0000ff},  {"brown", 0xa52a2a}, {"cyan", 0x00ffff},   {"green", 0x008000},
    {"grey", 0x808080},  {"gray", 0x808080},  {"lime", 0x00ff00},  {"orange", 0xffa500}, {"purple", 0x800080},
    {"red", 0xff6b73},   {"white", 0xffffff}, {"yellow", 0xffff00}};

std::optional<Color> ReadColor(std::string_view text) {
  for (const auto& [name, rgb] : kColors)
    if (name == text) return Color::Hex(rgb);
  if (!text.starts_with('#') || (text.size() != 7 && text.size() != 9)) return {};
  uint32_t value = 0;
  // Both checks are needed: of #12345g the first five digits would be read without an error, only
  // short of the end.
  auto [end, error] = std::from_chars(text.data() + 1, text.data() + text.size(), value, 16);
  if (error != std::errc() || end != text.data() + text.size()) return {};
  // The last two of eight digits are the alpha: #ff000080 is ff0000 with 128 / 255, about 0.5.
  return text.size() == 7 ? Color::Hex(value) : Color::Hex(value >> 8, float(value & 255) / 255);
}

// What the tags that are open at a place say.
struct Tags {
  std::vector<Color> colors;
  std::vector<float> sizes;
  // A depth, so that closing the inner of two leaves the text bold.
  int bold = 0;
  // Index into the caller's list, which may hold links of earlier texts; -1 outside of any.
  int link = -1;

  bool Open(std::string_view name, std::string_view value, std::vector<TextLink>& links) {
    if (value.size() >= 2 && value.front() == '"' && value.back() == '"') value = value.substr(1, value.size() - 2);
    if (name == "color") {
      std::optional<Color> color = ReadColor(value);
      if (color) colors.push_back(*color);
      return color.has_value();
    }
    if (name == "size") {
      float size = 0;
      // What can't be read leaves the 0 and is refused below. Letters after the number don't
      // matter: 12px is 12.
      std::from_chars(value.data(), value.data() + value.size(), size);
      if (size > 0) sizes.push_back(std::min(size, 1000.0f));
      return size > 0;
    }
    if (name == "b") return ++bold;
    if (name != "link") return false;
    link = int(links.size());
    links.push_back({std::string(value), "", {}});
    return true;
  }

  // False where nothing of that name is open, so that a stray closing tag stays in the text.
  bool Close(std::string_view name) {
    if (name == "color" && !colors.empty()) return colors.pop_back(), true;
    if (name == "size" && !sizes.empty()) return sizes.pop_back(), true;
    if (name == "b" && bold) return bold--, true;
    if (name == "link" && link >= 0) return link = -1, true;
    return false;
  }
};

// The tag at the start of the text, without its brackets.
std::string_view TagAt(std::string_view text) {
  // Another opening bracket or a line's end before the closing one means that this was no tag, but
  // perhaps a "less than".
  size_t end = text.starts_with('<') ? text.find_first_of("<>\n", 1) : text.npos;
  return end != text.npos && text[end] == '>' ? text.substr(1, end - 1) : std::string_view();
}

}  // namespace

std::vector<Letter> ReadRichText(std::string_view text, const TextStyle& style, std::vector<TextLink>& links) {
  std::vector<Letter> letters;
  letters.reserve(text.size());
  Tags tags;
  while (!text.empty()) {
    if (std::string_view tag = style.rich ? TagAt(text) : std::string_view(); !tag.empty()) {
      size_t equals = std::min(tag.find('='), tag.size());
      // The inner min is for tags without a value: for b, equals is 1, and substr(2) would throw
      // where substr(1) is empty.
      bool known = tag[0] == '/'
                       ? tags.Close(tag.substr(1))
                       : tags.Open(tag.substr(0, equals), tag.substr(std::min(equals + 1, tag.size())), links);
      if (known) {
        text.remove_prefix(tag.size() + 2);
        continue;
      }
    }
    // NextCharacter() moves text on, so the difference to rest is the bytes of this one character,
    // which the link's text takes over unchanged.
    std::string_view rest = text;
    char32_t character = NextCharacter(text);
    if (character == '\r') continue;
    Letter letter{.character = character, .size = tags.sizes.empty() ? style.size : tags.sizes.back()};
    letter.link = tags.link;
    letter.bold = style.bold || tags.bold;
    letter.colors.fill(tags.colors.empty() ? style.color : tags.colors.back());
    if (tags.link >= 0) links[tags.link].text += rest.substr(0, rest.size() - text.size());
    letters.push_back(letter);
  }
  return letters;
}
