/*
 * Keeps the modifications of one entity and pushes them into the readers they match, from both
 * sides: a new modification goes to the readers already registered, a new reader gets the
 * modifications already held. Values are taken back by applying them with the opposite sign, so
 * adding and removing must match the same readers. Record modifications are shared objects that
 * carry their own withdrawn flag. A version number rises with changes, which lets another manager
 * that copies from here skip needless work.
 */
#include "battle/data/param_modify.h"

#include <algorithm>

#include "base/text.h"
#include "battle/data/records.h"
#include "battle/data/unit_data.h"

namespace {
// Whether a modification reaches a reader that works for these weapon types.
template <class Modification>
bool Matches(const Modification& m, const BaseDataReader& reader, const Keywords& subType) {
  // An empty filter lets everything pass; both filters have to agree.
  return (m.strKeyword.empty() || m.strKeyword.Has(reader.strKeyword())) &&
         (m.strSubType.empty() || m.strSubType.Shares(subType));
}

bool HasAmount(const ParamModifyData& m) {
  // The two inner rates are left out: they scale the base that modifyRate or modifyDRate is taken
  // of, and add nothing themselves.
  return m.modifyRate || m.modifyValue || m.modifyDRate || m.modifyRateDivision || m.modifyValueInside;
}

bool SameTarget(const auto& a, const auto& b) {
  return a.field == b.field && a.strKeyword == b.strKeyword && a.strSubType == b.strSubType;
}

// Multiply and IsEmpty both walk this table, so an amount that is missing here would be neither
// scaled nor noticed.
constexpr std::int32_t ParamModifyData::*kAmounts[] = {
    &ParamModifyData::modifyValue,
    &ParamModifyData::modifyValueInside,
    &ParamModifyData::modifyRate,
    &ParamModifyData::modifyDRate,
    &ParamModifyData::modifyRateDivision,
    &ParamModifyData::modifyRateInside,
    &ParamModifyData::modifyDamageRateInside,
};
}  // namespace

FieldPath::FieldPath(std::string_view document, std::string_view names) : document_(DocumentOfType(document)) {
  const RecordInfo* record = document_;
  // With "a|b|c", a and b are looked up as properties and become steps, and c is left over as the
  // key of the field itself.
  for (std::size_t end; record && (end = names.find('|')) != names.npos; names.remove_prefix(end + 1)) {
    const int step = record->FindProperty(names.substr(0, end));
    // Leaves slot_ at -1, so that readers ignore the path, for an unknown property, one without a
    // reader, or a fifth step.
    if (step < 0 || !record->fields[step].hasReader || count_ == int(steps_.size())) return;
    steps_[count_++] = std::int16_t(step);
    record = record->fields[step].record;
  }
  if (record) slot_ = std::int16_t(record->FindKey(names));
}

void ParamModifyData::Multiply(int times) {
  for (const auto amount : kAmounts) this->*amount *= times;
}

bool ParamModifyData::IsEmpty() const {
  return std::all_of(std::begin(kAmounts), std::end(kAmounts), [this](auto amount) { return this->*amount == 0; });
}

bool ParamModifyUnitData::IsModifyUnitSame(const ParamModifyUnitData& other) const {
  return SameTarget(*this, other) && strSubkeyword == other.strSubkeyword && srcObj == other.srcObj;
}

BaseDataReader* ParamModifyMgr::Find(const RecordInfo& info, const void* record, int logicId) {
  for (const auto& reader : readers_) {
    // The address isn't enough, since a record can share it with its first member; the kind must
    // agree too.
    if (reader->srcData() != record || &reader->info() != &info) continue;
    // A reader with a userLogicID below 1 is tied to no logic and fits every id.
    if (logicId == 0 || reader->userLogicID < 1 || reader->userLogicID == logicId) return reader;
  }
  return nullptr;
}

void ParamModifyMgr::ModifyDatas(Counted<BaseDataReader> reader, const Keywords& subType) {
  const RecordInfo* const document = &reader->info();
  // A listener may add and take back modifications, so the lists are walked by index.
  for (std::size_t i = 0; i < values_.size(); ++i) {
    const ParamModifyData& m = values_[i];
    if (m.field.document() == document && HasAmount(m) && Matches(m, *reader, subType)) reader->ModifyParams(m);
  }
  for (std::size_t i = 0; i < values_.size(); ++i) {
    if (values_[i].field.document() == document) paramModifyEvent(*document);
  }
  for (std::size_t i = 0; i < units_.size(); ++i) {
    const Counted<ParamModifyUnitData> m = units_[i];
    // A copied list may still hold a modification that was withdrawn at its source, hence the test
    // of the flag.
    const bool isMeant = m->field.document() == document && !m->isWithdrawn && Matches(*m, *reader, subType);
    if (isMeant) reader->ModifyUnitParams(*m);
  }
  for (std::size_t i = 0; i < units_.size(); ++i) {
    if (units_[i]->field.document() == document) paramModifyEvent(*document);
  }
  // Kept for Tell and AddModifyUnitData, which must match later changes by the same weapon types
  // as here.
  reader->subType = subType;
  readers_.push_back(std::move(reader));
}

void ParamModifyMgr::Forget(const BaseDataReader& reader) {
  std::erase_if(readers_, [&](const auto& known) { return known.get() == &reader; });
}

void ParamModifyMgr::AddModifyData(const ParamModifyData& m) {
  values_.push_back(m);
  Tell(m, false);
}

void ParamModifyMgr::RemoveModifyData(const ParamModifyData& m) {
  // The search starts behind the copied block, which belongs to the other manager. If nothing is
  // found the readers aren't told, or they would lose a change they never got.
  const auto held = std::find(values_.begin() + std::ptrdiff_t(copiedValues_), values_.end(), m);
  if (held == values_.end()) return;
  values_.erase(held);
  Tell(m, true);
}

void ParamModifyMgr::Tell(const ParamModifyData& m, bool isTakenBack) {
  ++version_;
  for (const auto& reader : readers_) {
    const bool isMeant = &reader->info() == m.field.document() && Matches(m, *reader, reader->subType);
    if (isMeant) reader->ModifyParams(m, isTakenBack);
  }
}

void ParamModifyMgr::AddModifyUnitData(Counted<ParamModifyUnitData> m) {
  if (!m->isWithdrawn) {
    units_.push_back(m);
  } else {
    const auto held = std::find(units_.begin(), units_.end(), m);
    // One that isn't held was taken back before or never added; readers must not count it down
    // again.
    if (held == units_.end()) return;
    units_.erase(held);
  }
  ++version_;
  for (const auto& reader : readers_) {
    const bool isMeant = &reader->info() == m->field.document() && Matches(*m, *reader, reader->subType);
    if (isMeant) reader->ModifyUnitParams(*m);
  }
}

// Copies reach readers through ModifyDatas, not those already registered, so copy before
// registering.
void ParamModifyMgr::CopyFromOtherMgr(const ParamModifyMgr& other) {
  if (copiedFrom_ == &other && copiedVersion_ == other.version_) return;
  copiedFrom_ = &other;
  copiedVersion_ = other.version_;
  const auto own = values_.begin() + std::ptrdiff_t(copiedValues_);
  // Replaces the copied block at the front and keeps the own values behind it: [A, B, X] with two
  // copied and [A, C, D] over there becomes [A, C, D, X], with three copied.
  values_.insert(values_.erase(values_.begin(), own), other.values_.begin(), other.values_.end());
  copiedValues_ = other.values_.size();
  for (const auto& m : other.units_) {
    const bool held = std::any_of(units_.begin(), units_.end(), [&](const auto& own) {
      // srcObj is not compared here, so equal modifications from different buffs count as one
      // already held.
      return SameTarget(*own, *m) && own->strSubkeyword == m->strSubkeyword;
    });
    if (!held) units_.push_back(m);
  }
}

void ParamModifyMgr::Dispose() {
  // Raised instead of reset, so that a manager which copied from this one notices that the lists
  // are gone.
  ++version_;
  values_.clear();
  copiedValues_ = 0;
  units_.clear();
  readers_.clear();
}
