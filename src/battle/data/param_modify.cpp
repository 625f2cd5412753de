#include "battle/data/param_modify.h"

#include <algorithm>

#include "base/text.h"
#include "battle/data/unit_data.h"

namespace {
// Whether a modification reaches a reader that works for these weapon types.
template <class Modification>
bool Matches(const Modification& m, const BaseDataReader& reader, std::string_view subType) {
  if (!m.strKeyword.empty() && !HasPart(m.strKeyword, ',', reader.strKeyword())) return false;
  if (m.strSubType.empty()) return true;
  bool matches = false;
  ForEachPath(subType, ',', [&](std::string_view type) { matches |= HasPart(m.strSubType, ',', type); });
  return matches;
}

bool HasAmount(const ParamModifyData& m) {
  return m.modifyRate || m.modifyValue || m.modifyDRate || m.modifyRateDivision || m.modifyValueInside;
}

bool SameTarget(const auto& a, const auto& b) {
  return a.strModifyType == b.strModifyType && a.strModifyName == b.strModifyName && a.strKeyword == b.strKeyword &&
         a.strSubType == b.strSubType;
}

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
    if (reader->srcData() != record || &reader->info() != &info) continue;
    if (logicId == 0 || reader->userLogicID < 1 || reader->userLogicID == logicId) return reader;
  }
  return nullptr;
}

void ParamModifyMgr::ModifyDatas(Counted<BaseDataReader> reader, std::string_view subType) {
  const std::string_view type = reader->info().modifyType;
  // A listener may add and take back modifications, so the lists are walked by index.
  for (std::size_t i = 0; i < values_.size(); ++i) {
    const ParamModifyData& m = values_[i];
    if (m.strModifyType == type && HasAmount(m) && Matches(m, *reader, subType))
      reader->ModifyParams(m, m.strModifyName);
  }
  for (std::size_t i = 0; i < values_.size(); ++i) {
    if (values_[i].strModifyType == type) paramModifyEvent(type, values_[i].strModifyName);
  }
  for (std::size_t i = 0; i < units_.size(); ++i) {
    const Counted<ParamModifyUnitData> m = units_[i];
    if (m->strModifyType == type && !m->isWithdrawn && Matches(*m, *reader, subType))
      reader->ModifyUnitParams(*m, m->strModifyName);
  }
  for (std::size_t i = 0; i < units_.size(); ++i) {
    if (units_[i]->strModifyType == type) paramModifyEvent(type, units_[i]->strModifyName);
  }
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
  const auto held = std::find(values_.begin() + std::ptrdiff_t(copiedValues_), values_.end(), m);
  if (held == values_.end()) return;
  values_.erase(held);
  Tell(m, true);
}

void ParamModifyMgr::Tell(const ParamModifyData& m, bool isTakenBack) {
  ++version_;
  for (const auto& reader : readers_) {
    if (reader->info().modifyType == m.strModifyType && Matches(m, *reader, reader->subType)) {
      reader->ModifyParams(m, m.strModifyName, isTakenBack);
    }
  }
}

void ParamModifyMgr::AddModifyUnitData(Counted<ParamModifyUnitData> m) {
  if (!m->isWithdrawn) {
    units_.push_back(m);
  } else {
    const auto held = std::find(units_.begin(), units_.end(), m);
    if (held == units_.end()) return;
    units_.erase(held);
  }
  ++version_;
  for (const auto& reader : readers_) {
    if (reader->info().modifyType == m->strModifyType && Matches(*m, *reader, reader->subType)) {
      reader->ModifyUnitParams(*m, m->strModifyName);
    }
  }
}

void ParamModifyMgr::CopyFromOtherMgr(const ParamModifyMgr& other) {
  if (copiedFrom_ == &other && copiedVersion_ == other.version_) return;
  copiedFrom_ = &other;
  copiedVersion_ = other.version_;
  const auto own = values_.begin() + std::ptrdiff_t(copiedValues_);
  values_.insert(values_.erase(values_.begin(), own), other.values_.begin(), other.values_.end());
  copiedValues_ = other.values_.size();
  for (const auto& m : other.units_) {
    const bool held = std::any_of(units_.begin(), units_.end(), [&](const auto& own) {
      return SameTarget(*own, *m) && own->strSubkeyword == m->strSubkeyword;
    });
    if (!held) units_.push_back(m);
  }
}

void ParamModifyMgr::Dispose() {
  ++version_;
  values_.clear();
  copiedValues_ = 0;
  units_.clear();
  readers_.clear();
}
