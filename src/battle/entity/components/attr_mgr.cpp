#include "battle/entity/components/attr_mgr.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "battle/data/build/build_rules.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/health_mgr.h"
#include "config/cells.h"
#include "config/tables/hero.h"
#include "config/tables/heroquality.h"
#include "config/tables/item.h"
#include "config/tables/monster.h"
#include "config/tables/monsterquality.h"
#include "config/tables/soulhostelslevel.h"

namespace {
constexpr int kEquipSlots = 8;

bool IsMatchType(const Keywords& asked, const Keywords& subType) { return subType.empty() || asked.Has(subType); }
}  // namespace

AttrMgr::AttrMgr(const AvatarData& build) : build_(build) {
  if (build.isMonster) {
    InitMonsterConfigs();
    dmgAvgLevel_ = int(build.level);
    return;
  }
  InitHeroConfigs();
  for (const AttrData& attr : BuildRules::GetHeroChipsAttrs(build.chipDatas, build.chipQualityLevel)) {
    AddBaseAttrs(AttrType(attr.type), attr.addValue, 0);
  }
  InitEquipData();
  dmgAvgLevel_ = avgLevel_;
}

AttrMgr::AttrMgr(Avatar& owner, const AvatarData& build) : AttrMgr(build) { owner_ = &owner; }

void AttrMgr::InitMonsterConfigs() {
  const auto monster = ConfigUtility::GetMonsterData(build_.tplId);
  if (!monster) return;
  const auto row = BuildRules::GetMonsterQualityData(monster->propertyId, int(build_.quality));
  if (!row) return;
  const std::int64_t level = int(build_.level) - 1;  // growth of strong ones leaves 32 bits
  const std::int64_t attack = row->atkBase + row->atkUpgrade * level / 1000;
  AddBaseAttrs(AttrType::AT_ATK_MIN, attack, 0);
  AddBaseAttrs(AttrType::AT_ATK_MAX, attack, 0);
  AddBaseAttrs(AttrType::AT_DEF, row->defBase + level * row->defUpgrade / 1000, 0);
  AddBaseAttrs(AttrType::AT_HP, Long(row->hpBase) + level * row->hpUpgrade / 1000, 0);
  AddBaseAttrs(AttrType::AT_SPEED, monster->speed, 0);
  AddBaseAttrs(AttrType::AT_SHIELD_VALUE, Long(row->shieldBase) + level * row->shieldUpgrade / 1000, 0);
  for (const AttrEntry& attr : AttrList(monster->propertyFix)) AddBaseAttrs(AttrType(attr.type), attr.value, attr.rate);
}

void AttrMgr::InitHeroConfigs() {
  const auto hero = GetConfigDic<HeroData>().Find(build_.tplId);
  if (!hero) {
    Log::Error("Error: not found hero data: {0}", build_.tplId);
    return;
  }
  const int quality = BuildRules::GetHeroQuality(int(build_.level));
  const auto row = BuildRules::GetHeroQualityData(hero->heroAttributeQuality, quality);
  if (!row) {
    Log::Error("Error: not found hero qualityData: {0} quality: {1}", hero->heroAttributeQuality, quality);
    return;
  }
  const std::int64_t level = int(build_.level) - 1;
  AddBaseAttrs(AttrType::AT_ATK_MIN, row->atkBaseMin + row->atkUpgradeMin * level / 1000, 0);
  AddBaseAttrs(AttrType::AT_ATK_MAX, row->atkBaseMax + row->atkUpgradeMax * level / 1000, 0);
  AddBaseAttrs(AttrType::AT_DEF, row->defBase + row->defUpgrade * level / 1000, 0);
  AddBaseAttrs(AttrType::AT_HP, row->hpBase + row->hpUpgrade * level / 1000, 0);
  AddBaseAttrs(AttrType::AT_SPEED, hero->speed, 0);
  AddBaseAttrs(AttrType::AT_MAGIC, row->mpBase + row->mpUpgrade * level / 1000, 0);
}

// Weapons add theirs while they are in the hand.
void AttrMgr::InitEquipData() {
  int levels = 0;
  for (const EquipInfoData& equip : build_.equipDatas) {
    levels += int(equip.equipLevel);
    const auto item = ConfigUtility::GetItemData(equip.equipId);
    if (item && item->subType != 1) SetupEquipAttrs(equip, true);
  }
  avgLevel_ = levels / kEquipSlots;
}

void AttrMgr::SetupEquipAttrs(const EquipInfoData& equip, bool isAdd) {
  for (const AttrData& attr : BuildRules::GetEquipAttrDatas(equip, build_)) {
    AddBaseAttrs(AttrType(attr.type), isAdd ? attr.addValue : -attr.addValue, 0);
  }
}

void AttrMgr::SetupActiveWeapon(bool isActive, const EquipInfoData& weapon) {
  if (!build_.isMonster) SetupEquipAttrs(weapon, isActive);
}

int AttrMgr::GetElementType() const {
  const auto monster = build_.isMonster ? ConfigUtility::GetMonsterData(build_.tplId) : nullptr;
  return monster ? monster->element : 0;
}

// ----- Reading -----

AttrMgr::Amounts AttrMgr::BaseOf(AttrType type) const {
  const auto index = std::size_t(Number(type));
  return index < base_.size() ? base_[index] : Amounts{};
}

const AttrData* AttrMgr::FindTemporary(AttrType type, const Keywords& subType) const {
  for (const AttrData& attr : temporary_) {
    if (attr.type == Number(type) && IsMatchType(subType, attr.subType)) return &attr;
  }
  return nullptr;
}

std::int64_t AttrMgr::GetAttrInValue(AttrType type, const Keywords& subType) const {
  const AttrData* temporary = FindTemporary(type, subType);
  std::int64_t sum = BaseOf(type).value + (temporary ? temporary->addValue : 0);
  for (const AttrData& attr : fixed_) sum += attr.type == Number(type) ? attr.addValue : 0;
  return sum;
}

std::int64_t AttrMgr::GetAttrRate(AttrType type, const Keywords& subType) const {
  const AttrData* temporary = FindTemporary(type, subType);
  std::int64_t sum = BaseOf(type).rate + (temporary ? temporary->addRate : 0);
  for (const AttrData& attr : fixed_) sum += attr.type == Number(type) ? attr.addRate : 0;
  return sum;
}

std::int64_t AttrMgr::GetAttrValue(AttrType type, const Keywords& subType) const {
  if (type == AttrType::AT_SPEED && lockMoveSpeed) return 0;
  const Amounts base = BaseOf(type);
  std::int64_t value = base.value * (1000 + base.rate) / 1000;
  if (const AttrData* temporary = FindTemporary(type, subType)) {
    value = (value + temporary->addValue) * (1000 + temporary->addRate) / 1000;
  }
  for (const AttrData& attr : fixed_) {
    if (attr.type == Number(type)) value = (value + attr.addValue) * (1000 + attr.addRate) / 1000;
  }
  return type == AttrType::AT_SPEED ? std::max<std::int64_t>(value, 0) : value;
}

// ----- Changing -----

void AttrMgr::AddBaseAttrs(AttrType type, std::int64_t addValue, std::int64_t addRate) {
  const auto index = std::size_t(Number(type));
  if (index >= base_.size()) return;
  base_[index].value += addValue;
  base_[index].rate += addRate;
}

void AttrMgr::SetupTmpAttrData(AttrType type, std::int64_t addValue, std::int64_t addRate, const Keywords& subType) {
  if (auto* found = const_cast<AttrData*>(FindTemporary(type, subType))) {
    found->addValue += addValue;
    found->addRate += addRate;
  } else {
    temporary_.push_back({Number(type), addValue, addRate, subType});
  }
  if (type != AttrType::AT_HP) {
    attrChangedEvent(type, addValue, addRate);
  } else if (owner_ && owner_->healthMgr) {
    owner_->healthMgr->Reset();
  }
}

void AttrMgr::SetTmpAttrDatas(std::span<const AttrData> attrs, bool isAdd) {
  const int sign = isAdd ? 1 : -1;
  for (const AttrData& attr : attrs) {
    SetupTmpAttrData(AttrType(attr.type), sign * attr.addValue, sign * attr.addRate, attr.subType);
  }
}

void AttrMgr::SetupFixAttrDatas(std::string_view groups) {
  for (const AttrList& group : FixedAttrs(groups)) {
    for (const AttrEntry& attr : group) fixed_.push_back({attr.type, attr.value, attr.rate});
  }
}

void AttrMgr::AddTemporary(std::string_view cell) {
  for (const AttrEntry& attr : AttrList(cell)) SetupTmpAttrData(AttrType(attr.type), attr.value, attr.rate);
}

void AttrMgr::SetupSoulHostelAttrs(std::span<const BattleSoulHostelData> hostels) {
  for (const BattleSoulHostelData& hostel : hostels) {
    if (hostel.level <= 0) continue;
    for (const SoulhostelslevelData& row : GetConfigDic<SoulhostelslevelData>()) {
      if (row.groupId != hostel.tplId || row.level != hostel.level) continue;
      AddTemporary(row.atkRate);
      break;
    }
  }
}
