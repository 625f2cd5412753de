#include "player/rules/upgrades.h"

#include <algorithm>

#include "config/arguments.h"
#include "config/enums/guidelevelp.h"
#include "config/rules/costs.h"
#include "config/rules/weapon_talents.h"
#include "config/tables/bodyenhancelevel.h"
#include "config/tables/bodyenhancequality.h"
#include "config/tables/equipposgrade.h"
#include "config/tables/equipposlv.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/weaponparts.h"
#include "player/rules/equipment.h"
#include "player/rules/functions.h"
#include "player/user_info_manager.h"

namespace {
const AvatarData* Hero() { return User().playerInfo.selectAvatar(); }

const Item* WornNow(int equipPos) {
  const AvatarData* hero = Hero();
  return hero ? WornAt(*hero, static_cast<EquipPos>(equipPos)) : nullptr;
}

AvatarData::EquipPosLevelData SlotOf(int equipPos) {
  const AvatarData* hero = Hero();
  if (!hero) return {};
  const auto slot = hero->equipPosLevels.find(equipPos);
  return slot == hero->equipPosLevels.end() ? AvatarData::EquipPosLevelData() : slot->second;
}

int SlotGradeLimit(int equipPos) {
  const auto grade = GetConfigDic<EquipposgradeData>().Find(static_cast<int>(SlotOf(equipPos).grade));
  return grade ? grade->gradeLimit : 0;
}
}  // namespace

bool CanPay(std::span<const ItemCount> price) {
  return std::ranges::all_of(price, [](const ItemCount& part) { return User().items.Has(part); });
}

bool CanPay(std::string_view price) {
  const ItemList parts(price);
  return std::all_of(parts.begin(), parts.end(), [](const ItemCount& part) { return User().items.Has(part); });
}

bool CanGrow(int level, std::initializer_list<int> limits, std::string_view price) {
  return level < std::min(limits) && CanPay(price);
}

namespace Upgrades {

bool AnySlot() {
  constexpr int kLast = static_cast<int>(EquipPos::Ring);
  for (int equipPos = 1; equipPos <= kLast; ++equipPos) {
    if (Slot(equipPos)) return true;
  }
  return false;
}

bool Slot(int equipPos) {
  const int level = static_cast<int>(SlotOf(equipPos).level);
  if (!WornNow(equipPos) || level >= Int(Arg(GameArg::kEquipPosLvLimit))) return false;
  return level < SlotGradeLimit(equipPos) ? SlotLevel(equipPos) : SlotGrade(equipPos);
}

bool SlotLevel(int equipPos) {
  const int level = static_cast<int>(SlotOf(equipPos).level);
  const auto guardian = GetConfigDic<GuardianlevelData>().Find(User().guardianData.guardianLevel);
  const auto row = GetConfigDic<EquipposlvData>().Find(level);
  if (!guardian || !row) return false;
  const int limit = std::min({guardian->equipPosLv, SlotGradeLimit(equipPos), Int(Arg(GameArg::kEquipPosLvLimit))});
  return level < limit && CanPay(SlotPrice(*row, static_cast<std::uint32_t>(equipPos)));
}

bool SlotGrade(int equipPos) {
  const int grade = static_cast<int>(SlotOf(equipPos).grade);
  const auto& grades = GetConfigDic<EquipposgradeData>();
  const auto row = grades.Find(grade);
  return row && grades.Find(grade + 1) && static_cast<int>(SlotOf(equipPos).level) >= row->gradeLimit &&
         CanPay(SlotPrice(*row, static_cast<std::uint32_t>(equipPos)));
}

bool BetterGear() {
  const AvatarData* hero = Hero();
  return hero && std::ranges::any_of(User().items.items(), [hero](const std::unique_ptr<Item>& item) {
           return item->itemType() == ItemType::Equip && IsBetter(*item, *hero) && WhyNotWear(*hero, *item).empty();
         });
}

bool Chips(bool withQuality) {
  const AvatarData* hero = Hero();
  if (!hero || !IsFunctionOpen(GuideLevelP::bodyEnhance)) return false;
  const auto& qualities = GetConfigDic<BodyenhancequalityData>();
  const auto quality = qualities.Find(hero->chipQualityLevel);
  if (!quality) return false;

  const auto canGrow = [&](const HeroChipData& chip) {
    const auto level = GetConfigDic<BodyenhancelevelData>().Find(chip.level);
    return level && CanGrow(chip.level, {quality->qualityLvMax}, level->levelCost);
  };
  if (std::ranges::any_of(hero->chipDatas, canGrow)) return true;
  const bool isComplete = std::ranges::all_of(
      hero->chipDatas, [&](const HeroChipData& chip) { return chip.level >= quality->qualityLvMax; });
  return withQuality && isComplete && qualities.Find(hero->chipQualityLevel + 1) &&
         CanGrow(hero->chipQualityLevel, {Int(Arg(BodyEnhanceArg::kMaxChipQuality))}, quality->qualityUpCost);
}

bool WeaponTalents() {
  const AvatarData* hero = Hero();
  if (!hero || !IsFunctionOpen(GuideLevelP::weaponTalent)) return false;
  return std::ranges::any_of(hero->weaponTalentInfos, [](const WeaponTalentInfo& talent) {
    const auto isOf = [&](const Item* weapon) {
      return weapon && weapon->tplConfig->weaponSubType == talent.talentTplId;
    };
    return (isOf(WornNow(1)) || isOf(WornNow(2))) && WeaponTalentUtility::CanLearnAny(talent);
  });
}

bool Runes() {
  const UserInfoManager& user = User();
  if (!user.runeModel || !IsFunctionOpen(GuideLevelP::rune)) return false;
  return user.runeModel->HasRuneRedState(1, user.playerInfo) ||
         (user.runeModel->IsWeaponTwoUnlock(user.guardianData.guardianLevel) &&
          user.runeModel->HasRuneRedState(2, user.playerInfo));
}

bool WeaponParts(int weaponPos) {
  return WeaponPart(weaponPos, 1) || WeaponPart(weaponPos, 2) || WeaponPart(weaponPos, 3) || WeaponPart(weaponPos, 4);
}

bool WeaponPart(int weaponPos, int slot) {
  const AvatarData* hero = Hero();
  const bool isOpen =
      IsFunctionOpen(GuideLevelP::weaponParts) && (weaponPos == 1 || IsFunctionOpen(GuideLevelP::weaponPartsTab));
  if (!hero || !isOpen) return false;
  const std::vector<WeaponPartsData>& parts = User().playerInfo.ownWeaponPartsList;
  const auto isSet = [&](const WeaponPartsData& part) {
    return part.isWear && part.heroTplId == hero->tplId && static_cast<int>(part.equipPos) == weaponPos &&
           static_cast<int>(part.partsPos) == slot;
  };
  const auto fits = [&](const WeaponPartsData& part) {
    const auto row = part.isWear ? nullptr : GetConfigDic<WeaponpartsData>().Find(part.tplId);
    return row && IntList(row->positionType)[0] == slot;
  };
  return std::ranges::none_of(parts, isSet) && std::ranges::any_of(parts, fits);
}

bool NewWeaponPart() {
  const std::vector<WeaponPartsData>& own = User().playerInfo.ownWeaponPartsList;
  return std::ranges::any_of(GetConfigDic<WeaponpartsData>(), [&](const WeaponpartsData& part) {
    const bool isOwn = std::ranges::find(own, part.id, &WeaponPartsData::tplId) != own.end();
    return part.id >= 1 && part.switchState != 0 && !isOwn && CanPay(part.activateCost);
  });
}

}  // namespace Upgrades
