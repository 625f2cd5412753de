#include "battle/buff/listener_buff.h"

#include <algorithm>

#include "base/text.h"
#include "battle/battle.h"
#include "battle/data/unit_data.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"

void Grants::Give(IEntity& target, IEntity* sender, ILogicBase* logic, const BehaviourData* record,
                  Records<BehaviourData> records, std::string_view paths, char separator) {
  BuffMgr* buffs = target.buffMgr.get();
  if (!buffs) return;
  const auto keep = [&](int uid) {
    if (uid >= 0) given_.push_back({&target, uid});
  };
  if (record) keep(buffs->SetupBuffWithData(sender, *record, logic));
  for (const BehaviourData* entry : records) keep(buffs->SetupBuffWithData(sender, *entry, logic));
  ForEachPath(paths, separator, [&](std::string_view path) { keep(buffs->SetupBuff(sender, path, logic)); });
}

void Grants::TakeBack(int stacks) {
  for (const Given& given : std::exchange(given_, {})) {
    BuffMgr* buffs = given.target->buffMgr.get();
    if (!buffs) continue;
    if (stacks == 0) {
      buffs->RemoveBuffByUids({&given.uid, 1});
    } else {
      buffs->RemoveStackTimesByUids({&given.uid, 1}, stacks);
    }
  }
}

List<IEntity*> BaseListenerBuff::FindTargets() const {
  List<IEntity*> found;
  search_.Find(found);
  std::erase_if(found, [](const IEntity* entity) { return !entity || entity->IsDead(); });
  return found;
}

IEntity& BaseListenerBuff::Carrier(std::string_view name) const {
  return name == "behaviourEffectListener_Carrier_Subject" && sender_ ? *sender_ : *owner_;
}

WeaponMgr* BaseListenerBuff::OwnerWeapons() const {
  Avatar* avatar = OwnerAvatar();
  return avatar ? avatar->weaponMgr.get() : nullptr;
}

void BaseListenerBuff::SetupEffects(const EffectUnitData* record, Records<EffectUnitData> records,
                                    std::string_view paths, IEntity& target, char separator,
                                    const EffectOtherParam* params, List<int>* uids) {
  EffectMgr* effects = target.effectMgr.get();
  if (!effects) return;
  const auto keep = [&](int uid) {
    if (uids) uids->push_back(uid);
  };
  if (record) keep(effects->SetupEffectWithData(owner_, *record, logic_, params));
  for (const EffectUnitData* entry : records) keep(effects->SetupEffectWithData(owner_, *entry, logic_, params));
  ForEachPath(paths, separator,
              [&](std::string_view path) { keep(effects->SetupEffect(owner_, path, logic_, params)); });
}

void BaseListenerBuff::HoldBuffs(bool holds, const BehaviourData* record, Records<BehaviourData> records,
                                 std::string_view paths) {
  if (holds == areBuffsHeld_) return;
  areBuffsHeld_ = holds;
  if (holds) return held_.Give(*owner_, owner_, logic_, record, records, paths, '|');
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

bool HasBuffWith(std::string_view keywords, char separator, const IEntity& entity) {
  const BuffMgr* buffs = entity.buffMgr.get();
  const Split parts(keywords, separator);
  return buffs && std::any_of(parts.begin(), parts.end(),
                              [buffs](std::string_view keyword) { return buffs->HasBuffInKeyword(keyword); });
}

bool Compares(int number, std::string_view comparison, int with) {
  if (comparison.ends_with("_NumberType_More")) return number >= with;
  if (comparison.ends_with("_NumberType_Less")) return number <= with;
  return comparison.ends_with("_NumberType_Equal") && number == with;
}
