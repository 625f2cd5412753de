#include "base/text.h"

#include <gtest/gtest.h>

#include <string>

TEST(Format, PutsValuesInTheirPlaces) {
  EXPECT_EQ(Format("{1} of {0}, {0}", 5, "a hero"), "a hero of 5, 5");
  EXPECT_EQ(Format("{0} {1} {2}", 0.1F, 0.1, std::string("{0}")), "0.1 0.1 {0}");
  EXPECT_EQ(Format("{0:D2}:{1:D2}", 7, 125), "07:125");
  for (const char* text : {"", "{", "}", "{}", "{0", "{x} {0} {-1}", "a {1:D2} b"}) EXPECT_EQ(Format(text), text);
}

TEST(Format, WritesNumbersAsTheStyleAsks) {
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
