#include "player/rules/servants.h"

#include <algorithm>

#include "battle/data/build/build_spells.h"
#include "config/arguments.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/heroicsoulgrade.h"
#include "config/tables/heroicsoullv.h"
#include "config/tables/heroicsoulspell.h"
#include "config/tables/heroicsoulstar.h"
#include "player/rules/functions.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"

namespace {
const std::vector<ServantData>& Own() { return UserInfoManager::Instance().playerInfo.ownServantList; }

bool IsWorn(const ServantData& servant, ServantType type) {
  return std::ranges::find(servant.servantWearDatas, type, &ServantWearData::type) != servant.servantWearDatas.end();
}

const ServantWearData* WearAt(const ServantData& servant, int weaponPos, ServantType type) {
  const AvatarData* hero = UserInfoManager::Instance().playerInfo.selectAvatar();
  const auto worn = std::ranges::find_if(servant.servantWearDatas, [&](const ServantWearData& wear) {
    return hero && wear.heroId == hero->tplId && static_cast<int>(wear.equipPos) == weaponPos && wear.type == type;
  });
  return worn == servant.servantWearDatas.end() ? nullptr : &*worn;
}

Ref<const HeroicsoulData> RowOf(const ServantData& servant) { return GetConfigDic<HeroicsoulData>().Find(servant.tplId); }
int CostOf(const ServantData& servant) {
  const auto row = RowOf(servant);
  return row ? row->ApCost : 0;
}

// Skills and shapes grow by the same table. The last level has a row, too, but none behind it.
bool CanSpellUp(int group, int level, HeroicSoulArg limit) {
  for (const HeroicsoulspellData& row : GetConfigDic<HeroicsoulspellData>()) {
    if (row.groupId == group && row.spellLevel == level) return CanGrow(level, {Int(Arg(limit))}, row.upCost);
  }
  return false;
}
}  // namespace

namespace Servants {

std::vector<const ServantData*> WornAt(int weaponPos, ServantType type) {
  std::vector<const ServantData*> worn;
  for (const ServantData& servant : Own()) {
    if (WearAt(servant, weaponPos, type)) worn.push_back(&servant);
  }
  return worn;
}

const ServantData* InSlot(int weaponPos, int index) {
  for (const ServantData* servant : WornAt(weaponPos, ServantType::Shield)) {
    if (static_cast<int>(WearAt(*servant, weaponPos, ServantType::Shield)->index) == index) return servant;
  }
  return nullptr;
}

int ShieldSlots(int weaponPos) {
  const HeroicSoulArg limits = weaponPos == 1 ? HeroicSoulArg::kWeapon1SoulLimit : HeroicSoulArg::kWeapon2SoulLimit;
  int open = 0;
  for (const auto& [slots, level] : PairList(Arg(limits))) {
    if (level <= UserInfoManager::Instance().guardianData.protectorLevel) open = std::max(open, slots);
  }
  return open;
}

int FreeCost(int weaponPos) {
  int left = Int(Arg(HeroicSoulArg::kWeaponSoulApCost));
  for (const ServantData* servant : WornAt(weaponPos, ServantType::Shield)) left -= CostOf(*servant);
  return left;
}

bool FitsShield(const ServantData& servant, int weaponPos) {
  return !IsWorn(servant, ServantType::Shield) && CostOf(servant) <= FreeCost(weaponPos);
}

bool CanMorph(const ServantData& servant) {
  const auto row = RowOf(servant);
  return row && !IsWorn(servant, ServantType::Morph) && row->rarity >= Int(Arg(HeroicSoulArg::kRarityLimit));
}

bool AtWeapon(int weaponPos) {
  if (!IsFunctionOpen(GuideLevelP::heroSoul)) return false;
  if (weaponPos == 2 && !IsFunctionOpen(GuideLevelP::heroSoul2)) return false;
  const auto canGrow = [](const ServantData* servant) { return CanLevelOrGradeUp(*servant); };

  // What is worn is marked only while another servant waits to be worn.
  if (std::ranges::any_of(Own(), CanMorph)) {
    const auto morph = WornAt(weaponPos, ServantType::Morph);
    if (morph.empty() || canGrow(morph.front())) return true;
  }
  if (std::ranges::all_of(Own(), [](const ServantData& servant) { return IsWorn(servant, ServantType::Shield); })) {
    return false;
  }
  for (int slot = 1; slot <= ShieldSlots(weaponPos); ++slot) {
    if (InSlot(weaponPos, slot)) continue;
    if (std::ranges::any_of(Own(), [&](const ServantData& servant) { return FitsShield(servant, weaponPos); })) {
      return true;
    }
    break;
  }
  return std::ranges::any_of(WornAt(weaponPos, ServantType::Shield), canGrow);
}

bool CanLevelUp(const ServantData& servant) {
  const int level = static_cast<int>(servant.level);
  const auto grade = GetConfigDic<HeroicsoulgradeData>().Find(static_cast<int>(servant.grade));
  const auto guardian = GetConfigDic<GuardianlevelData>().Find(UserInfoManager::Instance().guardianData.protectorLevel);
  const auto row = GetConfigDic<HeroicsoullvData>().Find(level);
  return grade && guardian && row &&
         CanGrow(level, {Int(Arg(HeroicSoulArg::kMaxSoulLv)), grade->gradeLimit, guardian->soulLv}, row->expCost);
}

bool CanGradeUp(const ServantData& servant) {
  const auto& grades = GetConfigDic<HeroicsoulgradeData>();
  const auto grade = grades.Find(static_cast<int>(servant.grade));
  return grade && grades.Find(grade->id + 1) && static_cast<int>(servant.level) >= grade->gradeLimit &&
         CanPay(grade->cost);
}

bool CanStarUp(const ServantData& servant) {
  const auto soul = RowOf(servant);
  if (!soul) return false;
  for (const HeroicsoulstarData& row : GetConfigDic<HeroicsoulstarData>()) {
    if (row.groupId != soul->starGroupId || row.starLevel != servant.starLevel) continue;
    return CanGrow(servant.starLevel, {Int(Arg(HeroicSoulArg::kHeroicSoulStarMax))}, row.upCost);
  }
  return false;
}

bool CanSkillUp(const ServantData& servant) {
  const auto soul = RowOf(servant);
  return soul && CanSpellUp(soul->spellGroupId, servant.skillLevel(), HeroicSoulArg::kHeroicSoulSpellMax);
}

bool CanShapeUp(const ServantData& servant) {
  const auto soul = RowOf(servant);
  return soul && CanSpellUp(soul->transformAttack, servant.shapeLevel(), HeroicSoulArg::kHeroicSoulTransMax);
}

bool AnyCanUpgrade() { return std::ranges::any_of(Own(), CanUpgrade); }
bool AnyCanStarUp() { return std::ranges::any_of(Own(), CanStarUp); }

std::vector<Candidate> Assembly(const MainroguebuffguideData& series) {
  std::vector<Candidate> left;
  for (const HeroicsoulData& row : GetConfigDic<HeroicsoulData>()) {
    if (BuildRules::SeriesOfServant(row.id).series != series.id) continue;
    const auto own = std::ranges::find(Own(), row.id, &ServantData::tplId);
    left.push_back({&row, own == Own().end() ? nullptr : &*own});
  }
  // Own ones by their rarity, then the others in the table's order.
  std::ranges::stable_sort(left, std::greater(), [](const Candidate& candidate) {
    return candidate.servantData ? candidate.heroicsoulData->rarity : -1;
  });

  std::vector<Candidate> assembly;
  for (const int tag : {1, 2, 3, 4}) {
    auto best = left.end();
    for (auto candidate = left.begin(); candidate != left.end(); ++candidate) {
      if (BuildRules::SeriesOfServant(candidate->heroicsoulData->id).tag != tag) continue;
      const bool isBetter = best == left.end() || (!best->servantData && candidate->heroicsoulData->rarity >
                                                                             best->heroicsoulData->rarity);
      if (isBetter) best = candidate;
    }
    if (best == left.end()) continue;
    assembly.push_back(*best);
    left.erase(best);
  }
  assembly.insert(assembly.end(), left.begin(), left.end());
  return assembly;
}

int RarityOf(const std::vector<Candidate>& assembly) {
  int sum = 0;
  for (std::size_t i = 0; i < std::min<std::size_t>(assembly.size(), 4); ++i) sum += assembly[i].heroicsoulData->rarity;
  return sum;
}

}  // namespace Servants
