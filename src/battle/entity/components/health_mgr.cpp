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

HealthMgr::HealthMgr(Avatar& owner) : shield(owner), owner_(owner) {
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

// ----- Health -----

bool HealthMgr::UpdateHp(std::int64_t change, bool isCheckShield) {
  if (change < 0) {
    shield.BeginPause();
    if (inServantState_) {
      DrainServant(atkHp_);
      return false;
    }
    if (isCheckShield && shield.IsUp()) {
      shield.Change(change);  // what is more than the shield holds is lost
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

// ----- The servant's form -----

void HealthMgr::ServantModelChange(const BattleServantData& servant) {
  const auto soul = ConfigUtility::GetHeroicsoulData(servant.tplId);
  const std::int64_t value = owner_.attrMgr->GetAttrValue(AttrType::AT_SERVANT_HP) * 1000;
  const std::int64_t rate = 1000 + owner_.attrMgr->GetAttrRate(AttrType::AT_SERVANT_HP);
  servantHp_ = servantMaxHp_ = value + rate * soul->transformHp;
  atkHp_ = soul->transformHpOut * 1000;
  deltaHp_ = soul->transformHpOutPer * 1000 * kThirtieths / kFramesPerSecond;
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
  shield.Update();
  if (inServantState_) DrainServant(deltaHp_);
}
