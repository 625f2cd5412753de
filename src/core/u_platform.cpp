#include "core/u_platform.h"

#include "base/files.h"
#include "base/text.h"
#include "engine/bundle.h"

std::string UPlatform::GetDownloadingURL(std::string_view path) const {
  const std::string file = "/" + LowerCase(path);
  for (const std::string& folder : {GetAssetPackPath(), GetGameResPackPath()}) {
    if (FileExists(folder + file)) return folder + file;
  }
  return builtIn_ + file;
}
