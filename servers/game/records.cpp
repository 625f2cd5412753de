#include "servers/game/records.h"

#include <algorithm>
#include <utility>

#include "base/files.h"

GameRecords::Kinds& GameRecords::AllKinds() {
  static Kinds kinds;
  return kinds;
}

std::vector<std::string_view> GameRecords::Names() {
  std::vector<std::string_view> names;
  for (const auto& [name, make] : AllKinds()) names.push_back(name);
  return names;
}

void GameRecords::OpenAll() {
  for (const std::string_view name : Names()) OpenNamed(name);
}

GameRecords::Open& GameRecords::OpenNamed(std::string_view name) {
  const auto known = open_.find(name);
  if (known != open_.end()) return *known->second;
  std::unique_ptr<Open> record = AllKinds().at(name)();
  const auto text = texts_.find(std::string(name));
  if (text != texts_.end() && !record->Read(text->second)) throw FileError("the record " + text->first + " is damaged");
  record->before = record->Write();
  return *open_.emplace(name, std::move(record)).first->second;
}

bool GameRecords::HasChanged() const {
  return std::ranges::any_of(open_, [](const auto& entry) { return entry.second->Write() != entry.second->before; });
}

void GameRecords::Keep() {
  for (const auto& [name, record] : open_) {
    std::string text = record->Write();
    if (text == record->before) continue;
    texts_[name] = text;
    record->before = std::move(text);
  }
}

std::string GameRecords::Write() const {
  std::map<std::string, std::string> texts = texts_;
  for (const auto& [name, record] : open_) texts[name] = record->Write();
  std::string all = "{";
  for (const auto& [name, text] : texts) all += (all.size() > 1 ? ",\n\"" : "\n\"") + name + "\": " + text;
  return all + "}";
}

void GameRecords::Read(const JsonValue& records) {
  open_.clear();
  texts_.clear();
  for (const auto& [name, record] : records.Members()) texts_[name] = WriteJson(record);
}
