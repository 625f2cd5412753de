#include "core/local_patch.h"

#include <algorithm>
#include <utility>

#include "base/files.h"
#include "base/log.h"

LocalPatch::LocalPatch(std::string file) : file_(std::move(file)) {
  const std::optional<std::string> text = ReadFile(file_);
  if (text && !ReadJson(*text, record_)) Log::Warning("{0} can't be read, so patches are fetched anew", file_);
}

void LocalPatch::SetPatchVersion(int version) {
  record_.patchVersion = version;
  SaveFile();
}

std::string_view LocalPatch::Find(const InfoList& list, int id) {
  const auto found = std::ranges::find(list.infos, id, &Info::id);
  return found == list.infos.end() ? std::string_view() : found->md5;
}

void LocalPatch::Update(InfoList& list, int id, std::string_view md5) {
  std::erase_if(list.infos, [&](const Info& info) { return info.id == id; });
  if (!md5.empty()) list.infos.push_back({id, std::string(md5)});
  SaveFile();
}

void LocalPatch::SaveFile() const { WriteFile(file_, WriteJson(record_)); }
