#pragma once
#include <array>
#include <atomic>
#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/ref.h"
#include "config/config_table.h"
#include "config/enums/languagetypeenum.h"
#include "config/language_row.h"
#include "config/table_ids.h"

// The config tables: the game's static data, a row of numbers and texts for each item, hero, monster, activity...
//
//   Ref<const ItemData> item = ConfigUtility::GetItemData(id);              // config/tables/item.h
//   for (const MapData& map : GetConfigDic<MapData>()) ...                  // in file order, which readers rely on
//   std::string_view text = Lang::Login::LogIn.Get();                       // config/texts/login.h
//
// A table is read from its enciphered file when it is first asked for, and stays. Its rows are constant and stay valid
// for the whole process, also after a patch brought newer ones. Any thread may read them.

// The rows of one table, as a range in file order.
template <class Row>
class ConfigRows {
 public:
  explicit ConfigRows(const ConfigTable& table) : table_(&table) {}

  const Row* begin() const { return static_cast<const Row*>(table_->Row(0)); }
  const Row* end() const { return begin() + table_->Size(); }
  int size() const { return table_->Size(); }
  bool empty() const { return size() == 0; }
  const Row& operator[](int index) const { return begin()[index]; }

  // Where a row may well be missing: asks without a line in the log.
  Ref<const Row> Find(int id) const { return static_cast<const Row*>(table_->Find(id)); }

 private:
  const ConfigTable* table_;
};

class ConfigManager {
 public:
  // Gives the bytes of an asset such as "Chinese/Config/item", or nothing where there is no such asset. May be called
  // on any thread, but never on two at once.
  using Source = std::function<std::optional<std::string>(std::string_view path)>;

  explicit ConfigManager(Source source = {}) : source_(std::move(source)) {}
  static ConfigManager& Instance();

  // Where tables come from; those already read are dropped. What a patch lacks or broke of one is read as it was
  // installed.
  void SetSource(Source source, Source installed = {});
  void SetLanguage(LanguageTypeEnum language);

  // The whole table. It is empty where its file can't be read; the log then says why, once, and an access a second
  // later tries again.
  const ConfigTable& GetConfigDicByType(ConfigTypeEnum table);
  // The row of that id, or null and a line in the log.
  const void* GetConfig(ConfigTypeEnum table, int id);
  // The row's text in the language of the moment.
  std::string_view Text(const LanguageRow& row);

  // After a patch: every table is read anew when it is next asked for.
  void Clear();

  static std::string GetResPathNameByTypeEnum(ConfigTypeEnum table);

 private:
  struct Unread {
    const ConfigTable* rows = nullptr;  // none
    std::chrono::steady_clock::time_point until;
  };

  const ConfigTable& Load(ConfigTypeEnum table);
  std::unique_ptr<ConfigTable> ReadTable(const ConfigInfo& info);
  void LoadTexts(ConfigTable& table, TextColumn column);

  std::array<std::atomic<ConfigTable*>, kConfigTableCount> tables_{};
  std::atomic<TextColumn> language_ = TextColumn::Value;
  std::mutex loading_;
  Source source_, installed_;
  std::map<ConfigTypeEnum, Unread> unread_;          // tables and texts whose file couldn't be read
  std::vector<std::unique_ptr<ConfigTable>> owned_;  // all ever read, since callers may still hold their rows
};

template <class Row>
Ref<const Row> GetConfig(int id) {
  return static_cast<const Row*>(ConfigManager::Instance().GetConfig(Row::kTable, id));
}

template <class Row>
ConfigRows<Row> GetConfigDic() {
  return ConfigRows<Row>(ConfigManager::Instance().GetConfigDicByType(Row::kTable));
}

// The value of a column named by data, a script or a unit document; throws where the table has no such column. Who
// reads it often keeps the Column in place of its name.
template <class Row>
FieldValue GetFieldValue(const Row& row, std::string_view column) {
  return ReadField(&row, *ConfigUtility::GetConfigInfoByType(Row::kTable).FindColumn(column));
}

inline Ref<const LanguageRow> GetLanguageRow(ConfigTypeEnum table, int id) {
  return static_cast<const LanguageRow*>(ConfigManager::Instance().GetConfig(table, id));
}
