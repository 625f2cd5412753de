/*
 * A buff that changes its owner's health or mana tick by tick. Begin sets up the art effect,
 * FirstFrame starts the pulse, and Frame asks it for each regular tick; Burst brings the remaining
 * ones in one go. Both go through Tick, which multiplies TickValue by the ticks and the stacks and
 * hands the amount to RestoreHp, Hurt or ChangeMana. The value is worked out anew at each call, so
 * it follows the current attack, health and mana.
 */
#include <algorithm>

#include "battle/battle.h"
#include "battle/buff/listener_buff.h"
#include "battle/bullet/base_bullet.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"

namespace {
// "behaviourEotBuff": takes health or mana from its owner at intervals, or gives it.
class EotBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

  // All ticks that are left, at once.
  void Burst() override {
    const int time = Call().behaviourEotBuff_Time(), interval = Call().behaviourEotBuff_Interval();
    const int framesLeft = time + startTime() - Now();
    // Rounded up, and at least one tick. With a time of 100 and an interval of 30, begun at frame
    // 10 and burst at 45, 65 frames are left: (65 + 29) / 30 gives 3 ticks. Without an interval or
    // a time limit it is a single tick.
    Tick(interval < 1 || time < 1 ? 1 : std::max((framesLeft + interval - 1) / interval, 1));
  }
  void Dispose() override {
    Finish();
    BaseBehaviour::Dispose();
  }

 private:
  enum { kHealth, kMana, kHealthBehindShield };  // AttrType

  const BehaviourEotBuffData::Reader& Call() const { return *data_->behaviourEotBuff_Call(); }

  void Begin() override { SetupArtEffect(Call().behaviourEotBuff_ArtEffect()); }
  void FirstFrame() override {
    late_ = Now() - startTime();
    pulse_.Start(Now(), Call().behaviourEotBuff_Interval(), Call().behaviourEotBuff_AtOnce() != 0);
  }
  // A frame after the last tick is due, so that it still comes.
  bool IsBuffEnd() const override {
    const int time = Call().behaviourEotBuff_Time();
    // A time of 0 or less sets no end. late_ is added because the pulse starts at the first frame,
    // not at the start of the buff: begun at 100 with a first frame at 102, a time of 60 becomes
    // 63.
    return time > 0 && HasLasted(time + late_ + 1);
  }
  void Frame() override {
    const int interval = Call().behaviourEotBuff_Interval();
    const bool isDone = interval < 1 && hasTicked_;  // a burst may have brought its only tick
    if (!owner_->IsDead() && !isDone && pulse_.Beats(Now(), interval)) Tick(1);
  }

  void Tick(int times) {
    if (owner_->IsDead()) return;
    hasTicked_ = true;
    const std::int64_t amount = TickValue() * times * stackTimes();
    const int pool = Call().behaviourEotBuff_AttrType();
    if (Call().behaviourEotBuff_Type() != 0) {
      if (pool != kHealth) return ChangeMana(amount);
      return owner_->RestoreHp(amount);
    }
    pool == kHealth || pool == kHealthBehindShield ? Hurt(amount) : ChangeMana(-amount);
  }

  // By the caster's attack and health, and by the owner's health or mana.
  std::int64_t TickValue() const;
  void Hurt(std::int64_t amount);
  void ChangeMana(std::int64_t change);

  Pulse pulse_;
  int late_ = 0;  // frames from its start to the first from which ticks count
  bool hasTicked_ = false;
};

std::int64_t EotBuff::TickValue() const {
  const auto& call = Call();
  std::int64_t value = call.behaviourEotBuff_AddValue(), limit = 0;
  // A limit below 1 means no limit, as when there is no caster. It is captured by reference, so
  // the value set from the caster's attack below also caps the owner's share, each of the two sums
  // on its own.
  const auto limited = [&limit](std::int64_t part) { return limit >= 1 ? std::min(part, limit) : part; };
  const auto share = [](std::int64_t amount, int rate) { return amount * rate / 1000; };

  if (const Avatar* caster = logic_ ? logic_->GetOwner() : nullptr) {
    std::int64_t attack = caster->attrMgr->GetAttrValue(AttrType::AT_ATK_MAX);
    if (call.behaviourEotBuff_CountWeapon() == 1) attack = logic_->GetWeaponAtkValue(attack);
    limit = share(attack, std::max(call.behaviourEotBuff_HpRate_Limit(), 0));
    const std::int64_t most = caster->attrMgr->GetAttrValue(AttrType::AT_HP), now = caster->healthMgr->curAvatarHp();
    value += share(attack, call.behaviourEotBuff_AtkRate()) +
             limited(share(most - now, call.behaviourEotBuff_SenderLoseHpRate()) +
                     share(most, call.behaviourEotBuff_SenderHpRate()) +
                     share(now, call.behaviourEotBuff_SenderCurrentHpRate()));
  }
  const Avatar* avatar = OwnerAvatar();
  const bool isMana = call.behaviourEotBuff_AttrType() == kMana;
  if (!avatar || (isMana && !avatar->magicMgr)) return value;
  const std::int64_t most = isMana ? avatar->magicMgr->maxMagicValue() : avatar->attrMgr->GetAttrValue(AttrType::AT_HP);
  const std::int64_t now = isMana ? avatar->magicMgr->GetCurMagicValue() : avatar->healthMgr->curAvatarHp();
  // If the attack is 200, an HpRate_Limit of 1500 makes the limit 300. An owner with 10000 health
  // and an HpRate of 50 as its only rate would add 500, but adds 300.
  return value +
         limited(share(most - now, call.behaviourEotBuff_LoseHpRate()) + share(most, call.behaviourEotBuff_HpRate()) +
                 share(now, call.behaviourEotBuff_CurrentHpRate()));
}

void EotBuff::Hurt(std::int64_t amount) {
  constexpr int kOverTime = 3;  // as kind of damage
  const int type = logic_ ? logic_->GetFinalDmgType() : 0, subType = logic_ ? logic_->GetSubDamageType() : 0;
  const auto* bullet = dynamic_cast<const BaseBullet*>(sender_.get());
  // Behind a bullet the avatar comes from realOwnerAvatar. Without an avatar to name as attacker,
  // FilterDmg is passed over and the amount stays as it is.
  Avatar* attacker = bullet ? bullet->realOwnerAvatar() : sender_ ? sender_->AsAvatar() : nullptr;
  if (attacker && owner_->buffMgr) {
    amount = owner_->buffMgr->FilterDmg(
        amount, *attacker,
        {.damageType = type, .damageSubType = subType, .extDamageType = kOverTime, .realDamageType = type});
  }
  DamageTypeData hit;
  hit.damageType = type;
  hit.damageSubType = subType;
  hit.extDamageType = kOverTime;
  hit.revDmg = amount;
  // The id of the sender itself, which may be the bullet, and -1 if there is none.
  hit.attackId = sender_ ? sender_->entityId : -1;
  hit.weaponPosition = logic_ ? logic_->GetWeaponPosition() : 0;
  hit.ignoreImmune = Call().behaviourEotBuff_InjuryInvincible() == 0;
  hit.isCheckShield = Call().behaviourEotBuff_AttrType() != kHealthBehindShield;
  owner_->RevDmg(hit, {});
}

void EotBuff::ChangeMana(std::int64_t change) {
  constexpr int kManaFont = 5;
  Avatar* avatar = OwnerAvatar();
  if (!avatar || !avatar->magicMgr) return;
  avatar->magicMgr->UpdateMagicValue(change);
  // The number shown has no sign; isRestore carries the direction.
  battle_.Show(NumberShown{.entityId = avatar->entityId,
                           .amount = std::max(change, -change),
                           .isRestore = change > 0,
                           .isSpell = false,
                           .isCrit = false,
                           .isElementReaction = false,
                           .isEnergy = true,
                           .element = 0,
                           .font = kManaFont,
                           .position = avatar->GetPosition()});
}
}  // namespace

BUFF_KIND(EotBuff)
