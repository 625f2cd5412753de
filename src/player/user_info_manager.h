#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "base/singleton.h"
#include "config/cells.h"
#include "player/growth.h"
#include "player/guardian.h"
#include "player/item_manager.h"
#include "player/player_info.h"
#include "player/save_files.h"

enum class TipPlace : std::int32_t;

namespace Messages {
class EnterPlaceResponse;
class PlayerAttrUpdate;
class UserInfo;
}  // namespace Messages
class Preferences;
struct PlayerModels;

UserInfo ToUserInfo(const Messages::UserInfo& record);

// What the game server says about the player who is logged in. EnterPlace fills it; from then on every reply that
// carries an update changes it before the reply's own handler runs, and screens refresh on the messages that this
// sends. It is never emptied: the next login replaces it.
//
// The order in which a login fills it, and in which an update is applied, counts: heroes read their gear from the bag
// and their dresses from the dress list, and screens hear of each change when all before it have been made.
class UserInfoManager : public OwnedSingleton<UserInfoManager> {
 public:
  UserInfoManager(std::string folder, Preferences& preferences);
  ~UserInfoManager();

  // --- Filled by the server
  void EnterPlace(const Messages::EnterPlaceResponse& response);
  void SynchronizationServerData(const Messages::PlayerAttrUpdate& update);

  // Some time after changes that count for it, the player hears whether the fight value rose or fell.
  void ShowAttackScoreUpdate() { untilScore_ = kScoreDelay; }
  void Update(float seconds);  // of the game, every frame

  PlayerInfo playerInfo;
  ItemManager items{[this] { return power(); }};
  GuardianInfoData guardianData;
  std::optional<RuneDataModel> runeModel;  // from the first login on
  bool HasLoggedIn() const { return runeModel.has_value(); }

  // --- One model for each feature. Who reads one includes its header, which declares the way to it: OwnMails().
  const std::unique_ptr<PlayerModels> models;

  // --- Small records
  MainLine bestRun;  // the furthest stage of the rogue runs
  std::vector<AbilityInfo> abilityInfos;
  std::vector<ScheduleTipsInfo> scheduleTipsInfos;

  struct BeaconTeamCount {
    std::uint32_t quality = 0, count = 0;
  };
  std::vector<BeaconTeamCount> beaconTeamCountInfos;

  std::vector<std::int32_t> vipGoalLvs;
  bool vipDailySign = false, vipWeekSign = false;  // the reward was taken
  std::uint64_t startServerTime = 0;
  std::uint32_t powerBuyCount = 0;
  std::uint64_t showBoardTimeStamp = 0;
  std::uint64_t idelSmelterNextDoTime = 0, lotteryFreeTime = 0;
  std::uint64_t chatBanStartTime = 0, chatBanEndTime = 0;
  float totalRecharge = 0, openIdRecharge = 0;
  bool hasGetBindAccountReward = false;

  // --- Set by the login screen
  std::string loginVer;
  std::vector<std::int32_t> allLoginTypes;
  std::uint64_t accountDeleteTime = 0;
  std::vector<std::uint32_t> signDayList;

  // --- Derived
  UserInfo OwnUserInfo() const;
  std::uint64_t power();  // energy at this moment
  std::uint64_t coin() { return items.GetItemNum(kCoinId); }
  std::uint64_t diamond() { return items.GetItemNum(kDiamondId); }

  // The red marks that the server sets; a place that it didn't send is off.
  bool RedTip(TipPlace place) const { return std::size_t(place) < redTips_.size() && redTips_[std::size_t(place)]; }
  void SetRedTip(TipPlace place, bool isOn);

  // --- Records on the device
  void LoadRecords();  // after EnterPlace
  void SaveRecords() const;
  std::string RecordKey() const { return "ChatRecord_" + std::to_string(playerInfo.id); }

  // --- The guardian's rise, until the player is told of it. A battle may have brought it.
  struct Rise {
    int before;  // the level
    std::vector<Item> won{};
  };
  std::optional<Rise> TakeRise() { return std::exchange(rise_, {}); }

 private:
  void InitPlayerInfo(const Messages::EnterPlaceResponse& response);
  void SetRedTips(const std::string& bytes);
  template <class Records>
  void SetScheduleTips(const Records& records);

  bool RefreshDay();  // true when the free key entries came back
  void UpdateBag(const Messages::PlayerAttrUpdate& update);
  void UpdateHero(const Messages::PlayerAttrUpdate& update);
  void UpdateGuardian(const Messages::PlayerAttrUpdate& update);
  void UpdateRecoverItems(const Messages::PlayerAttrUpdate& update);
  void UpdateAbilities(const Messages::PlayerAttrUpdate& update);
  void UpdateHeads(const Messages::PlayerAttrUpdate& update);
  void UpdateDresses(const Messages::PlayerAttrUpdate& update);
  void UpdateRunes(const Messages::PlayerAttrUpdate& update);

  std::optional<Rise> rise_;
  static constexpr float kScoreDelay = 0.5f;  // seconds, so that several updates bring one tip
  float untilScore_ = 0;                      // 0: nothing is due
  std::optional<std::int64_t> shownScore_;    // none until some time after the login

  SaveFiles files_;
  std::vector<bool> redTips_;
};

inline UserInfoManager& User() { return UserInfoManager::Instance(); }
