#pragma once
#include <algorithm>
#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include <google/protobuf/repeated_field.h>

#include "config/enums/monstertype.h"
#include "config/enums/trialtype.h"
#include "core/common/date_time.h"

namespace Messages {
class DailyTrialStar;
class EnterPlaceResponse;
class PlayerAttrUpdate;
class RogueEnterPlace;
class Trial;
class TrialCommon;
}  // namespace Messages

// A map of a trial, as far as the player came.
struct TrialMap {
  std::int32_t mapId = 0;     // its place in the trial
  std::int32_t mapTplId = 0;  // its row of the map table
  std::vector<std::int32_t> mapBuffIds;
  bool isSupply = false;
  bool hasSupply = false;  // its supplies were taken
  bool hasPass = false;
  bool hasWin = false;
  std::int32_t score = 0;
  MonsterType type{};
};

// What the player did in one trial.
struct TrialStruct {
  explicit TrialStruct(const Messages::TrialCommon& record);

  std::int32_t subType = 0;
  std::int32_t tplId = 0;               // row of basicTrial
  std::vector<TrialMap> trialMapInfos;  // by their place
  std::int32_t curMapId = 0;
  DateTime trialOpenTime;
  std::int32_t energy = 0;
  std::int32_t repeatFightNum = 0;
  std::vector<std::int32_t> buffIds;
  std::vector<std::int32_t> hasRewardScore;  // the thresholds whose rewards were taken
  std::vector<std::int32_t> eventIds;

  int maxTrialMapId() const;  // 1 without maps
  int TotalScore() const;
};

// The trials: what the player did in each, and how often they may still enter.
class TrialInfo {
 public:
  using Trials = google::protobuf::RepeatedPtrField<Messages::Trial>;
  using Records = google::protobuf::RepeatedPtrField<Messages::TrialCommon>;
  struct DailyStar {
    std::uint32_t subType = 0, level = 0;  // group and grade of the stage
    std::vector<std::uint32_t> starList;   // the numbers of the stars, 1 to 3
  };

  TrialInfo();
  explicit TrialInfo(const Messages::EnterPlaceResponse& login);
  TrialInfo(TrialInfo&&) noexcept;
  TrialInfo& operator=(TrialInfo&&) noexcept;
  ~TrialInfo();
  void Update(const Messages::PlayerAttrUpdate& update);

  // --- Records. Of the main trial there is at most one; the others are told apart by their sub-type.
  void TrialOpen(const Trials& trials);  // GetTrialInfo
  void TrialOpen(TrialType type, const Records& records);
  TrialStruct* GetTrialStruct(TrialType type, int subType = -1);  // -1: the first; null where there is none
  void SettleTrial(TrialType type, int subType = -1);             // it is over
  int GetTotalScore(TrialType type, int subType = -1);

  // --- Entries
  int GetDailyTrialTime(int dailyTrial) const;
  void SetDailyTrialTime(int dailyTrial, int times) { dailyTimes_[dailyTrial] = times; }
  int propTrialFreeTimes = 0;  // free entries of all key trials together
  void PropFreeTimesConsume(int times) { propTrialFreeTimes = std::max(propTrialFreeTimes - times, 0); }

  // --- The new day. True when the free key entries came back, which they do once a week.
  bool RefreshDay(std::uint32_t vipLevel);

  // The stars of a daily trial's stage; empty where none was won.
  const std::vector<std::uint32_t>& StarsOf(std::uint32_t group, std::uint32_t grade) const;
  std::vector<DailyStar> dailyTrialStars;

  // --- The rogue runs
  std::unique_ptr<Messages::RogueEnterPlace>
      rogueEnterData;                      // one that wasn't finished, until it is resumed or dropped
  std::int32_t mainRogueAdSweepCount = 0;  // sweeps left for adverts, without what the VIP level adds; may be below 0
  int AdSweepsLeft(std::uint32_t vipLevel) const;

  std::int32_t nowBattleTrialActivityId = 0;  // whose trial the player is in

 private:
  std::map<TrialType, std::vector<TrialStruct>> records_;
  std::map<int, int> dailyTimes_;
};

TrialInfo& OwnTrials();
