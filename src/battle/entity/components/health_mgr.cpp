#include "battle/entity/components/health_mgr.h"

#include <algorithm>

#include "base/integer.h"
#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/hero.h"
#include "config/tables/heroicsoul.h"

HealthMgr::HealthMgr(Avatar& owner) : owner_(owner) {
  curHp_ = lastHp_ = maxHp_ = owner.attrMgr->GetAttrValue(AttrType::AT_HP);
}

void HealthMgr::Tell(const HpSignal& event, ValueChanged::Value value, std::int64_t current, std::int64_t maximum,
                     std::int64_t shownMaximum) const {
  event(Div(current * 1000, maximum), current, shownMaximum);
  owner_.battle.Show(
      ValueChanged{.entityId = owner_.entityId, .value = value, .current = current, .maximum = shownMaximum, .id = 0});
}

void HealthMgr::TellHp(std::int64_t maximum) const {
  Tell(hpChangeEvent, ValueChanged::Value::kHp, curHp_, maximum, maxHp_);
}

void HealthMgr::TellShield() const {
  Tell(shieldHpChangeEvent, ValueChanged::Value::kShield, curShieldHp_, maxShieldHp_, maxShieldHp_);
}

// ----- Health -----

bool HealthMgr::UpdateHp(std::int64_t change, bool isCheckShield) {
  if (change < 0) {
    lastHurtTime_ = owner_.battle.frameCount();
    if (inServantState_) {
      DrainServant(atkHp_);
      return false;
    }
    if (isCheckShield && HasShield()) {
      UpdateShieldHp(change);  // what is more than the shield holds is lost
      return false;
    }
  }
  return UpdateHealHp(change);
}

bool HealthMgr::UpdateHealHp(std::int64_t change) {
  if (lockHpState) return false;
  std::int64_t hp = curHp_ + change;
  if (hp < 1) {
    owner_.battle.bus.Send(AvatarStartDeadMsg{&owner_});
    hp = owner_.buffMgr ? std::max<std::int64_t>(owner_.buffMgr->HealthToKeep(), 0) : 0;
    if (hp > 0) owner_.body.ShowRestore(hp);
  }
  const std::int64_t maximum = owner_.attrMgr->GetAttrValue(AttrType::AT_HP);
  curHp_ = std::max<std::int64_t>(std::min(maximum, hp), 0);
  const bool isKilled = curHp_ == 0;
  if (isKilled) {
    curHpRate_ = kFullRate;
    owner_.RunDeadLogic();
  } else {
    curHpRate_ = Div(curHp_ * kFullRate, maxHp_);
  }
  lastHp_ = curHp_;
  TellHp(maximum);
  return isKilled;
}

int HealthMgr::GetHpRate() const {
  const std::int64_t maximum = owner_.attrMgr->GetAttrValue(AttrType::AT_HP);
  return maximum < 1 ? 0 : int((curHp_ == 0 ? lastHp_ : curHp_) * 1000 / maximum);
}

void HealthMgr::Reset() {
  if (curHp_ < 1) return;
  const std::int64_t maximum = owner_.attrMgr->GetAttrValue(AttrType::AT_HP);
  if (maxHp_ < 1) {
    maxHp_ = curHp_ = maximum;
    return;
  }
  if (maximum < 1) {  // whoever has nothing left to live on dies like anybody else
    UpdateHealHp(-curHp_);
    return;
  }
  const auto share = std::int64_t((__int128(maximum) * curHpRate_ + kFullRate - 1) / kFullRate);
  curHp_ = lastHp_ = std::min(std::max<std::int64_t>(share, 1), maximum);
  maxHp_ = maximum;
  TellHp(maximum);
}

void HealthMgr::SetupHpByRate(int hpRate) {
  curHp_ = std::max<std::int64_t>(maxHp_ * hpRate / 1000, hpRate > 0);
  curHpRate_ = std::int64_t(hpRate) * (kFullRate / 1000);
  TellHp(maxHp_);
  if (curHp_ > 0) owner_.ResumeDeadState();
}

void HealthMgr::ClearHp() {
  EnterDead();
  TellHp(maxHp_);
}

// ----- Shield -----

void HealthMgr::SetupShieldState(const Shield& shield) {
  if (shield.addValue > 0 || shield.addRate > 0) {
    maxShieldHp_ = owner_.attrMgr->GetAttrValue(AttrType::AT_SHIELD_VALUE) * shield.addRate / 1000 + shield.addValue;
    curShieldHp_ = shield.initRate * maxShieldHp_ / 1000;
    if (maxShieldHp_ > 0) TellShield();
  }
  curShieldType_ = shield.element;
  ResetShieldStateData(shield.recoverTime, shield.injureTime);
  lastHurtTime_ = owner_.battle.frameCount() + 1;
  lastRecoverValue_ = 0;
}

void HealthMgr::ResetShieldStateData(int recoverTime, int injureTime) {
  recoverTime_ = recoverTime;
  injureTime_ = injureTime;
}

void HealthMgr::SetupInShieldState(bool isActive) {
  inShieldState_ = isActive;
  SetupShieldEventState(isActive);
}

void HealthMgr::SetupShieldEventState(bool isActive) const {
  owner_.battle.Show(LookChanged{owner_.entityId, LookChanged::Look::kShield, isActive, curShieldType_, nullptr});
}

void HealthMgr::TellShieldStart() const {
  shieldHpStartEvent();
  owner_.battle.Show(LookChanged{owner_.entityId, LookChanged::Look::kShieldStart, true, curShieldType_, nullptr});
}

void HealthMgr::ResetShieldState() { lastHurtTime_ = owner_.battle.frameCount() - injureTime_ - 1; }

void HealthMgr::UpdateShieldHp(std::int64_t change) {
  std::int64_t value = curShieldHp_ + change;
  if (value < 1) {
    owner_.battle.bus.Send(ShieldEnergyOutMsg{&owner_, owner_.killerId});
    value = 0;
  }
  if (value >= maxShieldHp_) {
    owner_.battle.bus.Send(ShieldEnergyFullMsg{&owner_});
    value = maxShieldHp_;
  }
  curShieldHp_ = value;
  if (maxShieldHp_ > 0) TellShield();
}

void HealthMgr::RecoverShield() {
  if (!inShieldState_ || recoverTime_ <= 0 || curShieldHp_ >= maxShieldHp_) return;
  if (injureTime_ > 0) {
    const int waited = owner_.battle.frameCount() - lastHurtTime_;
    if (waited < injureTime_) return;
    if (waited == injureTime_) {
      TellShieldStart();
      lastRecoverValue_ = 0;
    }
  }
  const std::int64_t gain = lastRecoverValue_ + recoverTime_ * maxShieldHp_;
  lastRecoverValue_ = int(gain % 1000);
  curShieldHp_ = std::min(curShieldHp_ + gain / 1000, maxShieldHp_);
  if (maxShieldHp_ > 0) TellShield();
}

// ----- The servant's form -----

void HealthMgr::ServantModelChange(const BattleServantData& servant) {
  const auto soul = ConfigUtility::GetHeroicsoulData(servant.tplId);
  const std::int64_t value = owner_.attrMgr->GetAttrValue(AttrType::AT_SERVANT_HP) * 1000;
  const std::int64_t rate = 1000 + owner_.attrMgr->GetAttrRate(AttrType::AT_SERVANT_HP);
  servantHp_ = servantMaxHp_ = value + rate * soul->transformHp;
  atkHp_ = soul->transformHpOut * 1000;
  deltaHp_ = soul->transformHpOutPer * 30000 / 15;
  inServantState_ = true;
  TellServant();
}

void HealthMgr::DrainServant(std::int64_t amount) {
  servantHp_ -= amount;
  if (servantHp_ <= 0) {
    servantHp_ = 0;
    if (Hero* hero = owner_.AsHero()) hero->ResumeServantModel();
    inServantState_ = false;
  }
  TellServant();
}

void HealthMgr::TellServant() const {
  Tell(servantHpChangeEvent, ValueChanged::Value::kServantHp, servantHp_, servantMaxHp_, servantMaxHp_);
}

void HealthMgr::Update() {
  RecoverShield();
  if (inServantState_) DrainServant(deltaHp_);
}
