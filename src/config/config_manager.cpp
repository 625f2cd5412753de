/*
 * Serves tables from an array of atomic pointers: one that is there is returned without a lock, a
 * missing one is read under loading_, deciphered, parsed and then published. Clear only empties
 * the array; the tables stay in owned_, so rows handed out earlier remain valid. A language table
 * comes with the language of the moment, and others are added to it when Text first needs them.
 * Failures are noted in unread_, which holds back the next try for a second.
 */
#include "config/config_manager.h"

#include <stdexcept>

#include "base/guard.h"
#include "base/log.h"
#include "base/text.h"
#include "config/arguments.h"
#include "config/black_tortoise.h"

namespace {
constexpr std::string_view kFolder = "Chinese/Config/";
constexpr std::chrono::seconds kUntilNextTry(1);

TextColumn ColumnOf(LanguageTypeEnum language) {
  switch (language) {
    case LanguageTypeEnum::TW:
      return TextColumn::Tw;
    case LanguageTypeEnum::EN:
      return TextColumn::En;
    case LanguageTypeEnum::KR:
      return TextColumn::Kr;
    default:
      return TextColumn::Value;
  }
}
}  // namespace

ConfigManager& ConfigManager::Instance() {
  static ConfigManager manager;
  return manager;
}

void ConfigManager::SetSource(Source source, Source installed) {
  // Clear locks loading_ itself, and a std::mutex can't be locked twice by one thread, so it has
  // to run before the lock below.
  Clear();
  const std::lock_guard lock(loading_);
  source_ = std::move(source);
  installed_ = std::move(installed);
}

void ConfigManager::SetLanguage(LanguageTypeEnum language) { language_ = ColumnOf(language); }

const ConfigTable& ConfigManager::GetConfigDicByType(ConfigTypeEnum table) {
  // The acquire pairs with the release store in Load: who sees the pointer also sees the finished
  // rows.
  const ConfigTable* loaded = tables_.at(Number(table)).load(std::memory_order_acquire);
  return loaded ? *loaded : Load(table);
}

const void* ConfigManager::GetConfig(ConfigTypeEnum table, int id) {
  const ConfigTable& rows = GetConfigDicByType(table);
  const void* row = rows.Find(id);
  if (!row) Log::Info("table:{0}, id:{1} not find", rows.Info().name, id);
  return row;
}

std::string_view ConfigManager::Text(const LanguageRow& row) {
  // Taken once, so that the check, the loading and the lookup agree even if another thread changes
  // the language in between.
  const TextColumn column = language_;
  if (!row.table->HasTexts(column)) LoadTexts(*row.table, column);
  return row.table->Text(row.index, column);
}

void ConfigManager::Clear() {
  const std::lock_guard lock(loading_);
  // Forgets the waits too, so new files are tried at once.
  unread_.clear();
  for (auto& table : tables_) table.store(nullptr, std::memory_order_release);
}

std::string ConfigManager::GetResPathNameByTypeEnum(ConfigTypeEnum table) {
  return std::string(kFolder).append(ConfigUtility::GetConfigInfoByType(table).fileName);
}

const ConfigTable& ConfigManager::Load(ConfigTypeEnum id) {
  const std::lock_guard lock(loading_);
  std::atomic<ConfigTable*>& place = tables_[Number(id)];
  // Another thread may have loaded the table while this one waited for the lock.
  if (const ConfigTable* loaded = place.load(std::memory_order_acquire)) return *loaded;

  const auto now = std::chrono::steady_clock::now();
  Unread& unread = unread_[id];
  if (unread.rows && now < unread.until) return *unread.rows;

  const ConfigInfo& info = ConfigUtility::GetConfigInfoByType(id);
  std::unique_ptr<ConfigTable> table;
  try {
    table = ReadTable(info);
  } catch (const std::exception& error) {
    unread.until = now + kUntilNextTry;
    // A repeated failure gives the same empty table again, so neither the log nor owned_ grows
    // with each try.
    if (unread.rows) return *unread.rows;
    Log::Info("Name:{0} load failed, for:{1}", info.name, error.what());
    // The empty table isn't stored in tables_; that is what brings later calls back here to try
    // again.
    unread.rows = owned_.emplace_back(std::make_unique<ConfigTable>(info)).get();
    return *unread.rows;
  }
  // Ends the life of the reference unread, so nothing below may use it.
  unread_.erase(id);
  owned_.push_back(std::move(table));
  place.store(owned_.back().get(), std::memory_order_release);
  return *owned_.back();
}

namespace {
std::string ReadFile(const ConfigManager::Source& source, const ConfigInfo& info) {
  const std::string path = ConfigManager::GetResPathNameByTypeEnum(info.id);
  std::optional<std::string> bytes = source ? source(path) : std::nullopt;
  if (!bytes) throw std::runtime_error("there is no file " + path);
  return BlackTortoise::ByteDecrypt(std::move(*bytes));
}
}  // namespace

std::unique_ptr<ConfigTable> ConfigManager::ReadTable(const ConfigInfo& info) {
  const auto read = [&](const Source& source, bool isInstalled) {
    auto table = std::make_unique<ConfigTable>(info);
    table->isInstalled = isInstalled;
    std::string text = ReadFile(source, info);
    // One refused cell discards a patch's table as a whole, while an installed one is kept with
    // that cell empty. ReadTexts comes second because it looks up the rows that ReadRows has
    // indexed.
    if (!table->ReadRows(text) && !isInstalled) throw std::runtime_error("it has wrong cells");
    if (info.isLanguage) table->ReadTexts(text, language_);
    return table;
  };
  if (!installed_) return read(source_, true);
  std::unique_ptr<ConfigTable> patched;
  Guard(Format("the patch's table {0}", info.name), [&] { patched = read(source_, false); });
  return patched ? std::move(patched) : read(installed_, true);
}

void ConfigManager::LoadTexts(ConfigTable& table, TextColumn column) {
  const std::lock_guard lock(loading_);
  const auto now = std::chrono::steady_clock::now();
  Unread& unread = unread_[table.Info().id];
  if (table.HasTexts(column) || now < unread.until) return;
  try {
    // Texts come from the source that gave the rows. Where installed_ was never set, that is
    // source_, although isInstalled is true.
    std::string text = ReadFile(table.isInstalled && installed_ ? installed_ : source_, table.Info());
    table.ReadTexts(text, column);
  } catch (const std::exception& error) {
    Log::Info("Name:{0} load failed, for:{1}", table.Info().name, error.what());
    unread.until = now + kUntilNextTry;
  }
}

std::string_view ArgText(ConfigTypeEnum table, int row) {
  const void* found = ConfigManager::Instance().GetConfig(table, row);
  if (!found) throw MissingReference("parameter");
  return std::get<std::string_view>(ReadField(found, *ConfigUtility::GetConfigInfoByType(table).FindColumn("arg")));
}

std::string_view LanguageRow::glValue() const { return ConfigManager::Instance().Text(*this); }

std::string_view LangText::Get() const {
  if (id < 0) return {};  // none was named
  const auto row = GetLanguageRow(table, id);
  return row ? row->glValue() : std::string_view{};
}
