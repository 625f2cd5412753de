#include "session/team_goal.h"

#include <utility>

#include "base/text.h"
#include "config/text_reference.h"
#include "config/texts/team.h"
#include "core/common/open_screen.h"
#include "core/common/screens/beaconinfoview.h"
#include "core/common/screens/dailyinfoview.h"
#include "core/common/screens/proptrialinfoview.h"
#include "core/common/screens/teamplayerview.h"
#include "core/screen_manager.h"
#include "engine/ui/widgets.h"
#include "net/commands/session.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "net/protocol/protocol_manager.h"
#include "net/result_codes.h"
#include "player/rules/abilities.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "session/start_trial.h"
#include "session/team_battle.h"
#include "session/team_room.h"

namespace RoomKeys = RoomNet::RoomPropConfig;

namespace {
void ShowTip(std::string_view text) { ScreenManager::Instance().ShowTip(text); }

// The stage that a fight check is about.
struct CheckFightData {
  std::int32_t subType = 0, index = 0;
};
JSON_FIELDS(CheckFightData, subType, index)
struct CheckBeaconData {
  std::int32_t tplId = 0;
};
JSON_FIELDS(CheckBeaconData, tplId)

RoomGoalType GoalTypeOf(TrialType trial) {
  switch (trial) {
    case TrialType::Daily:
      return RoomGoalType::DailyTrial;
    case TrialType::Prop:
      return RoomGoalType::PropsTrial;
    case TrialType::Beacon:
      return RoomGoalType::Beacon;
    default:
      return RoomGoalType::Other;
  }
}

EnterBattleData BattleFor(const TeamGoalData& goal) {
  return {.trialType = goal.trialType,
          .trialTplId = goal.groupId,
          .battleId = goal.mapId,
          .battleType = goal.battleType,
          .trialGradeId = goal.grade,
          .gradeGroup = goal.gradeGroup,
          .extData = goal.extData};
}

bool HasTooMany(const TeamGoalData& goal) {  // and says so
  if (int(RoomClient::Instance().CurrentRoom()->players.size()) <= goal.mostPlayers) return false;
  ShowTip(Format(Lang::Team::TooManyMembers.Get(), goal.mostPlayers));
  return true;
}
}  // namespace

BattleData BattleOf(const TeamGoalData& goal) {
  BattleData battle;
  battle.battleType = goal.battleType;
  battle.battleId = goal.mapId;
  battle.trialType = int(goal.trialType);
  battle.trialTplId = goal.groupId;
  battle.trialGradeId = goal.grade;
  battle.growthAbility = int(AbilityGap(goal.abilityParam));
  return battle;
}

// What a beacon does to its fight.
std::vector<std::int32_t> FeaturesOf(const std::string& extData) {
  BeaconJsonData beacon;
  ReadJson(extData, beacon);
  std::vector<std::int32_t> features = std::move(beacon.randomAttrs);
  features.insert(features.end(), beacon.baseAttrs.begin(), beacon.baseAttrs.end());
  return features;
}

// What the room says of its goal, so that others can look for it.
RoomNet::Properties GoalProperties(const TeamGoalData& goal) {
  RoomNet::Properties properties{{RoomKeys::kLevelNameMsg, goal.levelName}};
  BeaconJsonData beacon;
  if (goal.trialType == TrialType::Beacon && ReadJson(goal.extData, beacon)) {
    properties[RoomKeys::kBeaconId] = static_cast<std::int64_t>(beacon.dataId);
  }
  return properties;
}

void TeamGoal::Set(TeamGoalData goal) {
  RoomClient& rooms = RoomClient::Instance();
  const RoomNet::RoomBaseProps baseProps{.name = Format(Lang::Team::DefaultName.Get(), User().playerInfo.name),
                                         .maxPlayerNum = std::uint8_t(goal.mostPlayers),
                                         .content = Lang::Team::DefaultContent,
                                         .roomGoal = GoalTypeOf(goal.trialType),
                                         .visible = RoomVisibleType::Public};
  if (!rooms.InRoom()) return TeamRoom::Instance().FoundRoom(baseProps, std::move(goal));
  if (!rooms.IsMaster()) return ShowTip(Lang::Team::MasterOnly.Get());
  if (HasTooMany(goal)) return;
  rooms.SetRoomBaseProps(baseProps);
  RoomNet::Properties properties = GoalProperties(goal);
  // This one tells the others to open their screen; its value never changes.
  properties[RoomKeys::kShowPlayerTeamView] = rooms.CurrentRoom()->properties.Number(RoomKeys::kShowPlayerTeamView);
  rooms.SetRoomProperties(properties);
  data = std::move(goal);
  OpenScreen(Screens::TeamPlayerView());
}

bool TeamGoal::LeadsOthers() const {
  const RoomClient& rooms = RoomClient::Instance();
  return rooms.IsMaster() && rooms.CurrentRoom()->players.size() > 1;
}

void TeamGoal::CheckFight(const TeamGoalData& goal, std::string mapName) {
  if (HasTooMany(goal)) return;
  EnterBattleData battle = BattleFor(goal);
  battle.mapName = std::move(mapName);
  battle.randFactor = BattleManager::Instance().NewSeed();
  checked_ = WriteJson(battle);
  CheckFightRequest request;
  request.set_type(std::int32_t(goal.trialType));
  for (const auto& [actor, player] : RoomClient::Instance().CurrentRoom()->players) {
    request.add_uidlist(player.baseProps.userId);
  }
  request.set_param(goal.trialType == TrialType::Beacon
                        ? WriteJson(CheckBeaconData{goal.groupId})
                        : WriteJson(CheckFightData{.subType = goal.gradeGroup, .index = goal.grade}));
  Send<::CheckFight>(std::move(request), &TeamGoal::OnChecked);
}

void TeamGoal::OnChecked(const CheckFightResponse& reply) {
  RoomClient& rooms = RoomClient::Instance();
  if (!rooms.InRoom()) return;
  bool canFight = true;
  std::string errors;
  for (const CheckFightResponse::UserCheck& check : reply.userchecklist()) {
    if (check.result() == SUCCESSED) continue;
    canFight = false;
    for (const auto& [actor, player] : rooms.CurrentRoom()->players) {
      if (player.baseProps.userId != check.uid()) continue;
      errors += Format("{0}({1}) \n", Utility::GetTextByErrorCode(int(check.result())), player.baseProps.nickName);
    }
  }
  rooms.SetRoomProperties({canFight
                               ? std::pair(std::string(RoomKeys::kEnterBattleData), RoomNet::Property(checked_))
                               : std::pair(std::string(RoomKeys::kEnterBattleErrorMsg), RoomNet::Property(errors))});
}

void TeamGoal::FightAlone() {
  if (!data) return;
  if (data->trialType == TrialType::Beacon) {
    BeaconJsonData beacon;
    ReadJson(data->extData, beacon);
    BeaconFightRequest request;
    request.set_fightid(beacon.dataId);
    return Send<BeaconFight>(std::move(request), &TeamGoal::OnBeaconAllowedAlone);
  }
  Send<MainTrialFight>(EntryTo(BattleFor(*data)), &TeamGoal::OnAllowedAlone);
}

BattleData TeamGoal::LeaveForGoal() {
  BattleData battle = BattleOf(*data);
  RoomClient::Instance().LeaveRoom();
  return battle;
}

void TeamGoal::OnAllowedAlone(const MainTrialFightResponse& reply) {
  const bool isDaily = data->trialType == TrialType::Daily;
  StartTrial(LeaveForGoal(), isDaily ? Screens::DailyInfoView::kType : Screens::PropTrialInfoView::kType, reply);
}

void TeamGoal::OnBeaconAllowedAlone() {
  const std::string beacon = data->extData;
  BattleData battle = LeaveForGoal();
  battle.spaceTowerTestData = FeaturesOf(beacon);
  StartTrial(std::move(battle), Screens::BeaconInfoView::kType);
}
