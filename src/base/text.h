#pragma once
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>
#include <vector>

// Texts are UTF-8, and none of these functions asks for the user's locale. What they cut off a text is a view into it.

struct Fixed;

// One value that Format puts into a text.
class FormatValue {
 public:
  FormatValue(std::string_view text) : value_(text) {}
  FormatValue(const std::string& text) : value_(std::string_view(text)) {}
  FormatValue(const char* text) : value_(std::string_view(text)) {}
  FormatValue(std::signed_integral auto number) : value_(static_cast<std::int64_t>(number)) {}
  FormatValue(std::unsigned_integral auto number) : value_(static_cast<std::uint64_t>(number)) {}
  FormatValue(float number) : value_(number) {}
  FormatValue(double number) : value_(number) {}
  FormatValue(const Fixed& number);
  template <class E>
  requires std::is_enum_v<E> FormatValue(E number) : value_(static_cast<std::int64_t>(number)) {}

  // As the part behind the colon asks: "D2" at least two digits, "F1" one decimal; "00" and "###0.#" draw the number:
  // a 0 is a digit that always stands, a # one that stands where it is needed.
  void AppendTo(std::string& text, std::string_view style) const;

 private:
  std::variant<std::string_view, std::int64_t, std::uint64_t, float, double> value_;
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

// Takes the part before the next separator off the front of `rest`, which has no data() once all parts were taken.
std::string_view NextPart(std::string_view& rest, char separator);

// The parts between separators, also empty ones; an empty text has none. Walking them allocates nothing:
//
//   for (std::string_view id : Split("5,7,9", ',')) Add(ToInt(id));
class Split {
 public:
  class Iterator {
   public:
    using difference_type = std::ptrdiff_t;
    using value_type = std::string_view;
    using reference = std::string_view;
    using pointer = void;
    using iterator_category = std::input_iterator_tag;

    Iterator() = default;
    Iterator(std::string_view text, char separator) : rest_(text), separator_(separator) { ++*this; }
    std::string_view operator*() const { return part_; }
    Iterator& operator++() {
      part_ = NextPart(rest_, separator_);
      return *this;
    }
    bool operator==(const Iterator& other) const { return part_.data() == other.part_.data(); }

   private:
    std::string_view part_;
    std::string_view rest_;
    char separator_ = 0;
  };

  Split(std::string_view text, char separator) : text_(text), separator_(separator) {}
  Iterator begin() const { return text_.empty() ? Iterator() : Iterator(text_, separator_); }
  Iterator end() const { return {}; }
  std::vector<std::string_view> List() const { return {begin(), end()}; }

 private:
  std::string_view text_;
  char separator_;
};

// Whether the text is one of the parts.
bool HasPart(std::string_view list, char separator, std::string_view part);

// Without white space at both ends.
std::string_view Trim(std::string_view text);

// The number that the whole text is, if it is one: no white space, nothing behind it, not too large, finite.
template <class Number>
std::optional<Number> ReadNumber(std::string_view text);

// The same for texts that may be anything: white space around the number doesn't matter.
inline std::int32_t ToInt(std::string_view text, std::int32_t otherwise = 0) {
  return ReadNumber<std::int32_t>(Trim(text)).value_or(otherwise);
}
inline std::int64_t ToInt64(std::string_view text, std::int64_t otherwise = 0) {
  return ReadNumber<std::int64_t>(Trim(text)).value_or(otherwise);
}
inline float ToFloat(std::string_view text, float otherwise = 0) {
  return ReadNumber<float>(Trim(text)).value_or(otherwise);
}

// The shortest text that reads back as the same number: 5, 0.1, -3.25.
std::string ToText(FormatValue number);

// Takes the first character off a text that isn't empty. A damaged one gives the replacement character and goes on with
// the next byte.
char32_t NextCharacter(std::string_view& text);

// Limits on what players type count UTF-16 units, of which rare characters (emoji) have two. The width counts each unit
// above 128 twice, for such letters are drawn about twice as wide. A cut leaves out a character that doesn't fit whole.
int Utf16Length(std::string_view text);
std::string_view CutToUtf16Length(std::string_view text, int length);
int TextWidth(std::string_view text);
std::string_view CutToTextWidth(std::string_view text, int width);
// What came from somebody else's client, as one line that isn't wider.
std::string OneLine(std::string_view text, int width);
