#include "ui/parts/hero_values.h"

#include <algorithm>

#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/build_scores.h"
#include "config/enums/equippos.h"
#include "player/battle_player.h"
#include "player/rules/fight_value.h"

HeroValues::HeroValues(const AvatarData& hero) {
  constexpr int kWeapon = static_cast<int>(EquipPos::Weapon1);
  const BattlePlayerData player = BattlePlayerOf(hero);
  AttrMgr attributes(player.avatarData);
  const auto& worn = player.avatarData.equipDatas;
  const auto weapon = std::ranges::find(worn, static_cast<std::uint32_t>(kWeapon), &EquipInfoData::curPos);
  if (weapon != worn.end()) {
    attributes.SetupActiveWeapon(true, *weapon);
    BuildScores::AddServants(attributes, *weapon, player.servantDatas);
  }
  BuildScores::AddSkills(attributes, kWeapon, player);
  attributes.SetupSoulHostelAttrs(player.battleSoulHostelDatas);
  attack = attributes.GetAttrInValue(AttrType::AT_ATK_MAX);
  critRate = attributes.GetAttrValue(AttrType::AT_CRIT_RATE) / 10;
  health = attributes.GetAttrInValue(AttrType::AT_HP);
  defence = attributes.GetAttrInValue(AttrType::AT_DEF);
  const FightValue value = FightValueOf(player);
  power = value.Total();
  gearPower = value.gear;
}
