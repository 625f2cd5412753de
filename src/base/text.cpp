/*
 * Turns values into text and text into numbers, and splits, trims, measures and cuts UTF-8.
 * FormatValues hands each filled place to FormatValue::AppendTo, which writes numbers through
 * Digits or, with a style, through Styled and Draw. Measuring and cutting go through Measure,
 * which takes characters off with NextCharacter and lets Units or Width say what each costs. No
 * state outlives a call.
 */
#include "base/text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <utility>

#include "base/fixed.h"

namespace {
template <class... How>
std::string Digits(auto number, How... how) {
  char digits[400];  // the largest double has 309 before the point
  const auto result = std::to_chars(digits, digits + sizeof(digits), number, how...);
  return {digits, result.ptr};
}

// At least `whole` digits before the point, and as many behind it as are needed from `least` to `most`.
std::string Draw(double number, std::size_t whole, int least, int most) {
  const double scale = std::pow(10.0, most);
  // Rounded here because to_chars would settle an exact half to even: 2.5 without decimals gives
  // 3, not 2. A huge number is left alone, since times scale it could become infinite.
  const double rounded = std::abs(number) < 1e15 ? std::round(number * scale) / scale : number;  // halves away from 0
  std::string text = Digits(std::abs(rounded), std::chars_format::fixed, most);

  const std::size_t point = std::min(text.find('.'), text.size());
  // Only the optional decimals may go: 3 drawn as "0.0#" is first "3.00" and stops at "3.0". With
  // "0.#" the point is left bare, and the next line takes it.
  for (int spare = most - least; spare > 0 && text.back() == '0'; --spare) text.pop_back();
  if (text.back() == '.') text.pop_back();
  if (point < whole) text.insert(0, whole - point, '0');
  if (whole == 0 && text.starts_with("0") && text != "0") text.erase(0, 1);
  // The sign comes last, so that padding counts digits alone (-5 as D2 is -05), and from the
  // rounded value, so that -0.04 as F1 is 0.0.
  if (rounded < 0) text.insert(0, "-");
  return text;
}

std::string Styled(double number, std::string_view style) {
  if (style[0] == 'D' || style[0] == 'F') {
    int count = style[0] == 'F' ? 2 : 1;
    std::from_chars(style.data() + 1, style.data() + style.size(), count);
    count = std::clamp(count, 0, 15);
    return style[0] == 'D' ? Draw(std::trunc(number), count, 0, 0) : Draw(number, 1, count, count);
  }
  const std::string_view whole = style.substr(0, style.find('.'));
  // Without a point the start is held at the end, since substr throws beyond it. "###0.#" gives
  // whole 1, least 0, most 1: 2.25 becomes 2.3.
  const std::string_view fraction = style.substr(std::min(whole.size() + 1, style.size()));
  return Draw(number, std::ranges::count(whole, '0'), static_cast<int>(std::ranges::count(fraction, '0')),
              static_cast<int>(std::min<std::size_t>(fraction.size(), 15)));
}

int Units(char32_t character) { return character > 0xFFFF ? 2 : 1; }
int Width(char32_t character) { return character > 128 ? 2 * Units(character) : 1; }

// How many bytes of the text are within the limit, and how much of the limit they take.
template <class Count>
std::pair<std::size_t, int> Measure(std::string_view text, int limit, Count count) {
  std::string_view rest = text;
  int sum = 0;
  while (!rest.empty()) {
    std::string_view next = rest;
    const int size = count(NextCharacter(next));
    // Compared with what is left, as a sum could overflow at kNoLimit. The character was taken off
    // a copy, so one that doesn't fit stays in rest.
    if (size > limit - sum) break;
    sum += size;
    rest = next;
  }
  return {text.size() - rest.size(), sum};
}

constexpr int kNoLimit = std::numeric_limits<int>::max();

}  // namespace

FormatValue::FormatValue(const Fixed& number) : value_(number.ToDouble()) {}

void FormatValue::AppendTo(std::string& text, std::string_view style) const {
  std::visit(
      [&](auto value) {
        if constexpr (std::is_same_v<decltype(value), std::string_view>) {
          text += value;
        } else {
          // A float stays a float without a style, so that 0.1f is written as 0.1.
          text += style.empty() ? Digits(value) : Styled(static_cast<double>(value), style);
        }
      },
      value_);
}

std::string FormatValues(std::string_view format, std::span<const FormatValue> values) {
  std::string text;
  while (!format.empty()) {
    const std::size_t open = std::min(format.find('{'), format.size());
    const std::size_t close = format.find('}', open);
    text += format.substr(0, open);
    format.remove_prefix(open);
    if (close == format.npos) break;

    const std::string_view place = format.substr(0, close - open + 1);
    // This start value makes a failed read look like a place without a value, as from_chars
    // doesn't touch index then.
    std::size_t index = values.size();
    const auto end = std::from_chars(place.data() + 1, place.data() + place.size(), index).ptr;
    if (index < values.size() && (*end == '}' || *end == ':')) {
      const bool hasStyle = *end == ':';
      values[index].AppendTo(text, hasStyle ? std::string_view(end + 1, place.data() + place.size() - 1) : "");
      format.remove_prefix(place.size());
    } else {
      // Only the brace is taken, and the search goes on right behind it: "{{0}}" with 5 becomes
      // "{5}".
      text += '{';
      format.remove_prefix(1);
    }
  }
  return text += format;
}

bool SameInAnyCase(std::string_view a, std::string_view b) {
  const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; };
  return std::ranges::equal(a, b, {}, lower, lower);
}

std::string_view NextPart(std::string_view& rest, char separator) {
  const std::size_t end = rest.find(separator);
  const std::string_view part = rest.substr(0, end);
  // After the last part rest has a null data(); after a trailing separator it is empty but has
  // data, so "5," yields "5" and one empty part. Split's iterator finds its end by this.
  rest = end == std::string_view::npos ? std::string_view() : rest.substr(end + 1);
  return part;
}

bool HasPart(std::string_view list, char separator, std::string_view part) {
  const Split parts(list, separator);
  return std::find(parts.begin(), parts.end(), part) != parts.end();
}

std::string_view Trim(std::string_view text) {
  constexpr std::string_view kBlanks[] = {" ", "\t", "\r", "\n", "\u3000"};  // the last is as wide as a Chinese letter
  for (bool isCut = true; isCut;) {
    isCut = false;
    for (const std::string_view blank : kBlanks) {
      if (text.starts_with(blank)) text.remove_prefix(blank.size()), isCut = true;
      if (text.ends_with(blank)) text.remove_suffix(blank.size()), isCut = true;
    }
  }
  return text;
}

template <class Number>
std::optional<Number> ReadNumber(std::string_view text) {
  Number number{};
  const char* end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, number);
  if (error != std::errc() || stop != end) return {};
  if constexpr (std::is_floating_point_v<Number>) {
    // from_chars also reads "inf" and "nan".
    if (!std::isfinite(number)) return {};
  }
  return number;
}
template std::optional<std::int32_t> ReadNumber(std::string_view);
template std::optional<std::int64_t> ReadNumber(std::string_view);
template std::optional<std::uint32_t> ReadNumber(std::string_view);
template std::optional<std::uint64_t> ReadNumber(std::string_view);
template std::optional<float> ReadNumber(std::string_view);
template std::optional<double> ReadNumber(std::string_view);

std::string ToText(FormatValue number) {
  std::string text;
  number.AppendTo(text, "");
  return text;
}

char32_t NextCharacter(std::string_view& text) {
  // Reads 0 behind the end, which is no continuation byte, so a character cut short there counts
  // as damaged.
  const auto byte = [&](std::size_t i) { return i < text.size() ? static_cast<std::uint8_t>(text[i]) : 0; };
  const int first = byte(0);
  int length = first < 0x80 ? 1 : first >= 0xF0 && first < 0xF8 ? 4 : first >= 0xE0 ? 3 : first >= 0xC0 ? 2 : 0;
  // Masks off the length bits of the first byte. For E3 80 80, length 3, that leaves 3, and two
  // steps of six bits make it 0x3000.
  char32_t character = length < 2 ? first : first & (0x7F >> length);
  for (int i = 1; i < length; ++i) {
    if ((byte(i) & 0xC0) != 0x80) length = 0;
    character = character << 6 | (byte(i) & 0x3F);
  }
  // At least one byte goes, or a loop such as Measure's would never end.
  text.remove_prefix(std::max(1, length));
  return length ? character : 0xFFFD;
}

int Utf16Length(std::string_view text) { return Measure(text, kNoLimit, Units).second; }
int TextWidth(std::string_view text) { return Measure(text, kNoLimit, Width).second; }

std::string_view CutToUtf16Length(std::string_view text, int length) {
  return text.substr(0, Measure(text, length, Units).first);
}
std::string_view CutToTextWidth(std::string_view text, int width) {
  return text.substr(0, Measure(text, width, Width).first);
}

std::string OneLine(std::string_view text, int width) {
  std::string line(CutToTextWidth(text, width));
  // This keeps the width, as control characters and the space both count 1. Where char is signed,
  // bytes of longer characters are negative and stay.
  std::ranges::replace_if(
      line, [](char letter) { return letter >= 0 && letter < ' '; }, ' ');
  return line;
}
