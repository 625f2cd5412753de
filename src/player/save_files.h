#pragma once
#include <string>
#include <string_view>

#include "base/json.h"

// Small records that stay on the device: named files of values under keys. Writing one key keeps the others, and a file
// is always written whole. One that can't be read counts as empty, and one that can't be written is only logged: no
// game ends over them.
class SaveFiles {
 public:
  explicit SaveFiles(std::string folder) : folder_(std::move(folder)) {}

  JsonValue Load(std::string_view file, std::string_view key) const;  // null where there is none
  void Save(std::string_view file, std::string_view key, JsonValue value) const;

 private:
  std::string Path(std::string_view file) const;
  JsonValue Read(std::string_view file) const;

  std::string folder_;
};
