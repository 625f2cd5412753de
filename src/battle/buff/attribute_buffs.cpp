/*
 * Changes the attributes of a buff's owner, or the damage of hits it deals and takes. Attribute
 * changes go through SetTmpAttrDatas, with true to add and false to remove; the list that was
 * added is kept, so that exactly the same amounts come off again. Damage goes through hooks that
 * are asked for each hit and return a difference to it, with 0 for no change. Rates are in
 * thousandths.
 */
#include <algorithm>
#include <utility>

#include "base/text.h"
#include "battle/battle.h"
#include "battle/buff/listener_buff.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/health_mgr.h"

namespace {
// "behaviourAttributeModify": changes attributes of its owner, once for each stack; some for a number of hits only.
// What it added leaves with its end alone: a bullet is disposed with its hit, but its damage is worked out two frames
// later.
class AttrBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

  int GetBuffLifeTime() const override { return Call().behaviourAttributeModify_Time(); }

  // A hit that its owner deals or takes is a use, by what the attribute is good for.
  std::int64_t ConvertDmg(std::int64_t, IEntity&, const BuffFilterDmgTypeData&) override {
    // Only counts: the change to the damage comes from the attributes, so the hook itself returns
    // 0.
    if (!isDefence_) CountUse();
    return 0;
  }
  std::int64_t FilterDmg(std::int64_t, IEntity&, const BuffFilterDmgTypeData&) override {
    if (isDefence_) CountUse();
    return 0;
  }

 private:
  const BehaviourAttributeModifyData::Reader& Call() const { return *data_->behaviourAttributeModify_Call(); }

  void Begin() override {
    // On a failed chance the buff finishes before it has added anything, and a Withdraw finds an
    // empty list.
    if (!Happens(Call().behaviourAttributeModify_Rate())) return Finish();
    SetupArtEffect(Call().behaviourAttributeModify_ArtEffect());
    const auto entries = ReadEntries();
    // The first entry alone decides for the whole buff whether hits taken or hits dealt use it up.
    isDefence_ = !entries.empty() && IsDefence(AttrType(entries.front().type));
    // AtOnce chooses the moment: 1 adds here, 0 waits for the first frame, and other values add
    // nothing.
    if (Call().behaviourAttributeModify_AtOnce() == 1) Add();
  }
  void FirstFrame() override {
    if (Call().behaviourAttributeModify_AtOnce() == 0) Add();
  }
  void OnStackChange() override {
    // Before the first Add there is nothing to replace; it will read the stacks as they are then.
    if (!isOn_) return;
    // Takes off the kept list, not a new reading, since stackTimes() has changed already. At 50
    // per stack, going from 2 to 3 takes off 100 and adds 150.
    Withdraw();
    Add();
  }
  void End() override { Withdraw(); }
  bool IsBuffEnd() const override { return HasLasted(GetBuffLifeTime()); }

  void Add() {
    isOn_ = true;
    added_ = ReadEntries();
    if (Avatar* avatar = OwnerAvatar()) avatar->attrMgr->SetTmpAttrDatas(added_, true);
  }
  void Withdraw() {
    // Emptied before the call, so that a second Withdraw takes off nothing.
    const List<AttrData> added = std::exchange(added_, {});
    if (Avatar* avatar = OwnerAvatar()) avatar->attrMgr->SetTmpAttrDatas(added, false);
  }

  // For all stacks.
  List<AttrData> ReadEntries() const {
    List<AttrData> entries;
    const auto add = [&](const ModifyAttrData::Reader& entry) {
      const auto type = entry.behaviourAttributeModify_Type_AtrType();
      if (!type) return;
      // Widened before the multiplication, so that large values with many stacks don't overflow an
      // int.
      entries.push_back({Number(*type), std::int64_t(entry.behaviourAttributeModify_Type_AddValue()) * stackTimes(),
                         std::int64_t(entry.behaviourAttributeModify_Type_AddRate()) * stackTimes(),
                         entry.behaviourAttributeModify_Type_WeaponType()});
    };
    // A single entry takes precedence; the array is read only where there is none.
    if (const auto* single = Call().behaviourAttributeModify_Type()) {
      add(*single);
    } else {
      for (const auto* entry : Call().behaviourAttributeModify_Type_Array()) add(*Call().Nested(entry));
    }
    return entries;
  }

  void CountUse() {
    const int limit = Call().behaviourAttributeModify_UseTime();
    // A limit of 3 ends the buff with the third hit; 0 or less means no limit.
    if (++uses_ >= limit && limit > 0) Finish();
  }

  bool isOn_ = false;
  bool isDefence_ = false;
  int uses_ = 0;
  List<AttrData> added_;
};

// "behaviourAttributeExchange": turns units of one attribute of its owner into another attribute, or into buffs.
class AttributeExchangeBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourAttributeExchange_Call(); }

  void SetupParams() override {
    if (Avatar* avatar = OwnerAvatar())
      Listen(avatar->attrMgr->attrChangedEvent, &AttributeExchangeBuff::OnAttrChanged);
  }
  void Begin() override {
    Answer([this] { Exchange(); });
  }
  void OnAttrChanged(AttrType type, std::int64_t value, std::int64_t rate) {
    if (Number(type) != Call().behaviourAttributeExchange_SourceAttr() || (value == 0 && rate == 0)) return;
    Answer([this] {
      // The old exchange must go first. Otherwise the units would be counted from a source that it
      // has already lowered, and added_ would hold both exchanges.
      TakeBack();
      Exchange();
    });
  }
  // Undoes both kinds of exchange, as the one that wasn't used has nothing to give back.
  void TakeBack() override {
    grants_.TakeBack();
    const List<AttrData> added = std::exchange(added_, {});
    if (Avatar* avatar = OwnerAvatar()) avatar->attrMgr->SetTmpAttrDatas(added, false);
  }

  void Exchange();

  List<AttrData> added_;
  Grants grants_;
};

// Counts whole units in the source's value and rate, caps them, then gives buffs or attributes for
// them. With a value of 1050 and a unit of 100 there are 10 units; at a target value of 5 per
// unit, the target gains 50.
void AttributeExchangeBuff::Exchange() {
  const auto& call = Call();
  Avatar* avatar = OwnerAvatar();
  if (!avatar) return;
  const auto source = AttrType(call.behaviourAttributeExchange_SourceAttr());
  const int unitValue = call.behaviourAttributeExchange_SourceUnit_Value();
  const int unitRate = call.behaviourAttributeExchange_SourceUnit_Rate();
  // A unit of 0 switches that part off and avoids a division by zero; amounts below 1 give no
  // units, so a negative attribute is never exchanged.
  const auto count = [](std::int64_t amount, int unit) { return unit != 0 && amount >= 1 ? amount / unit : 0; };

  std::int64_t byValue = count(avatar->attrMgr->GetAttrValue(source), unitValue);
  std::int64_t byRate = count(avatar->attrMgr->GetAttrRate(source), unitRate);
  std::int64_t units = byValue + byRate;
  // The cap is shared out between value and rate by their part in the sum, rounded down: 10 units
  // of each with a limit of 10 leave 10 * 500 / 1000 = 5 of each. A limit below 1 means no cap.
  if (const int limit = call.behaviourAttributeExchange_SourceLimit(); units >= 1 && limit >= 1) {
    const std::int64_t allowed = std::min<std::int64_t>(limit, units);
    byRate = allowed * (byRate * 1000 / units) / 1000;
    byValue = allowed * (byValue * 1000 / units) / 1000;
    units = allowed;
  }

  if (call.behaviourAttributeExchange_ExchangeType() != 0) {
    // Given once per unit. The source isn't lowered here, whatever Type says.
    Repeat(units, [&] { grants_.Give(*owner_, owner_, logic_, call.buffs()); });
    return;
  }
  if (call.behaviourAttributeExchange_Type() == 1) {
    // With Type 1 the units are paid for: 10 units of 100 take 1000 off the source, and the
    // remainder of 1050 stays.
    added_.push_back({Number(source), -byValue * unitValue, -byRate * unitRate, {}});
  }
  added_.push_back({call.behaviourAttributeExchange_TargetAttr(),
                    units * call.behaviourAttributeExchange_TargetUnit_Value(),
                    units * call.behaviourAttributeExchange_TargetUnit_Rate(),
                    {}});
  avatar->attrMgr->SetTmpAttrDatas(added_, true);
}

// "behaviourSpecificBuffDamage": its owner hits those harder who are in a certain state, or have much or little health.
class SpecificBuffDmgBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

  // Returns what comes on top: a hit of 200 at a rate of 300 gains 60. One fitting condition is
  // enough, and several don't add up.
  std::int64_t ConvertDmg(std::int64_t damage, IEntity& target, const BuffFilterDmgTypeData&) override {
    const auto& call = *data_->behaviourSpecificBuffDamage_Call();
    const bool isMeant = IsInState(target) || HasHealth(target, call.behaviourSpecificBuffDamage_Param());
    return isMeant ? damage * call.behaviourSpecificBuffDamage_Rate() / 1000 : 0;
  }

 private:
  void SetupParams() override {
    for (const std::string_view name :
         Split(data_->behaviourSpecificBuffDamage_Call()->behaviourSpecificBuffDamage_Type(), '|')) {
      // The list mixes names of states with the two words for health; a name that is neither has
      // no effect.
      if (const auto state = EnumByName<ResistanceStateType>(name)) states_.push_back(*state);
      isForMore_ |= name == "hpHigher";
      isForLess_ |= name == "hpLower";
    }
  }

  bool IsInState(const IEntity& target) const {
    return target.buffMgr && std::any_of(states_.begin(), states_.end(), [&](ResistanceStateType state) {
             return target.buffMgr->HasFunctionType(state);
           });
  }
  bool HasHealth(const IEntity& target, int hpRate) const {
    const Avatar* avatar = target.AsAvatar();
    if (!avatar || !avatar->healthMgr) return false;
    const std::int64_t most = avatar->attrMgr->GetAttrValue(AttrType::AT_HP);
    // In thousandths of the full health: 300 of 1200 is 250. A target exactly at hpRate is neither
    // higher nor lower, and a full health of 0 counts as rate 0.
    const std::int64_t rate = most == 0 ? 0 : avatar->healthMgr->curAvatarHp() * 1000 / most;
    return (isForMore_ && rate > hpRate) || (isForLess_ && rate < hpRate);
  }

  List<ResistanceStateType> states_;
  bool isForMore_ = false, isForLess_ = false;  // health
};

// "behaviourDecDmg": its owner takes less of a hit now and then.
class DecDmgBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

  // The reduction depends on the owner's full health, not on the size of the hit: with 2000
  // health, an HpRate of 50 and a Value of 10 it returns -110. Hits within the interval return 0
  // and don't restart it.
  std::int64_t FilterDmg(std::int64_t, IEntity&, const BuffFilterDmgTypeData&) override {
    const auto& call = *data_->behaviourDecDmg_Call();
    if (!IsTime(call.behaviourDecDmg_TriggerInterval())) return 0;
    Stamp();
    const Avatar* avatar = OwnerAvatar();
    const std::int64_t health = avatar ? avatar->attrMgr->GetAttrValue(AttrType::AT_HP) : 0;
    return -(health * std::max(call.behaviourDecDmg_HpRate(), 0) / 1000 + call.behaviourDecDmg_Value());
  }
};

// "behaviourDmgAdd": a share of the attack on top of hits with certain keywords.
class DamageAddBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

  std::int64_t GetDamageExtraDmgData(std::int64_t attack, const Keywords& keyword, bool) override {
    const auto& call = *data_->behaviourDmgAdd_Call();
    const Keywords keywords = call.behaviourDmgAdd_Keyword();
    // Without keywords in the data every hit is meant; without logic_ none is.
    if (!logic_ || (!keywords.empty() && !keywords.Has(keyword))) return 0;
    // Must come before the share is taken, which is then one of the weapon's value: at an AtkRate
    // of 250, 400 gives 100.
    if (call.behaviourDmgAdd_CountWeapon() == 1) attack = logic_->GetWeaponAtkValue(attack);
    return attack * call.behaviourDmgAdd_AtkRate() / 1000;
  }
};

// "behaviourAdditionDamage": each hit of a weapon is followed by another.
class AdditionDamageBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

  // Deals the second hit itself through RevDmg and returns 0, so that the first keeps its damage.
  // Only hits with a weapon type on an avatar count; Crit and Shield narrow them to critical hits
  // and to targets with a shield.
  std::int64_t ConvertDmg(std::int64_t, IEntity& target, const BuffFilterDmgTypeData& hit) override {
    const auto& call = *data_->behaviourAdditionDamage_Call();
    Avatar* avatar = target.AsAvatar();
    if (!avatar || hit.weaponType.empty() || (call.behaviourAdditionDamage_Crit() == 1 && !hit.isCrit)) return 0;
    if (call.behaviourAdditionDamage_Shield() == 1 && !avatar->HasShield()) return 0;
    // The rate applies to the base damage only, the attack counts in full: 100 + 500 * 200 / 1000
    // = 200.
    std::int64_t damage = hit.curBaseAtk + hit.curBaseDmg * call.behaviourAdditionDamage_DamageRate() / 1000;
    // The target's buffs filter this hit too, and their result replaces the damage.
    if (avatar->buffMgr) damage = avatar->buffMgr->FilterDmg(damage, *owner_, hit);

    DamageTypeData more;
    more.damageType = hit.damageType;
    more.damageSubType = hit.damageSubType;
    // However much the filters take off, at least 1 remains.
    more.revDmg = std::max<std::int64_t>(damage, 1);
    more.attackId = owner_->entityId;
    more.isCrit = hit.isCrit;
    more.dmgType = hit.realDamageType;
    more.weaponPosition = hit.weaponPos;
    avatar->RevDmg(more, {});
    return 0;
  }
};
}  // namespace

BUFF_KIND(AttrBuff)
BUFF_KIND(SpecificBuffDmgBuff)
BUFF_KIND(AttributeExchangeBuff)
BUFF_KIND(DamageAddBuff)
BUFF_KIND(AdditionDamageBuff)
BUFF_KIND(DecDmgBuff)
