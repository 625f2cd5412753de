#include "player/rules/abilities.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "config/cells.h"
#include "config/tables/growthability.h"
#include "player/user_info_manager.h"

namespace {
// By the rows of the table growthAbility.
std::vector<std::pair<int, std::int64_t>> AbilitiesOf(std::string_view abilityParam) {
  std::vector<std::pair<int, std::int64_t>> needed;
  for (const int count : IntList(abilityParam)) {
    const int id = int(needed.size()) + 1;
    const auto row = GetConfigDic<GrowthabilityData>().Find(id);
    needed.emplace_back(id, row ? std::int64_t{count} * row->abilityScore : 0);
  }
  return needed;
}
}  // namespace

std::int64_t OwnAbility() {
  std::int64_t sum = 0;
  for (const AbilityInfo& ability : User().abilityInfos) sum += ability.score;
  return sum;
}

std::int64_t NeededAbility(std::string_view abilityParam) {
  std::int64_t sum = 0;
  for (const auto& [id, needed] : AbilitiesOf(abilityParam)) sum += needed;
  return sum;
}

std::int64_t MissingAbility(std::string_view abilityParam) {
  std::int64_t sum = 0;
  for (const auto& [id, needed] : AbilitiesOf(abilityParam)) {
    const auto& all = User().abilityInfos;
    const auto own = std::ranges::find(all, id, &AbilityInfo::tplId);
    sum += std::max<std::int64_t>(needed - (own == all.end() ? 0 : own->score), 0);
  }
  return sum;
}
