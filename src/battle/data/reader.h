#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <variant>

#include "battle/data/record_info.h"
#include "battle/frames.h"
#include "battle/keywords.h"
#include "battle/memory.h"
#include "config/registry.h"

// A record is shared by all who use its document and never changes. What one entity's weapon, effect or bullet really
// gets, it reads through a reader: the stored value, or a column of the config row of the weapon or skill that pays for
// it, plus the modifications that buffs put on the entity while the battle runs (battle/data/param_modify.h).
//
// battle/data/records/ has a class for each record, with a property for each field. Reading one costs a few
// nanoseconds; the lists and texts that it gives stay valid until the field is modified.

class FieldPath;
struct ParamModifyData;
struct ParamModifyUnitData;

// The row of the config tables that a weapon or skill stands for. Documents name its columns.
struct ConfigRow {
  const ConfigInfo* table = nullptr;
  const void* row = nullptr;
  bool firstPartOnly = false;  // a skill's art columns hold several paths joined by "|", and mean the first

  FieldValue GetConfigData(const ColumnName& column) const;  // 0 when there is no such column
};

class BaseDataReader : public CountedObject {
 public:
  BaseDataReader(const RecordInfo& info, const void* record);
  ~BaseDataReader() override;

  const RecordInfo& info() const { return *info_; }
  const void* srcData() const { return record_; }
  Keywords strKeyword() const;

  Keywords subType;     // weapon type of the logic that it works for
  int userLogicID = 0;  // base id of that logic

  // Reads the columns that the record names; once, before the reader is registered.
  void LoadExcelDatas(const ConfigRow& row);

  // The reader of a nested record: one of this record's own, or of an entry of its lists. Null for a null record.
  template <class Record>
  typename Record::Reader* Nested(const Record* record) const {
    return static_cast<typename Record::Reader*>(record ? FindNested(record->kInfo, record) : nullptr);
  }

  // What ParamModifyMgr does to its readers.
  void ModifyParams(const ParamModifyData& modification, bool isTakenBack = false);
  void ModifyUnitParams(ParamModifyUnitData& modification);

 protected:
  // The rules by which the properties of the derived classes are worked out, by slot of the field.
  int Sum(int slot) const { return fields_.empty() ? 0 : fields_[slot].modified; }
  int Division(int slot) const { return fields_.empty() ? 0 : fields_[slot].division; }
  int Config(int slot, int stored) const {
    return fields_.empty() || fields_[slot].config == 0 ? stored : fields_[slot].config;
  }
  int ConfigPositive(int slot, int stored) const {
    return fields_.empty() || fields_[slot].config <= 0 ? stored : fields_[slot].config;
  }
  std::string_view ConfigText(int slot, std::string_view stored) const {
    return fields_.empty() || fields_[slot].configText.empty() ? stored : fields_[slot].configText;
  }

  static int FramesKeepOne(int stored, int modified) {
    return stored == 1 && FramesOf(stored + modified) < 1 ? 1 : FramesOf(stored + modified);
  }
  static int FramesSumOne(int sum) { return sum == 1 ? 1 : FramesOf(sum); }
  static int DividedFrames(int stored, int modified, int division, int longest);

  std::string_view EditedText(int slot, std::string_view current) const;
  const LateRecords& EditedPaths(int slot, const LateRecords& stored) const {
    return IsEdited(slot) ? EditPaths(slot, stored) : stored;
  }
  template <class Meaning>
  Meaning EditedMeaning(int slot, const Meaning& stored) const {
    static_assert(sizeof(Meaning) <= kMeaningSize);
    return IsEdited(slot) ? *static_cast<const Meaning*>(EditMeaning(slot, &stored)) : stored;
  }
  template <class Record>
  const Record* EditedRecord(int slot, const Record* stored) const {
    return IsEdited(slot) ? static_cast<const Record*>(EditRecord(slot, stored)) : stored;
  }
  template <class Record>
  Records<Record> EditedList(int slot, Records<Record> stored) const {
    if (!IsEdited(slot)) return stored;
    const auto edited = EditList(slot, {reinterpret_cast<const void* const*>(stored.data()), stored.size()});
    return {reinterpret_cast<const Record* const*>(edited.data()), edited.size()};
  }

 private:
  static constexpr std::size_t kMeaningSize = 8;
  struct Edits;
  struct Field {
    std::int32_t modified = 0;
    std::int32_t division = 0;
    std::int32_t config = 0;
    std::string_view configText;
    std::unique_ptr<Edits> edits;
  };

  bool IsEdited(int slot) const { return !fields_.empty() && fields_[slot].edits; }
  Field& Touch(int slot);
  const LateRecords& EditPaths(int slot, const LateRecords& stored) const;
  const void* EditMeaning(int slot, const void* stored) const;
  const void* EditRecord(int slot, const void* stored) const;
  std::span<const void* const> EditList(int slot, std::span<const void* const> stored) const;
  BaseDataReader* FindNested(const RecordInfo& info, const void* record) const;
  BaseDataReader* Follow(const FieldPath& path);

  const RecordInfo* info_;
  const void* record_;
  ConfigRow row_;
  List<Field> fields_;  // by slot; empty while nothing differs from the record
  mutable List<std::unique_ptr<BaseDataReader>> nested_;
};

// What a reader of an absent record reads, where the property always exists.
template <class Record>
inline const Record kEmpty{};
