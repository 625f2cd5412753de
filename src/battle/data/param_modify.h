#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <string_view>
#include <variant>

#include "battle/data/reader.h"
#include "battle/memory.h"
#include "battle/signal.h"

// Run-time changes to the data of one entity's weapons, skills, muzzles, effects, buffs, bullets, barriers and
// surrounders. A buff adds a modification to the ParamModifyMgr of its owner; it reaches every matching reader that is
// registered there, and those that are registered later. What isn't in a document can't be changed.

// Which field a modification changes, found by its names once: a kind of document ("weapon", "bullet"...), and a field
// of it, or reader properties that lead to a nested record and a field of that, joined by "|".
class FieldPath {
 public:
  FieldPath() = default;
  FieldPath(std::string_view document, std::string_view names);

  const RecordInfo* document() const { return document_; }  // null for an unknown one, which reaches no reader
  std::span<const std::int16_t> steps() const { return {steps_.data(), std::size_t(count_)}; }  // slots on the way
  int slot() const { return slot_; }  // of the field; -1 where a name leads nowhere
  bool operator==(const FieldPath&) const = default;

 private:
  const RecordInfo* document_ = nullptr;
  std::array<std::int16_t, 4> steps_{};  // no record lies deeper
  std::int16_t count_ = 0, slot_ = -1;
};

// Adds to an integer field.
struct ParamModifyData {
  FieldPath field{};
  Keywords strKeyword{};  // of the readers it reaches; none: all
  Keywords strSubType{};  // weapon types, the same way
  std::int32_t modifyValue = 0;
  std::int32_t modifyValueInside = 0;
  std::int32_t modifyRateInside = 0;
  std::int32_t modifyDamageRateInside = 0;
  std::int32_t modifyLimit = 0;  // the least change, when not 0
  std::int32_t modifyRate = 0;
  std::int32_t modifyDRate = 0;
  std::int32_t modifyRateDivision = 0;

  bool operator==(const ParamModifyData&) const = default;
  void Multiply(int times);  // all but the limit
  bool IsEmpty() const;
};

// Adds, replaces or removes a nested record, entries of a list or a text of paths. Readers share the object and count
// in it.
struct ParamModifyUnitData final : CountedObject {
  enum Type : std::int32_t { kAdd, kReplace, kRemove };
  struct Single {  // a record of the field's type
    const void* record;
  };
  using Content = std::variant<std::monostate, std::string_view, Single, std::span<const void* const>>;

  std::int32_t modifyType = kAdd;
  std::int32_t useTime = 0;       // uses left; reaching a reader is one
  std::int32_t totalUseTime = 0;  // below 1: unlimited
  std::int32_t referenceNum = 1;
  bool isWithdrawn = false;
  FieldPath field;
  Keywords strKeyword, strSubkeyword, strSubType;
  Content modifyObj;
  const BaseDataReader* srcObj = nullptr;  // of the buff that made it: tells equal modifications apart

  bool IsModifyUnitSame(const ParamModifyUnitData& other) const;
};

// The modifications of one entity, and the readers they reach. Keeps registered readers alive until Dispose().
class ParamModifyMgr : public Recycled {
 public:
  // A registered reader of that very record, to be shared, or null. Logic id 0 fits any.
  template <class Record>
  Counted<typename Record::Reader> GetBaseDataReader(const Record& record, int logicId) {
    return static_cast<typename Record::Reader*>(Find(record.kInfo, &record, logicId));
  }
  // Applies what is there to a new reader and registers it. subType: the weapon type of the logic it works for.
  void ModifyDatas(Counted<BaseDataReader> reader, const Keywords& subType);

  void Forget(const BaseDataReader& reader);  // whose user is gone for good

  void AddModifyData(const ParamModifyData& modification);
  void RemoveModifyData(const ParamModifyData& modification);  // the very one that was added
  // Taking back is the same object with isWithdrawn set.
  void AddModifyUnitData(Counted<ParamModifyUnitData> modification);

  // A bullet or barrier takes over what its owner has and it lacks. Cheap while nothing changed over there.
  void CopyFromOtherMgr(const ParamModifyMgr& other);

  // For each modification of the kind of document that a newly registered reader reads; buffs count their uses by it.
  Signal<const RecordInfo&> paramModifyEvent;

  void Dispose();

 private:
  BaseDataReader* Find(const RecordInfo& info, const void* record, int logicId);
  void Tell(const ParamModifyData& modification, bool isTakenBack);

  List<ParamModifyData> values_;  // first those that were copied
  List<Counted<ParamModifyUnitData>> units_;
  List<Counted<BaseDataReader>> readers_;
  const ParamModifyMgr* copiedFrom_ = nullptr;
  int version_ = 0, copiedVersion_ = -1;
  std::size_t copiedValues_ = 0;
};
