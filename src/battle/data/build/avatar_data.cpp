/*
 * Queries that answer with null, an empty list and zero, whatever the build holds.
 */
#include "battle/data/build/avatar_data.h"

const WeaponTalentInfo* AvatarData::GetWeaponTalentInfo(int) const { return {}; }
std::vector<std::int32_t> AvatarData::GetWeaponTalentSpellIds(int) const { return {}; }
int AvatarData::GetRuneTotalExp() const { return {}; }
