#include "battle/data/build/theme_race_build.h"

#include <algorithm>
#include <optional>

#include "config/tables/item.h"
#include "config/tables/presetequip.h"
#include "config/tables/presetsoul.h"
#include "config/tables/presetspell.h"
#include "config/tables/presettalent.h"
#include "config/tables/themeracerole.h"
#include "config/text_reference.h"

namespace {
template <class T>
void AddIfAny(std::vector<T>& list, std::optional<T> made) {
  if (made) list.push_back(std::move(*made));
}

std::optional<EquipInfoData> PresetEquip(int preset, int equipPos) {
  const auto row = ConfigUtility::GetPresetequipData(preset);
  if (!row) return {};
  const IntList affixes(row->affixList);
  return EquipInfoData{.equipServerId = static_cast<std::uint64_t>(row->equipId),
                       .equipId = row->equipId,
                       .equipLevel = static_cast<std::uint32_t>(row->equipLv),
                       .attrIds = {affixes.begin(), affixes.end()},
                       .curPos = static_cast<std::uint32_t>(equipPos),
                       .equipStar = row->equipStar,
                       .tier = row->equipTier,
                       .skillBookIds = {}};
}

std::optional<AvatarBookSkillData> PresetSkill(int preset, int skillPos) {
  const auto row = ConfigUtility::GetPresetspellData(preset);
  const auto book = row ? ConfigUtility::GetItemData(row->itemId) : nullptr;
  if (!book) return {};
  const IntList extras(row->spellExList);
  return AvatarBookSkillData{.tplId = row->itemId,
                             .stage = row->spellGrade,
                             .level = static_cast<std::uint32_t>(row->spellLv),
                             .spellGroup = book->spellLvSkill,
                             .exEffectIds = {extras.begin(), extras.end()},
                             .skillPos = skillPos,
                             .weaponPos = skillPos};
}

std::optional<BattleServantData> PresetServant(int preset, ServantType type, int equipPos, int posIndex) {
  const auto row = ConfigUtility::GetPresetsoulData(preset);
  if (!row) return {};
  return BattleServantData{.tplId = row->soulId,
                           .starLevel = row->soulStar,
                           .stageLevel = row->soulGrade,
                           .servantLevel = row->soulLv,
                           .type = type,
                           .equipPos = equipPos,
                           .posIndex = posIndex};
}

std::optional<WeaponTalentInfo> PresetTalent(int preset, int weaponType) {
  const auto row = ConfigUtility::GetPresettalentData(preset);
  if (!row) return {};
  WeaponTalentInfo talent{.talentTplId = weaponType, .talentLv = static_cast<std::uint32_t>(row->talentLv)};
  int number = 0;
  for (const int spell : IntList(row->talentSpell)) {
    talent.talentSkills.push_back({.talentSignLv = ++number, .contentId = 0, .spellIds = {spell}});
  }
  return talent;
}

int ValueAt(const std::vector<std::int32_t>& values, std::size_t index) {
  return index < values.size() ? values[index] : 0;
}
}  // namespace

namespace ThemeRaceBuild {

BattlePlayerData Make(int themeRaceRole, const AvatarData& own) {
  const auto role = ConfigUtility::GetThemeraceroleData(themeRaceRole);
  BattlePlayerData player;
  player.modelName = Utility::GetLangValueByLine(role->name);
  player.modelId = themeRaceRole;
  AvatarData& hero = player.avatarData;
  hero.tplId = own.tplId;
  hero.uid = own.uid;
  hero.avatarSkins = own.avatarSkins;
  if (!role->setEquip.empty()) {
    for (const int position : {1, 2, 4, 5, 6, 7, 8, 9}) {
      hero.equipPosLevels[position] = {static_cast<std::uint32_t>(role->equipPosGrade),
                                       static_cast<std::uint32_t>(role->equipPosLv)};
    }
  }

  for (const auto& [position, preset] : PairList(role->setEquip)) {
    std::optional<EquipInfoData> equip = PresetEquip(preset, position);
    if (equip) equip->equipLevel = std::max(equip->equipLevel, static_cast<std::uint32_t>(role->equipPosLv));
    AddIfAny(hero.equipDatas, std::move(equip));
  }
  for (const auto& [position, preset] : PairList(role->setSkill)) {
    AddIfAny(hero.avatarBookSkillDatas, PresetSkill(preset, position));
  }
  for (const auto& [position, preset] : PairList(role->setCoreSoul)) {
    AddIfAny(player.servantDatas, PresetServant(preset, ServantType::Morph, position, 0));
  }
  for (const auto& [position, slot, preset] : TripleList(role->setSupSoul)) {
    AddIfAny(player.servantDatas, PresetServant(preset, ServantType::Shield, position, slot));
  }
  for (const auto& [weaponType, preset] : PairList(role->setTalent)) {
    AddIfAny(hero.weaponTalentInfos, PresetTalent(preset, weaponType));
    hero.weaponTalentTotalLv = static_cast<std::uint32_t>(role->talentTotalLv);
  }
  return player;
}

void Take(BattlePlayerData& player, const ThemeRaceBagItem& item) {
  const int position = ValueAt(item.paramList, 0), slot = ValueAt(item.paramList, 1);
  const int preset = ValueAt(item.tplId, 0);
  AvatarData& hero = player.avatarData;
  const auto takeServant = [&](ServantType type, int index) {
    std::optional<BattleServantData> servant = PresetServant(preset, type, position, index);
    if (!servant) return;
    std::erase_if(player.servantDatas, [&](const BattleServantData& worn) {
      return worn.type == type && worn.equipPos == position && (type == ServantType::Morph || worn.posIndex == index);
    });
    player.servantDatas.push_back(*servant);
  };

  switch (item.type) {
    case ThemeRaceSupplyType::TRST_WEAPON:
    case ThemeRaceSupplyType::TRST_EQUIP:
      if (auto equip = PresetEquip(preset, position)) {
        std::erase_if(hero.equipDatas, [&](const EquipInfoData& worn) { return int(worn.curPos) == position; });
        hero.equipDatas.push_back(std::move(*equip));
      }
      break;
    case ThemeRaceSupplyType::TRST_SKILL:
      if (auto skill = PresetSkill(preset, position)) {
        std::erase_if(hero.avatarBookSkillDatas,
                      [&](const AvatarBookSkillData& held) { return held.skillPos == position; });
        hero.avatarBookSkillDatas.push_back(std::move(*skill));
      }
      break;
    case ThemeRaceSupplyType::TRST_CORE_SOUL:
      return takeServant(ServantType::Morph, 0);
    case ThemeRaceSupplyType::TRST_SHIELD_SOUL:
      return takeServant(ServantType::Shield, slot);
    case ThemeRaceSupplyType::TRST_OTHER_SPELL:
      player.buffIds = item.tplId;
      break;
    default:
      break;
  }
}

}  // namespace ThemeRaceBuild
