#include "config/packed_config.h"

#include <utility>

#include "base/zip.h"

ConfigManager::Source BundledConfig(std::function<std::string()> bundle) {
  return [bundle = std::move(bundle)](std::string_view path) {
    return ZipReader(bundle()).Read(std::string(path.substr(path.rfind('/') + 1)));
  };
}

ConfigManager::Source PackedConfig(const std::string& gameFolder) {
  const std::string bundle = gameFolder + "/" + kConfigBundle;
  (void)ZipReader(bundle);
  return BundledConfig([bundle] { return bundle; });
}

void CheckConfigBundle(const std::string& bundle) {
  const ZipReader tables(bundle);
  for (int i = 0; i < tables.Count(); ++i) (void)tables.Read(i);
}
