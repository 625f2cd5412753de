#include "core/patch_mgr.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <future>

#include "base/files.h"
#include "base/guard.h"
#include "base/hash.h"
#include "base/message_bus.h"
#include "base/messages/globalmsg.h"
#include "base/messages/loadingmsg.h"
#include "base/zip.h"
#include "config/config_manager.h"
#include "config/packed_config.h"
#include "config/texts/login.h"
#include "config/texts/networkconfig.h"
#include "core/common/app_setting.h"
#include "core/screen_manager.h"
#include "core/u_resources.h"
#include "engine/app.h"

namespace {
constexpr float kDownLoadWeight = 0.7f, kUnzipWeight = 0.2f;  // of the progress that the loading screen shows
constexpr std::size_t kLargestArchive = std::size_t(1) << 30;

std::string RecordFile(const UPlatform& folders) { return folders.WriteablePath() + "/patch.json"; }
std::string InstalledTables(const UPlatform& folders) { return folders.GetAssetBundleBaseUrl() + "/" + kConfigBundle; }

// The archive came, or the rest of it, or nothing was left to come.
bool IsWhole(int status) { return status == 200 || status == 206 || status == 416; }

// Whether it is the archive; what isn't goes. Takes long for a large one.
bool Check(const std::string& path, const std::string& md5) {
  const bool isRight = Hex(Md5OfFile(path)) == md5;
  isRight ? SyncFiles(std::filesystem::path(path).parent_path()) : RemoveFile(path);
  return isRight;
}

template <class Result>
bool IsReady(const std::future<Result>& work) {
  return work.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

}  // namespace

bool RemovePatches(const UPlatform& folders) {
  const bool areThere = !ListFiles(folders.GetAssetPackPath()).empty();
  RemoveFile(RecordFile(folders));
  RemoveFolder(folders.GetAssetPackPath());
  return areThere;
}

bool RemovePatch(const UPlatform& folders, const std::string& bundle) {
  const std::string file = folders.GetAssetPackPath() + "/" + bundle;
  if (!FileExists(file)) return false;
  RemoveFile(RecordFile(folders));
  RemoveFile(file);
  return true;
}

PatchMgr::PatchMgr(App& app, HttpClient& http, const UPlatform& folders, const ClientSettings& settings)
    : app_(app), http_(http), folders_(folders), settings_(settings), record_(RecordFile(folders)) {}

bool PatchMgr::IsIntact() const {
  return Guard("the patched bundles", [this] {
    const std::string folder = folders_.GetAssetPackPath();
    const std::vector<std::string> files = ListFiles(folder);
    if (files.empty() && record_.HasUnpacked()) throw std::runtime_error("they are gone");
    for (const std::string& name : files) {
      if (!name.ends_with(".asset")) continue;
      // To read all would take long. Without the tables no client gets as far as to a better patch.
      name == kConfigBundle ? CheckConfigBundle(folder + "/" + name) : void(ZipReader(folder + "/" + name));
    }
  });
}

std::string PatchMgr::InstalledData() const { return Hex(Md5OfFile(InstalledTables(folders_))); }

void PatchMgr::CheckInstalledData() const { CheckConfigBundle(InstalledTables(folders_)); }

void PatchMgr::Clear() {
  RemovePatches(folders_);
  record_ = LocalPatch(RecordFile(folders_));
}

void PatchMgr::StartDownLoad(const AssetInfo& assets, std::function<void()> finished, std::function<void()> beginAnew) {
  assets_ = assets;
  if (ToInt(assets_.patchVersion) == record_.PatchVersion()) {
    Guard("a patch that was withdrawn", [&] { RemoveFolder(folders_.GetZipPackPath()); });
    return finished();
  }
  finished_ = std::move(finished);
  beginAnew_ = std::move(beginAnew);

  const int size = static_cast<int>(GetAllPatchSize() - GetAllDownloadResSize());
  const bool isAllHere = !FirstWithout(&PatchMgr::IsDownloaded);
  const bool isHidden = AppSetting::Instance().IsMaskOpen(MaskBit::kHidePatchDialogBit);
  if (isAllHere || isHidden || size <= agreedSize_) return Begin();
  const auto agree = [this, size] {
    agreedSize_ = size;
    Begin();
  };
  ScreenManager::Instance().ShowDialog({.content = Format(Lang::Networkconfig::HotUpdateContent.Get(), size),
                                        .yesText = std::string(Lang::Networkconfig::HotUpdateButtonConfirm.Get()),
                                        .noText = std::string(Lang::Login::FirstStartQuit.Get()),
                                        .titleText = std::string(Lang::Networkconfig::HotUpdateTitle.Get())},
                                       agree, [this] { app_.Quit(); });
}

void PatchMgr::Begin() { patch_ = app_.routines.Start(*this, Patch()); }

Routine PatchMgr::Patch() {
  Tell(LoadingMsg::LockAutoUpdate());
  if (track) track("Resource_Start", "Resource_Start");

  while (true) {
    Failure failure = Failure::None;
    if (const PatchInfo* missing = FirstWithout(&PatchMgr::IsDownloaded)) {
      co_await Download(*missing, failure);
    } else if (const PatchInfo* packed = FirstWithout(&PatchMgr::IsUnpacked)) {
      co_await Unpack(*packed, failure);
    } else {
      co_return Finish();
    }
    if (failure != Failure::None) co_await AskToRetry(failure);
    const bool mayBeReplaced = failure == Failure::Network || failure == Failure::Damage;
    if (mayBeReplaced) co_return std::exchange(beginAnew_, {})();
  }
}

const PatchInfo* PatchMgr::FirstWithout(bool (PatchMgr::*state)(const PatchInfo&) const) const {
  const auto found = std::ranges::find_if(assets_.patchInfos, [&](const PatchInfo& i) { return !(this->*state)(i); });
  return found == assets_.patchInfos.end() ? nullptr : &*found;
}

// ---------------------------------------------------------------------------------------------------------------------

Routine PatchMgr::Download(const PatchInfo& archive, Failure& failure) {
  const std::vector<std::string>& servers = assets_.cdnUrls;
  const std::string server = servers.empty() ? std::string() : servers[cdnUrlIndex_ % servers.size()];
  const std::string path = ArchivePath(archive);
  if (const std::uint64_t size = FileSize(path)) Log::Info("{0} goes on behind {1} bytes", archive.url, size);
  const HttpTransfer transfer =
      http_.Send({.url = server + settings_.gameId + "/" + UPlatform::GetCurPackPlatformStr() + archive.url,
                  .file = path,
                  .maxSize = kLargestArchive,
                  .secure = !settings_.allowPlainHttp});
  while (!transfer.IsDone()) {
    ShowDownload(archive, transfer.Progress());
    co_await NextFrame();
  }

  const HttpResponse& response = transfer.Response();
  if (!response.error.empty() || !IsWhole(response.status)) {
    Log::Warning("{0} was not downloaded: {1}, status {2}", archive.url, response.error, response.status);
    failure = response.diskFailed ? Failure::Disk : Failure::Network;
  } else {
    try {
      std::future<bool> check = std::async(std::launch::async, [path, md5 = archive.amd5] { return Check(path, md5); });
      while (!IsReady(check)) co_await NextFrame();
      failure = check.get() ? Failure::None : Failure::Damage;
      if (failure == Failure::None) record_.UpdateDownPatchInfo(archive.id, archive.amd5);
    } catch (const std::exception& error) {
      Log::Error("write file exception:{0}", error.what());
      failure = Failure::Disk;
    }
  }
  if (failure == Failure::Network || failure == Failure::Damage) ++cdnUrlIndex_;
}

// Beside the frames, so that the loading screen goes on.
Routine PatchMgr::Unpack(const PatchInfo& archive, Failure& failure) {
  const auto done = std::ranges::count_if(assets_.patchInfos, [&](const PatchInfo& i) { return IsUnpacked(i); });
  const std::size_t count = assets_.patchInfos.size();
  const std::string counter = Format("{0}/{1}", done + 1, count);
  Tell(LoadingMsg::UpdateProcess{.share = kDownLoadWeight + kUnzipWeight * float(done) / float(count)});
  Tell(LoadingMsg::Show{.tip = Format(Lang::Networkconfig::Unzip.Get(), counter)});

  const std::string path = ArchivePath(archive);
  std::future<void> unpacking =
      std::async(std::launch::async, [path, folder = folders_.GetAssetPackPath()] { Unzip(ZipReader(path), folder); });
  while (!IsReady(unpacking)) co_await NextFrame();
  try {
    unpacking.get();
    record_.UpdateUnZipInfo(archive.id, archive.amd5);
    RemoveFile(path);
  } catch (const std::exception& error) {
    Log::Error("extract zip file:{0}, exception:{1}", path, error.what());
    failure = dynamic_cast<const FileError*>(&error) ? Failure::Disk : Failure::Unpacking;
  }
  // One that can't be read must come anew; where only the disk is full, it needn't.
  if (failure == Failure::Unpacking) {
    Guard("the patch record", [&] { record_.UpdateDownPatchInfo(archive.id, {}); });
  }
}

Routine PatchMgr::AskToRetry(Failure failure) {
  retry_ = false;
  ScreenManager::Instance().ShowRetry(LangText{ConfigTypeEnum::Networkconfiglang, int(failure)}.Get(),
                                      Bind<&PatchMgr::OnRetry>(this));
  do co_await NextFrame();
  while (!retry_);
}

// From here on everything is read from the patched bundles.
void PatchMgr::Finish() {
  const int version = ToInt(assets_.patchVersion);
  agreedSize_ = -1;
  // Before the version is noted, after which nobody would look here again.
  Guard("what is left of the archives", [&] { RemoveFolder(folders_.GetZipPackPath()); });
  Guard("the patch record", [&] { record_.SetPatchVersion(version); });  // unsaved, the next start looks again
  ConfigManager::Instance().Clear();
  UResources::Instance().ClearAllAsset();
  UResources::Instance().Init();
  Tell(LoadingMsg::UpdateProcess{.share = kDownLoadWeight + kUnzipWeight});  // the rest is the login scene's
  Tell(LoadingMsg::UnLockAutoUpdate());
  Tell(GlobalMsg::PatchInfoUpdated{.version = version});
  if (track) track("finishDownloadRes", "Resource_END");
  finished_();
}

// ---------------------------------------------------------------------------------------------------------------------

float PatchMgr::GetAllPatchSize() const {
  float size = 0;
  for (const PatchInfo& archive : assets_.patchInfos) size += IsUnpacked(archive) ? 0 : archive.size;
  return size;
}

float PatchMgr::GetAllDownloadResSize() const {
  float size = 0;
  for (const PatchInfo& archive : assets_.patchInfos) {
    if (IsDownloaded(archive) && !IsUnpacked(archive)) size += archive.size;
  }
  return size;
}

void PatchMgr::ShowDownload(const PatchInfo& archive, float progress) const {
  const float done = archive.size * progress + GetAllDownloadResSize();
  const float all = std::max(GetAllPatchSize(), 0.001f);
  Tell(LoadingMsg::UpdateProcess{.share = kDownLoadWeight * done / all});
  Tell(LoadingMsg::Show{.tip = Format(Lang::Networkconfig::Download.Get(), done / all * 100, done, all)});
}
