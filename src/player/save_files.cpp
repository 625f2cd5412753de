#include "player/save_files.h"

#include "base/files.h"
#include "base/guard.h"

std::string SaveFiles::Path(std::string_view file) const { return folder_ + "/" + std::string(file) + ".json"; }

JsonValue SaveFiles::Read(std::string_view file) const {
  const std::optional<std::string> text = ReadFile(Path(file));
  JsonValue values;
  if (text && (!ReadJson(*text, values) || !values.IsObject())) {
    Log::Error("{0} is damaged and begins anew; it is kept as {0}.damaged", Path(file));
    WriteFile(Path(file) + ".damaged", *text);
  }
  return values;
}

JsonValue SaveFiles::Load(std::string_view file, std::string_view key) const {
  JsonValue value;
  Guard(file, [&] { value = Read(file)[key]; });
  return value;
}

void SaveFiles::Save(std::string_view file, std::string_view key, JsonValue value) const {
  Guard(file, [&] {
    JsonValue values = Read(file);
    values.Set(key, std::move(value));
    WriteFile(Path(file), WriteJson(values));
  });
}
