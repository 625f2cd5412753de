#include "core/common/text_checks.h"

#include <gtest/gtest.h>

#include "config_tables.h"
#include "core/common/app_setting.h"
#include "core/common/numbers.h"

namespace {

TEST(TextChecksTest, MasksForbiddenWordsInAnyCaseAndEnds) {
  UseTables({{"sensitive", R"({"dataList":[{"id":1,"value":"bad"},{"id":2,"value":""},{"id":3,"value":"*"},
      {"id":4,"value":"坏"},{"id":5,"value":"ärger"},{"id":6,"value":"плохо"}]})"}});
  const std::tuple<const char*, const char*, bool> cases[] = {{"BaD day, bad", "*** day, ***", true},
                                                              {"badbad", "******", true},
                                                              {"坏蛋", "*蛋", true},
                                                              {"So ein ÄRGER", "So ein *****", true},
                                                              {"Плохо!", "*****!", true},
                                                              {"fine", "fine", false},
                                                              {"5 * 5", "5 * 5", true},
                                                              {"", "", false}};
  for (const auto& [typed, masked, found] : cases) {
    std::string text = typed;
    EXPECT_EQ(Utility::MaskForbiddenWords(text), found) << typed;
    EXPECT_EQ(text, masked);
  }
}

TEST(TextChecksTest, CutsWholeCharacters) {
  const std::tuple<const char*, int, const char*, bool> cases[] = {
      {"가나a", 4, "가나", true}, {"abcd", 4, "abcd", false}, {"ab😀", 5, "ab", true}, {"", 0, "", false}};
  for (const auto& [typed, width, cut, tooLong] : cases) {
    std::string text = typed;
    EXPECT_EQ(Utility::CutInput(text, width), tooLong) << typed;
    EXPECT_EQ(text, cut);
  }
}

TEST(TextChecksTest, KnowsNamesAndNumbers) {
  EXPECT_TRUE(Utility::KoreaCheckStr("가나Ann5", 2));
  EXPECT_FALSE(Utility::KoreaCheckStr("Ann 5", 2));
  EXPECT_FALSE(Utility::KoreaCheckStr("", 2));
  EXPECT_TRUE(Utility::KoreaCheckStr("Ann 5", 1));
  EXPECT_TRUE(Utility::IsNumeric("0159"));
  EXPECT_TRUE(Utility::IsNumeric("٣５"));
  for (const char* text : {"", "1a", "-1", "²"}) EXPECT_FALSE(Utility::IsNumeric(text)) << text;
}

TEST(NumbersTest, LargeOnesAreShort) {
  const std::pair<std::int64_t, const char*> cases[] = {
      {9999, "9999"},           {10500, "10K"},          {9'999'999, "9999K"}, {10'000'000, "10M"},
      {9'999'999'999, "9999M"}, {12'345'678'901, "12B"}, {-50'000, "-50000"}};
  for (const auto& [value, text] : cases) EXPECT_EQ(Utility::DigitalConversion(value), text);
  // A price stays whole where its short form would hide something.
  EXPECT_EQ(Utility::PriceConversion(9000), "9000");
  EXPECT_EQ(Utility::PriceConversion(12'000), "12K");
  EXPECT_EQ(Utility::PriceConversion(12'900), "12900");
}

TEST(AppSettingTest, AListChangesOnlyTheSwitchesThatItNames) {
  AppSetting setting;
  EXPECT_FALSE(setting.IsSwitchOpen(SwitchHandle::kMaintainHandle));
  setting.InitFromStr("1:0:0:1");
  setting.InitFromStr("0:1");
  setting.InitFromStr("");
  EXPECT_FALSE(setting.IsSwitchOpen(SwitchHandle::kGuideHandle));
  EXPECT_TRUE(setting.IsSwitchOpen(SwitchHandle::kRechargeHandle));
  EXPECT_TRUE(setting.IsSwitchOpen(SwitchHandle::kMaintainHandle));
}

}  // namespace
