/*
 * Answers what the player's servants can do: who can be worn at a weapon, who can grow, which set
 * of a series suits, and what deserves a mark. The answers are worked out on each call from the
 * state behind User() and from config tables, and nothing is changed here. Questions about a
 * weapon's position go through WearAt and WornAt, which see only the hero in use, while IsWorn
 * looks at the records of every hero. The shield rules build on each other: slots, then costs,
 * then elements.
 */
#include "player/rules/servants.h"

#include <algorithm>

#include "battle/data/build/build_spells.h"
#include "config/arguments.h"
#include "config/enums/guidelevelp.h"
#include "config/rules/servant_rows.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/heroicsoulgrade.h"
#include "config/tables/heroicsoullv.h"
#include "config/tables/heroicsoulstar.h"
#include "player/growth.h"
#include "player/rules/functions.h"
#include "player/rules/sort_orders.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"

namespace {
const std::vector<ServantData>& Own() { return User().playerInfo.ownServantList; }

// A servant can have several wear records, so hero, position and type must all match. Without a
// selected hero none does, and the result is null.
const ServantWearData* WearAt(const ServantData& servant, int weaponPos, ServantType type) {
  const AvatarData* hero = User().playerInfo.selectAvatar();
  const auto worn = std::ranges::find_if(servant.servantWearDatas, [&](const ServantWearData& wear) {
    return hero && wear.heroId == hero->tplId && static_cast<int>(wear.equipPos) == weaponPos && wear.type == type;
  });
  return worn == servant.servantWearDatas.end() ? nullptr : &*worn;
}

Ref<const HeroicsoulData> RowOf(const ServantData& servant) {
  return GetConfigDic<HeroicsoulData>().Find(servant.tplId);
}
int CostOf(const ServantData& servant) {
  const auto row = RowOf(servant);
  // A servant without a row costs nothing here.
  return row ? row->ApCost : 0;
}

bool IsSlotOpen(int weaponPos, int slot) {
  const int level = ServantRows::ShieldSlotLevel(weaponPos, slot);
  // A slot level of 0 or less keeps the slot closed whatever level the guardian has.
  return level > 0 && User().guardianData.guardianLevel >= level;
}

bool FitsElement(const HeroicsoulData& servant, const ItemData* weapon) {
  // No weapon and a servant whose element is 0 both fit; otherwise the two elements have to be
  // equal.
  return !weapon || servant.levelSpellElement == 0 || servant.levelSpellElement == weapon->weaponElement;
}

constexpr int kTags[] = {1, 2, 3, 4};  // the places of a final skill

}  // namespace

namespace Servants {

ServantData* Find(int tplId) {
  auto& own = User().playerInfo.ownServantList;
  const auto found = std::ranges::find(own, tplId, &ServantData::tplId);
  return found == own.end() ? nullptr : &*found;
}

std::int64_t AttackOf(const ServantData& servant) {
  return BuildRules::GetServantAttack({.tplId = servant.tplId,
                                       .starLevel = servant.starLevel,
                                       .stageLevel = static_cast<int>(servant.grade),
                                       .servantLevel = static_cast<int>(servant.level)});
}

const ItemData* WeaponAt(int weaponPos) {
  const AvatarData* hero = User().playerInfo.selectAvatar();
  if (!hero) return nullptr;
  for (const EquipInfoData& equip : hero->equipDatas) {
    // A place whose server id is 0 holds no weapon, even where its position matches.
    const bool isThere = static_cast<int>(equip.curPos) == weaponPos && equip.equipServerId != 0;
    if (isThere) return GetConfigDic<ItemData>().Find(equip.equipId).get();
  }
  return nullptr;
}

int ActiveSlots(int weaponPos) {
  const ItemData* weapon = WeaponAt(weaponPos);
  // Qualities count from 1 and the list from 0, so quality 1 reads the first number. Without a
  // weapon no slot is active, and AttackAt adds up nothing.
  return weapon ? IntList(Arg(HeroicSoulArg::kActiveSoulNum))[weapon->quality - 1] : 0;
}

std::int64_t AttackAt(int weaponPos) {
  std::int64_t attack = 0;
  // Servants in slots above the active ones are left out, though they are still worn and still
  // cost.
  for (int slot = 1; slot <= ActiveSlots(weaponPos); ++slot) {
    if (const ServantData* servant = InSlot(weaponPos, slot)) attack += AttackOf(*servant);
  }
  return attack;
}

bool IsWorn(const ServantData& servant, ServantType type) {
  return std::ranges::find(servant.servantWearDatas, type, &ServantWearData::type) != servant.servantWearDatas.end();
}

std::vector<const ServantData*> WornAt(int weaponPos, ServantType type) {
  std::vector<const ServantData*> worn;
  for (const ServantData& servant : Own()) {
    if (WearAt(servant, weaponPos, type)) worn.push_back(&servant);
  }
  return worn;
}

const ServantData* InSlot(int weaponPos, int index) {
  for (const ServantData* servant : WornAt(weaponPos, ServantType::Shield)) {
    // WornAt returns only servants that have such a record, so WearAt can't give null here.
    if (static_cast<int>(WearAt(*servant, weaponPos, ServantType::Shield)->index) == index) return servant;
  }
  return nullptr;
}

int FreeCost(int weaponPos) {
  int left = Int(Arg(HeroicSoulArg::kWeaponSoulApCost));
  // Every shield servant of this weapon counts, also one in an idle slot. With a budget of 10 and
  // costs of 3 and 4, 3 is left.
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

// The first cause found is the one returned: a servant that isn't owned gives NotOwned even where
// the slot is locked too.
Fault FaultAt(int weaponPos, int slot, const HeroicsoulData& servant) {
  if (!Find(servant.id)) return Fault::NotOwned;
  if (!IsSlotOpen(weaponPos, slot)) return Fault::SlotLocked;
  if (slot > ActiveSlots(weaponPos)) return Fault::SlotIdle;
  return FitsElement(servant, WeaponAt(weaponPos)) ? Fault::None : Fault::Element;
}

const MainroguebuffguideData* FinalSkill(int weaponPos) {
  const std::vector<const ServantData*> shield = WornAt(weaponPos, ServantType::Shield);
  // The first series in the table's order whose four tags are all filled wins. A servant has one
  // tag, so four different ones are needed.
  for (const MainroguebuffguideData& row : GetConfigDic<MainroguebuffguideData>()) {
    const auto isFilled = [&](int tag) {
      return std::ranges::any_of(shield, [&](const ServantData* servant) {
        const BuildRules::SeriesTag own = BuildRules::SeriesOfServant(servant->tplId);
        return own.series == row.id && own.tag == tag;
      });
    };
    if (std::ranges::all_of(kTags, isFilled)) return &row;
  }
  return nullptr;
}

std::vector<const ServantData*> Candidates(int weaponPos, ServantType type, const ServantData* worn) {
  // The element matters only for the shield. For a morph the weapon stays null, which FitsElement
  // takes as a fit for everyone.
  const ItemData* weapon = type == ServantType::Shield ? WeaponAt(weaponPos) : nullptr;
  std::vector<const ServantData*> found;
  for (const ServantData& servant : Own()) {
    const bool isFree = type == ServantType::Morph ? CanMorph(servant) : !IsWorn(servant, type);
    // The one worn now stays in the list although it isn't free. The test for a row also matters
    // to the sort below, which reads RowOf without checking it.
    if (RowOf(servant) && (&servant == worn || isFree)) found.push_back(&servant);
  }
  const auto isStrange = [weapon](const ServantData& servant) { return !FitsElement(*RowOf(servant), weapon); };
  std::ranges::stable_sort(
      found, OrderBy([worn](const ServantData& servant) { return &servant != worn; }, isStrange,
                     Down([](const ServantData& servant) { return RowOf(servant)->rarity; }),
                     Down(&ServantData::starLevel), Down(&ServantData::level),
                     [](const ServantData& servant) { return RowOf(servant)->soulElementShow; }, &ServantData::tplId));
  return found;
}

bool CanCarry(int weaponPos, const ServantData& servant, const ServantData* inPlaceOf) {
  // The one that leaves gives its cost back: with 1 left and 3 returned, a servant that costs 4
  // can be carried.
  return CostOf(servant) <= FreeCost(weaponPos) + (inPlaceOf ? CostOf(*inPlaceOf) : 0);
}

// Looks at the morph first, then at empty shield slots, then at the growth of worn shields. The
// first thing to do that it finds sets the mark.
bool AtWeapon(int weaponPos) {
  if (!IsFunctionOpen(GuideLevelP::heroSoul)) return false;
  if (weaponPos == 2 && !IsFunctionOpen(GuideLevelP::heroSoul2)) return false;
  const auto canGrow = [](const ServantData* servant) { return CanLevelOrGradeUp(*servant); };

  // What is worn is marked only while another servant waits to be worn.
  if (std::ranges::any_of(Own(), CanMorph)) {
    const auto morph = WornAt(weaponPos, ServantType::Morph);
    // An empty place is enough, since the test above found somebody who could take it.
    if (morph.empty() || canGrow(morph.front())) return true;
  }
  // Also true for a player without servants, who gets no mark from here on.
  if (std::ranges::all_of(Own(), [](const ServantData& servant) { return IsWorn(servant, ServantType::Shield); })) {
    return false;
  }
  for (int slot = 1; IsSlotOpen(weaponPos, slot); ++slot) {
    if (InSlot(weaponPos, slot)) continue;
    if (std::ranges::any_of(Own(), [&](const ServantData& servant) { return FitsShield(servant, weaponPos); })) {
      return true;
    }
    // One empty slot decides for all: FitsShield depends on the weapon's costs and not on the
    // slot, so a further one would give the same answer.
    break;
  }
  return std::ranges::any_of(WornAt(weaponPos, ServantType::Shield), canGrow);
}

bool CanLevelUp(const ServantData& servant) {
  const int level = static_cast<int>(servant.level);
  const auto grade = GetConfigDic<HeroicsoulgradeData>().Find(static_cast<int>(servant.grade));
  const auto guardian = GetConfigDic<GuardianlevelData>().Find(User().guardianData.guardianLevel);
  const auto row = GetConfigDic<HeroicsoullvData>().Find(level);
  // Three caps hold at once: the highest level of all, the limit of the servant's grade and what
  // the guardian's level allows. A missing row for any of them means no.
  return grade && guardian && row &&
         CanGrow(level, {Int(Arg(HeroicSoulArg::kMaxSoulLv)), grade->gradeLimit, guardian->soulLv}, row->expCost);
}

bool CanGradeUp(const ServantData& servant) {
  const auto& grades = GetConfigDic<HeroicsoulgradeData>();
  const auto grade = grades.Find(static_cast<int>(servant.grade));
  // The next grade must have a row, so the last one can't rise, while limit and cost come from the
  // row of the present grade.
  return grade && grades.Find(grade->id + 1) && static_cast<int>(servant.level) >= grade->gradeLimit &&
         CanPay(grade->cost);
}

bool CanStarUp(const ServantData& servant) {
  const auto soul = RowOf(servant);
  const HeroicsoulstarData* row = soul ? ServantRows::Star(*soul, servant.starLevel) : nullptr;
  // Without a row for the present star there is nothing to rise to or to pay.
  return row && CanGrow(servant.starLevel, {Int(Arg(HeroicSoulArg::kHeroicSoulStarMax))}, row->upCost);
}

bool AnyCanStarUp() { return std::ranges::any_of(Own(), CanStarUp); }

// Sorts the whole series, then pulls the best of each tag to the front in the order of kTags. The
// rest follows in sorted order, so nobody is lost or listed twice.
std::vector<Candidate> Assembly(const MainroguebuffguideData& series, int weaponPos) {
  const ItemData* weapon = WeaponAt(weaponPos);
  std::vector<Candidate> left;
  for (const HeroicsoulData& row : GetConfigDic<HeroicsoulData>()) {
    if (BuildRules::SeriesOfServant(row.id).series != series.id) continue;
    const auto own = std::ranges::find(Own(), row.id, &ServantData::tplId);
    left.push_back({&row, own == Own().end() ? nullptr : &*own});
  }
  // Behind the player's own stand the others in the table's order.
  std::ranges::stable_sort(left, std::greater(), [weapon](const Candidate& candidate) {
    const HeroicsoulData& row = *candidate.heroicsoulData;
    return candidate.servantData ? std::pair(FitsElement(row, weapon), row.rarity) : std::pair(false, -1);
  });

  std::vector<Candidate> assembly;
  for (const int tag : kTags) {
    auto best = left.end();
    for (auto candidate = left.begin(); candidate != left.end(); ++candidate) {
      if (BuildRules::SeriesOfServant(candidate->heroicsoulData->id).tag != tag) continue;
      // The first match of a tag is already the best if it is owned. Only among those not owned
      // does rarity decide, because the sort didn't compare it for them; on a tie the earlier one
      // stays.
      const bool isBetter = best == left.end() ||
                            (!best->servantData && candidate->heroicsoulData->rarity > best->heroicsoulData->rarity);
      if (isBetter) best = candidate;
    }
    // A tag that nobody has leaves no gap, so the first four can then include one from the rest,
    // with a tag that came before.
    if (best == left.end()) continue;
    assembly.push_back(*best);
    left.erase(best);
  }
  assembly.insert(assembly.end(), left.begin(), left.end());
  return assembly;
}

int RarityOf(const std::vector<Candidate>& assembly) {
  int sum = 0;
  // Servants that aren't owned count too, and a shorter set adds up what it has.
  for (std::size_t i = 0; i < std::min<std::size_t>(assembly.size(), 4); ++i) sum += assembly[i].heroicsoulData->rarity;
  return sum;
}

std::vector<const MainroguebuffguideData*> OfferedSkills() {
  const IntList offered(Arg(HeroicSoulArg::kSoulFinalSkillNum));
  std::vector<const MainroguebuffguideData*> rows;
  for (const MainroguebuffguideData& row : GetConfigDic<MainroguebuffguideData>()) {
    // The result follows the order of the table, not that of the argument.
    if (offered.Contains(row.id)) rows.push_back(&row);
  }
  return rows;
}

std::vector<Candidate> Wearable(const std::vector<Candidate>& assembly, int weaponPos) {
  std::vector<Candidate> worn;
  std::vector<int> taken;
  for (std::size_t i = 0; i < std::min(assembly.size(), std::size(kTags)); ++i) {
    const HeroicsoulData& servant = *assembly[i].heroicsoulData;
    const int slot = BuildRules::SeriesOfServant(servant.id).tag;
    // Two of the first four can share a tag where the series lacks another. The earlier one gets
    // the slot, but only if it passed FaultAt; a failed one doesn't block it.
    const bool isFree = std::ranges::find(taken, slot) == taken.end();
    if (!isFree || FaultAt(weaponPos, slot, servant) != Fault::None) continue;
    taken.push_back(slot);
    worn.push_back(assembly[i]);
  }
  return worn;
}

int HostelLevel(int hostel) {
  const HostelData* own = SoulHostels::GetHostelData(User().playerInfo.hostelDatas, hostel);
  return own ? own->level : 0;
}

bool CanHostelRise(const SoulhostelsData& hostel) {
  const int level = HostelLevel(hostel.id);
  // The row of the present level holds what the next one needs. At the top level none is looked
  // up.
  const SoulhostelslevelData* row = level < hostel.maxLv ? ServantRows::HostelLevel(hostel.id, level) : nullptr;
  // Empty needs mean that it can't rise. Without this test all_of would say yes to an empty list.
  if (!row || row->needSoul.empty()) return false;
  const PairList needs(row->needSoul);
  return std::all_of(needs.begin(), needs.end(), [](const auto& need) {
    // A need is a pair of servant id and star level, and every servant named has to be owned.
    const ServantData* own = Find(need[0]);
    return own && own->starLevel >= need[1];
  });
}

std::vector<Item*> Surplus() {
  std::vector<Item*> surplus;
  for (const ServantData& servant : Own()) {
    const auto row = RowOf(servant);
    if (!row || servant.starLevel < Int(Arg(HeroicSoulArg::kHeroicSoulStarMax))) continue;
    Item* item = User().items.GetItemByTplId(SingleItem(row->turnInto).item);
    // Servants can turn into the same item, which is listed once. The pointers lead into the
    // player's items and belong to them.
    if (item && std::ranges::find(surplus, item) == surplus.end()) surplus.push_back(item);
  }
  return surplus;
}

}  // namespace Servants
