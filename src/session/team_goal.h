#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/json.h"
#include "battle/setup.h"
#include "config/enums/trialtype.h"
#include "net/protocol/requester.h"
#include "net/room/room_client.h"

namespace Messages {
class CheckFightResponse;
class MainTrialFightResponse;
}  // namespace Messages

struct BeaconJsonData {
  std::uint64_t dataId = 0;
  std::int32_t tplId = 0;
  std::vector<std::int32_t> baseAttrs, randomAttrs;
};
JSON_FIELDS(BeaconJsonData, dataId, tplId, baseAttrs, randomAttrs)

// What a team is for, as the screen of a stage says it.
struct TeamGoalData {
  TrialType trialType{};
  BattleType battleType{};
  std::int32_t grade = 0;
  std::int32_t groupId = 0;
  std::int32_t gradeGroup = 0;
  std::int32_t mapId = 0;
  std::string abilityParam{};
  std::string extData{};    // of a beacon: JSON of BeaconJsonData
  std::string levelName{};  // as the members read it: "Daily trials - Quarry - Hard"
  std::int32_t mostPlayers = 0;
};
BattleData BattleOf(const TeamGoalData& goal);  // for somebody who fights there alone

std::vector<std::int32_t> FeaturesOf(const std::string& extData);  // what a beacon does to its fight
RoomNet::Properties GoalProperties(const TeamGoalData& goal);      // by which others can look for the room

// What the player's team is for, and the way to it. The screen of a stage that a team can fight has two buttons. One
// sets it as the team's goal, in a new room where there is none, and the room's screen opens for all members. The other
// fights at once, with the team that the player leads:
//
//   TeamRoom::Instance().goal.Set(goal);
//   if (TeamRoom::Instance().goal.LeadsOthers()) return TeamRoom::Instance().goal.CheckFight(goal, "Quarry - Hard");
class TeamGoal final : public Requester, public Owner {
 public:
  std::optional<TeamGoalData> data;  // of the room; only its master has one

  void Set(TeamGoalData goal);
  bool LeadsOthers() const;
  // The game server says whether all may fight. Then they are asked whether they are ready, else they hear why not.
  void CheckFight(const TeamGoalData& goal, std::string mapName);
  void FightAlone();  // for the goal, and leaves the room

 private:
  void OnChecked(const Messages::CheckFightResponse& reply);
  void OnAllowedAlone(const Messages::MainTrialFightResponse& reply);
  void OnBeaconAllowedAlone();
  BattleData LeaveForGoal();

  std::string checked_;  // JSON of EnterBattleData: the battle, if all may fight
};
