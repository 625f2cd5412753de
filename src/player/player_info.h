#pragma once
#include <cstdint>
#include <limits>
#include <string>
#include <vector>

#include "base/json.h"
#include "battle/avatar_data.h"
#include "config/enums/equippos.h"
#include "config/enums/servanttype.h"
#include "core/common/date_time.h"

// The records of which the player's state is made. They are the client's own, not the server's messages: screens change
// them, and they travel between the players of a team.

namespace Messages {
class DailyTrialAddBuyCount;
class headPic;
class Hero;
class Rune;
class Servant;
class WeaponParts;
}  // namespace Messages

// A day that never comes: the end of what lasts for ever.
inline constexpr DateTime kNoEnd{std::numeric_limits<std::int64_t>::max()};

// Any player as others see them: friends, guild members, senders of a chat line.
struct UserInfo {
  std::uint64_t id = 0;
  std::string name;
  std::int32_t headPic = 0;
  std::int32_t framePic = 0;
  std::uint64_t offlineTime = 0;  // server seconds; 0 while online
  std::uint32_t guardianLevel = 0;
  bool isGM = false;
};
JSON_FIELDS(UserInfo, id, name, headPic, framePic, offlineTime, guardianLevel, isGM)

// Where a servant is worn: at a weapon, as its shield or as what the hero turns into.
struct ServantWearData {
  std::int32_t heroId = 0;
  EquipPos equipPos{};
  ServantType type{};
  std::uint32_t index = 0;
};
JSON_FIELDS(ServantWearData, heroId, equipPos, type, index)

struct ServantData {
  ServantData() = default;
  explicit ServantData(const Messages::Servant& record);

  bool isOwn = false;
  std::int32_t tplId = 0;
  std::uint32_t level = 0;
  std::uint32_t grade = 0;
  std::int32_t starLevel = 0;
  std::vector<ServantWearData> servantWearDatas;

  // They follow from the grade.
  int skillLevel() const;
  int shapeLevel() const;
  int exSpellLevel() const;
  bool exSpellUnlock() const;
  bool entrySpellUnlock() const;
};
JSON_FIELDS(ServantData, isOwn, tplId, level, grade, starLevel, servantWearDatas)

struct WeaponPartsData {
  WeaponPartsData() = default;
  explicit WeaponPartsData(const Messages::WeaponParts& record);

  std::int32_t tplId = 0;
  std::uint32_t starLevel = 0;
  bool isWear = false;
  std::int32_t heroTplId = 0;
  EquipPos equipPos{};
  std::uint32_t partsPos = 0;
};
JSON_FIELDS(WeaponPartsData, tplId, starLevel, isWear, heroTplId, equipPos, partsPos)

// A rune, and where it is set: hero, weapon 1 or 2, cell. All are 0 while it isn't.
struct WeaponRuneData {
  WeaponRuneData() = default;
  explicit WeaponRuneData(const Messages::Rune& record);
  Messages::Rune GetServantRune() const;

  std::int32_t heroId = 0;
  std::int32_t weaponPos = 0;
  std::int32_t tplId = 0;
  std::uint64_t dataId = 0;
  std::int32_t xPos = 0, yPos = 0;
};
JSON_FIELDS(WeaponRuneData, heroId, weaponPos, tplId, dataId, xPos, yPos)

struct HeadFrameData {
  explicit HeadFrameData(const Messages::headPic& record, bool isNew = false);

  std::int32_t tplId;
  bool isWear;
  DateTime endTime;  // of the server's clock, or kNoEnd
  bool isNew;
};

struct HeroDressData {
  explicit HeroDressData(const Messages::headPic& record);

  std::int32_t tplId;
  bool isDressed;
  DateTime endTime;
  bool isNew = false;
  bool isWeapon = false;  // for a weapon, not for the hero
};

struct HostelData {
  std::int32_t tplId = 0;  // also the group of its rows by level
  std::int32_t level = 0;
};
JSON_FIELDS(HostelData, tplId, level)

struct AbilityInfo {
  std::int32_t tplId = 0;
  std::uint32_t score = 0;
};

struct TrialBuyCount {
  std::int32_t subType = 0;
  std::int32_t addCount = 0;
};

struct ScheduleTipsInfo {
  enum class Status { Ing = 1, Finish = 2 };
  std::int32_t tplId = 0;
  Status status{};
};

// The player's own record.
struct PlayerInfo {
  std::uint32_t serverId = 0, serverShowId = 0;
  std::string serverName;
  std::string accountName;
  std::uint64_t accountId = 0;
  std::uint64_t id = 0;  // of the role
  std::string name;
  std::int32_t headPic = 0, framePic = 0;
  std::uint32_t level = 0, vipLevel = 0;
  std::uint64_t registerTime = 0, offlineTime = 0;

  std::uint32_t trialSimNum = 0;
  std::uint32_t lotteryNum = 0;
  std::uint64_t powerTime = 0;  // since when energy grows back
  std::uint32_t powerLeftTimes = 0;
  std::uint32_t getPowerTimes = 0;
  std::uint64_t getPowerTime = 0;
  std::vector<TrialBuyCount> mainTrialBuyCount;

  std::vector<AvatarData> ownHeroList;  // the first is the one in use
  std::vector<ServantData> ownServantList;
  std::vector<WeaponPartsData> ownWeaponPartsList;
  std::vector<WeaponRuneData> ownWeaponRuneList;
  std::vector<HeadFrameData> headPicList, framePicList;
  std::vector<HeroDressData> dressDatas;
  std::vector<HostelData> hostelDatas;

  AvatarData* selectAvatar() { return ownHeroList.empty() ? nullptr : &ownHeroList.front(); }
  const AvatarData* selectAvatar() const { return ownHeroList.empty() ? nullptr : &ownHeroList.front(); }
};
