#include "config/config_manager.h"

#include <gtest/gtest.h>

#include <map>

#include "config/black_tortoise.h"
#include "config/languages.h"
#include "config/tables/battlearg.h"
#include "config/tables/monster.h"

namespace {
using Files = std::map<std::string, std::string, std::less<>>;

// The tables of a test, by file name and plain text.
void UseTables(const Files& files) {
  ConfigManager::Instance().SetSource([files](std::string_view path) -> std::optional<std::string> {
    const auto file = files.find(path.substr(path.rfind('/') + 1));
    if (file == files.end()) return std::nullopt;
    return BlackTortoise::StrEncryptToBytes(file->second);
  });
}

TEST(ConfigManager, KeepsTheOrderOfTheFileAndTheFirstOfEachId) {
  UseTables({{"battleArg", R"({"dataList":[{"id":5,"name":"a","arg":"1\n2"},{"id":-1},{"id":5,"arg":"late"},
                              {"arg":"x","unknown":[{}],"id":2}]})"}});
  std::vector<int> ids;
  for (const BattleargData& row : GetConfigDic<BattleargData>()) ids.push_back(row.id);
  EXPECT_EQ(ids, (std::vector{5, 2}));
  EXPECT_EQ(ConfigUtility::GetBattleargData(5)->arg, "1\n2");
  EXPECT_EQ(ConfigUtility::GetBattleargData(2)->arg, "x");
  EXPECT_FALSE(ConfigUtility::GetBattleargData(-1));
}

TEST(ConfigManager, TextsFollowTheLanguage) {
  UseTables({{"loginlang", R"({"dataList":[{"id":7,"key":"LogIn","value":"登录","value_en":"Log In"},
                              {"id":8,"key":"Other","value":"其他","value_en":""}]})"}});
  const auto row = ConfigUtility::GetLoginlangData(7);
  EXPECT_EQ(row->glValue(), "登录");
  ConfigManager::Instance().SetLanguage(LanguageTypeEnum::EN);
  EXPECT_EQ(row->glValue(), "Log In");
  EXPECT_EQ(Lang::Login(8).Get(), "");
  ConfigManager::Instance().SetLanguage(LanguageTypeEnum::CN);
  EXPECT_EQ(Lang::Login(8).Get(), "其他");
}
}  // namespace
