#include "core/common/text_checks.h"

#include <wctype.h>

#include <algorithm>
#include <clocale>
#include <iterator>

#include "base/text.h"
#include "config/config_manager.h"
#include "config/tables/sensitive.h"
#include "config/tables/sensitivename.h"

namespace {
constexpr int kKoreanChannel = 2;

// The digit 0 in all scripts; 1 to 9 follow it.
constexpr char32_t kZeros[] = {'0',    0x0660, 0x06f0, 0x07c0, 0x0966, 0x09e6, 0x0a66, 0x0ae6, 0x0b66, 0x0be6,
                               0x0c66, 0x0ce6, 0x0d66, 0x0de6, 0x0e50, 0x0ed0, 0x0f20, 0x1040, 0x1090, 0x17e0,
                               0x1810, 0x1946, 0x19d0, 0x1a80, 0x1a90, 0x1b50, 0x1bb0, 0x1c40, 0x1c50, 0xa620,
                               0xa8d0, 0xa900, 0xa9d0, 0xa9f0, 0xaa50, 0xabf0, 0xff10};

// In every script that has cases, whatever the player's locale is.
char32_t SmallLetter(char32_t c) {
  static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  return unicode ? char32_t(towlower_l(wint_t(c), unicode)) : c;
}

// How much of the text's beginning is the word in any case; 0 where something else stands there.
std::size_t LengthAtStart(std::string_view text, std::string_view word) {
  std::string_view rest = text;
  while (!word.empty()) {
    if (rest.empty() || SmallLetter(NextCharacter(rest)) != SmallLetter(NextCharacter(word))) return 0;
  }
  return text.size() - rest.size();
}

template <class Row>
bool MaskWords(std::string& text, std::string_view mask) {
  bool found = false;
  for (const Row& row : GetConfigDic<Row>()) {
    if (row.value.empty()) continue;
    std::string checked;
    for (std::string_view rest = text; !rest.empty();) {
      if (const std::size_t length = LengthAtStart(rest, row.value)) {
        for (int i = Utf16Length(row.value); i > 0; --i) checked += mask;
        rest.remove_prefix(length);
        found = true;
      } else {
        const std::string_view before = rest;
        NextCharacter(rest);
        checked += before.substr(0, before.size() - rest.size());
      }
    }
    text = std::move(checked);
  }
  return found;
}

template <class Test>
bool AllCharacters(std::string_view text, Test test) {
  if (text.empty()) return false;
  while (!text.empty()) {
    if (!test(NextCharacter(text))) return false;
  }
  return true;
}
}  // namespace

namespace Utility {

bool MaskForbiddenWords(std::string& text, std::string_view mask) { return MaskWords<SensitiveData>(text, mask); }
bool MaskForbiddenNames(std::string& text, std::string_view mask) { return MaskWords<SensitivenameData>(text, mask); }

bool CutInput(std::string& text, int maxWidth) {
  const std::string_view cut = CutToTextWidth(text, maxWidth);
  if (cut.size() == text.size()) return false;
  text.resize(cut.size());
  return true;
}

bool KoreaCheckStr(std::string_view text, int channel) {
  if (channel != kKoreanChannel) return true;
  return AllCharacters(text, [](char32_t c) {
    return (0xac00 <= c && c <= 0xd7af) || ('a' <= c && c <= 'z') || ('A' <= c && c <= 'Z') || ('0' <= c && c <= '9');
  });
}

bool IsNumeric(std::string_view text) {
  return AllCharacters(text, [](char32_t c) {
    const auto zero = std::ranges::upper_bound(kZeros, c);
    return zero != std::begin(kZeros) && c - zero[-1] < 10;
  });
}

}  // namespace Utility
