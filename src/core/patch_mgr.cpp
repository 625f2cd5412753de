#include "core/patch_mgr.h"

#include <algorithm>
#include <chrono>
#include <future>

#include "base/files.h"
#include "base/guard.h"
#include "base/hash.h"
#include "base/message_bus.h"
#include "base/zip.h"
#include "config/config_manager.h"
#include "config/languages.h"
#include "core/common/app_setting.h"
#include "core/screen_manager.h"
#include "core/u_resources.h"
#include "engine/app.h"

namespace {
constexpr float kDownLoadWeight = 0.7f, kUnzipWeight = 0.2f;  // of the progress that the loading screen shows
constexpr std::size_t kLargestArchive = std::size_t(1) << 30;

// What the player reads, as rows of Networkconfiglang.
enum Text { None = 0, NetworkError = 2, WriteError = 3, UnpackError = 4, FileCrash = 5 };

void Send(MsgId id) { MessageManager::Instance().Dispatch(id); }
template <class Value>
void Send(MsgId id, const Value& value) {
  MessageManager::Instance().Dispatch(id, value);
}
}  // namespace

PatchMgr::PatchMgr(App& app, HttpClient& http, const UPlatform& folders, const ClientSettings& settings)
    : app_(app),
      http_(http),
      folders_(folders),
      settings_(settings),
      record_(folders.WriteablePath() + "/patch.json") {}

bool PatchMgr::IsIntact() const {
  return Guard("the patched bundles", [folder = folders_.GetAssetPackPath()] {
    for (const std::string& name : ListFiles(folder)) {
      if (name.ends_with(".asset")) (void)ZipReader(folder + "/" + name);
    }
  });
}

void PatchMgr::Clear() {
  record_.Clear();  // first: a record without its files would never be mended
  RemoveFolder(folders_.GetAssetPackPath());
}

void PatchMgr::StartDownLoad(const AssetInfo& assets, std::function<void()> finished, std::function<void()> beginAnew) {
  assets_ = assets;
  if (ToInt(assets_.patchVersion) == record_.PatchVersion()) return finished();
  finished_ = std::move(finished);
  beginAnew_ = std::move(beginAnew);

  const auto begin = [this] {
    hasAgreed_ = true;
    patch_ = app_.routines.Start(*this, Patch());
  };
  if (hasAgreed_ || AppSetting::Instance().IsMaskOpen(MaskBit::kHidePatchDialogBit)) return begin();
  const int size = static_cast<int>(GetAllPatchSize() - GetAllDownloadResSize());
  ScreenManager::Instance().ShowDialog({.content = Format(Lang::Networkconfig(17).Get(), size),
                                        .yesText = std::string(Lang::Networkconfig(18).Get()),
                                        .noText = std::string(Lang::Networkconfig(19).Get()),
                                        .titleText = std::string(Lang::Networkconfig(16).Get())},
                                       begin, [this] { app_.Quit(); });
}

Routine PatchMgr::Patch() {
  Send(MsgType::LoadingMsg::LockAutoUpdate);
  if (track) track("Resource_Start", "Resource_Start");

  for (const PatchInfo& archive : assets_.patchInfos) {
    while (!IsDownloaded(archive)) co_await Download(archive);
  }
  Send(MsgType::LoadingMsg::UpdateProcess, kDownLoadWeight + kUnzipWeight);
  for (const PatchInfo& archive : assets_.patchInfos) {
    while (!IsUnpacked(archive)) {
      // Its file may have been removed since, or turn out to be damaged.
      if (!IsDownloaded(archive)) co_await Download(archive);
      if (IsDownloaded(archive)) co_await Unpack(archive);
    }
  }
  Finish();
}

// ---------------------------------------------------------------------------------------------------------------------

Routine PatchMgr::Download(const PatchInfo& archive) {
  const std::vector<std::string>& servers = assets_.cdnUrls;
  const std::string server = servers.empty() ? std::string() : servers[cdnUrlIndex_ % servers.size()];
  const HttpTransfer transfer =
      http_.Send({.url = server + settings_.gameId + "/" + UPlatform::GetCurPackPlatformStr() + archive.url,
                  .maxSize = kLargestArchive,
                  .secure = !settings_.allowPlainHttp});
  while (!transfer.IsDone()) {
    ShowDownload(archive, transfer.Progress());
    co_await NextFrame();
  }
  const int text = SaveArchive(archive, transfer.Response());
  if (text == Text::None) co_return;
  co_await AskToRetry(text);
  if (text == Text::WriteError) co_return;
  patch_.Stop();
  const std::function<void()> beginAnew = beginAnew_;  // it may bring another
  beginAnew();
}

// Says what went wrong.
int PatchMgr::SaveArchive(const PatchInfo& archive, const HttpResponse& response) {
  if (!response.IsOk()) {
    Log::Warning("{0} was not downloaded: {1}, status {2}", archive.url, response.error, response.status);
    ++cdnUrlIndex_;
    return Text::NetworkError;
  }
  if (Hex(Md5(response.body)) != archive.amd5) {
    ++cdnUrlIndex_;
    return Text::FileCrash;
  }
  try {
    WriteFile(ArchivePath(archive), response.body);
    record_.UpdateDownPatchInfo(archive.id, archive.amd5);
    return Text::None;
  } catch (const std::exception& error) {
    Log::Error("write file exception:{0}", error.what());
    return Text::WriteError;
  }
}

// Beside the frames, so that the loading screen goes on.
Routine PatchMgr::Unpack(const PatchInfo& archive) {
  const auto done = std::ranges::count_if(assets_.patchInfos, [&](const PatchInfo& i) { return IsUnpacked(i); });
  const std::string counter = Format("{0}/{1}", done + 1, assets_.patchInfos.size());
  Send(MsgType::LoadingMsg::ShowMsg, Format(Lang::Networkconfig(14).Get(), counter));

  const std::string path = ArchivePath(archive);
  std::future<void> unpacking =
      std::async(std::launch::async, [path, folder = folders_.GetAssetPackPath()] { Unzip(ZipReader(path), folder); });
  while (unpacking.wait_for(std::chrono::seconds(0)) != std::future_status::ready) co_await NextFrame();
  int text = Text::None;
  try {
    unpacking.get();
    record_.UpdateUnZipInfo(archive.id, archive.amd5);
    RemoveFile(path);
  } catch (const std::exception& error) {
    Log::Error("extract zip file:{0}, exception:{1}", path, error.what());
    text = dynamic_cast<const FileError*>(&error) ? Text::WriteError : Text::UnpackError;
  }
  // One that can't be read must come anew; where only the disk is full, it needn't.
  if (text == Text::UnpackError) {
    Guard("the patch record", [&] { record_.UpdateDownPatchInfo(archive.id, {}); });
  }
  if (text != Text::None) co_await AskToRetry(text);
}

Routine PatchMgr::AskToRetry(int text) {
  retry_ = false;
  ScreenManager::Instance().ShowConfirm(Lang::Networkconfig(text).Get(), Bind<&PatchMgr::OnRetry>(this), true);
  do co_await NextFrame();
  while (!retry_);
}

// From here on everything is read from the patched bundles.
void PatchMgr::Finish() {
  const int version = ToInt(assets_.patchVersion);
  hasAgreed_ = false;
  Guard("the patch record", [&] { record_.SetPatchVersion(version); });  // unsaved, the next start looks again
  ConfigManager::Instance().Clear();
  UResources::Instance().ClearAllAsset();
  UResources::Instance().Init();
  Send(MsgType::LoadingMsg::UpdateProcess, 1.0f);
  Send(MsgType::LoadingMsg::UnLockAutoUpdate);
  Send(MsgType::GlobalMsg::updatePatchInfo, version);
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

std::string PatchMgr::ArchivePath(const PatchInfo& archive) const {
  return SafeJoin(folders_.GetZipPackPath(), UPlatform::GetCurPackPlatformStr() + archive.url);
}

void PatchMgr::ShowDownload(const PatchInfo& archive, float progress) const {
  const float done = archive.size * progress + GetAllDownloadResSize();
  const float all = std::max(GetAllPatchSize(), 0.001f);
  Send(MsgType::LoadingMsg::UpdateProcess, kDownLoadWeight * done / all);
  Send(MsgType::LoadingMsg::ShowMsg, Format(Lang::Networkconfig(15).Get(), done / all * 100, done, all));
}
