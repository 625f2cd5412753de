#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/singleton.h"
#include "config/cells.h"
#include "player/chat_manager.h"
#include "player/growth.h"
#include "player/guardian.h"
#include "player/item_manager.h"
#include "player/models/activity_model.h"
#include "player/models/battle_pass.h"
#include "player/models/building_model.h"
#include "player/models/entry_popups.h"
#include "player/models/guide_data.h"
#include "player/models/guild_model.h"
#include "player/models/lottery_pools.h"
#include "player/models/mails.h"
#include "player/models/month_cards.h"
#include "player/models/race_season.h"
#include "player/models/survive_info.h"
#include "player/models/task_model.h"
#include "player/models/trial_info.h"
#include "player/models/warrior_record.h"
#include "player/models/wild_boss.h"
#include "player/player_info.h"
#include "player/save_files.h"

namespace Messages {
class EnterPlaceResponse;
class PlayerAttrUpdate;
class UserInfo;
}  // namespace Messages
class Preferences;

UserInfo ToUserInfo(const Messages::UserInfo& record);

// What the game server says about the player who is logged in. EnterPlace fills it; from then on every reply that
// carries an update changes it before the reply's own handler runs, and screens refresh on the messages that this
// sends. It is never emptied: the next login replaces it.
//
// The order in which a login fills it, and in which an update is applied, counts: heroes read their gear from the bag
// and their dresses from the dress list, and screens hear of each change when all before it have been made.
class UserInfoManager : public OwnedSingleton<UserInfoManager> {
 public:
  UserInfoManager(std::string folder, Preferences& preferences)
      : lotteryPools(preferences), entryPopups(preferences), files_(std::move(folder)) {}

  // --- Filled by the server
  void EnterPlace(const Messages::EnterPlaceResponse& response);
  void SynchronizationServerData(const Messages::PlayerAttrUpdate& update);

  // Some time after changes that count for it, the player hears whether the fight value rose or fell.
  void ShowAttackScoreUpdate() { untilScore_ = kScoreDelay; }
  void Update(float seconds);  // of the game, every frame

  PlayerInfo playerInfo;
  ItemManager items{[this] { return power(); }};
  ChatManager chats{playerInfo, isInLobby};
  MailList mailDatas;  // empty after a login; the mail screen fetches them
  ProtecterInfoData guardianData;
  std::optional<RuneDataModel> runeModel;  // from the first login on
  bool HasLoggedIn() const { return runeModel.has_value(); }

  // --- One model for each feature. A login replaces them, but for what it says nothing about: tasks, lottery pools.
  TrialInfo trialInfo;
  WildBossModel wildBossModel;
  HeroRecordInfo heroRecordInfo;
  TaskModel taskModel;
  ActivityModel activityModel;
  BattlePassInfo battlePassInfo;
  MonthCardModule monthCardMod;
  LotteryPools lotteryPools;
  EntryPopups entryPopups;
  GuildModel guildModel;
  BuildingModel buildingModel;
  ThemeRaceInfo themeRaceInfo;
  FightRaceInfo fightRaceInfo;
  SurviveInfo surviveInfo;
  GuideDataManager guideData;
  MainLine bestRun;  // the furthest stage of the rogue runs

  // --- Small records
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
  std::uint64_t accoutDeleteTime = 0;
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

  std::function<bool()> isInLobby = [] { return false; };  // whether its scene is the current one
  std::function<void(int)> reportLevel = [](int) {};       // to the analytics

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

  static constexpr float kScoreDelay = 0.5f;  // seconds, so that several updates bring one tip
  float untilScore_ = 0;                      // 0: nothing is due
  std::optional<std::int64_t> shownScore_;    // none until some time after the login

  SaveFiles files_;
  std::vector<bool> redTips_;
};
