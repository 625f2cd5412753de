// Packs the game data, text that a person edits, into the bundles that the client reads, and the folder "server" into
// what the local resource server offers: packer <build folder> <data folder>...
//
// Every folder of the data becomes one bundle, an uncompressed zip of its files, named and addressed as data/README.md
// says. Config tables are enciphered on the way, and what battles need to know of bodies, rooms and documents is
// gathered in one asset. What is wrong with the data is listed (tools/checks), and the game gets all the rest. The file
// "game.packed" says that there was nothing: without it the next build packs, and tells it, again. Last come the kinds
// of the simulation that no sample shows.

#include <cstring>
#include <iostream>
#include <map>
#include <set>
#include <string>

#include "base/files.h"
#include "base/log.h"
#include "base/zip.h"
#include "battle/assets.h"
#include "checks/battle_check.h"
#include "checks/data_check.h"
#include "checks/unused_kinds.h"
#include "config/black_tortoise.h"
#include "config/registry.h"
#include "engine/bundle.h"

namespace {
constexpr std::string_view kServer = "server/";
constexpr std::string_view kPatch = "patch/";  // within it: a folder for each archive, with the assets that it changes

using Bundles = std::map<std::string, BundleContent>;  // by path

void Add(Bundles& bundles, std::string_view asset, std::string bytes) {
  bundles[LowerCase(BundlePath(asset))][std::string(AssetName(asset))] = std::move(bytes);
}

Bundles Pack(const GameData& data) {
  Bundles bundles;
  for (const auto& [asset, file] : data.Files()) {
    if (!asset.starts_with(kConfigFolder)) Add(bundles, asset, file.text);
  }
  const ConfigManager::Source tables = data.Tables();
  for (const ConfigInfo& info : ConfigTables()) {
    const std::string path = ConfigManager::GetResPathNameByTypeEnum(info.id);
    Add(bundles, path, tables(path).value());
  }
  std::vector<std::string> leftOut;  // as the check has said
  Add(bundles, BattleAssets::kPath, GatherBattleAssets(data, leftOut));
  return bundles;
}

std::string Archive(const BundleContent& content) {
  ZipWriter bundle;
  for (const auto& [name, bytes] : content) bundle.Add(name, bytes, ZipWriter::Method::Store);
  return bundle.Finish();
}

// A patch replaces whole bundles, so what it doesn't change goes along.
std::string PackPatch(const std::string& folder, GameData data, const Bundles& installed) {
  data.ReadFolder(folder);
  ZipWriter archive;
  for (const auto& [path, content] : Pack(data)) {
    const auto known = installed.find(path);
    if (known == installed.end() || known->second != content) archive.Add(path, Archive(content));
  }
  return archive.Finish();
}

void PackServer(const std::string& folder, const std::string& output, const GameData& data, const Bundles& bundles) {
  std::set<std::string> patches;
  for (const std::string& path : ListFiles(folder)) {
    if (path.starts_with(kPatch)) {
      patches.insert(path.substr(0, path.find('/', kPatch.size())));
    } else {
      WriteFile(output + "/" + path, ReadFile(folder + "/" + path).value(), FileSync::Later);
    }
  }
  for (const std::string& patch : patches) {
    WriteFile(output + "/" + patch + ".zip", PackPatch(folder + "/" + patch, data, bundles), FileSync::Later);
  }
}
}  // namespace

int main(int count, char** arguments) {
  if (count < 3) {
    std::cerr << "usage: packer <build folder> <data folder>...\n";
    return 2;
  }
  const std::string build = arguments[1], game = build + "/game", server = build + "/server",
                    stamp = build + "/game.packed";
  RemoveFile(stamp);
  Log::SetSink([](Log::Level, std::string_view) {});  // the client's readers would say once more what the checks say
  GameData data;
  for (int i = 2; i < count; i++) data.ReadFolder(arguments[i]);
  const Bundles bundles = Pack(data);

  // The folders are the packer's own: what is gone from the data must not be found any more.
  RemoveFolder(game);
  RemoveFolder(server);
  for (int i = 2; i < count; i++) {
    PackServer(std::string(arguments[i]) + "/" + std::string(kServer), server, data, bundles);
  }
  std::string manifest;  // each bundle with the bundles that must be loaded before it
  for (const auto& [path, content] : bundles) {
    WriteFile(game + "/" + path, Archive(content), FileSync::Later);
    manifest += (manifest.empty() ? "{\"" : ",\n\"") + path + "\":[]";
  }
  WriteFile(game + "/" + BundleManifest::kFile, Archive({{BundleManifest::kName, manifest + "}"}}), FileSync::Later);

  const std::vector<std::string> faults = CheckData(data);
  for (const std::string& fault : faults) std::cerr << fault << "\n";
  for (const std::string& kinds : UnusedKinds(data)) std::cerr << "no sample uses " << kinds << "\n";
  if (faults.empty()) WriteFile(stamp, "", FileSync::Later);
}
