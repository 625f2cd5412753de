#include "config/packed_config.h"

#include <stdexcept>

#include "base/guard.h"
#include "base/text.h"
#include "base/zip.h"
#include "config/black_tortoise.h"
#include "config/refused_cells.h"

namespace {
std::optional<std::string> ReadTable(const std::string& bundle, std::string_view name) {
  return ZipReader(bundle).Read(std::string(name));
}

void CheckTable(std::string_view name, const std::optional<std::string>& bytes) {
  if (!bytes) throw std::runtime_error("it isn't there");
  std::string text = BlackTortoise::ByteDecrypt(*bytes);
  const std::vector<std::string> refused = RefusedCells(*ConfigUtility::FindConfigInfo(name), text);
  if (!refused.empty()) throw std::runtime_error(refused.front());
}
}  // namespace

ConfigManager::Source PatchedConfig(std::function<std::string()> bundle, std::string installed) {
  return [bundle = std::move(bundle), installed = std::move(installed)](std::string_view path) {
    const std::string_view name = path.substr(path.rfind('/') + 1);
    const std::string patched = bundle();
    std::optional<std::string> table;
    const auto read = [&] {
      table = ReadTable(patched, name);
      CheckTable(name, table);
    };
    const bool isWhole = patched != installed && Guard(Format("the patch's table {0}", name), read);
    return isWhole ? table : ReadTable(installed, name);
  };
}

ConfigManager::Source PackedConfig(const std::string& gameFolder) {
  const std::string bundle = gameFolder + "/" + kConfigBundle;
  (void)ZipReader(bundle);
  return [bundle](std::string_view path) { return ReadTable(bundle, path.substr(path.rfind('/') + 1)); };
}

void CheckConfigBundle(const std::string& bundle) {
  const ZipReader tables(bundle);
  for (int i = 0; i < tables.Count(); ++i) (void)tables.Read(i);
}
