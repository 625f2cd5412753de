#pragma once
#include <concepts>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>

// Texts are UTF-8, and none of these functions asks for the user's locale.

// One value that Format puts into a text.
class FormatValue {
 public:
  FormatValue(std::string_view text) : value_(text) {}
  FormatValue(const std::string& text) : value_(std::string_view(text)) {}
  FormatValue(const char* text) : value_(std::string_view(text)) {}
  FormatValue(std::integral auto number) : value_(static_cast<std::int64_t>(number)) {}
  FormatValue(float number) : value_(number) {}
  FormatValue(double number) : value_(number) {}
  template <class E>
  requires std::is_enum_v<E> FormatValue(E number) : value_(static_cast<std::int64_t>(number)) {}

  // As the part behind the colon asks: "D2" at least two digits, "F1" one decimal; "00" and "###0.#" draw the number:
  // a 0 is a digit that always stands, a # one that stands where it is needed.
  void AppendTo(std::string& text, std::string_view style) const;

 private:
  std::variant<std::string_view, std::int64_t, float, double> value_;
};

std::string FormatValues(std::string_view format, std::span<const FormatValue> values);

// Format("{0} of {1:D2}", 5, 7) is "5 of 07". Places without a value stay as they are.
template <class... Values>
std::string Format(std::string_view format, const Values&... values) {
  if constexpr (sizeof...(Values) == 0) {
    return FormatValues(format, {});
  } else {
    const FormatValue list[] = {FormatValue(values)...};
    return FormatValues(format, list);
  }
}

// Whether they differ at most in the case of the letters A to Z.
bool SameInAnyCase(std::string_view a, std::string_view b);
