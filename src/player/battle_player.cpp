#include "player/battle_player.h"

#include <algorithm>
#include <stdexcept>

#include "config/arguments.h"
#include "config/enums/guidelevelp.h"
#include "config/tables/runelist.h"
#include "player/hero_build.h"
#include "player/rules/functions.h"
#include "player/user_info_manager.h"

AvatarData& OwnHero(int id) {
  PlayerInfo& player = User().playerInfo;
  const auto hero = std::ranges::find(player.ownHeroList, id, &AvatarData::tplId);
  return hero == player.ownHeroList.end() ? *player.selectAvatar() : *hero;
}

BattlePlayerData BattlePlayerOf(const AvatarData& hero) {
  UserInfoManager& user = User();
  const PlayerInfo& info = user.playerInfo;
  BattlePlayerData player;
  player.userId = info.id;
  player.userName = info.name;
  player.userLevel = int(info.level);
  player.headPic = info.headPic;
  player.framePic = info.framePic;
  player.avatarData = hero;
  HeroBuild::UpdateAvatarBookSkillData(player.avatarData, user.items, info);
  player.hasServantSeries = IsFunctionOpen(GuideLevelP::soulFinalSkill);
  SetupBelongings(player, info);
  return player;
}

BattlePlayerData OwnBattlePlayer(std::vector<std::int32_t> buffIds) {
  const std::vector<AvatarData>& heroes = User().playerInfo.ownHeroList;
  const auto hero = std::ranges::find(heroes, Int(Arg(GameArg::kDefaultHero)), &AvatarData::tplId);
  if (hero == heroes.end()) throw std::runtime_error("The player doesn't own the hero that fights.");
  BattlePlayerData player = BattlePlayerOf(*hero);
  player.buffIds = std::move(buffIds);
  return player;
}

void SetupBelongings(BattlePlayerData& battlePlayer, const PlayerInfo& player) {
  const int hero = battlePlayer.avatarData.tplId;
  for (const ServantData& servant : player.ownServantList) {
    for (const ServantWearData& worn : servant.servantWearDatas) {
      if (worn.heroId != hero) continue;
      battlePlayer.servantDatas.push_back({.tplId = servant.tplId,
                                           .starLevel = servant.starLevel,
                                           .stageLevel = int(servant.grade),
                                           .servantLevel = int(servant.level),
                                           .type = worn.type,
                                           .equipPos = int(worn.equipPos),
                                           .posIndex = int(worn.index)});
    }
  }
  std::ranges::stable_sort(battlePlayer.servantDatas, {}, &BattleServantData::posIndex);
  for (const WeaponPartsData& part : player.ownWeaponPartsList) {
    if (!part.isWear || part.heroTplId != hero) continue;
    battlePlayer.equipPartDatas.push_back(
        {part.tplId, part.starLevel, part.heroTplId, int(part.equipPos), part.partsPos});
  }
  for (const HostelData& hostel : player.hostelDatas) {
    battlePlayer.battleSoulHostelDatas.push_back({hostel.tplId, hostel.level});
  }
  for (const int weapon : {1, 2}) {
    BattleWeaponRuneData& runes = battlePlayer.weaponRuneDatas.emplace_back();
    runes.weaponPos = weapon;
    for (const WeaponRuneData& rune : player.ownWeaponRuneList) {
      const auto row = GetConfigDic<RunelistData>().Find(rune.tplId);
      if (row && rune.heroId == hero && rune.weaponPos == weapon) runes.spellIds.push_back(row->spellId);
    }
  }
}
