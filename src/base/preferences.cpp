#include "base/preferences.h"

#include <utility>

#include "base/files.h"
#include "base/guard.h"
#include "base/json.h"
#include "base/log.h"

Preferences::Preferences(std::string file) : file_(std::move(file)) {
  if (file_.empty()) return;
  std::optional<std::string> text;
  Guard(file_, [&] { text = ReadFile(file_); });
  JsonValue document;
  std::string errors;
  if (!text) return;
  if (!ReadJson(*text, document, &errors) || !document.IsObject()) {
    Log::Error("{0} is damaged, so the settings begin anew; it is kept as {0}.damaged. {1}", file_, errors);
    Guard(file_, [&] { WriteFile(file_ + ".damaged", *text); });
  }
  // A float is written as a list of one, since a whole one looks like an integer.
  for (const auto& [key, value] : document.Members()) {
    if (value.IsText()) values_[key] = value.Text();
    if (value.IsNumber()) values_[key] = int(value.Int());
    if (value.IsList()) values_[key] = float(value[0].Number());
  }
}

int Preferences::GetInt(std::string_view key, int fallback) const { return Get<int>(key, fallback); }
float Preferences::GetFloat(std::string_view key, float fallback) const { return Get<float>(key, fallback); }
std::string Preferences::GetText(std::string_view key, std::string_view fallback) const {
  return Get<std::string>(key, std::string(fallback));
}

void Preferences::Set(std::string_view key, Value value) {
  values_.insert_or_assign(std::string(key), std::move(value));
  changed_ = true;
}

void Preferences::Delete(std::string_view key) {
  const auto found = values_.find(key);
  if (found == values_.end()) return;
  values_.erase(found);
  changed_ = true;
}

void Preferences::Save() {
  if (!changed_ || file_.empty()) return;
  JsonValue document{JsonValue::Object{}};
  for (const auto& [key, value] : values_) {
    if (const int* number = std::get_if<int>(&value)) document.Set(key, *number);
    if (const float* number = std::get_if<float>(&value)) document.Set(key, JsonValue::List{double(*number)});
    if (const std::string* text = std::get_if<std::string>(&value)) document.Set(key, *text);
  }
  static std::string failure;  // a full disk is said once, not each second
  try {
    WriteFile(file_, WriteJson(document));
    changed_ = false;
    failure.clear();
  } catch (const FileError& error) {
    if (std::exchange(failure, error.what()) != error.what()) Log::Error("the settings aren't kept: {0}", failure);
  }
}
