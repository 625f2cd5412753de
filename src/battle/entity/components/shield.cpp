#include "battle/entity/components/shield.h"

#include <algorithm>

#include "base/integer.h"
#include "battle/battle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"

void Shield::Set(const Strength& strength) {
  if (strength.addValue > 0 || strength.addRate > 0) {
    maximum_ = owner_.attrMgr->GetAttrValue(AttrType::AT_SHIELD_VALUE) * strength.addRate / 1000 + strength.addValue;
    value_ = strength.initRate * maximum_ / 1000;
    Tell();
  }
  element_ = strength.element;
  SetRecovery(strength.recovery, strength.pause);
  hurtTime_ = owner_.battle.frameCount() + 1;
  rest_ = 0;
}

void Shield::SetRecovery(int recovery, int pause) {
  recovery_ = recovery;
  pause_ = pause;
}

void Shield::TurnOn(bool isOn) {
  isOn_ = isOn;
  Show(isOn);
}

void Shield::Change(std::int64_t change) {
  std::int64_t value = value_ + change;
  if (value < 1) {
    owner_.battle.bus.Send(ShieldEnergyOutMsg{&owner_, owner_.killerId});
    value = 0;
  }
  if (value >= maximum_) {
    owner_.battle.bus.Send(ShieldEnergyFullMsg{&owner_});
    value = maximum_;
  }
  value_ = value;
  Tell();
}

void Shield::BeginPause() { hurtTime_ = owner_.battle.frameCount(); }
void Shield::EndPause() { hurtTime_ = owner_.battle.frameCount() - pause_ - 1; }

void Shield::Update() {
  if (!isOn_ || recovery_ <= 0 || value_ >= maximum_) return;
  if (pause_ > 0) {
    const int waited = owner_.battle.frameCount() - hurtTime_;
    if (waited < pause_) return;
    if (waited == pause_) {
      TellRecovery();
      rest_ = 0;
    }
  }
  const std::int64_t gain = rest_ + recovery_ * maximum_;
  rest_ = int(gain % 1000);
  value_ = std::min(value_ + gain / 1000, maximum_);
  Tell();
}

void Shield::Show(bool isOn) const {
  owner_.battle.Show(LookChanged{owner_.entityId, LookChanged::Look::kShield, isOn, element_, nullptr});
}

void Shield::TellRecovery() const {
  recovers();
  owner_.battle.Show(LookChanged{owner_.entityId, LookChanged::Look::kShieldStart, true, element_, nullptr});
}

void Shield::Tell() const {
  if (maximum_ <= 0) return;
  changed(Div(value_ * 1000, maximum_), value_, maximum_);
  owner_.battle.Show(ValueChanged{.entityId = owner_.entityId,
                                  .value = ValueChanged::Value::kShield,
                                  .current = value_,
                                  .maximum = maximum_,
                                  .id = 0});
}
