#pragma once
#include <map>
#include <string>
#include <string_view>
#include <variant>

// The player's settings and small records: numbers and texts by name, kept in one file between runs. The file is
// replaced as a whole, so that a crash leaves either the old one or the new.
class Preferences {
 public:
  Preferences() = default;                 // kept in memory only
  explicit Preferences(std::string file);  // a damaged file is logged and read as empty

  // The fallback also answers where a value of another kind is stored.
  int GetInt(std::string_view key, int fallback = 0) const;
  float GetFloat(std::string_view key, float fallback = 0) const;
  std::string GetText(std::string_view key, std::string_view fallback = {}) const;
  void SetInt(std::string_view key, int value) { Set(key, value); }
  void SetFloat(std::string_view key, float value) { Set(key, value); }
  void SetText(std::string_view key, std::string_view value) { Set(key, std::string(value)); }

  bool Has(std::string_view key) const { return values_.contains(key); }
  void Delete(std::string_view key);
  void Save();  // writes at once what changed; the loop does so each second

 private:
  using Value = std::variant<int, float, std::string>;
  void Set(std::string_view key, Value value);
  template <class T>
  T Get(std::string_view key, T fallback) const {
    const auto found = values_.find(key);
    const T* value = found == values_.end() ? nullptr : std::get_if<T>(&found->second);
    return value ? *value : fallback;
  }

  std::string file_;
  std::map<std::string, Value, std::less<>> values_;
  bool changed_ = false;
};
