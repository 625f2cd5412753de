#include "core/init_app.h"

#include <gmock/gmock.h>

#include "base/hash.h"
#include "base/zip.h"
#include "config/packed_config.h"
#include "config_tables.h"
#include "core/common/app_setting.h"
#include "core/scene_load_manager.h"
#include "core_world.h"
#include "loopback_server.h"

namespace {
using testing::ElementsAre;

struct TestPlatform final : Platform {
  float RefreshRate() const override { return 60; }
  std::string Language() const override { return {}; }
  std::string Region() const override { return region; }
  int Resolution() const override { return 100; }
  void KeepSystemSleep() override {}
  void Notify(const NotificationInfo&) override {}
  void CancelAllNotifications() override {}
  std::string FetchExpansionFile() override { return "0"; }
  void OpenUrl(std::string_view) override {}

  std::string region;
};

class InitAppTest : public testing::Test, protected CoreWorld, protected StartUpHost {
 protected:
  InitAppTest() {
    UseTables({{"networkconfiglang", R"({"dataList":[{"id":1,"value":"late"},{"id":2,"value":"network"},
        {"id":5,"value":"damaged"},{"id":6,"value":"withdrawn"},{"id":7,"value":"h"},{"id":8,"value":"m"},{"id":9,"value":"maintained {0} {1}"},
        {"id":20,"value":"newer"},{"id":22,"value":"maintained"},{"id":23,"value":"unreadable"}]})"}});
    ConfigManager::Instance().SetLanguage(LanguageTypeEnum::CN);
    AppSetting::Instance() = {};
    list.infos.push_back({.loginVer = "7",
                          .maintainTime = "2,0",
                          .switchBits = "0:0:0:0:0",
                          .assetInfo = {.patchVersion = "0"},
                          .loginInfos = {{.id = 1, .loginAddr = "first"},
                                         {.id = 2, .loginAddr = "second", .timezones = {"Österreich"}}}});
    settings.resourceServers = {server.Url("/a/"), server.Url("/b/")};
  }

  // One start; the answers are given in turn, and the last one again and again. Gives where it leads.
  std::string Start(std::vector<std::string> answers) {
    HttpClient http;
    SceneLoadManager scenes(app);
    InitApp init(app, http, platform, folders, settings, *this);
    return Play(init, http, std::move(answers));
  }
  std::string Play(InitApp& init, HttpClient& http, std::vector<std::string> answers) {
    given = std::move(answers);
    login.clear();
    loaded = false;
    init.requestTimeout = 0.3;
    init.Play();
    StepUntil([&] {
      http.Poll();
      return loaded;
    });
    return login;
  }
  std::string List() const { return WriteServerList(list); }

  ServerInfoList list;
  ClientSettings settings;
  TestPlatform platform;
  BoxPresser boxes;
  std::vector<std::string> given;
  LoopbackServer server{[this](const std::string&, const LoopbackServer::Send& send) {
    const std::string answer = given.front();
    if (given.size() > 1) given.erase(given.begin());
    if (answer == "nothing") return;
    if (answer == "late") return void(usleep(600'000));
    send("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(answer.size()) + "\r\n\r\n" + answer);
  }};

 private:
  void SetLogin(std::string_view address, std::string_view version) override {
    login = std::string(address) + " " + std::string(version);
  }
  void SetupLuaScripts() override {}
  void LoginSceneLoaded() override { loaded = true; }
  void GotoAppStore() override {}
  void Track(std::string_view, std::string_view) override {}

  std::string login;
  bool loaded = false;
};

TEST_F(InitAppTest, LogsInWhereThePlayerIsOrChoseToBe) {
  EXPECT_EQ(Start({List()}), "first 7");
  platform.region = "Österreich";
  EXPECT_EQ(Start({List()}), "second 7");
  app.preferences.SetInt("LastLoginRegionInfoKey", 1);
  EXPECT_EQ(Start({List()}), "first 7");
  app.preferences.SetInt("LastLoginRegionInfoKey", 9);  // which is no longer there
  EXPECT_EQ(Start({List()}), "second 7");
  EXPECT_EQ(app.preferences.GetInt("LastLoginRegionInfoKey"), -1);
}

TEST_F(InitAppTest, AsksTheNextServerAfterEachFailure) {
  ServerInfoList noLogin = list;
  noLogin.infos[0].loginInfos.clear();
  ServerInfoList noVersion = list;
  noVersion.infos[0].assetInfo.patchVersion = "new";
  EXPECT_EQ(Start({"nothing", "late", "<html>", WriteServerList(noLogin), WriteServerList(noVersion), List()}),
            "first 7");
  EXPECT_THAT(boxes.texts, ElementsAre("network", "late"));  // all else is tried again without a question
  std::string servers;
  for (const std::string& request : server.Requests()) servers += request[5];
  EXPECT_EQ(servers, "ababab");
}

TEST_F(InitAppTest, APlayerHearsOfServersThatKeepGivingSomethingElse) {
  ServerInfoList hostile = list;
  hostile.infos[0].assetInfo.patchInfos = {{.id = 1, .amd5 = "../../outside", .url = "1.zip"}};
  EXPECT_EQ(Start({"<html>", "<html>", "<html>", WriteServerList(hostile), List()}), "first 7");
  EXPECT_THAT(boxes.texts, ElementsAre("unreadable"));
}

TEST_F(InitAppTest, ArchivesForOtherDevicesAreLeftOut) {
  list.infos[0].assetInfo = {.patchVersion = "1", .patchInfos = {{.id = 1, .url = "1.zip"}}};
  EXPECT_EQ(Start({List()}), "first 7");
  EXPECT_EQ(server.Requests().size(), 1);
}

TEST_F(InitAppTest, WhereTheChosenServerIsGoneTheFirstOneCounts) {
  HttpClient http;
  SceneLoadManager scenes(app);
  InitApp init(app, http, platform, folders, settings, *this);
  ServerInfoList two = list;
  two.infos.push_back(list.infos[0]);
  two.infos[1].loginVer = "8";
  Play(init, http, {WriteServerList(two)});
  init.SetCurServerIndex(1);
  EXPECT_EQ(Play(init, http, {WriteServerList(two)}), "first 8");
  EXPECT_EQ(Play(init, http, {List()}), "first 7");
  EXPECT_TRUE(boxes.texts.empty());
}

TEST_F(InitAppTest, WhoeverComesBackFromTheStoreIsAskedAgain) {
  ServerInfoList old = list;
  old.infos[0].anAppId = "https://store";
  old.infos[0].loginInfos[0].mask = 1 << int(MaskBit::kHasNewVersionBit);
  EXPECT_EQ(Start({WriteServerList(old), WriteServerList(old), List()}), "first 7");
  EXPECT_THAT(boxes.texts, ElementsAre("newer", "newer"));

  old.infos[0].anAppId.clear();  // there is nowhere to go
  EXPECT_EQ(Start({WriteServerList(old)}), "first 7");
  EXPECT_EQ(boxes.texts.size(), 2u);
}

TEST_F(InitAppTest, APatchThatWasReplacedMeanwhileIsTakenFromAFreshList) {
  const std::string archive = [] {
    ZipWriter zip;
    zip.Add("common/texts.asset", "new");
    return zip.Finish();
  }();
  const auto offering = [&](const std::string& md5) {
    ServerInfoList patched = list;
    patched.infos[0].assetInfo = {
        .patchVersion = "1", .cdnUrls = {server.Url("/")}, .patchInfos = {{1, md5, 1, "1.zip"}}};
    patched.infos[0].loginInfos[0].mask = 1 << int(MaskBit::kHidePatchDialogBit);
    return WriteServerList(patched);
  };
  EXPECT_EQ(Start({offering(Hex(Md5("old"))), archive, offering(Hex(Md5(archive))), archive}), "first 7");
  EXPECT_THAT(boxes.texts, ElementsAre("damaged"));
  EXPECT_TRUE(FileExists(folders.GetAssetPackPath() + "/common/texts.asset"));
}

TEST_F(InitAppTest, GatesStopEachStartUntilTheListOpensThem) {
  const auto with = [&](const char* switches, int mask) {
    ServerInfoList closed = list;
    closed.infos[0].switchBits = switches;
    closed.infos[0].loginInfos[0].mask = mask;
    return WriteServerList(closed);
  };
  const std::string until = with("0:0:0:1:0", 0);
  list.infos[0].maintainTime = "0,0";
  EXPECT_EQ(Start({with("0:0:0:1:1", 0), until, with("0:0:0:1:0", 0), List()}), "first 7");
  EXPECT_THAT(boxes.texts, ElementsAre("withdrawn", "maintained 2h ", "maintained"));
}

TEST_F(InitAppTest, PatchesForAnotherClientOrOtherTablesGoAndSoDoDamagedOnes) {
  AddBundle(kConfigBundle, {{"item", "a table"}});
  AddBundle("common/texts.asset", {{"Tip", "old"}}, true);
  HttpClient http;
  InitApp init(app, http, platform, folders, settings, *this);
  init.UpdateGameEnvironment();
  EXPECT_EQ(Text("Common/Texts/Tip"), "none");
  AddBundle("common/texts.asset", {{"Tip", "new"}}, true);
  init.UpdateGameEnvironment();
  EXPECT_EQ(Text("Common/Texts/Tip"), "new");

  const std::string bundle = folders.GetAssetPackPath() + "/common/texts.asset";
  AddBundle(kConfigBundle, {{"item", "a table of a newer client"}});
  init.UpdateGameEnvironment();
  EXPECT_FALSE(FileExists(bundle)) << "it was made for the older ones";

  AddBundle("common/texts.asset", {{"Tip", "new"}}, true);
  WriteFile(bundle, ReadFile(bundle).value().substr(0, 50));  // by a disk that fails
  init.UpdateGameEnvironment();
  EXPECT_FALSE(FileExists(bundle));
}

TEST_F(InitAppTest, DamagedInstalledTablesAreToldAtEachStart) {
  AddBundle(kConfigBundle, {{"item", "a table"}});
  HttpClient http;
  InitApp init(app, http, platform, folders, settings, *this);
  init.UpdateGameEnvironment();
  const std::string tables = folders.GetAssetBundleBaseUrl() + "/" + kConfigBundle;
  std::string damaged = ReadFile(tables).value();
  damaged[damaged.find("a table")] ^= 1;
  WriteFile(tables, damaged);
  for (int start = 0; start < 2; ++start) EXPECT_THROW(init.UpdateGameEnvironment(), ZipError);
}

}  // namespace
