#include "ui/framework/hero_values.h"

#include <algorithm>

#include "battle/entity/components/attr_mgr.h"
#include "config/cells.h"
#include "config/tables/item.h"
#include "player/hero_build.h"
#include "player/user_info_manager.h"
#include "player/battle_player.h"

HeroValues::HeroValues(const AvatarData& hero) {
  constexpr int kWeapon = static_cast<int>(EquipPos::Weapon1);
  BattlePlayerData player;
  player.avatarData = hero;
  SetupBelongings(player, UserInfoManager::Instance().playerInfo);
  AttrMgr attributes(player.avatarData);
  const auto& worn = player.avatarData.equipDatas;
  const auto weapon = std::ranges::find(worn, static_cast<std::uint32_t>(kWeapon), &EquipInfoData::curPos);
  if (weapon != worn.end()) {
    attributes.SetupActiveWeapon(true, *weapon);
    attributes.SetupWeaponServantAttrs(*weapon, player.servantDatas);
  }
  attributes.SetupSkillAttrs(kWeapon, player);
  attributes.SetupSoulHostelAttrs(player.battleSoulHostelDatas);
  attack = attributes.GetAttrInValue(AttrType::AT_ATK_MAX);
  critRate = attributes.GetAttrValue(AttrType::AT_CRIT_RATE) / 10;
  health = attributes.GetAttrInValue(AttrType::AT_HP);
  defence = attributes.GetAttrInValue(AttrType::AT_DEF);
  power = attributes.GetAtkScoreValue(kWeapon, player) + attributes.GetDefScoreValue(kWeapon, player);
  for (const EquipInfoData& piece : worn) power += Int(ConfigUtility::GetItemData(piece.equipId)->scoreValue);
}

std::int64_t OwnPower() { return HeroValues(*UserInfoManager::Instance().playerInfo.selectAvatar()).power; }

std::int64_t PowerGain(const AvatarData& hero, const Item& piece) {
  AvatarData changed = hero;
  const EquipInfoData wanted = HeroBuild::FromItem(piece);
  std::erase_if(changed.equipDatas, [&](const EquipInfoData& worn) { return worn.curPos == wanted.curPos; });
  changed.equipDatas.push_back(wanted);
  return HeroValues(changed).power - HeroValues(hero).power;
}
