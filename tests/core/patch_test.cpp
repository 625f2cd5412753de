#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <map>

#include "base/hash.h"
#include "base/zip.h"
#include "config_tables.h"
#include "core/common/app_setting.h"
#include "core/patch_mgr.h"
#include "core_world.h"
#include "loopback_server.h"

namespace {
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::Not;

// No file can be larger while it lives.
class SmallDisk {
 public:
  explicit SmallDisk(rlim_t room) : before_(std::signal(SIGXFSZ, SIG_IGN)) { SetRoom(room); }
  ~SmallDisk() {
    SetRoom(RLIM_INFINITY);
    std::signal(SIGXFSZ, before_);
  }
  void SetRoom(rlim_t room) const {
    const rlimit limit{room, RLIM_INFINITY};
    setrlimit(RLIMIT_FSIZE, &limit);
  }

 private:
  void (*before_)(int);
};

class PatchTest : public testing::Test, protected CoreWorld {
 protected:
  PatchTest() {
    UseTables({{"networkconfiglang", R"({"dataList":[{"id":2,"value":"network"},{"id":3,"value":"write"},
        {"id":4,"value":"unpack"},{"id":5,"value":"damaged"},{"id":17,"value":"{0} MB"}]})"}});
    ConfigManager::Instance().SetLanguage(LanguageTypeEnum::CN);
    AppSetting::Instance().mask = 0;
    assets.patchVersion = "3";
    assets.cdnUrls = {server.Url("/")};
  }

  static std::string Archive(const std::string& name, const std::string& text) {
    ZipWriter archive;
    archive.Add(name, text);
    return archive.Finish();
  }
  void Offer(int id, const std::string& bytes) {
    const std::string url = std::to_string(id) + ".zip";
    files[url] = bytes;
    std::erase_if(assets.patchInfos, [&](const PatchInfo& info) { return info.id == id; });
    assets.patchInfos.push_back({.id = id, .amd5 = Hex(Md5(bytes)), .size = 2, .url = url});
  }
  void Answer(const std::string& request, const LoopbackServer::Send& send) {
    for (const auto& [name, bytes] : files) {
      if (request.find(name) == request.npos) continue;
      const std::size_t range = request.find("Range: bytes=");
      const bool isPart = range != request.npos && knowsParts;
      const std::string body = bytes.substr(isPart ? std::stoul(request.substr(range + 13)) : 0);
      send((isPart ? "HTTP/1.1 206 Partial\r\n" : "HTTP/1.1 200 OK\r\n") +
           ("Content-Length: " + std::to_string(body.size())) + "\r\n\r\n" +
           body.substr(0, std::exchange(breaksAt, body.npos)));
    }
  }
  // One start of the client, up to the login.
  bool Install() {
    HttpClient http;
    PatchMgr patches(app, http, folders, settings);
    bool finished = false;
    const std::function<void()> start = [&] {
      patches.StartDownLoad(
          assets, [&] { finished = true; }, start);
    };
    start();
    return StepUntil([&] {
      http.Poll();
      return finished;
    });
  }
  std::string Installed(const std::string& name) {
    return ReadFile(folders.GetAssetPackPath() + "/" + name).value_or("none");
  }

  std::map<std::string, std::string> files;
  std::size_t breaksAt = std::string::npos;  // the next answer, after so many bytes
  bool knowsParts = true;
  LoopbackServer server{
      [this](const std::string& request, const LoopbackServer::Send& send) { Answer(request, send); }};
  AssetInfo assets;
  ClientSettings settings;
  BoxPresser boxes;
};

TEST_F(PatchTest, InstallsWhatIsMissingAndNothingTwice) {
  Offer(1, Archive("common/a.asset", "a"));
  Offer(2, Archive("common/b.asset", "b"));
  WriteFile(folders.GetZipPackPath() + "/old", "of a client that was killed");
  ASSERT_TRUE(Install());
  EXPECT_EQ(Installed("common/a.asset") + Installed("common/b.asset"), "ab");
  EXPECT_THAT(boxes.texts, ElementsAre("4 MB"));
  EXPECT_TRUE(ListFiles(folders.GetZipPackPath()).empty());

  Offer(2, Archive("common/b.asset", "b2"));  // the same version: nobody looks
  ASSERT_TRUE(Install());
  EXPECT_EQ(Installed("common/b.asset"), "b");
  assets.patchVersion = "2";  // also back to an older one
  ASSERT_TRUE(Install());
  EXPECT_EQ(Installed("common/b.asset"), "b2");
  EXPECT_EQ(server.Requests().size(), 3u);
  boxes.texts.clear();
  assets.patchVersion = "1";  // with the same archives: nobody is asked for nothing
  ASSERT_TRUE(Install());
  EXPECT_TRUE(boxes.texts.empty());
}

TEST_F(PatchTest, DamagedArchivesAreFetchedAgain) {
  const std::string whole = Archive("common/a.asset", "a");
  Offer(1, whole);
  files["1.zip"].back() ^= 1;
  boxes.beforePress = [&] { files["1.zip"] = boxes.texts.size() == 2 ? whole : files["1.zip"]; };
  ASSERT_TRUE(Install());
  EXPECT_THAT(boxes.texts, ElementsAre("2 MB", "damaged"));
  EXPECT_EQ(Installed("common/a.asset"), "a");
}

TEST_F(PatchTest, WhatBrokeOffGoesOnWhereItStopped) {
  const std::string whole = Archive("common/a.asset", "a");
  const auto ranges = [&] {
    std::vector<std::string> asked;
    for (const std::string& request : server.Requests()) {
      const std::size_t range = request.find("Range: bytes=");
      asked.push_back(range == request.npos ? "all"
                                            : request.substr(range + 13, request.find('\r', range) - range - 13));
    }
    return asked;
  };
  Offer(1, whole);
  breaksAt = 40;
  ASSERT_TRUE(Install());
  EXPECT_THAT(boxes.texts, ElementsAre("2 MB", "network"));
  EXPECT_THAT(ranges(), ElementsAre("all", "40-"));
  EXPECT_EQ(Installed("common/a.asset"), "a");

  assets.patchVersion = "4";
  Offer(1, Archive("common/a.asset", "b"));
  breaksAt = 50;
  boxes.beforePress = [&] {
    if (boxes.texts.back() == "network") Offer(1, Archive("common/a.asset", "c"));  // another replaces it
  };
  ASSERT_TRUE(Install());
  EXPECT_EQ(Installed("common/a.asset"), "c");

  assets.patchVersion = "5";
  boxes.beforePress = [] {};
  Offer(1, Archive("common/a.asset", "d"));
  breaksAt = 60;
  knowsParts = false;
  ASSERT_TRUE(Install());
  EXPECT_EQ(Installed("common/a.asset"), "d");
  EXPECT_THAT(ranges(), ElementsAre("all", "40-", "all", "all", "all", "60-"));
}

TEST_F(PatchTest, WhoeverAgreedToASmallPatchIsAskedAboutALargerOne) {
  Offer(1, Archive("common/a.asset", "a"));
  breaksAt = 0;
  boxes.beforePress = [&] {
    if (boxes.texts.back() == "network") assets.patchInfos[0].size = 300;
  };
  ASSERT_TRUE(Install());
  EXPECT_THAT(boxes.texts, ElementsAre("2 MB", "network", "300 MB"));
}

TEST_F(PatchTest, WhatIsLostOrDamagedOfAPatchIsMissed) {
  const std::string tables = [] {
    ZipWriter bundle;
    bundle.Add("gameArg", "a table", ZipWriter::Method::Store);
    return bundle.Finish();
  }();
  Offer(1, Archive("chinese/config.asset", tables));
  const auto isIntact = [&] {
    HttpClient http;
    return PatchMgr(app, http, folders, settings).IsIntact();
  };
  EXPECT_TRUE(isIntact());
  ASSERT_TRUE(Install());
  EXPECT_TRUE(isIntact());
  std::string damaged = tables;
  damaged[damaged.find("a table")] ^= 1;
  WriteFile(folders.GetAssetPackPath() + "/chinese/config.asset", damaged);
  EXPECT_FALSE(isIntact());
  RemoveFolder(folders.GetAssetPackPath());
  EXPECT_FALSE(isIntact());
}

TEST_F(PatchTest, AServerThatFailsGivesWayToTheNext) {
  Offer(1, Archive("common/a.asset", "a"));
  assets.cdnUrls = {"http://127.0.0.1:1/", server.Url("/")};
  ASSERT_TRUE(Install());
  EXPECT_THAT(boxes.texts, ElementsAre("2 MB", "network"));
}

TEST_F(PatchTest, ADiskThatIsTooSmallForWhatTheArchiveHoldsIsAskedAbout) {
  Offer(1, Archive("common/a.asset", std::string(100'000, 'a')));  // packed it is small
  const SmallDisk disk(10'000);
  boxes.beforePress = [&] { disk.SetRoom(boxes.texts.size() == 2 ? RLIM_INFINITY : 10'000); };
  EXPECT_TRUE(Install());
  EXPECT_THAT(boxes.texts, ElementsAre("2 MB", "write"));
  EXPECT_EQ(server.Requests().size(), 1u) << "what was downloaded is kept";
}

TEST_F(PatchTest, AnArchiveThatWasRemovedOrCantBeReadIsFetchedAgain) {
  Offer(1, Archive("common/a.asset", "a"));
  LocalPatch(folders.WriteablePath() + "/patch.json").UpdateDownPatchInfo(1, assets.patchInfos[0].amd5);
  ASSERT_TRUE(Install());
  EXPECT_THAT(boxes.texts, ElementsAre("unpack"));
  EXPECT_EQ(Installed("common/a.asset"), "a");
}

TEST_F(PatchTest, NoPatchWritesOutsideOfItsFolder) {
  const auto firstFailure = [&] {
    boxes.texts.clear();
    HttpClient http;
    PatchMgr patches(app, http, folders, settings);
    patches.StartDownLoad(
        assets, [] { FAIL(); }, [] {});
    StepUntil([&] {
      http.Poll();
      return boxes.texts.size() > 1;
    });
    return boxes.texts.back();
  };
  Offer(1, Archive("../../outside", "a"));  // an entry of the archive
  EXPECT_EQ(firstFailure(), "write");
  EXPECT_THAT(ListFiles(folder.path), Not(Contains(EndsWith("outside"))));
}

TEST_F(PatchTest, AFullDiskIsAskedAboutAndTriedAgain) {
  std::string large;
  for (int i = 0; i < 20000; ++i) large += char(app.random.Next());
  Offer(1, Archive("common/a.asset", large));
  const SmallDisk disk(1000);
  boxes.beforePress = [&] {
    if (boxes.texts.size() == 3) disk.SetRoom(RLIM_INFINITY);
  };
  EXPECT_TRUE(Install());
  EXPECT_THAT(boxes.texts, ElementsAre("2 MB", "write", "write"));
  EXPECT_EQ(Installed("common/a.asset"), large);
}

TEST_F(PatchTest, AClientThatIsKilledLeavesWholeFilesAndGoesOnFromThem) {
  const std::string text(3'000'000, 'a');
  ZipWriter archive;
  for (int i = 0; i < 5; ++i) archive.Add("common/" + std::to_string(i), text);
  Offer(1, archive.Finish());
  Offer(2, Archive("common/last", text));
  const auto isWhole = [&] {
    for (const std::string& name : ListFiles(folders.GetAssetPackPath())) {
      if (name.find(".new") == name.npos && Installed(name) != text) return false;
    }
    return true;
  };
  for (int milliseconds = 0; milliseconds < 60; milliseconds += 4) {
    const pid_t client = fork();
    if (client == 0) {
      Install();
      _exit(0);
    }
    usleep(useconds_t(milliseconds) * 1000);
    kill(client, SIGKILL);
    waitpid(client, nullptr, 0);
    EXPECT_TRUE(isWhole()) << "after " << milliseconds << " ms";
  }
  ASSERT_TRUE(Install());
  EXPECT_TRUE(isWhole());
  EXPECT_EQ(ListFiles(folders.GetAssetPackPath()).size(), 6u);
}

TEST_F(PatchTest, ARecordThatWasCutShortMeansFetchingAnew) {
  Offer(1, Archive("common/a.asset", "a"));
  ASSERT_TRUE(Install());
  WriteFile(folders.WriteablePath() + "/patch.json", R"({"patchVersion":3,"downL)");
  ASSERT_TRUE(Install());
  EXPECT_EQ(server.Requests().size(), 2u);
}

}  // namespace
