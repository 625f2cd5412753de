/*
 * Lays run-time changes over the records of a document without touching the records. Numbers and
 * texts from config columns are loaded first, integer changes are summed per field as they come,
 * and changes to texts, paths, lists and nested records are collected in Edits and worked out on
 * reading. A change aimed at a nested record is led there through nested readers, which are made
 * on demand and kept so that their changes last. Results that come from Edits live in the reader,
 * and the next change to the same field makes them stale.
 */
#include "battle/data/reader.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdlib>
#include <string>
#include <utility>

#include "base/text.h"
#include "battle/data/param_modify.h"
#include "battle/data/records.h"

namespace {
// Of an entry in an edited list.
Keywords KeywordInLists(const RecordInfo& info, const void* record) {
  // Records of a kind without keywords in lists answer an empty one, which EditList never searches
  // for.
  return info.keywordInLists ? FieldOf<Keywords>(record, info.fields[info.keywordField]) : Keywords();
}

const void* SingleRecord(const ParamModifyUnitData& modification) {
  // Like the two helpers below, this answers with nothing instead of throwing when modifyObj holds
  // another kind of content.
  const auto* single = std::get_if<ParamModifyUnitData::Single>(&modification.modifyObj);
  return single ? single->record : nullptr;
}

std::span<const void* const> SeveralRecords(const ParamModifyUnitData& modification) {
  const auto* records = std::get_if<std::span<const void* const>>(&modification.modifyObj);
  return records ? *records : std::span<const void* const>();
}

std::string_view Text(const ParamModifyUnitData& modification) {
  const auto* text = std::get_if<std::string_view>(&modification.modifyObj);
  return text ? *text : "";
}

std::string_view FirstPart(std::string_view text, char separator) { return text.substr(0, text.find(separator)); }
}  // namespace

// The record modifications of one field, and what they make of it.
struct BaseDataReader::Edits : Recycled {
  List<Counted<ParamModifyUnitData>> added;
  Counted<ParamModifyUnitData> replaced, removed;
  bool AreNone() const { return added.empty() && !replaced && !removed; }

  mutable bool isReady = false;  // worked out since the last edit
  mutable List<const void*> list;
  // EditedText answers a view of this string, which its next call for the same slot may overwrite.
  mutable std::string text;
  mutable List<std::string_view> paths;
  mutable LateRecords documents;
  // Raw room, aligned for any ordinary type, in which the field's readMeaning builds its value;
  // kMeaningSize must suffice for each of them.
  alignas(std::max_align_t) mutable std::array<std::byte, kMeaningSize> meaning;
};

int RecordInfo::FindKey(std::string_view key) const {
  const auto found =
      std::find_if(fields.begin(), fields.end(), [&](const FieldInfo& field) { return field.key == key; });
  return found == fields.end() ? -1 : int(found - fields.begin());
}

int RecordInfo::FindProperty(std::string_view property) const {
  const auto found =
      std::find_if(fields.begin(), fields.end(), [&](const FieldInfo& field) { return field.property == property; });
  return found == fields.end() ? -1 : int(found - fields.begin());
}

std::string_view TextOf(const void* record, const FieldInfo& field) {
  if (field.type == FieldType::Text) return FieldOf<std::string_view>(record, field);
  if (field.type == FieldType::Keywords) return FieldOf<Keywords>(record, field).Text();
  // A second flag text marks the field as a bool, whose value 0 or 1 then picks the text. Other
  // types have none.
  const bool isFlag = !field.flagTexts[1].empty();
  return isFlag ? field.flagTexts[FieldOf<bool>(record, field)] : std::string_view();
}

FieldValue ConfigRow::GetConfigData(const ColumnName& column) const {
  // Where there is nothing to read the answer is the number 0, which ModifyParams in turn takes
  // for no config value.
  if (!table || !row || column.name.empty()) return std::int64_t(0);
  // The column found by name is remembered in the ColumnName itself, for one table at a time. A
  // row of another table starts the search again, so a column is never read with the layout of a
  // wrong table.
  if (column.table != table) {
    column.table = table;
    column.column = table->FindColumn(column.name).get();
    column.isArt =
        column.name.find("jsonArtEffect") != column.name.npos || column.name.find("jsonBullet") != column.name.npos;
  }
  if (!column.column) return std::int64_t(0);
  FieldValue value = ReadField(row, *column.column);
  auto* text = std::get_if<std::string_view>(&value);
  // An art column with "a|b" then answers "a".
  if (text && firstPartOnly && column.isArt) *text = FirstPart(*text, '|');
  return value;
}

BaseDataReader::BaseDataReader(const RecordInfo& info, const void* record) : info_(&info), record_(record) {}
BaseDataReader::~BaseDataReader() = default;

Keywords BaseDataReader::strKeyword() const {
  return info_->keywordField < 0 ? Keywords() : FieldOf<Keywords>(record_, info_->fields[info_->keywordField]);
}

BaseDataReader::Field& BaseDataReader::Touch(int slot) {
  // Made at the first change, so an unchanged reader carries no fields. All slots come at once,
  // which keeps a Field& valid while other slots are touched.
  if (fields_.empty()) fields_.resize(info_->fields.size());
  return fields_[slot];
}

void BaseDataReader::LoadExcelDatas(const ConfigRow& row) {
  // Remembered for nested readers that FindNested makes later.
  row_ = row;
  const auto load = [&](int slot, const ColumnName& column) {
    if (column.name.empty()) return;
    const FieldValue value = row.GetConfigData(column);
    if (const auto* text = std::get_if<std::string_view>(&value)) {
      Touch(slot).configText = *text;
    } else if (const auto* number = std::get_if<std::int64_t>(&value)) {
      Touch(slot).config = std::int32_t(*number);
    }
  };
  for (int slot = 0; slot < int(info_->fields.size()); ++slot) {
    const FieldInfo& field = info_->fields[slot];
    // field.column is the slot of another field in the same record, the one that holds the
    // column's name; below 0 there is none.
    if (field.column >= 0) load(slot, FieldOf<ColumnName>(record_, info_->fields[field.column]));
  }
  // The one field whose column is named in a nested record.
  if (info_ == &EffectSummonData::kInfo) {
    const auto* attributes = static_cast<const EffectSummonData*>(record_)->effectSummon_Attribute;
    if (attributes) load(info_->FindKey("effectSummon_Attribute_Atk"), attributes->effectSummon_Attribute_Atk_Excel);
  }
  // Reaches the nested readers that exist already; later ones load the row when they are made.
  for (auto& nested : nested_) nested->LoadExcelDatas(row);
}

// Makes at most one reader for a record and kind, so that changes from several modifications add
// up in the same place.
BaseDataReader* BaseDataReader::FindNested(const RecordInfo& info, const void* record) const {
  for (const auto& nested : nested_) {
    if (nested->record_ == record && nested->info_ == &info) return nested.get();
  }
  auto made = info.makeReader(record);
  if (row_.table) made->LoadExcelDatas(row_);
  return nested_.emplace_back(std::move(made)).get();
}

int BaseDataReader::DividedFrames(int stored, int modified, int division, int longest) {
  const int frames = FramesOf(stored + modified), divisor = 1000 + division;
  // Frames are divided by 1 plus the per mille division: 30 frames with 500 give 30000 / 1500 =
  // 20, with -500 they give 60. The product is 64 bits wide so that long times don't overflow, and
  // a divisor of 0 counts as a result of 0.
  const int divided = divisor == 0 ? 0 : int(std::int64_t(frames) * 1000 / divisor);
  // A stored time above 0 keeps at least one frame, however much it is shortened.
  if (divided <= 0) return stored > 0 ? 1 : 0;
  return std::min(divided, longest);
}

// The reader of the record that holds the field; null when something on the way isn't there.
BaseDataReader* BaseDataReader::Follow(const FieldPath& path) {
  BaseDataReader* reader = this;
  for (const int slot : path.steps()) {
    const FieldInfo& field = reader->info_->fields[slot];
    const void* record = FieldOf<const void*>(reader->record_, field);
    // Where the field offers an empty record it stands in for a missing one, so a modification
    // still finds a reader to be kept in.
    if (!record) record = field.empty;
    if (!record) return nullptr;
    reader = reader->FindNested(*field.record, record);
  }
  return reader;
}

// Works the change out from the stored or config value, never from what earlier modifications made
// of it, so their order doesn't matter. Taking back repeats the same sum with the sign turned,
// which cancels out as long as the config value is still the same.
void BaseDataReader::ModifyParams(const ParamModifyData& m, bool isTakenBack) {
  const int slot = m.field.slot();
  BaseDataReader* reader = slot < 0 ? nullptr : Follow(m.field);
  if (!reader || reader->info_->fields[slot].type != FieldType::Int) return;

  const FieldInfo& info = reader->info_->fields[slot];
  Field& field = reader->Touch(slot);
  int value = FieldOf<std::int32_t>(reader->record_, info);
  // The config value is read at this moment, so LoadExcelDatas has to run before the first
  // modification.
  if (info.ratesUseConfig && field.config != 0) value = field.config;
  int rate = m.modifyRate, inner = m.modifyRateInside;
  // modifyDRate displaces modifyRate and works on the value plus 1000: a stored 200 with
  // modifyDRate 100 changes by 1200 * 100 / 1000 = 120.
  if (m.modifyDRate != 0) {
    rate = m.modifyDRate;
    inner = m.modifyDamageRateInside;
    value += 1000;
  }
  const int sign = isTakenBack ? -1 : 1;
  field.division += sign * m.modifyRateDivision;

  // Value 200 with modifyRateInside 500 and modifyValueInside 20 gives a base of 320. A modifyRate
  // of 100 then makes the change 20 + 32 = 52; the growth by the inner rate counts in the base
  // alone.
  const int base = value * (inner + 1000) / 1000 + m.modifyValueInside;
  int change = m.modifyValueInside + rate * base / 1000;
  if (m.modifyLimit != 0) {
    // The limit works on the size, and one negative amount is enough to make the result negative:
    // a change of 3 with limit 10 becomes 10, a change of -3 becomes -10.
    const int size = std::max(std::abs(change), std::abs(m.modifyLimit));
    const bool grows = change >= 0 && m.modifyRate >= 0 && m.modifyValue >= 0 && m.modifyDRate >= 0 &&
                       m.modifyRateDivision >= 0 && m.modifyValueInside >= 0;
    change = grows ? size : -size;
  }
  field.modified += sign * (change + m.modifyValue);
}

void BaseDataReader::ModifyUnitParams(ParamModifyUnitData& m) {
  if (m.totalUseTime > 0 && m.useTime < 1) return;
  const int slot = m.field.slot();
  BaseDataReader* reader = slot < 0 ? nullptr : Follow(m.field);
  if (!reader) return;

  const auto edits = [&](int slot) -> Edits& {
    auto& edits = reader->Touch(slot).edits;
    if (!edits) edits = std::make_unique<Edits>();
    // Whoever asks for the edits is about to change them, so what was worked out before is dropped
    // here.
    edits->isReady = false;
    return *edits;
  };
  Edits& own = edits(slot);
  if (m.modifyType == ParamModifyUnitData::kAdd) {
    // Equal modifications share one entry and are counted in its referenceNum, which starts at 1
    // for the first. The entry goes when the count falls below 1.
    const auto same = std::find_if(own.added.begin(), own.added.end(),
                                   [&](const auto& other) { return other.get() == &m || other->IsModifyUnitSame(m); });
    if (!m.isWithdrawn) {
      if (same == own.added.end()) {
        own.added.push_back(&m);
      } else if (same->get() != &m) {
        ++(*same)->referenceNum;
      }
    } else if (same != own.added.end() && --(*same)->referenceNum < 1) {
      own.added.erase(same);
    }
  } else if (m.modifyType == ParamModifyUnitData::kReplace || m.modifyType == ParamModifyUnitData::kRemove) {
    // There is room for one replacement and one removal; while it is taken, a different one is not
    // kept.
    Counted<ParamModifyUnitData>& entry = m.modifyType == ParamModifyUnitData::kReplace ? own.replaced : own.removed;
    if (m.isWithdrawn) {
      if (entry && --entry->referenceNum < 1) entry = nullptr;
    } else if (!entry) {
      entry = &m;
    } else if (entry.get() == &m || entry->IsModifyUnitSame(m)) {
      ++entry->referenceNum;
    }
  }
  // Records added to "name" also join the lists "name_...".
  for (int list = 0; list < int(reader->info_->fields.size()); ++list) {
    // The added record stays with the stem's edits. This call gives the list edits of its own and
    // marks them stale, so that EditList gathers the record at the next reading.
    if (reader->info_->fields[list].stem == slot && list != slot) edits(list);
  }
  if (m.totalUseTime >= 1 && m.useTime >= 1) --m.useTime;
}

std::string_view BaseDataReader::EditedText(int slot, std::string_view current) const {
  // A removal beats a replacement, and that beats additions. Added texts are joined to the current
  // one: "a" with "b" and "c" reads "a|b|c". This is redone at each call, since the current text
  // comes from the caller.
  if (!IsEdited(slot)) return current;
  const Edits& edits = *fields_[slot].edits;
  if (edits.removed) return "";
  if (edits.replaced) return Text(*edits.replaced);
  if (edits.added.empty()) return current;
  edits.text = current;
  for (const auto& added : edits.added) {
    if (!edits.text.empty()) edits.text += '|';
    edits.text += Text(*added);
  }
  return edits.text;
}

const LateRecords& BaseDataReader::EditPaths(int slot, const LateRecords& stored) const {
  // This and the three methods below need a slot that has edits; they follow the pointer
  // unchecked.
  const Edits& edits = *fields_[slot].edits;
  if (edits.AreNone()) return stored;
  // Marks the result as ready and answers the kept one if it was so already. It holds for the
  // stored paths of the first call, so callers must pass the same ones each time.
  if (std::exchange(edits.isReady, true)) return edits.documents;
  edits.paths.clear();
  const auto add = [&](const ParamModifyUnitData& m) {
    for (const std::string_view path : Split(Text(m), info_->fields[slot].separator)) edits.paths.push_back(path);
  };
  // With a removal neither branch runs and the list of paths stays empty.
  if (edits.replaced && !edits.removed) add(*edits.replaced);
  if (!edits.replaced && !edits.removed) {
    edits.paths.assign(stored.texts.begin(), stored.texts.end());
    for (const auto& added : edits.added) add(*added);
  }
  edits.documents = {edits.paths};
  return edits.documents;
}

const void* BaseDataReader::EditMeaning(int slot, const void* stored) const {
  const Edits& edits = *fields_[slot].edits;
  if (edits.AreNone()) return stored;
  if (!std::exchange(edits.isReady, true)) {
    // A meaning can't be joined like a text, so the latest addition wins. back() is valid because
    // AreNone() has ruled out that all three are missing.
    const std::string_view text = edits.removed ? "" : Text(edits.replaced ? *edits.replaced : *edits.added.back());
    info_->fields[slot].readMeaning(edits.meaning.data(), text);
  }
  return edits.meaning.data();
}

const void* BaseDataReader::EditRecord(int slot, const void* stored) const {
  const Edits& edits = *fields_[slot].edits;
  // Additions aren't looked at, as the field has room for a single record; they show in the lists
  // that have this field as their stem.
  if (edits.removed) return nullptr;
  return edits.replaced ? SingleRecord(*edits.replaced) : stored;
}

std::span<const void* const> BaseDataReader::EditList(int slot, std::span<const void* const> stored) const {
  const Edits& edits = *fields_[slot].edits;
  // Stays true until ModifyUnitParams touches this list or its stem.
  if (edits.isReady) return edits.list;
  edits.isReady = true;
  List<const void*>& list = edits.list;
  list.assign(stored.begin(), stored.end());
  const FieldInfo& field = info_->fields[slot];
  const auto hasKeyword = [&](const Keywords& keyword) {
    return [&field, keyword](const void* record) { return KeywordInLists(*field.record, record) == keyword; };
  };

  if (edits.removed) {
    const Keywords keyword = edits.removed->strSubkeyword;
    // Without a keyword the removal empties the list, with one it takes out the entries that carry
    // it.
    keyword.empty() ? list.clear() : (void)std::erase_if(list, hasKeyword(keyword));
    return list;
  }
  if (edits.replaced) {
    const Keywords keyword = edits.replaced->strSubkeyword;
    if (keyword.empty()) {
      const auto records = SeveralRecords(*edits.replaced);
      list.assign(records.begin(), records.end());
    } else if (const void* record = SingleRecord(*edits.replaced)) {
      // Each match is replaced, but at the end of the list: [A, B, A] with A's keyword and a
      // record C becomes [B, C, C]. Without a match nothing is inserted.
      const auto count = std::erase_if(list, hasKeyword(keyword));
      list.insert(list.end(), count, record);
    }
    return list;
  }
  // Single records come from the stem's additions and go first; the list's own additions bring
  // whole spans.
  if (field.stem >= 0 && IsEdited(field.stem)) {
    for (const auto& added : fields_[field.stem].edits->added) {
      if (const void* record = SingleRecord(*added)) list.push_back(record);
    }
  }
  for (const auto& added : edits.added) {
    const auto records = SeveralRecords(*added);
    list.insert(list.end(), records.begin(), records.end());
  }
  return list;
}
