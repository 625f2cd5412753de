#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

// What this device has of the patches, in the file "patch.json": the version reached, and of each archive the digest
// with which it was downloaded and unpacked. Every change is saved at once, so that a patch goes on where it was
// interrupted.
class LocalPatch {
 public:
  // A file that can't be read counts as empty: the patch is fetched anew.
  explicit LocalPatch(std::string file);

  int PatchVersion() const { return record_.patchVersion; }
  void SetPatchVersion(int version);

  // Empty where there is none; setting an empty one forgets it.
  std::string_view GetDownPatchMD5(int id) const { return Find(record_.downLoadPatchList, id); }
  std::string_view GetUnZipMD5(int id) const { return Find(record_.unzipPatchList, id); }
  void UpdateDownPatchInfo(int id, std::string_view md5) { Update(record_.downLoadPatchList, id, md5); }
  void UpdateUnZipInfo(int id, std::string_view md5) { Update(record_.unzipPatchList, id, md5); }

  bool HasUnpacked() const { return !record_.unzipPatchList.infos.empty(); }
  struct Info {
    std::int32_t id = 0;
    std::string md5;
  };
  struct InfoList {
    std::vector<Info> infos;
  };
  struct JsonInfo {
    std::int32_t patchVersion = 0;
    InfoList downLoadPatchList, unzipPatchList;
  };

 private:
  static std::string_view Find(const InfoList& list, int id);
  void Update(InfoList& list, int id, std::string_view md5);
  void SaveFile() const;

  std::string file_;
  JsonInfo record_;
};
JSON_FIELDS(LocalPatch::Info, id, md5)
JSON_FIELDS(LocalPatch::InfoList, infos)
JSON_FIELDS(LocalPatch::JsonInfo, patchVersion, downLoadPatchList, unzipPatchList)
