#include "player/rules/fight_value.h"

#include <algorithm>

#include "battle/data/build/build_rules.h"
#include "battle/data/build/build_spells.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/build_scores.h"
#include "battle/setup.h"
#include "config/arguments.h"
#include "config/tables/hero.h"
#include "config/tables/heroquality.h"
#include "config/tables/item.h"
#include "config/tables/scorearg.h"
#include "config/tables/soulhostelslevel.h"
#include "config/tables/spell.h"
#include "player/battle_player.h"
#include "player/hero_build.h"
#include "player/user_info_manager.h"

// Weights are of single precision, and each weighted amount is cut to a whole number by itself.

namespace {
using BuildRules::SpellSum;

constexpr int kWeapon1 = 1, kWeapon2 = 2;

struct AttrWeight {
  AttrType type;
  ScoreArg value, rate{};
};
constexpr AttrWeight kWeights[] = {
    {AttrType::AT_ATK_MIN, ScoreArg::kAtkMinValueParam, ScoreArg::kAtkMinRateParam},
    {AttrType::AT_ATK_MAX, ScoreArg::kAtkMaxValueParam, ScoreArg::kAtkMaxRateParam},
    {AttrType::AT_CRIT_RATE, ScoreArg::kCritParam},
    {AttrType::AT_CRIT_DMG, ScoreArg::kCritDmgParam},
    {AttrType::AT_STAMINA, ScoreArg::kStaminaAttrParam},
    {AttrType::AT_ENMITY, ScoreArg::kEnmityAttrParam},
    {AttrType::AT_ARMOR_PENE, ScoreArg::kArmorPeneParam},
    {AttrType::AT_DMG_INC, ScoreArg::kDmgIncParam},
    {AttrType::AT_WEAPON_DMG, ScoreArg::kWeaponDmgParam},
    {AttrType::AT_SUMMON_DMG, ScoreArg::kSummonDmgParam},
    {AttrType::AT_SKILL_RATE, ScoreArg::kSkillDmgParam},
    {AttrType::AT_BOSS_DMG, ScoreArg::kBossDmgParam},
    {AttrType::AT_ARMOR_DEC_PENE, ScoreArg::kArmorDecPeneParam},
    {AttrType::AT_ADD_DMG, ScoreArg::kAtkAddDmgParam},
    {AttrType::AT_MAGIC_PENE, ScoreArg::kMagicPeneParam},
    {AttrType::AT_MAGIC_FIRE_PENE, ScoreArg::kMagicFirePeneParam},
    {AttrType::AT_MAGIC_WATER_PENE, ScoreArg::kMagicWaterPeneParam},
    {AttrType::AT_MAGIC_WIND_PENE, ScoreArg::kMagicWindPeneParam},
    {AttrType::AT_MAGIC_DMG, ScoreArg::kMagicIncParam},
    {AttrType::AT_MAGIC_FIRE_INC, ScoreArg::kMagicFireIncParam},
    {AttrType::AT_MAGIC_WATER_INC, ScoreArg::kMagicWaterIncParam},
    {AttrType::AT_MAGIC_WIND_INC, ScoreArg::kMagicWindIncParam},
    {AttrType::AT_HP, ScoreArg::kHpValueParam, ScoreArg::kHpRateParam},
    {AttrType::AT_DEF, ScoreArg::kDefValueParam, ScoreArg::kDefRateParam},
    {AttrType::AT_DMG_DEC_RATE, ScoreArg::kDmgDecParam},
    {AttrType::AT_GARRISON, ScoreArg::kGarrisonParam},
    {AttrType::AT_CURE_INC_RATE, ScoreArg::kCureIncParam},
    {AttrType::AT_MAGIC_DMG_DEC, ScoreArg::kMagicDecParam},
    {AttrType::AT_MAGIC_FIRE_DEC, ScoreArg::kMagicFireDecParam},
    {AttrType::AT_MAGIC_WATER_DEC, ScoreArg::kMagicWaterDecParam},
    {AttrType::AT_MAGIC_WIND_DEC, ScoreArg::kMagicWindDecParam},
    {AttrType::AT_SPEED, ScoreArg::kSpeedParam},
    {AttrType::AT_MAGIC, ScoreArg::kMagicParam},
    {AttrType::AT_COOL_DOWN, ScoreArg::kCooldownParam},
};

float Weight(ScoreArg row) {  // a missing one weighs nothing
  const auto found = GetConfigDic<ScoreargData>().Find(static_cast<int>(row));
  return found ? static_cast<float>(Number(found->arg)) : 0;
}

std::int64_t Weighted(ScoreArg weight, std::int64_t value) {
  return static_cast<std::int64_t>(Weight(weight) * static_cast<float>(value));
}

std::int64_t ValueOf(const AttrData& attr) {
  const auto* weight = std::ranges::find(kWeights, static_cast<AttrType>(attr.type), &AttrWeight::type);
  if (weight == std::end(kWeights)) return 0;
  float value = Weight(weight->value) * static_cast<float>(attr.addValue);
  if (weight->rate != ScoreArg{}) value += Weight(weight->rate) * static_cast<float>(attr.addRate);
  return static_cast<std::int64_t>(value);
}

std::int64_t ValueOf(const SpellSum& spells) {
  std::int64_t value = 0;
  for (const SpellData* row : BuildRules::RowsOf(spells)) value += row ? row->scoreValue : 0;
  return value;
}

template <class Ids>
void AddOneByOne(SpellSum& sum, const Ids& spells) {  // also those of a group
  sum.loose.insert(sum.loose.end(), spells.begin(), spells.end());
}

// ----- The terms -----

std::int64_t HeroValue(const AvatarData& build) {
  const auto hero = ConfigUtility::GetHeroData(build.tplId);
  if (!hero) return 0;
  const int level = static_cast<int>(build.level);
  const auto row = BuildRules::GetHeroQualityData(hero->heroAttributeQuality, BuildRules::GetHeroQuality(level));
  if (!row) return 0;
  const auto weighted = [level](ScoreArg weight, int base, int upgrade) {
    return Weight(weight) * static_cast<float>(base + (level - 1) * upgrade / 1000);
  };
  return static_cast<std::int64_t>(weighted(ScoreArg::kAtkMinValueParam, row->atkBaseMin, row->atkUpgradeMin) +
                                   weighted(ScoreArg::kAtkMaxValueParam, row->atkBaseMax, row->atkUpgradeMax) +
                                   weighted(ScoreArg::kDefValueParam, row->defBase, row->defUpgrade) +
                                   weighted(ScoreArg::kHpValueParam, row->hpBase, row->hpUpgrade) +
                                   weighted(ScoreArg::kSpeedParam, hero->speed, 0) +
                                   weighted(ScoreArg::kMagicParam, row->mpBase, row->mpUpgrade));
}

// A weapon without books has a skill of its own, which counts for nothing.
List<int> BookSpells(const AvatarData& build, const EquipInfoData& equip) {
  const bool hasBooks = std::ranges::any_of(equip.skillBookIds, [](std::uint64_t id) { return id != 0; });
  return hasBooks ? BuildRules::GetAvatarBookSkills(build, false, static_cast<int>(equip.curPos)) : List<int>();
}

std::int64_t PieceValue(const AvatarData& build, const EquipInfoData& equip) {
  std::int64_t value = 0;
  for (const AttrData& attr : BuildRules::GetEquipAttrDatas(equip, build)) value += ValueOf(attr);
  SpellSum spells;
  spells.Add(BuildRules::GetEquipSpells(equip));
  AddOneByOne(spells, BookSpells(build, equip));
  const auto item = ConfigUtility::GetItemData(equip.equipId);
  const std::int64_t steady =
      item ? CellList<std::int64_t, ','>(item->scoreValue).AtOrLast(static_cast<int>(equip.equipStar)) : 0;
  return value + ValueOf(spells) + steady;
}

std::int64_t GearValue(const AvatarData& build) {
  std::int64_t value = 0;
  for (const EquipInfoData& equip : build.equipDatas) {
    const std::int64_t piece = PieceValue(build, equip);
    value += equip.curPos == kWeapon2 ? Weighted(ScoreArg::kOffHandWeaponParam, piece) : piece;
  }
  SpellSum suits;
  suits.Add(BuildRules::GetSuitSpells(build));
  return value + ValueOf(suits);
}

const EquipInfoData* WeaponAt(const AvatarData& build, int weaponPos) {
  const auto found = std::ranges::find(build.equipDatas, static_cast<std::uint32_t>(weaponPos), &EquipInfoData::curPos);
  return found == build.equipDatas.end() ? nullptr : &*found;
}

std::int64_t ServantsValue(const BattlePlayerData& player, int weaponPos) {
  const EquipInfoData* weapon = WeaponAt(player.avatarData, weaponPos);
  if (!weapon) return 0;
  std::int64_t value = 0;
  SpellSum spells;
  for (const BattleServantData& servant : BuildRules::GetWeaponServants(*weapon, player.servantDatas)) {
    const std::int64_t attack = BuildRules::GetServantAttack(servant);
    value += ValueOf({Number(AttrType::AT_ATK_MAX), attack}) + ValueOf({Number(AttrType::AT_ATK_MIN), attack});
    spells.Add(BuildRules::GetServantSpells(servant, nullptr, BuildRules::ServantSpells::kBattle));
  }
  std::vector<BattleServantData> bound;
  std::ranges::copy_if(player.servantDatas, std::back_inserter(bound),
                       [&](const BattleServantData& servant) { return servant.equipPos == weaponPos; });
  const auto morph = std::ranges::find(bound, ServantType::Morph, &BattleServantData::type);
  if (morph != bound.end()) spells.Add(morph->transformSpellId());
  if (player.hasServantSeries) {
    for (const auto& series : BuildRules::GetServantSeriesSpells(bound)) spells.loose.push_back(series.spellId);
  }
  return value + ValueOf(spells);
}

std::int64_t HostelsValue(const BattlePlayerData& player) {
  std::int64_t value = 0;
  for (const BattleSoulHostelData& hostel : player.battleSoulHostelDatas) {
    const auto& rows = GetConfigDic<SoulhostelslevelData>();
    const auto row = std::ranges::find_if(
        rows, [&](const auto& each) { return each.groupId == hostel.tplId && each.level == hostel.level; });
    if (hostel.level < 1 || row == rows.end()) continue;
    for (const AttrEntry& attr : AttrList(row->atkRate)) value += ValueOf({attr.type, attr.value, attr.rate});
  }
  return value;
}

std::int64_t TalentsValue(const AvatarData& build, int weaponPos) {
  const EquipInfoData* weapon = WeaponAt(build, weaponPos);
  const auto item = weapon ? ConfigUtility::GetItemData(weapon->equipId) : nullptr;
  if (!item) return 0;
  SpellSum spells;
  spells.Add(build.GetWeaponTalentSpellIds(item->weaponSubType));
  return ValueOf(spells);
}

std::int64_t PartsValue(const BattlePlayerData& player, int weaponPos) {
  SpellSum spells;
  AddOneByOne(spells, BuildRules::GetWeaponPartsSpellIds(player.equipPartDatas, weaponPos));
  return ValueOf(spells);
}

std::int64_t RunesValue(const BattlePlayerData& player) {
  std::int64_t value = 0;
  for (const BattleWeaponRuneData& runes : player.weaponRuneDatas) {
    SpellSum spells;
    spells.Add(runes.spellIds);
    value += ValueOf(spells);
  }
  return value;
}

// ----- Comparisons -----

// The player with the piece on, in place of what was worn there.
BattlePlayerData Wearing(const BattlePlayerData& player, const Item& equip) {
  BattlePlayerData changed = player;
  std::vector<EquipInfoData>& worn = changed.avatarData.equipDatas;
  const EquipInfoData piece = HeroBuild::FromItem(equip, &player.avatarData);
  std::erase_if(worn, [&](const EquipInfoData& other) { return other.curPos == piece.curPos; });
  worn.push_back(piece);
  UserInfoManager& user = User();
  HeroBuild::UpdateAvatarBookSkillData(changed.avatarData, user.items, user.playerInfo);
  return changed;
}

template <class Score>
std::int64_t ScoreAt(const BattlePlayerData& player, int weaponPos, Score score) {
  AttrMgr attributes(player.avatarData);
  if (const EquipInfoData* weapon = WeaponAt(player.avatarData, weaponPos)) {
    attributes.SetupActiveWeapon(true, *weapon);
  }
  BuildScores::AddSkills(attributes, weaponPos, player);
  return score(attributes, weaponPos, player);
}
}  // namespace

FightValue FightValueOf(const BattlePlayerData& player) {
  const AvatarData& build = player.avatarData;
  return {
      .hero = HeroValue(build),
      .gear = GearValue(build),
      .servants = ServantsValue(player, kWeapon1) +
                  Weighted(ScoreArg::kOffHandSoulParam, ServantsValue(player, kWeapon2)) + HostelsValue(player),
      .talents = TalentsValue(build, kWeapon1) + Weighted(ScoreArg::kOffHandTalentParam, TalentsValue(build, kWeapon2)),
      .parts = PartsValue(player, kWeapon1) + Weighted(ScoreArg::kOffHandWeaponPartParam, PartsValue(player, kWeapon2)),
      .runes = RunesValue(player)};
}

std::int64_t OwnFightValue() {
  const AvatarData* hero = User().playerInfo.selectAvatar();
  return hero ? FightValueOf(BattlePlayerOf(*hero)).Total() : 0;
}

std::int64_t SkillBookValue(const BattlePlayerData& player) {
  const EquipInfoData* weapon = WeaponAt(player.avatarData, kWeapon1);
  SpellSum spells;
  if (weapon) AddOneByOne(spells, BookSpells(player.avatarData, *weapon));
  return ValueOf(spells);
}

std::int64_t SingleEquipValue(const Item& equip) {
  AvatarData alone;  // without the hero's slots, which would add to its quality
  alone.equipDatas.push_back(HeroBuild::FromItem(equip, User().playerInfo.selectAvatar()));
  UserInfoManager& user = User();
  HeroBuild::UpdateAvatarBookSkillData(alone, user.items, user.playerInfo);
  return PieceValue(alone, alone.equipDatas.front());
}

std::int64_t FightValueChange(const BattlePlayerData& player, const Item& equip) {
  return GearValue(Wearing(player, equip).avatarData) - GearValue(player.avatarData);
}

std::int64_t AttackScore(const BattlePlayerData& player, int weaponPos) {
  return ScoreAt(player, weaponPos, BuildScores::Attack);
}

std::int64_t DefenseScore(const BattlePlayerData& player, int weaponPos) {
  return ScoreAt(player, weaponPos, BuildScores::Defence);
}

std::int64_t TotalAttackScore(const BattlePlayerData& player) {
  const auto offHand = static_cast<float>(Number(Arg(BattleArg::kSecondWeaponScore)));
  return AttackScore(player, kWeapon1) +
         static_cast<std::int64_t>(offHand * static_cast<float>(AttackScore(player, kWeapon2)));
}

std::int64_t AttackScoreChange(const BattlePlayerData& player, const Item& equip) {
  return TotalAttackScore(Wearing(player, equip)) - TotalAttackScore(player);
}

std::int64_t DefenseScoreChange(const BattlePlayerData& player, const Item& equip) {
  const BattlePlayerData changed = Wearing(player, equip);
  const int position = equip.tplConfig->equipPosType;
  const auto change = [&](int weaponPos) { return DefenseScore(changed, weaponPos) - DefenseScore(player, weaponPos); };
  if (position == kWeapon1 || position == kWeapon2) return change(position);
  return (change(kWeapon1) + change(kWeapon2)) / 2;
}
