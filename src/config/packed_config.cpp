#include "config/packed_config.h"

#include <memory>

#include "base/zip.h"

ConfigManager::Source PackedConfig(const std::string& gameFolder) {
  return [bundle = std::make_shared<ZipReader>(gameFolder + "/chinese/config.asset")](std::string_view path) {
    return bundle->Read(std::string(path.substr(path.rfind('/') + 1)));
  };
}
