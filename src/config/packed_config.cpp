#include "config/packed_config.h"

#include <zip.h>

#include <memory>

ConfigManager::Source PackedConfig(std::string gameFolder) {
  const std::string path = std::move(gameFolder) + "/chinese/config.asset";
  const std::shared_ptr<zip_t> bundle(zip_open(path.c_str(), ZIP_RDONLY, nullptr), [](zip_t* opened) {
    if (opened) zip_discard(opened);
  });
  return [bundle](std::string_view asset) -> std::optional<std::string> {
    const std::string name(asset.substr(asset.rfind('/') + 1));
    zip_stat_t info;
    if (!bundle || zip_stat(bundle.get(), name.c_str(), 0, &info) != 0) return std::nullopt;
    const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen(bundle.get(), name.c_str(), 0),
                                                                  &zip_fclose);
    std::string bytes(info.size, '\0');
    if (!file || zip_fread(file.get(), bytes.data(), info.size) != static_cast<zip_int64_t>(info.size)) {
      return std::nullopt;
    }
    return bytes;
  };
}
