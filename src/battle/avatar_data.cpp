#include "battle/avatar_data.h"

#include <algorithm>

#include "config/rules/weapon_talents.h"

const WeaponTalentInfo* AvatarData::GetWeaponTalentInfo(int type) const {
  const auto found = std::find_if(weaponTalentInfos.rbegin(), weaponTalentInfos.rend(),
                                  [&](const WeaponTalentInfo& talent) { return talent.talentTplId == type; });
  return found == weaponTalentInfos.rend() ? nullptr : &*found;
}

std::vector<std::int32_t> AvatarData::GetWeaponTalentSpellIds(int weaponSubType) const {
  const WeaponTalentInfo* talent = GetWeaponTalentInfo(weaponSubType);
  return talent ? WeaponTalentUtility::GetSkillTplIds(*talent) : std::vector<std::int32_t>();
}

int AvatarData::GetRuneTotalExp() const {
  std::uint32_t sum = 0;
  for (const EquipMaxGradeData& slot : equipMaxGradeDatas) sum += slot.grade;
  return int(sum);
}
