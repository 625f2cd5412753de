#pragma once
#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "config/language_row.h"
#include "config/registry.h"

// Texts that never move and end together.
class TextPool {
 public:
  std::string_view Keep(std::string_view text);

 private:
  std::vector<std::unique_ptr<char[]>> blocks_;
  char* next_ = nullptr;
  std::size_t left_ = 0;
};

// The text columns of a language table, in the order of the file. The client never shows the last two.
enum class TextColumn { Value, Tw, En, Kr, Ru, Fr };
inline constexpr int kTextColumns = 6;

// The rows of one config table as its file gave them: in file order, without rows of id -1, the first of each id. All
// tables share this class; the columns of their ConfigInfo tell it where the cells of a row lie. Once published a table
// only gains languages, so any thread may read it.
class ConfigTable {
 public:
  explicit ConfigTable(const ConfigInfo& info) : info_(info) {}
  ConfigTable(const ConfigTable&) = delete;

  const ConfigInfo& Info() const { return info_; }
  int Size() const { return size_; }
  const void* Row(int index) const { return rows_.data() + std::size_t(index) * info_.rowSize; }
  const void* Find(int id) const;  // null where the table has no such row

  // Fills the new table from the text of its file, which only gets room behind its end. A cell that doesn't fit its
  // column stays empty, and the log names it; then the answer is false. Throws, saying why, where the text is no table.
  bool ReadRows(std::string& text);
  bool isInstalled = false;  // no patch has replaced it, or none that can be read

  const LanguageRow* FindKey(std::string_view key) const;  // of a language table; null where it has no such text

  // Of a language table: one of its languages, a text for each row. Empty until it was read.
  bool HasTexts(TextColumn column) const { return texts_[int(column)].load(std::memory_order_acquire); }
  std::string_view Text(int index, TextColumn column) const;
  void ReadTexts(std::string& text, TextColumn column);
  void SetTexts(std::unique_ptr<std::string_view[]> texts, TextColumn column);

 private:
  struct Slot {
    std::int32_t id = 0;
    std::int32_t row = -1;  // none in a free slot
  };

  std::byte* RowAt(int index) { return rows_.data() + std::size_t(index) * info_.rowSize; }
  void IndexRows();
  void IndexKeys();
  std::size_t FindSlot(std::int32_t id) const;
  std::size_t FindKeySlot(std::string_view key) const;

  const ConfigInfo& info_;
  std::vector<std::byte> rows_;
  int size_ = 0;
  std::vector<Slot> slots_;             // open addressing; a power of two, at most half full
  std::vector<std::int32_t> keySlots_;  // the same by key: rows, -1 in a free slot
  TextPool pool_;
  std::array<std::atomic<std::string_view*>, kTextColumns> texts_{};
  std::vector<std::unique_ptr<std::string_view[]>> languages_;  // owns what texts_ points to
};
