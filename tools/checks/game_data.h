#pragma once
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "config/config_manager.h"

// The game data as a person edits it: files by the names of the assets that they become. Reading them never fails:
// what can't be used is told, and the rest goes on without it.
class GameData {
 public:
  struct File {
    std::string path;  // within the data: "Common/Rooms/Yard.json"
    std::string text;
  };

  // All files of a folder that become assets. Later ones replace those of the same name. Of what the local servers
  // offer it is only told what is broken.
  void ReadFolder(const std::string& folder);
  void Add(const std::string& path, std::string text);

  const std::map<std::string, File, std::less<>>& Files() const { return files_; }
  bool Has(std::string_view asset) const { return files_.contains(asset); }
  bool HasPath(std::string_view path) const;  // of an asset, or of a folder, which ends with "/"
  bool HasSheet(std::string_view sheet) const;
  bool HasSprite(std::string_view sheet, std::string_view sprite) const;
  // All JSON files that could be read, but for the tables.
  const std::map<std::string, JsonValue, std::less<>>& Documents() const { return documents_; }
  // The tables as the client gets them. One without a file is empty.
  ConfigManager::Source Tables() const;

  // The file is no JSON. A table then lacks the rows that can't be read.
  bool IsBroken(std::string_view asset) const { return broken_.contains(asset); }

  // What is wrong with files as such, a line for each fault.
  const std::vector<std::string>& Faults() const { return faults_; }

 private:
  void ReadDocument(const std::string& asset, File& file);

  std::map<std::string, File, std::less<>> files_;
  std::map<std::string, JsonValue, std::less<>> documents_;
  std::map<std::string, std::string> folders_;  // as written, by their names in lower case
  mutable std::map<std::string, std::set<std::string, std::less<>>, std::less<>> sprites_;  // of sheets asked for
  std::set<std::string, std::less<>> broken_;
  std::vector<std::string> faults_;
};

inline constexpr std::string_view kConfigFolder = "Chinese/Config/";
