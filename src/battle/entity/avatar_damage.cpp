#include <algorithm>

#include "base/messages/battleviewmsg.h"
#include "battle/arg_helper.h"
#include "battle/battle.h"
#include "battle/data/param_modify.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/flow/battle_logic.h"
#include "battle/flow/collision/collision_manager.h"
#include "config/tables/battleelementshield.h"

// ----- Damage -----

bool Avatar::RevDmg(DamageTypeData& damage, Vec2 hitPos) {
  if (!healthMgr || !canBeAtk() || isUntouchable || enterDead_ || lockRevDmg) return false;
  const int font = ShieldIncDmg(damage);
  RevDmgFixed(damage);
  if (IsDamageImmune(damage)) {
    damage.revDmg = 0;
    return false;
  }
  ++beHitCount;
  killerId = damage.attackId;
  const bool isKilled = healthMgr->UpdateHp(-damage.revDmg, damage.isCheckShield);
  const Hero* hero = AsHero();
  if (!hero || !hero->IsInServantState()) body.ShowGuiNum(damage, hitPos == Vec2{} ? GetPosition() : hitPos, font);
  battle.Show(
      BattleViewMsg::AvatarStatistics{.entity = entityId, .damage = damage.revDmg, .attacker = damage.attackId});
  if (battle.battleLogic) battle.battleLogic->CountDamage(damage.attackId, damage.revDmg);
  if (!isKilled) PlayHitAction(damage.ignoreImmune);
  return true;
}

int Avatar::ShieldIncDmg(DamageTypeData& damage) {
  if (!healthMgr) return -1;
  const int shield = healthMgr->shield.element();
  const auto row = GetElementShieldData(damage.dmgType, shield, damage.weaponPosition);
  if (!row) return -1;
  int rate = 1000, after = 0;
  if (IEntity* attacker = battle.entities->GetEntityByID(damage.attackId)) {
    if (attacker->buffMgr) rate += int(attacker->buffMgr->GetShieldIncDmDatas(damage, shield));
    if (buffMgr) after = int(buffMgr->ConvertAfterDmgData(damage, shield));
  }
  damage.revDmg = damage.revDmg * (rate + row->damageFixRate) / 1000 + after;
  return row->battleFont;
}

Ref<const BattleelementshieldData> Avatar::GetElementShieldData(int atkElement, int shieldElement,
                                                                int weaponPosition) const {
  for (const auto& row : GetConfigDic<BattleelementshieldData>()) {
    if (row.attackElement == atkElement && row.shieldElement == shieldElement && row.weaponPosition == weaponPosition) {
      return &row;
    }
  }
  return nullptr;
}

// The longer a battle of growing monsters lasts, the less heroes hurt them.
void Avatar::RevDmgFixed(DamageTypeData& damage) {
  if (!battle.entities->IsHeroEntityId(damage.attackId)) return;
  ScaleByGrowth(damage, true, -1, battle.argHelper->abilityDmgParamLimit);
}

void Avatar::ScaleByGrowth(DamageTypeData& damage, bool isDmg, int sign, int limit) {
  const int growth = battle.data.growthAbility;
  if (growth < 1 || !battle.battleLogic) return;
  const auto [perLevel, base] = battle.battleLogic->GetGrowthAbilityDatas(isDmg);
  if (perLevel == 0 || base == 0) return;
  const auto change = std::min<std::int64_t>(std::int64_t(perLevel) * growth + base, limit);
  damage.revDmg = std::max<std::int64_t>(damage.revDmg * (1000 + sign * change) / 1000, 1);
}

bool Avatar::HasShield() const { return healthMgr && healthMgr->shield.IsUp(); }

bool Avatar::IsDamageImmune(const DamageTypeData& damage) { return buffMgr && buffMgr->IsDamageImmune(damage); }

void Avatar::PlayHitAction(bool) { body.PlayAnimation("hit"); }

void Avatar::RestoreHp(std::int64_t amount) {
  if (enterDead_ || !healthMgr) return;
  amount = amount * (attrMgr->GetAttrValue(AttrType::AT_CURE_INC_RATE) + 1000) / 1000;
  healthMgr->UpdateHp(amount, false);
  body.ShowRestore(amount);
}

int Avatar::GetDmgValue(int, IEntity* attacker, int) {
  if (!attacker || !attacker->AsAvatar()) return 0;
  return battle.random.Range(int(attrMgr->GetAttrValue(AttrType::AT_ATK_MIN)),
                             int(attrMgr->GetAttrValue(AttrType::AT_ATK_MAX)));
}

std::int64_t Avatar::GetSummonDmgRate() {
  IEntity* owner = battle.entities->GetEntityByID(ownerId);
  const Avatar* avatar = owner ? owner->AsAvatar() : nullptr;
  return avatar && avatar->attrMgr ? avatar->attrMgr->GetAttrValue(AttrType::AT_SUMMON_DMG) : 0;
}

// ----- Death and revival -----

bool Avatar::IsDead() const { return healthMgr ? healthMgr->IsHpEmpty() : enterDead_; }

void Avatar::RunDeadLogic() {
  backDir_ = {};
  backVelocity_ = 0;
  isInBackState_ = false;
  enterDeadTime_ = battle.frameCount();
  if (enterDead_) return;
  enterDead_ = true;  // first: whoever hears of it may strike again
  battle.bus.Send(AvatarDeadMsg{this});
  RemoveRefences();
  battle.collisions->RemoveDeadAvatar(*this);
}

void Avatar::ForceDead() {
  if (enterDead_) return;
  enterDead_ = true;
  enterDeadTime_ = battle.frameCount();
  RemoveRefences();
}

void Avatar::RemoveRefences() {
  if (healthMgr) healthMgr->EnterDead();
  if (spellMgr) spellMgr->EnterDead();
  if (weaponMgr) weaponMgr->EnterDead();
  body.EnterDead();
  SetupFsmState(false);
  if (buffMgr) buffMgr->Dispose(false);
  if (effectMgr) effectMgr->EnterDead();
  deadTriggers_.clear();
}

void Avatar::ResumeDeadState() {
  enterDead_ = false;
  enterDeadTime_ = 0;
}

void Avatar::Dispose() {
  if (buffMgr) buffMgr->Dispose(true);
  if (effectMgr) effectMgr->Dispose();
  if (spellMgr) spellMgr->Dispose();
  if (weaponMgr) weaponMgr->Dispose();
  if (paramModifyMgr_) paramModifyMgr_->Dispose();
}
