#include "battle/entity/components/magic_value_mgr.h"

#include <algorithm>
#include <cmath>

#include "base/integer.h"
#include "battle/arg_helper.h"
#include "battle/battle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"

MagicValueMgr::MagicValueMgr(Avatar& owner) : owner_(owner), max_(owner.attrMgr->GetAttrValue(AttrType::AT_MAGIC)) {
  cur_ = StartValue();
  UpdateRate();
}

std::int64_t MagicValueMgr::StartValue() const { return max_ * owner_.battle.argHelper->startSpellEnergyRate / 1000; }

void MagicValueMgr::UpdateRate() {
  if (max_ > 0) rate_ = cur_ * 100000 / max_;
}

void MagicValueMgr::Tell(std::int64_t maximum) const {
  magicChangeEvent(Div(cur_ * 1000, maximum), cur_, max_);
  owner_.battle.Show(ValueChanged{
      .entityId = owner_.entityId, .value = ValueChanged::Value::kMana, .current = cur_, .maximum = max_, .id = 0});
}

void MagicValueMgr::Reset() {
  if (cur_ < 1) return;
  const std::int64_t maximum = owner_.attrMgr->GetAttrValue(AttrType::AT_MAGIC);
  if (max_ < 1) {
    max_ = cur_ = maximum;
    return;
  }
  cur_ = std::clamp<std::int64_t>(ToInt64(std::ceil(float(maximum * rate_) / 100000.0f)), 0,
                                  std::max<std::int64_t>(maximum, 0));
  max_ = maximum;
  Tell(max_);
}

void MagicValueMgr::UpdateMagicValue(std::int64_t change) {
  if (lockMagic) return;
  const std::int64_t maximum = owner_.attrMgr->GetAttrValue(AttrType::AT_MAGIC);
  cur_ = std::min(maximum, std::max<std::int64_t>(0, cur_ + change));
  UpdateRate();
  Tell(maximum);
}

void MagicValueMgr::SetupCurMagicValue(std::int64_t value) {
  cur_ = std::min(max_, value);
  UpdateRate();
  Tell(max_);
}

void MagicValueMgr::ResetInitMagicValue() {
  cur_ = StartValue();
  Tell(max_);
}
