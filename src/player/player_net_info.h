#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "battle/setup.h"
#include "player/player_info.h"

// What a player shows the other members of a team: all from which they build the same hero for the same battle. It
// travels as enciphered JSON in a property of the room.
struct PlayerNetInfo {
  PlayerNetInfo() = default;
  explicit PlayerNetInfo(const PlayerInfo& player);

  std::uint32_t serverId = 0;
  std::string serverName;
  std::uint32_t serverShowId = 0;
  std::string accountName;  // nobody's business: always empty
  std::uint64_t id = 0;
  std::string name;
  std::int32_t headPic = 0, framePic = 0;
  std::uint32_t level = 0, vipLevel = 0;
  std::uint64_t registerTime = 0, offlineTime = 0;
  std::uint32_t trialSimNum = 0;
  std::uint64_t powerTime = 0;
  std::uint32_t powerLeftTimes = 0, lotteryNum = 0;
  std::vector<AvatarData> ownHeroList;
  std::vector<ServantData> ownServantList;
  std::vector<WeaponPartsData> ownWeaponPartsList;
  std::vector<HostelData> hostelDatas;
  std::vector<WeaponRuneData> ownWeaponRuneList;
  bool hasServantSeries = false;
};

std::string WritePlayerNetInfo(const PlayerNetInfo& info);  // of the player who is logged in, as it is now
// Nothing where the bytes are no sound snapshot of that user: they come from another client.
std::optional<PlayerNetInfo> ReadPlayerNetInfo(const std::string& bytes, std::uint64_t userId);

// As a fighter, with the hero that fights. The same for all members, the player included.
BattlePlayerData BattlePlayerOf(const PlayerNetInfo& info);
