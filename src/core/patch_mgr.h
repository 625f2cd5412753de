#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "base/http.h"
#include "base/owner.h"
#include "base/routine.h"
#include "config/server_list.h"
#include "core/client_settings.h"
#include "core/local_patch.h"
#include "core/u_platform.h"

class App;

// Brings the game data up to the version that the server list asks for, between that list and the login. Archives of
// bundles are downloaded, checked and unpacked, one after another; the loading screen shows how far it is. What fails
// is tried again when the player presses the button, and what was done stays done, also after the end of the process.
class PatchMgr : public Owner {
 public:
  PatchMgr(App& app, HttpClient& http, const UPlatform& folders, const ClientSettings& settings);

  // Calls back at once where nothing is to be done. Otherwise the player is asked first, unless the server list says
  // not to; whoever declines leaves the game. What can't be downloaded may have been replaced since: `beginAnew` then
  // fetches the list again, and the patch that it names goes on where this one stopped.
  void StartDownLoad(const AssetInfo& assets, std::function<void()> finished, std::function<void()> beginAnew);

  int GetLocalPatchVersion() const { return record_.PatchVersion(); }
  bool IsIntact() const;  // all bundles that patches have installed can be opened
  void Clear();           // the record and those bundles: the next patch installs all anew

  std::function<void(std::string_view event, std::string_view type)> track;  // of the analysis of how players get on

 private:
  Routine Patch();
  Routine Download(const PatchInfo& archive);
  Routine Unpack(const PatchInfo& archive);
  Routine AskToRetry(int text);
  void OnRetry() { retry_ = true; }
  void Finish();

  bool IsDownloaded(const PatchInfo& archive) const { return record_.GetDownPatchMD5(archive.id) == archive.amd5; }
  bool IsUnpacked(const PatchInfo& archive) const { return record_.GetUnZipMD5(archive.id) == archive.amd5; }
  float GetAllPatchSize() const;        // of what isn't unpacked yet
  float GetAllDownloadResSize() const;  // of that, what is downloaded
  std::string ArchivePath(const PatchInfo& archive) const;
  int SaveArchive(const PatchInfo& archive, const HttpResponse& response);
  void ShowDownload(const PatchInfo& archive, float progress) const;

  App& app_;
  HttpClient& http_;
  const UPlatform& folders_;
  const ClientSettings& settings_;
  LocalPatch record_;
  AssetInfo assets_;
  std::function<void()> finished_, beginAnew_;
  RoutineHandle patch_;
  bool hasAgreed_ = false;       // the player, to this patch
  std::size_t cdnUrlIndex_ = 0;  // the next one after each failure
  bool retry_ = false;
};
