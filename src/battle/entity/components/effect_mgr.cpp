/*
 * Owns the effects running on one entity and drives them from start to end. Setup creates an
 * effect, starts it and appends it to the list; Update steps it and drops it once it reports its
 * end. The removal methods only finish effects, so list entries disappear in Update or Dispose and
 * not while a search is running.
 */
#include "battle/entity/components/effect_mgr.h"

#include <algorithm>

#include "battle/battle.h"
#include "battle/data/unit_data.h"
#include "battle/effect/base_effect.h"

EffectMgr::EffectMgr(IEntity& owner) : owner_(owner) {}
// Defined here because the header only declares BaseEffect, and destroying the list needs the full
// type.
EffectMgr::~EffectMgr() = default;

int EffectMgr::SetupEffect(IEntity* sender, std::string_view path, ILogicBase* logic, const EffectOtherParam* params) {
  const auto* record = owner_.battle.unitData->GetUnitDataInstance<EffectUnitData>(path);
  return record ? SetupEffectWithData(sender, *record, logic, params) : -1;
}

int EffectMgr::SetupEffectWithData(IEntity* sender, const EffectUnitData& record, ILogicBase* logic,
                                   const EffectOtherParam* params) {
  // The effect gets its owner, sender and record, then its extra parameters, and only then starts.
  // It joins the list after Start, so it cannot be found by uid while starting.
  auto effect = MakeEffect(owner_.battle, record.kind);
  effect->Init(owner_, sender, record, logic);
  effect->SetupOtherParam(params);
  effect->Start();
  // Read before the move below, which leaves the pointer empty.
  const int uid = effect->uid();
  effects_.push_back(std::move(effect));
  return uid;
}

// Stepping an effect may start others here, and may end the owner, which empties the list.
void EffectMgr::Update() {
  // Going backwards, an erase shifts only entries that were already visited, and effects appended
  // meanwhile lie beyond the index.
  for (int i = int(effects_.size()) - 1; i >= 0; --i) {
    // The list may have been emptied by the previous step, so the index is checked again before
    // use.
    if (i >= int(effects_.size())) continue;
    if (effects_[i]->IsEnd()) {
      effects_.erase(effects_.begin() + i);
    } else {
      effects_[i]->Update();
    }
  }
}

// ----- Finding -----

namespace {
template <class Match>
BaseEffect* Find(const List<std::unique_ptr<BaseEffect>>& effects, Match match) {
  const auto found = std::find_if(effects.begin(), effects.end(), [&](const auto& effect) { return match(*effect); });
  return found == effects.end() ? nullptr : found->get();
}

// An end may start others: only those that are there now are looked at.
template <class Match>
void Finish(const List<std::unique_ptr<BaseEffect>>& effects, Match match) {
  // The current size is checked as well, since a Finish may end the owner and empty the list.
  for (std::size_t i = 0, count = effects.size(); i < std::min(count, effects.size()); ++i) {
    // Skipping ended effects keeps Finish from running twice on one that still waits for its
    // erase.
    if (!effects[i]->HasEnded() && match(*effects[i])) effects[i]->Finish();
  }
}
}  // namespace

BaseEffect* EffectMgr::GetEffectByUid(int uid) const {
  return Find(effects_, [&](const BaseEffect& effect) { return effect.uid() == uid; });
}

// ----- Removal -----

void EffectMgr::RemoveEffectByUid(int uid) {
  if (BaseEffect* effect = GetEffectByUid(uid)) effect->Finish();
}

void EffectMgr::RemoveEffectByUids(std::span<const int> uids) {
  for (const int uid : uids) RemoveEffectByUid(uid);
}

void EffectMgr::RemoveByKeyword(const Keywords& keyword, const Keywords& effectType) {
  Finish(effects_, [&](const BaseEffect& effect) {
    // The effect's name must match in any case; an empty keyword accepts every keyword.
    return effect.GetEffectName() == effectType && (keyword.empty() || effect.GetKeyword() == keyword);
  });
}

void EffectMgr::RemoveFromSourceId(int logicId) {
  Finish(effects_, [&](const BaseEffect& effect) { return effect.srcLogicId() == logicId; });
}

void EffectMgr::RemoveFromSrcUid(int logicUid) {
  Finish(effects_, [&](const BaseEffect& effect) { return effect.srcLogicUid() == logicUid; });
}

void EffectMgr::RemoveInBattleLogic(const ILogicBase& logic) {
  // Compares addresses, so it matches effects of this very logic object, not of another with the
  // same id.
  Finish(effects_, [&](const BaseEffect& effect) { return effect.logic() == &logic; });
}

void EffectMgr::RemoveServantEffect() {
  Finish(effects_, [](const BaseEffect& effect) { return effect.isServantSign(); });
}

void EffectMgr::EnterDead() {
  Finish(effects_, [](const BaseEffect& effect) { return !effect.RunsPastDeath(); });
}

void EffectMgr::Dispose() {
  // The member is emptied before the loop, so code reached from Dispose finds no effects here.
  for (auto& effect : std::exchange(effects_, {})) {
    effect->Dispose();
    // The battle takes ownership instead of the effect being destroyed here, because this may be
    // reached from that effect's own Update.
    owner_.battle.Bury(std::move(effect));
  }
}
