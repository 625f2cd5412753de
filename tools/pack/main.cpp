// Packs the game data, text that a person edits, into the bundles that the client reads, and the folder "server" into
// what the local resource server offers: packer <bundles> <server> <data>...
//
// Every folder of the data becomes one bundle, an uncompressed zip of its files, named and addressed as data/README.md
// says. Config tables are enciphered on the way, and what battles need to know of bodies, rooms and documents is
// gathered in one asset. Then all tables are read back as the client will read them, and what is wrong with them is
// listed; the tests fail over it, the packer only over files that belong to no table and assets that no battle could
// read. Last come the kinds of the simulation that no sample shows.

#include <algorithm>
#include <cstring>
#include <iostream>
#include <map>
#include <set>
#include <string>

#include "base/files.h"
#include "base/json.h"
#include "base/zip.h"
#include "battle/assets.h"
#include "config/black_tortoise.h"
#include "config/data_check.h"
#include "config/packed_config.h"
#include "config/registry.h"
#include "unused_kinds.h"

namespace {
constexpr const char* kConfigFolder = "Chinese/Config";
constexpr const char* kEmptyTable = "{\"dataList\":[]}";

using Files = std::map<std::string, std::string>;  // contents by asset name

constexpr const char* kDescriptions = "art/";  // of pictures and sounds: tools/art has made assets of them
constexpr const char* kServer = "server/";
constexpr const char* kPatch = "patch/";  // within it: a folder for each archive, with the assets that it changes

using Folders = std::map<std::string, Files>;

const std::string kBattleFolder(BattleAssets::kPath, 0, BattleAssets::kPath.rfind('/'));
const std::string kBattleAssets(BattleAssets::kPath.substr(BattleAssets::kPath.rfind('/') + 1));

// All files by folder; those that lie directly in the data folder, as its README, are no assets.
void ReadData(const std::string& data, Folders& folders) {
  for (const std::string& path : ListFiles(data)) {
    const std::size_t slash = path.rfind('/');
    if (slash == std::string::npos || path.starts_with(kDescriptions) || path.starts_with(kServer)) continue;
    std::string name = path.substr(slash + 1);
    if (!name.ends_with(".lua")) name.resize(name.rfind('.'));  // scripts are asked for by their whole names
    folders[path.substr(0, slash)][name] = ReadFile(data + "/" + path).value();
  }
}

// Tables without a file are empty, so that the client finds every one. False where a file belongs to no table.
bool Encipher(Files& tables) {
  Files enciphered;
  for (const ConfigInfo& info : ConfigTables()) {
    const std::string name(info.fileName);
    enciphered[name] = BlackTortoise::StrEncryptToBytes(tables.contains(name) ? tables[name] : kEmptyTable);
  }
  const auto isKnown = [&](const auto& file) {
    if (!enciphered.contains(file.first))
      std::cerr << kConfigFolder << "/" << file.first << ": there is no such table\n";
    return enciphered.contains(file.first);
  };
  const auto known = std::ranges::count_if(tables, isKnown);
  const bool allKnown = known == static_cast<std::ptrdiff_t>(tables.size());
  tables = std::move(enciphered);
  return allKnown;
}

// The simulation reads no templates and clips, and opens no bundles: it gets the rest of the JSON in one asset.
void GatherBattleAssets(Folders& folders) {
  JsonValue::Object gathered;
  for (const auto& [folder, files] : folders) {
    if (!folder.starts_with("Common/") || folder == kBattleFolder) continue;
    for (const auto& [name, text] : files) {
      JsonValue asset;
      if (!text.starts_with('{') || !ReadJson(text, asset)) continue;
      JsonValue::Object members = asset.Members();
      std::erase_if(members, [](const auto& member) {
        return member.first == "template" || member.first == "clip" || member.first == "animator";
      });
      if (!members.empty()) gathered.emplace_back(folder + "/" + name, std::move(members));
    }
  }
  const std::string text = WriteJson(JsonValue(std::move(gathered)));
  BattleAssets().Read(text);
  folders[kBattleFolder][kBattleAssets] = text;
}

// A bundle's path is its folder in lower case.
std::string BundlePath(std::string folder) {
  for (char& c : folder) {
    if ('A' <= c && c <= 'Z') c = static_cast<char>(c + 'a' - 'A');
  }
  return folder + ".asset";
}

std::string Bundle(const Files& files) {
  ZipWriter bundle;
  for (const auto& [name, bytes] : files) bundle.Add(name, bytes, ZipWriter::Method::Store);
  return bundle.Finish();
}

// A patch replaces whole bundles, so what it doesn't change goes along.
std::string Patch(const std::string& data, const Folders& folders) {
  Folders changed;
  ReadData(data, changed);
  ZipWriter archive;
  for (auto& [folder, files] : changed) {
    if (folder == kConfigFolder) {
      for (auto& [name, text] : files) text = BlackTortoise::StrEncryptToBytes(text);
    }
    if (const auto known = folders.find(folder); known != folders.end())
      files.insert(known->second.begin(), known->second.end());
  }
  Folders patched = changed;
  patched.insert(folders.begin(), folders.end());
  GatherBattleAssets(patched);
  if (patched[kBattleFolder] != folders.at(kBattleFolder)) changed[kBattleFolder] = patched[kBattleFolder];
  for (const auto& [folder, files] : changed) archive.Add(BundlePath(folder), Bundle(files));
  return archive.Finish();
}

void PackServer(const std::string& data, const std::string& output, const Folders& folders) {
  std::set<std::string> patches;
  for (const std::string& path : ListFiles(data)) {
    if (path.starts_with(kPatch)) {
      patches.insert(path.substr(0, path.find('/', std::strlen(kPatch))));
    } else {
      WriteFile(output + "/" + path, ReadFile(data + "/" + path).value(), FileSync::Later);
    }
  }
  for (const std::string& patch : patches) {
    WriteFile(output + "/" + patch + ".zip", Patch(data + "/" + patch, folders), FileSync::Later);
  }
}
}  // namespace

int main(int count, char** arguments) {
  if (count < 4) {
    std::cerr << "usage: packer <output folder> <output folder of the server> <data folder>...\n";
    return 2;
  }
  const std::string output = arguments[1], server = arguments[2];
  Folders folders;
  for (int i = 3; i < count; i++) ReadData(arguments[i], folders);
  if (!Encipher(folders[kConfigFolder])) return 1;
  try {
    GatherBattleAssets(folders);
  } catch (const std::runtime_error& error) {
    std::cerr << error.what() << "\n";
    return 1;
  }

  // The folders are the packer's own: what is gone from the data must not be found any more.
  RemoveFolder(output);
  RemoveFolder(server);
  for (int i = 3; i < count; i++) PackServer(std::string(arguments[i]) + "/" + kServer, server, folders);
  std::string manifest;  // each bundle with the bundles that must be loaded before it
  for (const auto& [folder, files] : folders) {
    const std::string path = BundlePath(folder);
    WriteFile(output + "/" + path, Bundle(files), FileSync::Later);
    manifest += (manifest.empty() ? "{\"" : ",\n\"") + path + "\":[]";
  }
  WriteFile(output + "/streamingassets", Bundle({{"assetbundlemanifest", manifest + "}"}}), FileSync::Later);
  for (const std::string& problem : CheckConfigData(PackedConfig(output))) std::cerr << problem << "\n";
  for (const std::string& kinds : UnusedKinds(folders[kBattleFolder][kBattleAssets], PackedConfig(output))) {
    std::cerr << "no sample uses " << kinds << "\n";
  }
}
