/*
 * Checks the text helpers by example: filling numbered places in a format, splitting, reading and
 * writing numbers, and cutting text to a length or display width. Bad input does not throw in
 * these cases; it is copied as it stands or replaced by the caller's fallback.
 */
#include "base/text.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <limits>
#include <string>
#include <string_view>
#include <vector>

#include "base/fixed.h"

TEST(Format, PutsValuesInTheirPlaces) {
  EXPECT_EQ(Format("{1} of {0}, {0}", 5, "a hero"), "a hero of 5, 5");
  EXPECT_EQ(Format("{0} {1} {2}", 0.1F, 0.1, std::string("{0}")), "0.1 0.1 {0}");
  EXPECT_EQ(Format("{0:D2}:{1:D2}", 7, 125), "07:125");
  // A place that is malformed or has no argument stays in the text unchanged.
  for (const char* text : {"", "{", "}", "{}", "{0", "{x} {0} {-1}", "a {1:D2} b"}) EXPECT_EQ(Format(text), text);
}

TEST(Format, WritesNumbersAsTheStyleAsks) {
  // F and the # and 0 patterns round halves away from zero, so 2.5 gives 3 and -0.25 gives -0.3,
  // while D cuts 7.9 to 7. A result that rounds to zero loses its minus sign.
  const struct {
    const char* format;
    double number;
    const char* expected;
  } cases[] = {
      {"{0:F1}W", 12.345, "12.3W"}, {"{0:F2}", 0.005, "0.01"},     {"{0:F1}", -0.25, "-0.3"}, {"{0:F0}", 2.5, "3"},
      {"{0:F}", 1, "1.00"},         {"{0:D}", 7.9, "7"},           {"{0:00}", 5, "05"},       {"{0:00}", -123, "-123"},
      {"{0:###0.#}%", 12.0, "12%"}, {"{0:###0.#}%", 0.25, "0.3%"}, {"{0:0.0#}", 1.5, "1.5"},  {"{0:F1}", -0.01, "0.0"},
  };
  for (const auto& test : cases) EXPECT_EQ(Format(test.format, test.number), test.expected) << test.format;
}

TEST(Text, SplitsIntoParts) {
  using Parts = std::vector<std::string_view>;
  EXPECT_EQ(Split("5|7||", '|').List(), (Parts{"5", "7", "", ""}));
  EXPECT_EQ(Split("5", '|').List(), Parts{"5"});
  EXPECT_EQ(Split("", '|').List(), Parts{});
  EXPECT_TRUE(HasPart("5,71,7", ',', "7"));
  EXPECT_FALSE(HasPart("5,71", ',', "7"));
}

TEST(Text, ReadsAndWritesNumbersWithoutALocale) {
  EXPECT_EQ(ToInt(" -12\r\n"), -12);
  EXPECT_EQ(ToInt64("9000000000"), 9000000000);
  EXPECT_EQ(ToFloat("0.25"), 0.25F);
  for (const char* text : {"", "x", "5x", "5.5", "3000000000", "- 1"}) EXPECT_EQ(ToInt(text, 7), 7) << text;
  for (const char* text : {"", "nan", "inf", "1e99", "1,5"}) EXPECT_EQ(ToFloat(text, 7), 7) << text;

  EXPECT_EQ(ToText(5.0F), "5");
  EXPECT_EQ(ToText(0.1F), "0.1");
  EXPECT_EQ(ToText(Fixed(-13) / 4), "-3.25");
  EXPECT_EQ(ToText(std::numeric_limits<std::uint64_t>::max()), "18446744073709551615");
}

TEST(Text, CountsAndCutsInUtf16Units) {
  // An emoji is two UTF-16 units of width 2 each, so "a😀" has length 3 and width 1 + 4 = 5. An
  // invalid byte counts as one unit of width 2.
  const struct {
    std::string_view text;
    int length, width;
  } rows[] = {{"", 0, 0}, {"hero", 4, 4}, {"\u0080\u0081", 2, 3}, {"안녕", 2, 4}, {"a😀", 3, 5}, {"\xFF\xE4", 2, 4}};
  for (const auto& row : rows) {
    EXPECT_EQ(Utf16Length(row.text), row.length) << row.text;
    EXPECT_EQ(TextWidth(row.text), row.width) << row.text;
    EXPECT_EQ(CutToUtf16Length(row.text, row.length), row.text);
    EXPECT_EQ(CutToTextWidth(row.text, row.width), row.text);
  }
  EXPECT_EQ(CutToUtf16Length("a😀b", 2), "a") << "no half characters";
  EXPECT_EQ(CutToTextWidth("안녕", 3), "안");
  EXPECT_EQ(CutToTextWidth("안녕", -1), "");
  // Line feed and tab each become one space; the width is then 3 + 2 + 3 + 1 + 2 = 11, and another
  // wide character would make 13.
  EXPECT_EQ(OneLine("one\n\ttwo 안녕", 11), "one  two 안") << "a line feed would break a list";
}
