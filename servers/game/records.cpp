#include "servers/game/records.h"

#include <algorithm>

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
