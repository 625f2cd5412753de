#include "config/config_table.h"

#include <simdjson.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <stdexcept>

#include "base/log.h"
#include "config/language_row.h"

namespace {
constexpr std::size_t kPoolBlock = 16 * 1024;
constexpr std::int32_t kNoRow = -1;  // the id of rows that stand in a file and don't count
constexpr std::string_view kTextColumnNames[kTextColumns] = {"value",    "value_tw", "value_en",
                                                             "value_kr", "value_ru", "value_fr"};
constexpr Column kIdColumn{"id", ColumnType::Int, 0, ""};

// The rows of the file in order, each handed over as a JSON object.
template <class TakeRow>
void ForEachRow(std::string& text, TakeRow takeRow) {
  simdjson::ondemand::parser parser;
  text.reserve(text.size() + simdjson::SIMDJSON_PADDING);
  simdjson::ondemand::document document = parser.iterate(text);
  for (simdjson::ondemand::object row : document.get_object()["dataList"].get_array()) takeRow(row);
}

// Rows mostly give their columns in the table's order, so the search goes on behind the last one found.
int FindColumn(std::span<const Column> columns, std::string_view name, int& next) {
  const int count = static_cast<int>(columns.size());
  for (int i = 0; i < count; ++i) {
    const int column = next + i < count ? next + i : next + i - count;
    if (columns[column].name != name) continue;
    next = column + 1 < count ? column + 1 : 0;
    return column;
  }
  return -1;
}

template <class Cell>
void Store(std::byte* row, const Column& column, Cell cell) {
  std::memcpy(row + column.offset, &cell, sizeof cell);
}

std::int32_t ReadInt(simdjson::ondemand::value value) {
  const std::int64_t number = value.get_int64();
  if (number != static_cast<std::int32_t>(number)) throw std::out_of_range("a number needs more than 32 bits");
  return static_cast<std::int32_t>(number);
}

// A number in a text column is taken as it is written.
std::string_view ReadText(simdjson::ondemand::value value) {
  switch (value.type()) {
    case simdjson::ondemand::json_type::string:
      return value.get_string();
    case simdjson::ondemand::json_type::number:
      return value.raw_json_token();
    default:
      return {};
  }
}

void ReadCell(simdjson::ondemand::value value, const Column& column, std::byte* row, TextPool& pool) {
  switch (column.type) {
    case ColumnType::Int:
      return Store(row, column, ReadInt(value));
    case ColumnType::Long:
      return Store(row, column, std::int64_t(value.get_int64()));
    case ColumnType::Float:
      return Store(row, column, static_cast<float>(double(value.get_double())));
    case ColumnType::String:
      return Store(row, column, pool.Keep(ReadText(value)));
  }
}
}  // namespace

std::string_view TextPool::Keep(std::string_view text) {
  if (text.empty()) return {};
  if (text.size() > left_) {
    left_ = std::max(kPoolBlock, text.size());
    blocks_.push_back(std::make_unique_for_overwrite<char[]>(left_));
    next_ = blocks_.back().get();
  }
  char* start = next_;
  std::memcpy(start, text.data(), text.size());
  next_ += text.size();
  left_ -= text.size();
  return {start, text.size()};
}

void ConfigTable::ReadRows(std::string& text) {
  ForEachRow(text, [&](simdjson::ondemand::object object) {
    rows_.resize(rows_.size() + info_.rowSize);
    std::byte* row = RowAt(size_);
    int next = 0;
    for (simdjson::ondemand::field field : object) {
      const std::string_view name = field.unescaped_key();
      if (name == "id") {
        Store(row, kIdColumn, ReadInt(field.value()));
      } else if (const int column = FindColumn(info_.columns, name, next); column >= 0) {
        ReadCell(field.value(), info_.columns[column], row, pool_);
      }
    }
    ++size_;
  });
  IndexRows();
  if (info_.isLanguage) IndexKeys();
}

void ConfigTable::IndexRows() {
  slots_.assign(std::bit_ceil(2 * std::size_t(size_) + 1), Slot{});
  int kept = 0;
  for (int i = 0; i < size_; ++i) {
    std::int32_t id;
    std::memcpy(&id, RowAt(i), sizeof id);
    if (id == kNoRow) continue;
    Slot& slot = slots_[FindSlot(id)];
    if (slot.row >= 0) {
      Log::Info("chart {0} contains repeat id:{1}", info_.logName, id);
      continue;
    }
    slot = {id, kept};
    if (kept != i) std::memcpy(RowAt(kept), RowAt(i), info_.rowSize);
    ++kept;
  }
  size_ = kept;
  rows_.resize(std::size_t(size_) * info_.rowSize);
  rows_.shrink_to_fit();
}

void ConfigTable::IndexKeys() {
  keySlots_.assign(slots_.size(), -1);
  for (int i = 0; i < size_; ++i) {
    auto* row = reinterpret_cast<LanguageRow*>(RowAt(i));
    row->index = i;
    row->table = this;
    std::int32_t& slot = keySlots_[FindKeySlot(row->key)];
    if (slot < 0) slot = i;
  }
}

std::size_t ConfigTable::FindSlot(std::int32_t id) const {
  const std::size_t mask = slots_.size() - 1;
  std::size_t slot = (static_cast<std::uint32_t>(id) * 2654435769u >> 8) & mask;
  while (slots_[slot].row >= 0 && slots_[slot].id != id) slot = (slot + 1) & mask;
  return slot;
}

std::size_t ConfigTable::FindKeySlot(std::string_view key) const {
  const std::size_t mask = keySlots_.size() - 1;
  std::size_t slot = std::hash<std::string_view>()(key) & mask;
  while (keySlots_[slot] >= 0 && static_cast<const LanguageRow*>(Row(keySlots_[slot]))->key != key) {
    slot = (slot + 1) & mask;
  }
  return slot;
}

const LanguageRow* ConfigTable::FindKey(std::string_view key) const {
  if (keySlots_.empty()) return nullptr;
  const int row = keySlots_[FindKeySlot(key)];
  return row >= 0 ? static_cast<const LanguageRow*>(Row(row)) : nullptr;
}

const void* ConfigTable::Find(int id) const {
  if (size_ == 0) return nullptr;
  const int row = slots_[FindSlot(id)].row;
  return row >= 0 ? Row(row) : nullptr;
}

std::string_view ConfigTable::Text(int index, TextColumn column) const {
  const std::string_view* texts = texts_[int(column)].load(std::memory_order_acquire);
  return texts ? texts[index] : std::string_view{};
}

void ConfigTable::ReadTexts(std::string& text, TextColumn column) {
  auto texts = std::make_unique<std::string_view[]>(size_);
  std::vector<bool> isRead(size_);  // of rows with the same id the first counts, also where its text is empty
  const std::string_view name = kTextColumnNames[int(column)];
  ForEachRow(text, [&](simdjson::ondemand::object object) {
    simdjson::ondemand::value cell;
    const int id = object["id"].get(cell) ? 0 : ReadInt(cell);
    const auto* row = static_cast<const LanguageRow*>(Find(id));
    if (!row || isRead[row->index]) return;
    isRead[row->index] = true;
    if (!object[name].get(cell)) texts[row->index] = pool_.Keep(ReadText(cell));
  });
  SetTexts(std::move(texts), column);
}

void ConfigTable::SetTexts(std::unique_ptr<std::string_view[]> texts, TextColumn column) {
  languages_.push_back(std::move(texts));
  texts_[int(column)].store(languages_.back().get(), std::memory_order_release);
}
