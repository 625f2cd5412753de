#include "base/text.h"

#include <algorithm>
#include <charconv>
#include <cmath>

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
  const double rounded = std::abs(number) < 1e15 ? std::round(number * scale) / scale : number;  // halves away from 0
  std::string text = Digits(std::abs(rounded), std::chars_format::fixed, most);

  const std::size_t point = std::min(text.find('.'), text.size());
  for (int spare = most - least; spare > 0 && text.back() == '0'; --spare) text.pop_back();
  if (text.back() == '.') text.pop_back();
  if (point < whole) text.insert(0, whole - point, '0');
  if (whole == 0 && text.starts_with("0") && text != "0") text.erase(0, 1);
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
  const std::string_view fraction = style.substr(std::min(whole.size() + 1, style.size()));
  return Draw(number, std::ranges::count(whole, '0'), static_cast<int>(std::ranges::count(fraction, '0')),
              static_cast<int>(std::min<std::size_t>(fraction.size(), 15)));
}

}  // namespace

void FormatValue::AppendTo(std::string& text, std::string_view style) const {
  std::visit(
      [&](auto value) {
        if constexpr (std::is_same_v<decltype(value), std::string_view>) {
          text += value;
        } else {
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
    std::size_t index = values.size();
    const auto end = std::from_chars(place.data() + 1, place.data() + place.size(), index).ptr;
    if (index < values.size() && (*end == '}' || *end == ':')) {
      const bool hasStyle = *end == ':';
      values[index].AppendTo(text, hasStyle ? std::string_view(end + 1, place.data() + place.size() - 1) : "");
      format.remove_prefix(place.size());
    } else {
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
