/*
 * Parses the JSON of a table into one block of bytes with rows of equal size, each cell at the
 * offset its Column gives. ReadRows appends the rows, then IndexRows drops those that don't count,
 * closes the gaps and builds the hash from id to row; IndexKeys adds one by key for language
 * tables. Texts are copied into the TextPool, so nothing points into the file's text afterwards.
 * ReadTexts needs these indexes, so it comes after ReadRows, and it publishes a finished column
 * through an atomic pointer while others may be reading.
 */
#include "config/config_table.h"

#include <simdjson.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <stdexcept>

#include "base/log.h"
#include "base/text.h"
#include "config/language_row.h"
#include "config/refused_cells.h"

namespace {
constexpr std::size_t kPoolBlock = 16 * 1024;
constexpr std::int32_t kNoRow = -1;  // the id of rows that stand in a file and don't count
constexpr std::string_view kTextColumnNames[kTextColumns] = {"value",    "value_tw", "value_en",
                                                             "value_kr", "value_ru", "value_fr"};
// The id is handled apart from info.columns. It lies at the start of the row, where ReadRow and
// IndexRows read it back.
constexpr Column kIdColumn{"id", ColumnType::Int, 0, ""};

// The rows of the file in order, each handed over as a JSON object.
template <class TakeRow>
void ForEachRow(std::string& text, TakeRow takeRow) {
  simdjson::ondemand::parser parser;
  // simdjson may read past the end of the text by this much, so the memory has to be there; the
  // text itself doesn't change.
  text.reserve(text.size() + simdjson::SIMDJSON_PADDING);
  simdjson::ondemand::document document = parser.iterate(text);
  for (simdjson::ondemand::object row : document.get_object()["dataList"].get_array()) takeRow(row);
}

// Rows mostly give their columns in the table's order, so the search goes on behind the last one found.
int FindColumn(std::span<const Column> columns, std::string_view name, int& next) {
  const int count = static_cast<int>(columns.size());
  for (int i = 0; i < count; ++i) {
    // Wraps around at the end: with 4 columns and next at 3 it tries 3, 0, 1, 2. An unknown name
    // costs one full round and leaves next as it was.
    const int column = next + i < count ? next + i : next + i - count;
    if (columns[column].name != name) continue;
    next = column + 1 < count ? column + 1 : 0;
    return column;
  }
  return -1;
}

template <class Cell>
void Store(std::byte* row, const Column& column, Cell cell) {
  // Writes exactly sizeof cell bytes, so callers first cast to the type of the column: a double in
  // a Float column would run four bytes too far.
  std::memcpy(row + column.offset, &cell, sizeof cell);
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

// What a cell of that type has to be. Empty where the value is that, and has been stored.
std::string_view ReadCell(simdjson::ondemand::value value, const Column& column, std::byte* row, TextPool& pool) {
  using simdjson::ondemand::json_type;
  const json_type type = value.type();  // throws where the text is no JSON
  // Null counts as fitting and leaves the zero bytes of the new row.
  if (type == json_type::null) return {};
  switch (column.type) {
    case ColumnType::Int: {
      std::int64_t number;
      // value.get reports an error for 1.5. The cast finds what 32 bits can't hold: 3000000000
      // turns into -1294967296, differs, and is refused.
      if (type != json_type::number || value.get(number) || number != static_cast<std::int32_t>(number)) {
        return "a whole number of 32 bits";
      }
      return Store(row, column, static_cast<std::int32_t>(number)), std::string_view();
    }
    case ColumnType::Long: {
      std::int64_t number;
      if (type != json_type::number || value.get(number)) return "a whole number";
      return Store(row, column, number), std::string_view();
    }
    case ColumnType::Float: {
      double number;
      if (type != json_type::number || value.get(number)) return "a number";
      return Store(row, column, static_cast<float>(number)), std::string_view();
    }
    case ColumnType::String:
      if (type != json_type::string && type != json_type::number) return "a text";
      return Store(row, column, pool.Keep(ReadText(value))), std::string_view();
  }
  return {};
}

// As the file has it, for a message.
std::string Written(simdjson::ondemand::value value) {
  std::string_view text;
  if (simdjson::to_json_string(value).get(text)) return {};
  // Cuts off white space behind the value. Where nothing else is left, npos + 1 is 0 and the
  // result is empty.
  return std::string(text.substr(0, text.find_last_not_of(" \t\r\n") + 1));
}

// A cell that doesn't fit its column stays empty. False for a row without a fitting id, for nobody could ask for it.
template <class Refuse>
bool ReadRow(simdjson::ondemand::object object, const ConfigInfo& info, std::byte* row, TextPool& pool, Refuse refuse) {
  int next = 0;
  bool hasId = true;
  // Kept until the end of the row, since the id that each message should begin with may stand
  // behind the faulty cell.
  std::vector<std::string> refused;
  for (simdjson::ondemand::field field : object) {
    const std::string_view name = field.unescaped_key();
    const int index = name == kIdColumn.name ? -1 : FindColumn(info.columns, name, next);
    if (index < 0 && name != kIdColumn.name) continue;
    const Column& column = index < 0 ? kIdColumn : info.columns[index];
    simdjson::ondemand::value value = field.value();
    const std::string_view wanted = ReadCell(value, column, row, pool);
    if (wanted.empty()) continue;
    refused.push_back(Format("{0}: {1} is needed, not {2}", column.name, wanted, Written(value)));
    // A negative index can only be the id here, so other refused cells don't cost the row its
    // place. A row without an id field passes too, with id 0.
    hasId = hasId && index >= 0;
  }
  std::int32_t id;
  std::memcpy(&id, row, sizeof id);
  for (const std::string& fault : refused) refuse(hasId ? Format("{0} {1}", id, fault) : fault);
  return hasId;
}
}  // namespace

std::string_view TextPool::Keep(std::string_view text) {
  if (text.empty()) return {};
  // What is left of a block is given up when a text doesn't fit: with 100 bytes left, a text of
  // 300 opens a block of 16384 and leaves 16084. A longer text than that gets a block of its own
  // size. Growing blocks_ moves only the pointers, never the characters.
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

bool ConfigTable::ReadRows(std::string& text) {
  bool isWhole = true;
  ForEachRow(text, [&](simdjson::ondemand::object object) {
    // Growing may move all rows, so the address of the row is taken only afterwards. The added
    // bytes are zero, which is what cells missing in the file keep.
    rows_.resize(std::size_t(size_ + 1) * info_.rowSize);
    std::byte* row = RowAt(size_);
    const auto refuse = [&](std::string_view fault) {
      Log::Error("table:{0}, {1}", info_.name, fault);
      isWhole = false;
    };
    if (ReadRow(object, info_, row, pool_, refuse)) {
      ++size_;
    } else {
      // The next resize asks for the same size and so clears nothing. Without this, cells of the
      // refused row would show through in the next one.
      std::memset(row, 0, info_.rowSize);  // the next one takes its place
    }
  });
  IndexRows();
  if (info_.isLanguage) IndexKeys();
  return isWhole;
}

// Puts each row through the same ReadRow as loading does, but into a buffer that is dropped, so
// both refuse the same cells.
std::vector<std::string> RefusedCells(const ConfigInfo& info, std::string& text) {
  std::vector<std::string> refused;
  TextPool pool;
  ForEachRow(text, [&](simdjson::ondemand::object object) {
    std::vector<std::byte> row(info.rowSize);
    ReadRow(object, info, row.data(), pool, [&](std::string fault) { refused.push_back(std::move(fault)); });
  });
  return refused;
}

void ConfigTable::IndexRows() {
  // Three rows give 7 and so 8 slots, no rows give 1. There is always a free slot, without which
  // the search in FindSlot might never end.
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
    // Rows only move towards the front, onto places already dealt with. Ids 5, -1, 5, 7 leave 5 in
    // row 0 and bring 7 from row 3 to row 1.
    if (kept != i) std::memcpy(RowAt(kept), RowAt(i), info_.rowSize);
    ++kept;
  }
  size_ = kept;
  rows_.resize(std::size_t(size_) * info_.rowSize);
  // May move the block, so it has to happen before anyone is given a pointer to a row.
  rows_.shrink_to_fit();
}

void ConfigTable::IndexKeys() {
  keySlots_.assign(slots_.size(), -1);
  for (int i = 0; i < size_; ++i) {
    auto* row = reinterpret_cast<LanguageRow*>(RowAt(i));
    row->index = i;
    // Lets a row find its texts by itself; the table must therefore stay at its address.
    row->table = this;
    std::int32_t& slot = keySlots_[FindKeySlot(row->key)];
    if (slot < 0) slot = i;
  }
}

std::size_t ConfigTable::FindSlot(std::int32_t id) const {
  const std::size_t mask = slots_.size() - 1;
  // Unsigned, so that negative ids and the overflow of the product are well defined. With 8 slots
  // id 1 starts at slot 1 and id 2 at slot 3. The result is the slot of the id or the free one
  // where it belongs, which IndexRows uses to insert.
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
  // A table whose file couldn't be read has no slots, and FindSlot would reach into an empty
  // vector.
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
    std::int64_t id = 0;
    if (!object["id"].get(cell) && cell.get(id)) return;  // a row that was refused
    const auto* row = static_cast<const LanguageRow*>(Find(static_cast<std::int32_t>(id)));
    // Find gives null for rows that IndexRows dropped. The index in the row was set by IndexKeys.
    if (!row || isRead[row->index]) return;
    isRead[row->index] = true;
    if (!object[name].get(cell)) texts[row->index] = pool_.Keep(ReadText(cell));
  });
  SetTexts(std::move(texts), column);
}

void ConfigTable::SetTexts(std::unique_ptr<std::string_view[]> texts, TextColumn column) {
  // Owned first, then published: the release store makes the texts visible along with the pointer.
  // Growing languages_ doesn't move the arrays, so pointers to earlier columns stay valid.
  languages_.push_back(std::move(texts));
  texts_[int(column)].store(languages_.back().get(), std::memory_order_release);
}
