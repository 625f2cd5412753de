#include "player/player_net_info.h"

#include <algorithm>
#include <utility>

#include "battle/setup_json.h"
#include "config/arguments.h"
#include "config/black_tortoise.h"
#include "config/enums/guidelevelp.h"
#include "config/tables/hero.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/item.h"
#include "player/battle_player.h"
#include "player/rules/functions.h"

JSON_FIELDS(PlayerNetInfo, serverId, serverName, serverShowId, accountName, id, name, headPic, framePic, level,
            vipLevel, registerTime, offlineTime, trialSimNum, powerTime, powerLeftTimes, lotteryNum, ownHeroList,
            ownServantList, ownWeaponPartsList, hostelDatas, ownWeaponRuneList, hasServantSeries)

namespace {
constexpr std::size_t kMostThings = 2000;      // of a kind, in one snapshot
constexpr std::uint32_t kHighestLevel = 1000;  // no table goes so far

const AvatarData* FightingHero(const std::vector<AvatarData>& heroes) {
  const auto hero = std::ranges::find(heroes, Int(Arg(GameArg::kDefaultHero)), &AvatarData::tplId);
  return hero == heroes.end() ? nullptr : &*hero;
}

bool IsSound(const AvatarData& hero) {
  const auto isSound = [](const EquipInfoData& equip) {
    const auto item = GetConfigDic<ItemData>().Find(equip.equipId);
    return item && item->equipPosType == int(equip.curPos) && equip.equipLevel <= kHighestLevel &&
           equip.attrIds.size() <= 100;
  };
  return GetConfigDic<HeroData>().Find(hero.tplId) && hero.level <= kHighestLevel && hero.equipDatas.size() <= 10 &&
         std::ranges::all_of(hero.equipDatas, isSound);
}
}  // namespace

PlayerNetInfo::PlayerNetInfo(const PlayerInfo& player)
    : serverId(player.serverId),
      serverName(player.serverName),
      serverShowId(player.serverShowId),
      id(player.id),
      name(player.name),
      headPic(player.headPic),
      framePic(player.framePic),
      level(player.level),
      vipLevel(player.vipLevel),
      registerTime(player.registerTime),
      offlineTime(player.offlineTime),
      trialSimNum(player.trialSimNum),
      powerTime(player.powerTime),
      ownHeroList(player.ownHeroList),
      ownServantList(player.ownServantList),
      ownWeaponPartsList(player.ownWeaponPartsList),
      hostelDatas(player.hostelDatas),
      ownWeaponRuneList(player.ownWeaponRuneList),
      hasServantSeries(IsFunctionOpen(GuideLevelP::soulFinalSkill)) {}

std::string WritePlayerNetInfo(const PlayerNetInfo& info) { return BlackTortoise::StrEncryptToBytes(WriteJson(info)); }

std::optional<PlayerNetInfo> ReadPlayerNetInfo(const std::string& bytes, std::uint64_t userId) {
  PlayerNetInfo info;
  if (bytes.empty() || !ReadJson(BlackTortoise::ByteDecrypt(bytes), info) || info.id != userId) return std::nullopt;
  const std::size_t most =
      std::max({info.ownHeroList.size(), info.ownServantList.size(), info.ownWeaponPartsList.size(),
                info.hostelDatas.size(), info.ownWeaponRuneList.size()});
  const AvatarData* hero = FightingHero(info.ownHeroList);
  if (most > kMostThings || !hero || !IsSound(*hero)) return std::nullopt;
  std::erase_if(info.ownServantList, [](const ServantData& servant) {
    return !GetConfigDic<HeroicsoulData>().Find(servant.tplId) || servant.level > kHighestLevel;
  });
  return info;
}

BattlePlayerData BattlePlayerOf(const PlayerNetInfo& info) {
  BattlePlayerData player;
  player.userId = info.id;
  player.userName = info.name;
  player.userLevel = int(info.level);
  player.headPic = info.headPic;
  player.framePic = info.framePic;
  player.hasServantSeries = info.hasServantSeries;
  if (const AvatarData* hero = FightingHero(info.ownHeroList)) player.avatarData = *hero;
  PlayerInfo belongings;
  belongings.ownServantList = info.ownServantList;
  belongings.ownWeaponPartsList = info.ownWeaponPartsList;
  belongings.hostelDatas = info.hostelDatas;
  belongings.ownWeaponRuneList = info.ownWeaponRuneList;
  SetupBelongings(player, belongings);
  return player;
}
