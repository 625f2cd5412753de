#include "player/rules/abilities.h"

#include "config/cells.h"
#include "config/tables/growthability.h"
#include "player/user_info_manager.h"

std::int64_t OwnAbility() {
  std::int64_t sum = 0;
  for (const AbilityInfo& ability : User().abilityInfos) sum += ability.score;
  return sum;
}

std::int64_t NeededAbility(std::string_view abilityParam) {
  std::int64_t sum = 0;
  int id = 0;
  for (const int count : IntList(abilityParam)) {
    const auto row = GetConfigDic<GrowthabilityData>().Find(++id);
    if (row) sum += std::int64_t{count} * row->abilityScore;
  }
  return sum;
}
