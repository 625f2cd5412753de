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

// The record of the patches and the bundles that they brought: the next patch installs all anew. False where there are
// none.
bool RemovePatches(const UPlatform& folders);
// The same for one bundle that is damaged, while the client runs on with the others: the next start fetches all anew.
bool RemovePatch(const UPlatform& folders, const std::string& bundle);

// Brings the game data up to the version that the server list asks for, between that list and the login. Archives of
// bundles are downloaded, checked and unpacked, one after another; the loading screen shows how far it is. What fails
// is tried again when the player presses the button, and what was done stays done, also after the end of the process.
class PatchMgr : public Owner {
 public:
  PatchMgr(App& app, HttpClient& http, const UPlatform& folders, const ClientSettings& settings);

  // Calls back at once where nothing is to be done. Before a download the player is asked, unless the server list says
  // not to; whoever declines leaves the game. What can't be downloaded may have been replaced since: `beginAnew` then
  // fetches the list again, and the patch that it names goes on where this one stopped.
  void StartDownLoad(const AssetInfo& assets, std::function<void()> finished, std::function<void()> beginAnew);

  bool IsIntact() const;  // all bundles that patches have installed are there and can be opened, and so can the tables
  void Clear();           // the record and those bundles: the next patch installs all anew
  std::string InstalledData() const;  // a digest of the tables that the client was installed with
  void CheckInstalledData() const;    // throws where they are damaged

  std::function<void(std::string_view event, std::string_view type)> track;  // of the analysis of how players get on

 private:
  // What went wrong, by the row of Networkconfiglang that tells the player.
  enum class Failure { None = 0, Network = 2, Disk = 3, Unpacking = 4, Damage = 5 };

  void Begin();
  Routine Patch();
  Routine Download(const PatchInfo& archive, Failure& failure);
  Routine Unpack(const PatchInfo& archive, Failure& failure);
  Routine AskToRetry(Failure failure);
  void OnRetry() { retry_ = true; }
  void Finish();

  bool IsDownloaded(const PatchInfo& archive) const { return record_.GetDownPatchMD5(archive.id) == archive.amd5; }
  bool IsUnpacked(const PatchInfo& archive) const { return record_.GetUnZipMD5(archive.id) == archive.amd5; }
  const PatchInfo* FirstWithout(bool (PatchMgr::*state)(const PatchInfo&) const) const;
  float GetAllPatchSize() const;        // of what isn't unpacked yet
  float GetAllDownloadResSize() const;  // of that, what is downloaded
  // Also of one that is there in part. Another archive of the same name begins anew.
  std::string ArchivePath(const PatchInfo& archive) const { return folders_.GetZipPackPath() + "/" + archive.amd5; }
  void ShowDownload(const PatchInfo& archive, float progress) const;

  App& app_;
  HttpClient& http_;
  const UPlatform& folders_;
  const ClientSettings& settings_;
  LocalPatch record_;
  AssetInfo assets_;
  std::function<void()> finished_, beginAnew_;
  RoutineHandle patch_;
  int agreedSize_ = -1;          // of the patch, in MB, to which the player has agreed
  std::size_t cdnUrlIndex_ = 0;  // the next one after each failure
  bool retry_ = false;
};
