#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>

// The records that battle documents are read into (battle/data/records.h) describe themselves by these tables. They
// serve the reading of documents and the changes that buffs make to a field they only know by name; nothing else in a
// battle looks a field up.

class BaseDataReader;
struct Column;
struct ConfigInfo;
struct RecordInfo;

// Records in a list; the records themselves belong to the battle's UnitDataObjMgr, as all their texts do.
template <class Record>
using Records = std::span<const Record* const>;

// Records that a field names by the paths of their documents, or holds as JSON because another field tells their kind.
// They are read when they are first asked for.
struct LateRecords {
  std::span<const std::string_view> texts = {};
  mutable std::optional<std::span<const void* const>> records = {};
};

// A column of the row of a weapon or skill, found when it is first asked for.
struct ColumnName {
  std::string_view name = {};
  mutable const ConfigInfo* table = nullptr;
  mutable const Column* column = nullptr;
  mutable bool isArt = false;
};

// What a document names by up to three fields beside each other, in the order in which it counts.
template <class Record>
struct Named {
  const Record* record = nullptr;
  Records<Record> list = {};
  const LateRecords* documents = nullptr;
  bool arePathsFirst = false;  // before the list

  Named Inline() const { return {.record = record, .list = list}; }
  Named Documents() const { return {.documents = documents}; }
  std::array<Named, 3> Parts() const { return {{{.record = record}, {.list = list}, Documents()}}; }
};

enum class FieldType : std::uint8_t {
  Int,
  Bool,
  Double,
  Float,
  Text,
  Keywords,
  Column,
  Meaning,
  Paths,
  Json,
  JsonList,
  Record,
  RecordList
};

struct FieldInfo {
  std::string_view key;       // in the document
  std::string_view property;  // in paths of modifications
  FieldType type;
  bool ratesUseConfig;  // per-mille modifications start from the config value, when there is one
  bool hasReader;       // its reader property is the reader of the nested record
  std::int16_t column;  // slot of the field that names a config column, -1 without one
  std::int16_t stem;    // of a list "name_...": slot of the field "name", whose additions it shares; -1 without one
  std::uint16_t offset;
  const RecordInfo* record;                                 // of a nested record, or of named documents
  const void* empty;                                        // what stands for an absent nested record, or null
  std::int32_t most;                                        // largest number, 0 without a limit
  char separator;                                           // of paths and words
  void (*readMeaning)(void* field, std::string_view text);  // of a text that is a flag or an enumerator; else null
  std::array<std::string_view, 2> flagTexts;                // for false and true
};

// A field's place in `fields` is its slot.
struct RecordInfo {
  std::string_view name;
  std::span<const FieldInfo> fields;
  std::size_t size = 0;
  void (*construct)(void* memory) = nullptr;
  std::unique_ptr<BaseDataReader> (*makeReader)(const void* record) = nullptr;

  // Records of a family of kinds: the field with the type key, and what it sets.
  int kindKey = -1;
  void (*setKind)(void* record, std::string_view key) = nullptr;

  // Of whole documents: the type by which modifications address their readers, and by which keyword.
  std::string_view modifyType = {};
  int keywordField = -1;
  bool keywordInLists = false;  // the keyword also picks the record out of edited lists

  int FindKey(std::string_view key) const;            // -1 when there is none
  int FindProperty(std::string_view property) const;  // -1 when there is none
};

// A field of a record that is only known by its table.
template <class T>
const T& FieldOf(const void* record, const FieldInfo& field) {
  return *reinterpret_cast<const T*>(static_cast<const std::byte*>(record) + field.offset);
}

// What the document says in a field that holds a text or what was read from one, for whoever only knows its name.
std::string_view TextOf(const void* record, const FieldInfo& field);
