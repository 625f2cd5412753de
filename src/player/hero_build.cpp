#include "player/hero_build.h"

#include <algorithm>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/dressequip.h"
#include "config/tables/dresshero.h"
#include "config/tables/presetspell.h"
#include "net/messages/records.pb.h"
#include "player/item_manager.h"
#include "player/player_info.h"

namespace {
EquipInfoData* FindSlot(AvatarData& hero, EquipPos slot) {
  const auto equip = std::ranges::find(hero.equipDatas, static_cast<std::uint32_t>(slot), &EquipInfoData::curPos);
  return equip == hero.equipDatas.end() ? nullptr : &*equip;
}

void AddBookSkills(AvatarData& hero, ItemManager& bag, EquipPos weapon) {
  const EquipInfoData* equip = FindSlot(hero, weapon);
  if (!equip) return;
  for (const std::uint64_t id : equip->skillBookIds) {
    const Item* book = id ? bag.GetItemByDataId(id) : nullptr;
    if (!book || !book->skillBookData) continue;
    hero.avatarBookSkillDatas.push_back({.tplId = book->tplId(),
                                         .stage = book->skillBookData->stage,
                                         .level = book->skillBookData->level,
                                         .spellGroup = book->tplConfig->spellLvSkill,
                                         .exEffectIds = book->skillBookData->exEffectIds,
                                         .weaponPos = static_cast<std::int32_t>(weapon)});
  }
}

// The skill of weapons without skill books.
void SetupDefaultWeaponSkills(AvatarData& hero) {
  const Ref<const PresetspellData> preset = ConfigUtility::GetPresetspellData(Int(Arg(GameArg::kDefaultWeaponSpell)));
  const Ref<const ItemData> book = preset ? ConfigUtility::GetItemData(preset->itemId) : nullptr;
  if (!book) return;
  const IntList extras(preset->spellExList);
  hero.avatarBookSkillDatas.push_back({.tplId = preset->itemId,
                                       .stage = preset->spellGrade,
                                       .level = static_cast<std::uint32_t>(preset->spellLv),
                                       .spellGroup = book->spellLvSkill,
                                       .exEffectIds = {extras.begin(), extras.end()},
                                       .skillPos = 1,
                                       .weaponPos = 1});
}
}  // namespace

namespace HeroBuild {

EquipInfoData FromItem(const Item& item, const AvatarData* hero) {
  return {.equipServerId = item.dataId,
          .equipId = item.tplId(),
          .equipLevel = item.LevelOn(hero),
          .attrIds = item.equipSkillIds,
          .curPos = static_cast<std::uint32_t>(item.tplConfig->equipPosType),
          .equipStar = static_cast<std::int32_t>(item.star),
          .tier = static_cast<std::int32_t>(item.tier),
          .skillBookIds = item.weaponSkillBookIds};
}

EquipInfoData FromEquip(const Messages::Equip& record, ItemManager& bag, std::uint32_t slotLevel) {
  const Item* item = bag.GetItemByDataId(record.id());
  EquipInfoData equip = item ? FromItem(*item) : EquipInfoData();
  equip.equipServerId = record.id();
  equip.curPos = record.pos();
  if (item && slotLevel) equip.equipLevel = std::max(item->equipLevel(), slotLevel);
  return equip;
}

void RenewPiece(PlayerInfo& player, const Item& piece) {
  for (AvatarData& hero : player.ownHeroList) {
    const auto worn = std::ranges::find(hero.equipDatas, piece.dataId, &EquipInfoData::equipServerId);
    if (worn == hero.equipDatas.end()) continue;
    const EquipInfoData now = FromItem(piece);
    worn->equipStar = now.equipStar;
    worn->tier = now.tier;
    worn->attrIds = now.attrIds;
    worn->skillBookIds = now.skillBookIds;
  }
}

AvatarData FromHero(const Messages::Hero& record, ItemManager& bag) {
  AvatarData hero;
  hero.isUsing = record.isusing();
  hero.tplId = record.tplid();
  hero.level = record.level();
  hero.exp = record.exp();
  hero.quality = record.quality();
  hero.skinId = record.skinid();
  hero.skinIds.assign(record.skinids().begin(), record.skinids().end());
  hero.chipQualityLevel = static_cast<std::int32_t>(record.bodyenhancequality());
  for (const Messages::BodyEnhance& chip : record.bodyenhance()) {
    hero.chipDatas.push_back({static_cast<std::int32_t>(chip.pos()), static_cast<std::int32_t>(chip.level())});
  }
  for (const EquipPos slot : {EquipPos::Weapon1, EquipPos::Weapon2, EquipPos::Helmet, EquipPos::Chest, EquipPos::Glove,
                              EquipPos::Boot, EquipPos::Necklace, EquipPos::Ring}) {
    hero.equipPosLevels[static_cast<int>(slot)] = {};
  }
  for (const Messages::EquipPos& slot : record.equipposlist()) {
    hero.equipPosLevels[static_cast<std::int32_t>(slot.pos())] = {slot.grade(), slot.level()};
  }
  for (const Messages::Equip& equip : record.equips()) {
    if (equip.id()) {
      const auto slot = hero.equipPosLevels.find(static_cast<std::int32_t>(equip.pos()));
      hero.equipDatas.push_back(FromEquip(equip, bag, slot == hero.equipPosLevels.end() ? 1 : slot->second.level));
    }
  }
  hero.skillBookIds.assign(record.skillbookidlist().begin(), record.skillbookidlist().end());
  hero.weaponTalentTotalLv = record.weapontalentlevel();
  hero.weaponTalentTotalExp = record.weapontalentexp();
  for (const Messages::WeaponTalent& talent : record.weapontalentlist()) {
    WeaponTalentInfo& info = hero.weaponTalentInfos.emplace_back();
    info.talentTplId = talent.weapontype();
    info.talentLv = static_cast<std::uint32_t>(talent.level());
    for (const Messages::WeaponSubTalent& node : talent.subtalentlist()) info.talentNodeLvDic[node.id()] = node.level();
  }
  for (const Messages::EquipPosMax& slot : record.equipposmaxlist()) {
    hero.equipMaxGradeDatas.push_back({.pos = slot.pos(), .grade = slot.grade()});
  }
  hero.runeGridWeaponOneStr = record.runegridweapon1();
  hero.runeGridWeaponTwoStr = record.runegridweapon2();
  return hero;
}

void UpdateAvatarBookSkillData(AvatarData& hero, ItemManager& bag, const PlayerInfo& player) {
  hero.avatarBookSkillDatas.clear();
  AddBookSkills(hero, bag, EquipPos::Weapon1);
  AddBookSkills(hero, bag, EquipPos::Weapon2);
  if (hero.avatarBookSkillDatas.empty()) SetupDefaultWeaponSkills(hero);
  UpdateAvatarDressDatas(hero, player);
}

void AddPlainDresses(std::vector<std::int32_t>& worn) {
  constexpr int kBody = 1, kRunEffect = 4;
  const auto isWorn = [&worn](int kind) {
    return std::ranges::any_of(worn, [kind](std::int32_t id) {
      const auto row = GetConfigDic<DressheroData>().Find(id);
      return row && row->type == kind;
    });
  };
  if (!isWorn(kBody)) worn.push_back(Int(Arg(GameArg::kDefaultDressBodyId)));
  if (!isWorn(kRunEffect)) worn.push_back(Int(Arg(GameArg::kDefaultRunEffectId)));
}

void UpdateAvatarDressDatas(AvatarData& hero, const PlayerInfo& player) {
  hero.avatarSkins.clear();
  for (EquipInfoData& equip : hero.equipDatas) {
    if (equip.curPos == 1 || equip.curPos == 2) equip.skinId = 0;
  }
  for (const HeroDressData& dress : player.dressDatas) {
    if (!dress.isDressed) continue;
    if (dress.isWeapon) {
      const Ref<const DressequipData> row = ConfigUtility::GetDressequipData(dress.tplId);
      const auto weapon =
          row ? std::ranges::find(hero.equipDatas, row->weaponID, &EquipInfoData::equipId) : hero.equipDatas.end();
      if (weapon != hero.equipDatas.end()) weapon->skinId = dress.tplId;
      continue;
    }
    hero.avatarSkins.push_back(dress.tplId);
  }
  AddPlainDresses(hero.avatarSkins);
}

}  // namespace HeroBuild
