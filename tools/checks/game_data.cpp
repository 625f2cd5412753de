#include "checks/game_data.h"

#include "base/files.h"
#include "base/text.h"
#include "checks/json_faults.h"
#include "config/black_tortoise.h"
#include "engine/bundle.h"
#include "engine/draw/sprite_sheet.h"

namespace {
constexpr std::string_view kDescriptions = "art/";  // of pictures and sounds: tools/art has made assets of them
constexpr std::string_view kServer = "server/";
constexpr std::string_view kEmptyTable = "{\"dataList\":[]}";

// A table has a row a line. A broken one costs itself, not the others.
std::string WholeRows(std::string_view text) {
  std::string rows;
  for (std::string_view line : Split(text, '\n')) {
    line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size()));
    line = line.substr(0, line.find_last_not_of(" \t\r,") + 1);
    if (!line.starts_with('{') || !FindJsonFault(line).empty()) continue;
    rows.append(rows.empty() ? "" : ",\n").append(line);
  }
  return "{\"dataList\":[\n" + rows + "\n]}";
}
}  // namespace

void GameData::ReadFolder(const std::string& folder) {
  for (const std::string& path : ListFiles(folder)) {
    // Those that lie directly in the folder, as its README, are no assets.
    const bool isMeant = path.find('/') != path.npos && !path.starts_with(kDescriptions);
    if (isMeant) Add(path, ReadFile(folder + "/" + path).value());
  }
}

void GameData::Add(const std::string& path, std::string text) {
  if (path.starts_with(kServer)) {  // no asset, but as easily broken
    const std::string fault = path.ends_with(".json") ? FindJsonFault(text) : "";
    if (!fault.empty()) faults_.push_back(path + ":" + fault);
    return;
  }
  std::string asset = path;
  const std::size_t ending = path.rfind('.');
  if (!path.ends_with(".lua") && ending > path.rfind('/'))
    asset.resize(ending);  // scripts are asked for by whole names
  File& file = files_[asset];
  if (!file.path.empty() && file.path != path) {
    faults_.push_back(Format("{0}: has the name of {1}, which is lost", path, file.path));
  }
  const std::string folder = path.substr(0, path.rfind('/'));
  const std::string& known = folders_.try_emplace(LowerCase(folder), folder).first->second;
  if (known != folder) faults_.push_back(Format("{0}: its folder is written {1}", path, known));
  file = {path, std::move(text)};
  if (path.ends_with(".json")) ReadDocument(asset, file);
}

void GameData::ReadDocument(const std::string& asset, File& file) {
  documents_.erase(asset);
  broken_.erase(asset);
  const std::string fault = FindJsonFault(file.text);
  const bool isTable = asset.starts_with(kConfigFolder);
  if (!fault.empty()) {
    faults_.push_back(file.path + ":" + fault);
    broken_.insert(asset);
    if (isTable) file.text = WholeRows(file.text);
  } else if (!isTable) {
    ReadJson(file.text, documents_[asset]);
  }
}

bool GameData::HasPath(std::string_view path) const {
  const auto next = files_.lower_bound(path);
  return next != files_.end() && (path.ends_with('/') ? next->first.starts_with(path) : next->first == path);
}

bool GameData::HasSheet(std::string_view sheet) const { return Has("Common/Atlas/" + std::string(sheet)); }

bool GameData::HasSprite(std::string_view sheet, std::string_view sprite) const {
  const auto [place, isNew] = sprites_.try_emplace(std::string(sheet));
  if (isNew && HasSheet(sheet)) {
    static Renderer noScreen({.screen = Screen::None});
    const std::string& picture = files_.find("Common/Atlas/" + std::string(sheet))->second.text;
    for (const Sprite& each : ReadSpriteSheet(noScreen, picture).sprites) place->second.insert(each.name);
  }
  return place->second.contains(sprite);
}

ConfigManager::Source GameData::Tables() const {
  return [this](std::string_view path) -> std::optional<std::string> {
    const auto file = files_.find(path);
    return BlackTortoise::StrEncryptToBytes(file == files_.end() ? std::string(kEmptyTable) : file->second.text);
  };
}
