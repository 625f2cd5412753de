#include "config/config_manager.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <map>
#include <thread>

#include "base/files.h"
#include "base/log.h"
#include "base/text.h"
#include "base/zip.h"
#include "config/arguments.h"
#include "config/black_tortoise.h"
#include "config/packed_config.h"
#include "config/tables/battlearg.h"
#include "config/tables/gamearg.h"
#include "config/tables/monster.h"
#include "config/text_reference.h"
#include "config/texts/commontips.h"
#include "config/texts/login.h"
#include "config_tables.h"
#include "temporary_folder.h"

namespace {
using testing::ElementsAre;
using testing::StartsWith;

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
                              {"id":8,"key":"Other","value":"其他","value_en":""},
                              {"id":8,"key":"Late","value":"late","value_en":"late"}]})"}});
  const auto row = GetLanguageRow(ConfigTypeEnum::Loginlang, 7);
  EXPECT_EQ(row->glValue(), "登录");
  ConfigManager::Instance().SetLanguage(LanguageTypeEnum::EN);
  EXPECT_EQ(row->glValue(), "Log In");
  EXPECT_EQ(Lang::Login::GuardianLevel.Get(), "");
  ConfigManager::Instance().SetLanguage(LanguageTypeEnum::CN);
  EXPECT_EQ(Lang::Login::GuardianLevel.Get(), "其他");
}

// The file of a table can be gone when a second language is asked for: no text then, and no second try each frame.
TEST(ConfigManager, ALanguageThatCannotBeReadIsEmpty) {
  int reads = 0;
  ConfigManager manager([&](std::string_view) -> std::optional<std::string> {
    if (++reads > 1) return std::nullopt;
    return BlackTortoise::StrEncryptToBytes(R"({"dataList":[{"key":"A","value":"a","value_en":"b"}]})");
  });
  const auto& row = *static_cast<const LanguageRow*>(manager.GetConfig(ConfigTypeEnum::Loginlang, 0));
  EXPECT_EQ(manager.Text(row), "a");
  manager.SetLanguage(LanguageTypeEnum::EN);
  EXPECT_EQ(manager.Text(row), "");
  EXPECT_EQ(manager.Text(row), "");
  EXPECT_EQ(reads, 2);
}

TEST(ConfigManager, FindsTextsByReference) {
  UseTables({{"commonTipslang", R"({"dataList":[{"id":0,"key":"kTipLang1","value":"提示"}]})"}});
  EXPECT_EQ(Utility::GetLangValueByLine("Commontipslang|kTipLang1"), "提示");
  for (const char* reference : {"", "Commontipslang", "Commontipslang|ktiplang1", "Nolang|x", "Item|x"}) {
    EXPECT_EQ(Utility::GetLangValueByLine(reference), "") << reference;
  }
}

TEST(ConfigManager, ReadsFieldsByName) {
  UseTables({{"monster", R"({"dataList":[{"id":1,"speed":7,"prefabPath":"a/b"}]})"}});
  const auto monster = ConfigUtility::GetMonsterData(1);
  EXPECT_EQ(std::get<std::int64_t>(GetFieldValue(*monster, "speed")), 7);
  EXPECT_EQ(std::get<std::string_view>(GetFieldValue(*monster, "prefabPath")), "a/b");
  EXPECT_THROW(GetFieldValue(*monster, "Speed"), MissingReference);
}

// Rows that a caller still holds outlive the tables they came from.
TEST(ConfigManager, ReadsAnewAfterClearing) {
  UseTables({{"gameArg", R"({"dataList":[{"id":17,"arg":"50"}]})"}});
  const auto before = ConfigUtility::GetGameargData(17);
  UseTables({{"gameArg", R"({"dataList":[{"id":17,"arg":"60"}]})"}});
  EXPECT_EQ(Arg(GameArg::kMaxFriends), "60");
  EXPECT_EQ(before->arg, "50");
  EXPECT_THROW(Arg(GameArg::kMaxVipLv), MissingReference);
}

TEST(ConfigManager, WhatCouldNotBeReadOnceIsTriedAgainLater) {
  bool isThere = true;
  ConfigManager manager([&](std::string_view) -> std::optional<std::string> {
    if (!isThere) return std::nullopt;
    return BlackTortoise::StrEncryptToBytes(R"({"dataList":[{"id":1,"arg":"a","key":"A","value_en":"b"}]})");
  });
  const auto& text = *static_cast<const LanguageRow*>(manager.GetConfig(ConfigTypeEnum::Loginlang, 1));
  isThere = false;
  manager.SetLanguage(LanguageTypeEnum::EN);
  EXPECT_EQ(manager.Text(text), "");
  EXPECT_FALSE(manager.GetConfig(ConfigTypeEnum::Gamearg, 1));
  isThere = true;
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));
  EXPECT_EQ(manager.Text(text), "b");
  EXPECT_TRUE(manager.GetConfig(ConfigTypeEnum::Gamearg, 1));
}

TEST(ConfigManager, ThreadsShareTheFirstRead) {
  std::atomic<int> reads = 0;
  ConfigManager manager([&](std::string_view) {
    ++reads;
    return BlackTortoise::StrEncryptToBytes(R"({"dataList":[{"id":1,"key":"A","value":"a","value_en":"b"}]})");
  });
  std::vector<std::thread> threads;
  for (int i = 0; i < 8; ++i) {
    threads.emplace_back([&] {
      const auto* row = static_cast<const LanguageRow*>(manager.GetConfig(ConfigTypeEnum::Loginlang, 1));
      EXPECT_EQ(manager.Text(*row), "a");
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(reads, 1);
}

TEST(ConfigManager, AnUnreadableTableIsEmpty) {
  const std::string good = R"({"dataList":[{"id":1,"name":"first","arg":"a"},{"id":2,"name":"second","arg":"b"}]})";
  const std::map<std::string, std::optional<std::string>> files = {
      {"missing", std::nullopt},
      {"empty", ""},
      {"cut short", BlackTortoise::StrEncryptToBytes(good.substr(0, 60))},
      {"another key", BlackTortoise::StrEncryptToBytes(good, {1, 2, 3, 4})},
      {"never enciphered", good},
      {"no rows", BlackTortoise::StrEncryptToBytes(R"({"rows":[]})")},
      {"a list of numbers", BlackTortoise::StrEncryptToBytes(R"({"dataList":[1,2]})")},
  };
  std::vector<std::string> log;
  const Log::Sink before = Log::SetSink([&](Log::Level, std::string_view line) { log.emplace_back(line); });
  for (const auto& file : files) {
    log.clear();
    int reads = 0;
    ConfigManager::Instance().SetSource([&](std::string_view) {
      ++reads;
      return file.second;
    });
    EXPECT_TRUE(GetConfigDic<BattleargData>().empty()) << file.first;
    EXPECT_FALSE(ConfigUtility::GetBattleargData(1)) << file.first;
    EXPECT_EQ(reads, 1) << file.first;
    EXPECT_THAT(log, ElementsAre(StartsWith("Name:Battlearg load failed, for:"), "table:Battlearg, id:1 not find"));
  }
  Log::SetSink(before);
}

TEST(ConfigManager, AWrongCellCostsOnlyItself) {
  UseTables({{"monster", R"({"dataList":[{"id":1,"speed":"fast","mass":5},{"id":"2","speed":7},{"id":4294967297},
                            {"id":3,"mass":1.5,"prefabPath":["a"],"speed":9}]})"}});
  ASSERT_EQ(GetConfigDic<MonsterData>().size(), 2);
  EXPECT_EQ(ConfigUtility::GetMonsterData(1)->speed, 0);
  EXPECT_EQ(ConfigUtility::GetMonsterData(1)->mass, 5);
  EXPECT_EQ(ConfigUtility::GetMonsterData(3)->mass, 0);
  EXPECT_EQ(ConfigUtility::GetMonsterData(3)->prefabPath, "");
  EXPECT_EQ(ConfigUtility::GetMonsterData(3)->speed, 9);
}

TEST(ConfigManager, WhatAPatchLacksOrBrokeIsReadAsItWasInstalled) {
  const TemporaryFolder folder;
  const auto write = [&](const char* name, std::initializer_list<std::pair<const char*, const char*>> tables) {
    ZipWriter bundle;
    for (const auto& [table, rows] : tables) {
      bundle.Add(table, BlackTortoise::StrEncryptToBytes(Format(R"({"dataList":[{0}]})", rows)));
    }
    WriteFile(folder / name, bundle.Finish());
  };
  write("installed",
        {{"battleArg", R"({"id":1,"arg":"old"})"}, {"gameArg", R"({"id":1,"arg":"old"})"}, {"monster", R"({"id":7})"}});
  write("patched", {{"battleArg", R"({"id":1,"arg":"new"})"}, {"gameArg", R"({"id":"one","arg":"new"})"}});
  ConfigManager::Instance().SetSource(BundledConfig([&] { return folder / "patched"; }),
                                      BundledConfig([&] { return folder / "installed"; }));
  EXPECT_EQ(ConfigUtility::GetBattleargData(1)->arg, "new");
  EXPECT_EQ(ConfigUtility::GetGameargData(1)->arg, "old");
  EXPECT_TRUE(ConfigUtility::GetMonsterData(7));
}

TEST(ConfigManager, ADamagedBundleIsNoticedBeforeItsTablesAre) {
  const TemporaryFolder folder;
  ZipWriter tables;
  tables.Add("item", "abc", ZipWriter::Method::Store);
  tables.Add("map", "def", ZipWriter::Method::Store);
  std::string bundle = tables.Finish();
  WriteFile(folder / "config.asset", bundle);
  EXPECT_NO_THROW(CheckConfigBundle(folder / "config.asset"));
  bundle[bundle.find("def")] = 'x';
  WriteFile(folder / "config.asset", bundle);
  EXPECT_THROW(CheckConfigBundle(folder / "config.asset"), ZipError);
  EXPECT_THROW(CheckConfigBundle(folder / "none"), ZipError);
}
}  // namespace
