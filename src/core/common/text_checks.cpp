#include "core/common/text_checks.h"

#include <algorithm>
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

// Where the word stands in the text from `from` on, in any case of its Latin letters.
std::size_t FindInAnyCase(std::string_view text, std::string_view word, std::size_t from) {
  for (std::size_t i = from; i + word.size() <= text.size(); ++i) {
    if (SameInAnyCase(text.substr(i, word.size()), word)) return i;
  }
  return std::string_view::npos;
}

template <class Row>
bool MaskWords(std::string& text, std::string_view mask) {
  bool found = false;
  for (const Row& row : GetConfigDic<Row>()) {
    if (row.value.empty()) continue;
    // On behind the mask: a word that is made of its letters would be found for ever.
    for (std::size_t at = 0; (at = FindInAnyCase(text, row.value, at)) != std::string::npos;) {
      std::string masked;
      for (int i = Utf16Length(row.value); i > 0; --i) masked += mask;
      text.replace(at, row.value.size(), masked);
      at += masked.size();
      found = true;
    }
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

bool IsSensitiveStr(std::string& text, std::string_view mask) { return MaskWords<SensitiveData>(text, mask); }
bool IsSensitiveNameStr(std::string& text, std::string_view mask) { return MaskWords<SensitivenameData>(text, mask); }

bool InputIsTooLong(std::string& text, int maxWidth) {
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
