#include "battle/buff/listener_buff.h"

#include <algorithm>

#include "base/text.h"
#include "battle/battle.h"
#include "battle/data/unit_data.h"
#include "battle/effect/base_effect.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"

void Grants::Give(IEntity& target, IEntity* sender, ILogicBase* logic, const Named<BehaviourData>& buffs) {
  if (!target.buffMgr) return;
  target.battle.unitData->ForEach(buffs, [&](const BehaviourData& record) {
    Keep({&target, target.buffMgr->SetupBuffWithData(sender, record, logic), false});
  });
}

void Grants::Start(IEntity& target, IEntity* sender, ILogicBase* logic, const Named<EffectUnitData>& effects) {
  List<int> uids;
  EffectStarter{sender, logic, nullptr, &uids}.Start(target, effects);
  for (const int uid : uids) Keep({&target, uid, true});
}

// A buff that is given again may be the same one with more stacks. Before the list grows it drops what is over, for a
// buff without end may give for ever.
void Grants::Keep(Given given) {
  if (given.uid < 0 || std::find(given_.begin(), given_.end(), given) != given_.end()) return;
  if (given_.size() == given_.capacity()) std::erase_if(given_, IsOver);
  given_.push_back(std::move(given));
}

BaseBehaviour* Grants::FindBuff(const Given& given) {
  const BuffMgr* buffs = given.isEffect ? nullptr : given.target->buffMgr.get();
  return buffs ? buffs->GetBuffByUid(given.uid) : nullptr;
}

bool Grants::IsOver(const Given& given) {
  if (!given.isEffect) return !FindBuff(given);
  const EffectMgr* effects = given.target->effectMgr.get();
  const BaseEffect* effect = effects ? effects->GetEffectByUid(given.uid) : nullptr;
  return !effect || effect->HasEnded();
}

void Grants::TakeBack(int stacks) {
  for (const Given& given : std::exchange(given_, {})) {
    if (BaseBehaviour* buff = FindBuff(given)) {
      buff->ResetStackTimes(stacks == 0 ? 0 : buff->stackTimes() - stacks);
    } else if (given.isEffect && given.target->effectMgr) {
      given.target->effectMgr->RemoveEffectByUid(given.uid);
    }
  }
}

List<Counted<IEntity>> BaseListenerBuff::FindTargets(const TargetSearch& search) {
  List<IEntity*> found;
  search.Find(found);
  std::erase_if(found, [](const IEntity* entity) { return !entity || entity->IsDead(); });
  return {found.begin(), found.end()};  // held, for what is done to one may take another out of the battle
}

WeaponMgr* BaseListenerBuff::OwnerWeapons() const {
  Avatar* avatar = OwnerAvatar();
  return avatar ? avatar->weaponMgr.get() : nullptr;
}

void BaseListenerBuff::HoldBuffs(bool holds, const Named<BehaviourData>& buffs) {
  if (holds == areBuffsHeld_) return;
  areBuffsHeld_ = holds;
  if (holds) return held_.Give(*owner_, owner_, logic_, buffs);
  held_.TakeBack();
}

List<BehaviourKind> ReadBuffTypes(std::string_view names, char separator) {
  List<BehaviourKind> types;
  for (const std::string_view name : Split(names, separator)) types.push_back(BehaviourKindByName(name));
  return types;
}

bool HasBuffOf(const List<BehaviourKind>& types, const IEntity& entity) {
  const BuffMgr* buffs = entity.buffMgr.get();
  return buffs &&
         std::any_of(types.begin(), types.end(), [buffs](BehaviourKind type) { return buffs->HasBuffType(type); });
}

bool HasBuffWith(const Keywords& keywords, const IEntity& entity) {
  const BuffMgr* buffs = entity.buffMgr.get();
  const auto each = keywords.Each();
  return buffs && std::any_of(each.begin(), each.end(),
                              [buffs](const Keywords& keyword) { return buffs->HasBuffInKeyword(keyword); });
}

bool Compares(int number, NumberRule rule, int with) {
  if (rule == NumberRule::More) return number >= with;
  if (rule == NumberRule::Less) return number <= with;
  return rule == NumberRule::Equal && number == with;
}
