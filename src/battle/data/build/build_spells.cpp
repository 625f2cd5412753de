#include "battle/data/build/build_spells.h"

#include <algorithm>

#include "base/log.h"
#include "config/cells.h"
#include "config/tables/equipexstareffect.h"
#include "config/tables/equipstartext.h"
#include "config/tables/item.h"
#include "config/tables/spell.h"
#include "config/tables/suit.h"
#include "config/tables/suitleveleffect.h"
#include "config/tables/weaponparts.h"

namespace {
bool IsWeaponSlot(std::uint32_t equipPos) { return equipPos == 1 || equipPos == 2; }

// The affixes whose numbers the star texts name; each gives a skill from some star on.
void AddStarSpells(const EquipInfoData& equip, List<int>& spells) {
  const auto item = ConfigUtility::GetItemData(equip.equipId);
  if (!item || item->starTextGroup <= 0) return;
  for (const EquipstartextData& row : GetConfigDic<EquipstartextData>()) {
    if (row.groupId != item->starTextGroup || row.star > equip.equipStar || row.exStarEffect != 1) continue;
    const int affix = row.preEquipAffix - 1;
    if (affix < 0 || affix >= int(equip.attrIds.size())) {
      Log::Error("Index Not match: {0}", affix);
    } else if (const auto effect = GetConfigDic<EquipexstareffectData>().Find(equip.attrIds[affix])) {
      spells.push_back(effect->spellId);
    } else {
      Log::Error("GetEquipexstareffectData: {0}", equip.attrIds[affix]);
    }
  }
}

int GetSuitEffectID(int effectGroup, int level) {
  for (const SuitleveleffectData& row : GetConfigDic<SuitleveleffectData>()) {
    if (row.suitEffectGroup == effectGroup && row.equipLevelRange <= level) return row.spellId;
  }
  return 0;
}

void SetupSuitSpells(AttrSuitData& suit) {
  const auto row = GetConfigDic<SuitData>().Find(suit.suitId);
  if (!row) return;
  const int level = int(suit.totalLevel) / suit.count;
  const IntList effects(row->numEffect);
  int threshold = 0;
  for (const int need : IntList(row->needNum)) {
    const int effect = effects[threshold++];
    const int spell = GetSuitEffectID(effect, level);
    if (spell < 1) Log::Info("Not found suit spell id: {0} level: {1}", effect, level);
    const bool isReached = spell > 0 && suit.count >= need;  // without one both lists have 0 in its place
    suit.isActive |= isReached;
    suit.activeSpellIds.push_back(isReached ? spell : 0);
    suit.unActiveSpellIds.push_back(isReached ? 0 : spell);
  }
}
}  // namespace

namespace BuildRules {

void SpellSum::Add(int spellId) {
  const auto row = GetConfigDic<SpellData>().Find(spellId);
  if (!row) return;
  if (row->groupId == 0) return loose.push_back(spellId);
  AddLevel(row->groupId, row->level);
}

void SpellSum::AddLevel(int groupId, int level) {
  const auto found =
      std::find_if(groups.begin(), groups.end(), [&](const GroupSkillData& group) { return group.groupId == groupId; });
  if (found != groups.end()) {
    found->level += level;
  } else {
    groups.push_back({groupId, level});
  }
}

const SpellData* GetGroupSpellData(int groupId, int level) {
  int maxLevel = 0;
  for (const SpellData& row : GetConfigDic<SpellData>()) {
    if (row.groupId == groupId) maxLevel = std::max(maxLevel, row.level);
  }
  for (const SpellData& row : GetConfigDic<SpellData>()) {
    if (row.groupId == groupId && row.level == std::min(level, maxLevel)) return &row;
  }
  return nullptr;
}

List<int> GetEquipSpells(const EquipInfoData& equip) {
  List<int> spells(equip.attrIds.begin(), equip.attrIds.end());
  AddStarSpells(equip, spells);
  return spells;
}

List<int> GetHeroEquipSpells(const AvatarData& build) {
  List<int> spells;
  for (const EquipInfoData& equip : build.equipDatas) {
    if (IsWeaponSlot(equip.curPos)) continue;
    const List<int> more = GetEquipSpells(equip);
    spells.insert(spells.end(), more.begin(), more.end());
  }
  return spells;
}

List<AttrSuitData> GetSuitSkillIds(std::span<const EquipInfoData> equips) {
  List<AttrSuitData> suits;
  for (const EquipInfoData& equip : equips) {
    const auto item = ConfigUtility::GetItemData(equip.equipId);
    if (!item || item->suitId <= 0) continue;
    auto suit = std::find_if(suits.begin(), suits.end(),
                             [&](const AttrSuitData& known) { return known.suitId == item->suitId; });
    if (suit == suits.end()) suit = suits.insert(suit, AttrSuitData{.suitId = item->suitId});
    ++suit->count;
    suit->totalLevel += equip.equipLevel;
    suit->equipIds.push_back(equip.equipId);
  }
  for (AttrSuitData& suit : suits) SetupSuitSpells(suit);
  return suits;
}

List<int> GetSuitSpells(const AvatarData& build) {
  List<int> spells;
  for (const AttrSuitData& suit : GetSuitSkillIds(build.equipDatas)) {
    std::copy_if(suit.activeSpellIds.begin(), suit.activeSpellIds.end(), std::back_inserter(spells),
                 [](int id) { return id != 0; });
  }
  return spells;
}

List<int> GetWeaponPartsSpellIds(std::span<const BattleEquipPartData> parts, int equipPos) {
  List<int> spells;
  for (const BattleEquipPartData& part : parts) {
    const auto row = part.equipPos == equipPos ? GetConfigDic<WeaponpartsData>().Find(part.tplId) : nullptr;
    if (row) spells.push_back(IntList(row->spellId).AtOrLast(int(part.starLevel)));
  }
  return spells;
}

}  // namespace BuildRules
