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

JSON_FIELDS(BattleData, battleMapId, battleType, battleId, randFactor, inSimulator, trialType, trialTplId, trialGradeId,
            curPlayers, specifyMonsterData, eventTplId, isGuideBattle, growthAbility, spaceTowerTestData,
            pveReviveTimes, rogueStageIndex, rogueRoomIndex, isResumeRogue, hasExtraTypeBuff, battleRogueLayerDatas,
            rogueInfoData, adventureCommandHallDatas, themeRaceStageIndex, themeRaceLayerIndex, themeRaceRemainTime,
            isResumeThemeRace, themeRaceHeroExtData, themeRaceLayerDatas, mapFixTplIds, isSetDefence, bossHpPercent,
            activityTplId, guildActionRound, guildActionSort, guildActionProgress)
JSON_FIELDS(MainLine, grade, stage)
JSON_FIELDS(BattleSetup, data, isTeam, localUser, basicTrial, mapBuffIds, bestRun)
