/*
 * Five buffs that wait for a message about hits, deaths or element reactions and then start the
 * effects of their record. Each handler first filters by who acted and who suffered. Where there
 * is an interval, it then asks IsTime, starts the effects and calls Stamp last, so a message that
 * was turned away leaves the interval alone. The counting buff keeps a running number and the ids
 * of bullets instead, and the death buff answers once and disposes of itself.
 */
#include <algorithm>

#include "base/messages/battleviewmsg.h"
#include "battle/battle.h"
#include "battle/buff/listener_buff.h"
#include "battle/bullet/base_bullet.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/entity_manager.h"
#include "config/cells.h"

namespace {
// "behaviourBeHitListener": the owner is hurt.
class BeHitListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourBeHitListener_Call(); }

  void SetupParams() override {
    SetupSearch(Call().behaviourBeHitListener_Target());
    Listen(&BeHitListenerBuff::OnDamageHitMsg);
  }
  bool IsBuffEnd() const override {
    return HasLasted(Call().behaviourBeHitListener_Time()) || BaseListenerBuff::IsBuffEnd();
  }

  void OnDamageHitMsg(const DamageHitMsg& message) {
    const auto& call = Call();
    if (message.entity != owner_ || !IsMeant(message.sender)) return;
    if (!IsTime(call.behaviourBeHitListener_Interval())) return;
    for (IEntity* target : FindTargets()) {
      Start(call.effects(), *target);
    }
    Stamp();
  }

  // A list of templates picks among avatars and their bullets; anything else that hurts always counts.
  bool IsMeant(const IEntity* carrier) const {
    const std::string_view templates = Call().behaviourBeHitListener_specifyTargetIds();
    const auto* bullet = dynamic_cast<const BaseBullet*>(carrier);
    const IEntity* attacker = bullet ? bullet->owner() : carrier;
    const Avatar* avatar = attacker ? attacker->AsAvatar() : nullptr;
    return templates.empty() || !avatar || IntList(templates).Contains(avatar->avatarData.tplId);
  }
};

// "behaviourHitListener": the owner hits something, or several with one blow.
class HitListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourHitListener_Call(); }

  void SetupParams() override {
    const auto& call = Call();
    rule_ = call.behaviourHitListener_Type();
    SetupSearch(call.behaviourHitListener_Target());
    buffTypes_ = ReadBuffTypes(call.behaviourHitListener_TargetBuffType(), ',');
    // Stamped before any hit, so the first answer has to wait for the interval like the later
    // ones.
    if (call.behaviourHitListener_FirstInterval() != 0) Stamp();
    // Only Different needs the number of targets of one blow, so it hears the count message; the
    // other rules judge hit by hit.
    if (rule_ == HitRule::Different) {
      Listen(&HitListenerBuff::OnHitCountMsg);
    } else {
      Listen(&HitListenerBuff::OnHitMsg);
    }
  }
  bool IsBuffEnd() const override {
    return HasLasted(Call().behaviourHitListener_Time()) || BaseListenerBuff::IsBuffEnd();
  }

  void OnHitMsg(const DamageHitMsg& message) {
    const auto& call = Call();
    const EntityType hitType = message.entity->entityType;
    // The search serves only to judge the type of what was hit; the effects go to the owner or the
    // hit entity, not to searched targets.
    if (!IsMeantHit(message) || !search_.IsMatchTarget(hitType, hitType)) return;
    if (!IsMeantBullet(message.sender) || !IsMeantWeapon(message.weaponType)) return;
    if (!buffTypes_.empty() && !HasBuffOf(buffTypes_, *message.entity)) return;
    if (!IsTime(call.behaviourHitListener_TriggerInterval())) return;
    const bool isOnOwner = call.behaviourHitListener_EffectCarrier_Subject();
    SetupEffectsOn(isOnOwner ? *owner_ : *message.entity);
    Stamp();
  }

  void OnHitCountMsg(const DamageHitCountMsg& message) {
    if (message.targetCount < 2 || message.attackerId != owner_->entityId || !IsMeantBullet(message.sender)) return;
    if (!IsTime(Call().behaviourHitListener_TriggerInterval())) return;
    // One start per target beyond the first: a blow on 4 starts the effects 3 times, all on the
    // owner. The interval is asked once for the whole blow.
    for (int i = 1; i < message.targetCount; ++i) SetupEffectsOn(*owner_);
    Stamp();
  }

  void SetupEffectsOn(IEntity& target) {
    const auto& call = Call();
    Start(call.effects(), target);
  }

  // What isn't a bullet passes.
  bool IsMeantBullet(const IEntity* carrier) const {
    // The bullet's keyword has to be equal, not just shared. An empty one in the record lets every
    // bullet pass.
    const Keywords keyword = Call().behaviourHitListener_BulletKeyword();
    const auto* bullet = keyword.empty() ? nullptr : dynamic_cast<const BaseBullet*>(carrier);
    return !bullet || bullet->curData().bulletKeyword() == keyword;
  }

  bool IsMeantWeapon(const Keywords& weaponType) const {
    const Keywords wanted = Call().behaviourHitListener_WeaponType();
    // A hit without a weapon type passes only if none is wanted and WeaponOnly is 0. With types on
    // both sides, one in common is enough.
    if (weaponType.empty()) return wanted.empty() && Call().behaviourHitListener_WeaponOnly() == 0;
    return wanted.empty() || wanted.Shares(weaponType);
  }

  bool IsMeantHit(const DamageHitMsg& message) const {
    // Here the attacker is a summon, so its ownerId is compared; the general test below would
    // reject it for its own id.
    if (rule_ == HitRule::Summon_Kill) {
      IEntity* attacker = battle_.entities->GetEntityByID(message.attackerId);
      const Avatar* summon = attacker ? attacker->AsAvatar() : nullptr;
      return summon && summon->ownerId == owner_->entityId && message.entity->IsDead();
    }
    if (message.attackerId != owner_->entityId) return false;
    if (rule_ == HitRule::BulletHit) return message.sender && message.sender->entityType == EntityType::ET_BULLET;
    // Crit goes by the flag and Kill needs a dead target; rules not named in this method take any
    // hit of the owner.
    return rule_ == HitRule::Crit ? message.isCrit : rule_ != HitRule::Kill || message.entity->IsDead();
  }

  HitRule rule_ = HitRule::None;  // any hit
  List<BehaviourKind> buffTypes_;
};

// "behaviourHitCountNumberListener": the hits of the logic that gave this buff are counted, up to a limit and again
// from 0. Each bullet counts once.
class HitCountListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourHitCountNumberListener_Call(); }

  void SetupParams() override {
    SetupSearch(Call().behaviourHitCountNumberListener_Target());
    Listen(&HitCountListenerBuff::OnHitCountMsg);
  }

  void OnHitCountMsg(const DamageHitCountMsg& message) {
    const auto& call = Call();
    const Keywords keyword = call.behaviourHitCountNumberListener_Keyword();
    if (message.targetCount < 1 || message.attackerId != owner_->entityId || message.logic != logic_) return;
    if (!keyword.empty() && keyword != message.keyword) return;
    const int limit = call.behaviourHitCountNumberListener_Number();
    // Rejected messages have returned before IsNew, so their bullet isn't noted and may still
    // count with a later one.
    const int hits = IsNew(message.sender) ? call.behaviourHitCountNumberListener_AttackNumber() : 0;
    // Starts the effects once when the count would pass the limit. With a limit of 5, a count of 4
    // and an AttackNumber of 3, 7 is above 5; the loop then shows 5, 0 and 1, so the count goes on
    // from 1.
    if (hits + hitCount_ > limit) {
      for (IEntity* target : FindTargets()) {
        Start(call.effects(), *target);
      }
    }
    for (int i = 0; i < hits; ++i) {
      hitCount_ = hitCount_ < limit ? hitCount_ + 1 : 0;
      battle_.Show(BattleViewMsg::HitCountShow{.entity = owner_->entityId, .hits = hitCount_, .limit = limit});
    }
  }

  bool IsNew(const IEntity* carrier) {
    if (!carrier || carrier->entityType != EntityType::ET_BULLET) return true;
    // The search needs the ascending order, and inserting at the place it found keeps it.
    const auto place = std::lower_bound(bulletIds_.begin(), bulletIds_.end(), carrier->entityId);
    if (place != bulletIds_.end() && *place == carrier->entityId) return false;
    bulletIds_.insert(place, carrier->entityId);
    return true;
  }

  int hitCount_ = 0;
  List<int> bulletIds_;  // ascending; effects of a bullet may hit long after its end
};

// "behaviourDeadListener": the owner dies, also by the very hit that gives this. What it starts runs on through the
// death.
class DeadListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

  void Dispose() override {
    death_.End();
    BaseListenerBuff::Dispose();
  }

 private:
  const auto& Call() const { return *data_->behaviourDeadListener_Call(); }

  void SetupParams() override {
    for (const std::string_view name : Split(Call().behaviourDeadListener_Type(), ',')) {
      killers_.push_back(KillerRuleByName(name));
    }
    const Avatar* avatar = OwnerAvatar();
    // An owner that is already dead is answered at once instead of waiting for a message, and no
    // subscription follows even if the killer isn't meant. killers_ must be filled before this, as
    // the answer reads it.
    if (avatar && avatar->IsDead()) return AnswerDeath(*avatar);
    death_ = battle_.bus.Listen(this, &DeadListenerBuff::OnAvatarDeadMsg);
  }

  void OnAvatarDeadMsg(const AvatarDeadMsg& message) {
    if (message.entity == owner_) AnswerDeath(*message.entity);
  }

  void AnswerDeath(const Avatar& dead) {
    if (!IsMeantKiller(dead)) return;
    EffectOtherParam params;
    params.isDeadState = true;
    Start(Call().effects(), *owner_, &params);
    // Comes after the start of the effects and ends death_ as well, so one death is answered and
    // no more.
    Dispose();
  }

  bool IsMeantKiller(const Avatar& dead) const {
    // A negative killerId means no killer and isn't looked up. If the lookup gives null, neither
    // Opponent, Not_Self nor Self matches.
    const IEntity* killer = dead.killerId < 0 ? nullptr : battle_.entities->GetEntityByID(dead.killerId);
    const bool isOwnCamp = killer && dead.IsInSameCamp(killer->entityType);
    const auto isMeant = [&](KillerRule rule) {
      if (rule == KillerRule::Opponent) return killer && !dead.IsInSameCamp(killer->logicEntityType());
      if (rule == KillerRule::Not_Self) return isOwnCamp && killer != &dead;
      // Self covers more than a death by the owner's own hand: a killer of its camp and a death
      // without a killer count too.
      if (rule == KillerRule::Self) return isOwnCamp || dead.killerId < 0 || killer == &dead;
      return rule != KillerRule::Neutral;
    };
    return killers_.empty() || std::any_of(killers_.begin(), killers_.end(), isMeant);
  }

  List<KillerRule> killers_;  // any of them; empty: anybody
  Subscription death_;        // until its disposal: a death in the frame of its end still counts
};

// "behaviourElementListener": an element reaction fires, by the owner or on it.
class ElementEffectListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourElementListener_Call(); }

  void SetupParams() override {
    // The interval runs from the setup, so a reaction right after it may not count.
    Stamp();
    Listen(&ElementEffectListenerBuff::OnElementEffectTriggerMsg);
  }

  void OnElementEffectTriggerMsg(const ElementEffectTriggerMsg& message) {
    const auto& call = Call();
    const bool isByOwner = call.behaviourElementListener_Type_Subject();
    // The record makes two separate choices: which side of the reaction must be the owner, and,
    // below, which side gets the effects. So a reaction fired by the owner can start them on its
    // target.
    if (owner_ != (isByOwner ? message.entity : message.target)) return;
    if (!IsTime(call.behaviourElementListener_TriggerInterval())) return;
    const bool isOnTarget = call.behaviourElementListener_EffectCarrier_Object();
    Start(call.effects(), isOnTarget ? *message.target : *message.entity);
    Stamp();
  }
};
}  // namespace

BUFF_KIND(DeadListenerBuff)
BUFF_KIND(HitListenerBuff)
BUFF_KIND(HitCountListenerBuff)
BUFF_KIND(BeHitListenerBuff)
BUFF_KIND(ElementEffectListenerBuff)
