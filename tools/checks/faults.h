#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "checks/game_data.h"

// What a check found, told so that a person finds the place: "Common/Rooms/Yard.json:14: there is no \"wall\" here".
class Faults {
 public:
  // Of the file's first line with one of the words that stand in quotes in `what`, the last of them first.
  void Add(const GameData::File& file, std::string_view what);
  // Of the first line with those words.
  void AddAt(const GameData::File& file, std::string_view words, std::string_view what);
  void Add(std::string line) { lines_.push_back(std::move(line)); }

  std::vector<std::string> Take() { return std::move(lines_); }

 private:
  std::vector<std::string> lines_;
};

std::string Quoted(std::string_view text);

// "there is no weapon \"Rifel\", but \"Rifle\"": with the name that the writer may have meant, where one is near.
std::string NoSuch(std::string_view what, std::string_view name, const std::vector<std::string_view>& known);
