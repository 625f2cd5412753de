// Packs the game data, text that a person edits, into the bundles that the client reads: pack <data> <output>.
//
// Every folder of the data becomes one bundle, an uncompressed zip of its files, named and addressed as data/README.md
// says. Config tables are enciphered on the way. Then all tables are read back as the client will read them, and what
// is wrong with them is listed; the tests fail over it, the packer only where there is no table for a file.

#include <zip.h>

#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <map>
#include <stdexcept>
#include <string>

#include "config/black_tortoise.h"
#include "config/data_check.h"
#include "config/packed_config.h"
#include "config/registry.h"

namespace fs = std::filesystem;

namespace {
constexpr const char* kConfigFolder = "Chinese/Config";
constexpr const char* kEmptyTable = "{\"dataList\":[]}";

using Files = std::map<std::string, std::string>;  // contents by asset name
using Bundles = std::map<std::string, Files>;      // by folder

std::string ReadFile(const fs::path& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

Bundles ReadData(const fs::path& data) {
  Bundles bundles;
  for (const fs::directory_entry& entry : fs::recursive_directory_iterator(data)) {
    const fs::path path = fs::relative(entry.path(), data);
    if (!entry.is_regular_file() || !path.has_parent_path()) continue;
    bundles[path.parent_path().generic_string()][path.stem().string()] = ReadFile(entry.path());
  }
  return bundles;
}

// Tables without a file are empty, so that the client finds every one. False where a file belongs to no table.
bool Encipher(Files& tables) {
  Files enciphered;
  for (const ConfigInfo& info : ConfigTables()) {
    const auto file = tables.find(std::string(info.fileName));
    const std::string text = file == tables.end() ? kEmptyTable : file->second;
    enciphered[std::string(info.fileName)] = BlackTortoise::StrEncryptToBytes(text);
  }
  bool allKnown = true;
  for (const auto& [name, text] : tables) {
    if (enciphered.contains(name)) continue;
    std::cerr << kConfigFolder << "/" << name << ": there is no such table\n";
    allKnown = false;
  }
  tables = std::move(enciphered);
  return allKnown;
}

// The folder in lower case is the bundle's path. Equal contents give equal bytes, whenever they are packed.
void WriteBundle(const fs::path& output, std::string folder, const Files& files) {
  for (char& c : folder) {
    if ('A' <= c && c <= 'Z') c = static_cast<char>(c + 'a' - 'A');
  }
  const fs::path path = output / (folder + ".asset");
  fs::create_directories(path.parent_path());
  zip_t* bundle = zip_open(path.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
  if (!bundle) throw std::runtime_error("can't write " + path.string());
  for (const auto& [name, bytes] : files) {
    const zip_int64_t entry =
        zip_file_add(bundle, name.c_str(), zip_source_buffer(bundle, bytes.data(), bytes.size(), 0), ZIP_FL_ENC_UTF_8);
    zip_set_file_compression(bundle, entry, ZIP_CM_STORE, 0);
    zip_file_set_dostime(bundle, entry, 0, 0, 0);
  }
  if (zip_close(bundle) != 0) throw std::runtime_error("can't write " + path.string());
}
}  // namespace

int main(int count, char** arguments) {
  if (count != 3) {
    std::cerr << "usage: pack <data folder> <output folder>\n";
    return 2;
  }
  const fs::path output = arguments[2];
  Bundles bundles = ReadData(arguments[1]);
  if (!Encipher(bundles[kConfigFolder])) return 1;
  for (const auto& [folder, files] : bundles) WriteBundle(output, folder, files);
  for (const std::string& problem : CheckConfigData(PackedConfig(output.string()))) std::cerr << problem << "\n";
}
