#pragma once
#include "base/json.h"
#include "battle/setup.h"

// Builds and set-ups as JSON: builds go to the other players of a team, set-ups into battle records.

JSON_FIELDS(EquipInfoData, equipServerId, equipId, equipLevel, attrIds, curPos, equipStar, addQuality, skinId, tier,
            skillBookIds)
JSON_FIELDS(HeroChipData, pos, level)
JSON_FIELDS(AvatarBookSkillData, tplId, stage, level, spellGroup, exEffectIds, skillPos, weaponPos)
JSON_FIELDS(WeaponTalentInfo::TalentSkill, talentSignLv, contentId, spellIds)
JSON_FIELDS(WeaponTalentInfo, talentGrade, talentTplId, talentLv, talentSkills, talentNodeLvDic)
JSON_FIELDS(AvatarData::EquipPosLevelData, grade, level)
JSON_FIELDS(AvatarData::EquipMaxGradeData, pos, grade)
JSON_FIELDS(AvatarData, uid, tplId, level, exp, star, quality, equipDatas, isMonster, isUsing, skinId, skinIds,
            chipQualityLevel, chipDatas, equipPosLevels, skillBookIds, avatarBookSkillDatas, weaponTalentInfos,
            weaponTalentTotalLv, weaponTalentTotalExp, avatarSkins, equipMaxGradeDatas, runeGridWeaponOneStr,
            runeGridWeaponTwoStr)

JSON_FIELDS(BattleServantData, tplId, starLevel, stageLevel, servantLevel, type, equipPos, posIndex)
JSON_FIELDS(BattleEquipPartData, tplId, starLevel, heroTplId, equipPos, partsPos)
JSON_FIELDS(BattleSoulHostelData, tplId, level)
JSON_FIELDS(BattleWeaponRuneData, weaponPos, spellIds)
JSON_FIELDS(BattlePlayerData, userId, userName, userLevel, headPic, framePic, netId, modelName, modelId, avatarData,
            buffIds, weaponRuneDatas, servantDatas, equipPartDatas, battleSoulHostelDatas, hasServantSeries)

JSON_FIELDS(BattleRogueInfoData::RogueBuffData, buffId, buffLevel, buffQuality, isWeapon)
JSON_FIELDS(BattleRogueInfoData::RogueTimeBuffData, startStage, keepStage, buffId, isClientAdd)
JSON_FIELDS(BattleRogueInfoData::RogueWeaponBuffData, weaponId, weaponBuffIds)
JSON_FIELDS(BattleRogueInfoData, hp, hpParam, mp, coupon, reviveTimes, buffResetCount, weaponBuffResetCount,
            shopResetCount, supplyResetCount, battleBuffDatas, battleTimeBuffDatas, battleWeaponBuffIds)
JSON_FIELDS(RogueSmallShopData, shopItemId, isBuy)
JSON_FIELDS(BattleRogueRoomData, roomId, serverRoomId, rogueEventId, rogueEventType, mapId, isTwiceEvent, isComplete,
            strRoomParams, eventParams)
JSON_FIELDS(BattleRogueLayerData, stageIndex, roomDatas, hasTwiceEvent, smallShopData, ordealBuffIds)
JSON_FIELDS(ThemeRaceLayerData, type, layerSort, tplId, mapId, roomId, eventType, isComplete, eventSupIds)

// A field of what a mode adds. Documents have those of all modes side by side.
template <class Part, class T>
JsonField PartField(std::string_view key, Part BattleData::*part, T Part::*member) {
  static const BattleData data;
  JsonField field = JsonField::Of<Part>(key, member);
  field.offset +=
      std::size_t(reinterpret_cast<const std::byte*>(&(data.*part)) - reinterpret_cast<const std::byte*>(&data));
  return field;
}

inline std::span<const JsonField> JsonFieldsOf(const BattleData*) {
  using Record = BattleData;
  static const JsonField fields[] = {
      JsonField::Of<Record>("battleMapId", &Record::battleMapId),
      JsonField::Of<Record>("battleType", &Record::battleType),
      JsonField::Of<Record>("battleId", &Record::battleId),
      JsonField::Of<Record>("randFactor", &Record::randFactor),
      JsonField::Of<Record>("inSimulator", &Record::inSimulator),
      JsonField::Of<Record>("trialType", &Record::trialType),
      JsonField::Of<Record>("trialTplId", &Record::trialTplId),
      JsonField::Of<Record>("trialGradeId", &Record::trialGradeId),
      JsonField::Of<Record>("curPlayers", &Record::curPlayers),
      JsonField::Of<Record>("specifyMonsterData", &Record::specifyMonsterData),
      JsonField::Of<Record>("eventTplId", &Record::eventTplId),
      JsonField::Of<Record>("isGuideBattle", &Record::isGuideBattle),
      JsonField::Of<Record>("growthAbility", &Record::growthAbility),
      JsonField::Of<Record>("spaceTowerTestData", &Record::spaceTowerTestData),
      JsonField::Of<Record>("pveReviveTimes", &Record::pveReviveTimes),
      PartField("rogueStageIndex", &Record::run, &RogueRunData::stageIndex),
      PartField("rogueRoomIndex", &Record::run, &RogueRunData::roomIndex),
      PartField("isResumeRogue", &Record::run, &RogueRunData::isResumed),
      PartField("hasExtraTypeBuff", &Record::run, &RogueRunData::hasExtraTypeBuff),
      PartField("battleRogueLayerDatas", &Record::run, &RogueRunData::stages),
      PartField("rogueInfoData", &Record::run, &RogueRunData::info),
      PartField("adventureCommandHallDatas", &Record::run, &RogueRunData::commandHalls),
      PartField("themeRaceStageIndex", &Record::race, &ThemeRaceData::stageIndex),
      PartField("themeRaceLayerIndex", &Record::race, &ThemeRaceData::layerIndex),
      PartField("themeRaceRemainTime", &Record::race, &ThemeRaceData::secondsLeft),
      PartField("isResumeThemeRace", &Record::race, &ThemeRaceData::isResumed),
      PartField("themeRaceHeroExtData", &Record::race, &ThemeRaceData::heroRemains),
      PartField("themeRaceLayerDatas", &Record::race, &ThemeRaceData::layers),
      PartField("mapFixTplIds", &Record::arena, &ArenaData::mapFixTplIds),
      PartField("isSetDefence", &Record::arena, &ArenaData::isSetDefence),
      PartField("bossHpPercent", &Record::worldBoss, &WorldBossData::hpPercent),
      PartField("activityTplId", &Record::worldBoss, &WorldBossData::activityTplId),
      PartField("guildActionRound", &Record::guild, &GuildActionData::round),
      PartField("guildActionSort", &Record::guild, &GuildActionData::sort),
      PartField("guildActionProgress", &Record::guild, &GuildActionData::progress),
  };
  return fields;
}
JSON_FIELDS(MainLine, grade, stage)
JSON_FIELDS(BattleSetup, data, isTeam, localUser, basicTrial, mapBuffIds, bestRun)
