#include "core/common/language_manager.h"

#include <gtest/gtest.h>

#include "base/message_bus.h"
#include "base/messages/globalmsg.h"
#include "config/texts/login.h"
#include "config_tables.h"

namespace {

class LanguageManagerTest : public testing::Test {
 protected:
  LanguageManagerTest() {
    UseTables({{"gameArg", R"({"dataList":[{"id":15,"arg":"3"},{"id":45,"arg":"1,3"}]})"},
               {"loginlang", R"({"dataList":[{"id":1,"value":"账号","value_en":"Account"}]})"}});
  }
  Preferences preferences;
  LanguageManager languages;
};

TEST_F(LanguageManagerTest, FollowsTheDeviceAsFarAsTheBuildOffersItsLanguage) {
  const std::pair<const char*, LanguageTypeEnum> cases[] = {{"zh_CN", LanguageTypeEnum::CN},
                                                            {"en-GB", LanguageTypeEnum::EN},
                                                            {"zh_TW", LanguageTypeEnum::EN},  // not offered
                                                            {"fr_FR", LanguageTypeEnum::EN},
                                                            {"", LanguageTypeEnum::EN}};
  for (const auto& [device, language] : cases) {
    languages.Init(preferences, device);
    EXPECT_EQ(languages.currentLanguage(), language) << device;
  }
  EXPECT_FALSE(preferences.Has("language"));
}

class Listener : public Owner {
 public:
  void Hear() { ++heard; }
  int heard = 0;
};

TEST_F(LanguageManagerTest, RemembersWhatThePlayerChoseAndTellsEverybody) {
  Listener listener;
  const MessageManager::Subscription subscription(MessageManager::Instance(), GlobalMsg::ChangeLanguage::kId,
                                                  Bind<&Listener::Hear>(&listener));
  languages.Init(preferences, "en_US");
  EXPECT_EQ(Lang::Login::Account.Get(), "Account");
  languages.SetCurrentLanguage(LanguageTypeEnum::CN);
  languages.SetCurrentLanguage(LanguageTypeEnum::CN);
  EXPECT_EQ(Lang::Login::Account.Get(), "账号");
  EXPECT_EQ(listener.heard, 1);

  languages.SetCurrentLanguage(LanguageTypeEnum::KR);  // counts though the build doesn't offer it
  LanguageManager next;
  next.Init(preferences, "en_US");
  EXPECT_EQ(next.currentLanguage(), LanguageTypeEnum::KR);
  preferences.SetInt("language", 99);
  next.Init(preferences, "en_US");
  EXPECT_EQ(next.currentLanguage(), LanguageTypeEnum::EN);
}

}  // namespace
