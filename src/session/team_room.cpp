#include "session/team_room.h"

#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "config/tables/map.h"
#include "config/text_reference.h"
#include "config/texts/chat.h"
#include "config/texts/team.h"
#include "core/common/open_screen.h"
#include "core/screen_manager.h"
#include "engine/ui/widgets.h"
#include "net/protocol/protocol_manager.h"
#include "net/result_codes.h"
#include "player/chat_manager.h"
#include "player/hero_build.h"
#include "player/player_net_info.h"
#include "player/rules/abilities.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "session/room_steps.h"
#include "session/start_trial.h"

namespace RoomKeys = RoomNet::RoomPropConfig;
using RoomKeys::kEnterBattleData;
namespace Keys = RoomNet::RoomPlayerPropConfig;

namespace {
void ShowTip(std::string_view text) { ScreenManager::Instance().ShowTip(text); }
void ShowTip(LangText text, const std::string& name) { ShowTip(Format(text.Get(), Plain(name))); }

template <class... Arguments>
void Tell(MsgId message, const Arguments&... arguments) {
  MessageManager::Instance().Dispatch(message, arguments...);
}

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

// What the room says of its goal, so that others can look for it.
RoomNet::Properties GoalProperties(const TeamGoalData& goal) {
  RoomNet::Properties properties{{RoomKeys::kLevelNameMsg, goal.levelName}};
  BeaconJsonData beacon;
  if (goal.trialType == TrialType::Beacon && ReadJson(goal.extData, beacon)) {
    properties[RoomKeys::kBeaconId] = static_cast<std::int64_t>(beacon.dataId);
  }
  return properties;
}

// What a beacon does to its fight.
std::vector<std::int32_t> FeaturesOf(const std::string& extData) {
  BeaconJsonData beacon;
  ReadJson(extData, beacon);
  std::vector<std::int32_t> features = std::move(beacon.randomAttrs);
  features.insert(features.end(), beacon.baseAttrs.begin(), beacon.baseAttrs.end());
  return features;
}

MainTrialFightRequest EntryOf(TrialType type, int group, int grade) {
  MainTrialFightRequest request;
  request.set_type(std::uint32_t(type));
  request.set_subtype(std::uint32_t(group));
  request.set_index(std::uint32_t(grade));
  return request;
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

TeamRoom::TeamRoom() {
  RoomClient::Instance().reportPing = [this](std::int64_t average) {
    BattleServerPingTimeRequest request;
    request.set_maxpingtime(float(average));
    Send<BattleServerPingTime>(std::move(request), false);
  };
  BattleManager::Instance().makeTeamSteps = [this](const Battle& battle) { return MakeSteps(battle); };
}

TeamRoom::~TeamRoom() {
  RoomClient::Instance().reportPing = {};
  BattleManager::Instance().makeTeamSteps = {};
}

// ----- The way into a room -----

RoomNet::PlayerBaseProps TeamRoom::OwnBaseProps() {
  const UserInfo user = User().OwnUserInfo();
  return {.userId = user.id,
          .pic = user.headPic,
          .framePic = user.framePic,
          .guardianLevel = user.guardianLevel,
          .nickName = user.name,
          .ping = RoomClient::Instance().ping()};
}

RoomNet::Property TeamRoom::OwnSnapshot() {
  UserInfoManager& user = User();
  PlayerNetInfo info(user.playerInfo);
  for (AvatarData& hero : info.ownHeroList) HeroBuild::UpdateAvatarBookSkillData(hero, user.items, user.playerInfo);
  return WritePlayerNetInfo(info);
}

void TeamRoom::FoundRoom(RoomNet::RoomBaseProps baseProps, std::optional<TeamGoalData> goal) {
  newRoom_ = std::move(baseProps);
  newGoal_ = std::move(goal);
  Send<::CreateRoom>({}, &TeamRoom::OnRoomGranted);
}

void TeamRoom::OnRoomGranted(const CreateRoomResponse& reply) {
  RoomNet::Properties properties;
  if (newGoal_) properties = GoalProperties(*newGoal_);
  CreateRoom({reply.ip(), std::uint16_t(reply.port())}, newRoom_, std::move(properties), std::move(newGoal_));
}

void TeamRoom::CreateRoom(const RoomAddress& address, RoomNet::RoomBaseProps baseProps, RoomNet::Properties properties,
                          std::optional<TeamGoalData> goal) {
  goalData = std::move(goal);
  Enter(address, [baseProps = std::move(baseProps), properties = std::move(properties)] {
    RoomClient::Instance().CreateRoom(baseProps, properties);
  });
}

void TeamRoom::JoinRoom(const RoomAddress& address, std::uint64_t roomId, bool showsTeam) {
  showsTeam_ = showsTeam;
  Enter(address, [roomId] { RoomClient::Instance().JoinRoom(roomId); });
}

bool TeamRoom::IsKnown(const std::string& host) const {
  return std::ranges::find(roomServers, host) != roomServers.end();
}

void TeamRoom::JoinInvited(const RoomAddress& address, std::uint64_t roomId, bool showsTeam) {
  if (IsKnown(address.ip)) return JoinRoom(address, roomId, showsTeam);
  invitation_ = {address, roomId, showsTeam};
  Send<::CreateRoom>({}, &TeamRoom::OnRoomServer);  // which only names one
}

void TeamRoom::OnRoomServer(const CreateRoomResponse& reply) {
  if (reply.ip() != invitation_.address.ip) return ShowTip(Lang::Chat::InviteInvalid.Get());
  JoinRoom(invitation_.address, invitation_.roomId, invitation_.showsTeam);
}

void TeamRoom::Enter(const RoomAddress& address, std::function<void()> whenConnected) {
  if (isEntering_) return;
  if (!IsKnown(address.ip)) roomServers.push_back(address.ip);
  if (!RoomClient::Instance().Connect(address.ip, address.port, OwnBaseProps()))
    return ShowTip(Lang::Team::ConnectionLost.Get());
  whenConnected_ = std::move(whenConnected);
  isEntering_ = true;
  ScreenManager::Instance().Lock();
}

void TeamRoom::OnConnected() {
  if (!isEntering_) return;  // a battle's line is back
  PrepareProperties();
  std::exchange(whenConnected_, {})();
}

void TeamRoom::EndEntry() {
  if (std::exchange(isEntering_, false)) ScreenManager::Instance().UnLock();
}

void TeamRoom::PrepareProperties() {
  RoomClient::Instance().SetOwnProperties({{Keys::kIsLobbyReady, false},
                                           {Keys::kPlayerInfoData, OwnSnapshot()},
                                           {Keys::kPlayerPositionMsg, heroPosition()}});
}

void TeamRoom::OnCreatedRoom() {
  EndEntry();
  inBattleState_ = false;
  battle_.clear();
  if (goalData) OpenScreen(ViewType::TeamPlayerView);
}

void TeamRoom::OnCreateRoomFailed(ReturnCode, const std::string&) {
  EndEntry();
  ShowTip(Lang::Team::CreateFailed.Get());
}

void TeamRoom::OnJoinedRoom() {
  EndEntry();
  inBattleState_ = false;
  battle_ = RoomClient::Instance().CurrentRoom()->properties.Text(kEnterBattleData);
  goalData.reset();
  ShowTip(Lang::Team::MemberJoined, RoomClient::Instance().LocalPlayer().baseProps.nickName);
  if (std::exchange(showsTeam_, false)) OpenScreen(ViewType::TeamPlayerView);
}

void TeamRoom::OnJoinRoomFailed(ReturnCode code, const std::string&) {
  EndEntry();
  if (code == ReturnCode::NotExistRoom || code == ReturnCode::RoomHasDisposed) {
    ShowTip(Lang::Team::TeamGone.Get());
  } else if (code == ReturnCode::RoomIsFull) {
    ShowTip(Lang::Chat::TeamFull.Get());
    ShowTip(Lang::Team::TeamFull.Get());
  } else if (code == ReturnCode::InvalidOperation) {
    ShowTip(Lang::Team::TeamIsFighting.Get());
  } else {
    ShowTip(Lang::Team::ConnectionLost.Get());
  }
}

// ----- Members -----

void TeamRoom::OnPlayerEnterRoom(const RoomNet::Player& player) {
  ShowTip(Lang::Team::MemberJoined, player.baseProps.nickName);
}

void TeamRoom::OnPlayerLeftRoom(const RoomNet::Player& player, LeftRoomReason) {
  if (player.isLocal) return LeaveTeam(Lang::Team::RemovedFromTeam);
  ShowTip(Lang::Team::MemberLeft, player.baseProps.nickName);
}

void TeamRoom::OnLeftRoom() {
  LeaveTeam(Format(Lang::Team::MemberLeft.Get(), Plain(RoomClient::Instance().LocalPlayer().baseProps.nickName)));
}
void TeamRoom::OnDismissRoom() { LeaveTeam(Lang::Team::RemovedFromTeam); }

void TeamRoom::LeaveTeam(const std::string& tip) {
  RoomClient::Instance().Disconnect();
  OwnChats().RemoveTeamChatData();
  ShowTip(tip);
}

void TeamRoom::OnDisconnected(RoomNet::DisconnectReason reason) {
  EndEntry();
  OwnChats().RemoveTeamChatData();
  // The steps of a battle try to get the line back, and tell of it.
  const Battle* battle = BattleManager::Instance().battle();
  const bool isFighting = battle && battle->setup.isTeam && !battle->IsOver();
  if (reason == RoomNet::DisconnectReason::ConnectTimeout && !isFighting) ShowTip(Lang::Team::ConnectionLost.Get());
}

// ----- The goal -----

void TeamRoom::SetGoal(TeamGoalData goal) {
  RoomClient& rooms = RoomClient::Instance();
  const RoomNet::RoomBaseProps baseProps{.name = Format(Lang::Team::DefaultName.Get(), User().playerInfo.name),
                                         .maxPlayerNum = std::uint8_t(goal.mostPlayers),
                                         .content = Lang::Team::DefaultContent,
                                         .roomGoal = GoalTypeOf(goal.trialType),
                                         .visible = RoomVisibleType::Public};
  if (!rooms.InRoom()) return FoundRoom(baseProps, std::move(goal));
  if (!rooms.IsMaster()) return ShowTip(Lang::Team::MasterOnly.Get());
  if (HasTooMany(goal)) return;
  rooms.SetRoomBaseProps(baseProps);
  RoomNet::Properties properties = GoalProperties(goal);
  // This one tells the others to open their screen; its value never changes.
  properties[RoomKeys::kShowPlayerTeamView] = rooms.CurrentRoom()->properties.Number(RoomKeys::kShowPlayerTeamView);
  rooms.SetRoomProperties(properties);
  goalData = std::move(goal);
  OpenScreen(ViewType::TeamPlayerView);
}

bool TeamRoom::HasTooMany(const TeamGoalData& goal) {
  if (int(RoomClient::Instance().CurrentRoom()->players.size()) <= goal.mostPlayers) return false;
  ShowTip(Format(Lang::Team::TooManyMembers.Get(), goal.mostPlayers));
  return true;
}

bool TeamRoom::LeadsOthers() const {
  const RoomClient& rooms = RoomClient::Instance();
  return rooms.IsMaster() && rooms.CurrentRoom()->players.size() > 1;
}

void TeamRoom::CheckFight(const TeamGoalData& goal, std::string mapName) {
  if (HasTooMany(goal)) return;
  checked_ = {.trialType = goal.trialType,
              .trialTplId = goal.groupId,
              .battleId = goal.mapId,
              .battleType = goal.battleType,
              .trialGradeId = goal.grade,
              .mapName = std::move(mapName),
              .randFactor = BattleManager::Instance().NewSeed(),
              .gradeGroup = goal.gradeGroup,
              .extData = goal.extData};
  CheckFightRequest request;
  request.set_type(std::int32_t(goal.trialType));
  for (const auto& [actor, player] : RoomClient::Instance().CurrentRoom()->players) {
    request.add_uidlist(player.baseProps.userId);
  }
  request.set_param(goal.trialType == TrialType::Beacon
                        ? WriteJson(CheckBeaconData{goal.groupId})
                        : WriteJson(CheckFightData{.subType = goal.gradeGroup, .index = goal.grade}));
  Send<::CheckFight>(std::move(request), &TeamRoom::OnChecked);
}

void TeamRoom::OnChecked(const CheckFightResponse& reply) {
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
                               ? std::pair(std::string(kEnterBattleData), RoomNet::Property(WriteJson(checked_)))
                               : std::pair(std::string(RoomKeys::kEnterBattleErrorMsg), RoomNet::Property(errors))});
}

void TeamRoom::FightAlone() {
  if (!goalData) return;
  if (goalData->trialType == TrialType::Beacon) {
    BeaconJsonData beacon;
    ReadJson(goalData->extData, beacon);
    BeaconFightRequest request;
    request.set_fightid(beacon.dataId);
    return Send<BeaconFight>(std::move(request), &TeamRoom::OnBeaconAllowedAlone);
  }
  Send<MainTrialFight>(EntryOf(goalData->trialType, goalData->gradeGroup, goalData->grade), &TeamRoom::OnAllowedAlone);
}

BattleData TeamRoom::LeaveForGoal() {
  BattleData battle = BattleOf(*goalData);
  RoomClient::Instance().LeaveRoom();
  return battle;
}

void TeamRoom::OnAllowedAlone(const MainTrialFightResponse& reply) {
  const bool isDaily = goalData->trialType == TrialType::Daily;
  StartTrial(LeaveForGoal(), isDaily ? ViewType::DailyInfoView : ViewType::PropTrialInfoView, reply);
}

void TeamRoom::OnBeaconAllowedAlone() {
  const std::string beacon = goalData->extData;
  BattleData battle = LeaveForGoal();
  battle.spaceTowerTestData = FeaturesOf(beacon);
  StartTrial(std::move(battle), ViewType::BeaconInfoView);
}

// ----- The battle -----

void TeamRoom::OnRoomPropertiesUpdate(const RoomNet::Properties& changes) {
  using namespace RoomNet::RoomPropConfig;
  const std::string error = changes.Text(kEnterBattleErrorMsg);
  if (!error.empty()) ShowTip(Plain(error));
  if (std::string battle = changes.Text(kEnterBattleData); !battle.empty()) {
    battle_ = std::move(battle);
    inBattleState_ = false;
  }
  if (changes.contains(kPauseBattleMsg)) {
    Tell(MsgType::NetworkMsg::kNetBattlePauseStateMsg, changes.Number(kPauseBattleMsg) == 1);
  }
  if (changes.contains(kBackToHomeMsg)) Tell(MsgType::NetworkMsg::kNetBattleBackHomeMsg);
  if (changes.contains(kShowBattleResultMsg)) Tell(MsgType::NetworkMsg::kNetBattleShowResultMsg);
}

// Everybody builds the same battle from the same properties, so they count as they are now: events come to all in one
// order, but the game server answers each member at another time. Whoever calls it off when it has begun comes, too, or
// the others would wait.
void TeamRoom::OnEnterGame() {
  const RoomNet::Room& room = *RoomClient::Instance().CurrentRoom();
  EnterBattleData enter;
  if (inBattleState_ || battle_.empty()) return;
  if (!ReadJson(battle_, enter) || !GetConfigDic<MapData>().Find(enter.battleId)) {
    return Log::Error("the team's battle can't be read: {0}", battle_);
  }
  BattleSetup& setup = nextBattle_.emplace();
  setup.isTeam = true;
  setup.data.battleId = enter.battleId;
  setup.data.battleMapId = enter.battleMapId;
  setup.data.battleType = enter.battleType;
  setup.data.randFactor = enter.randFactor;
  setup.data.trialType = int(enter.trialType);
  setup.data.trialTplId = enter.trialTplId;
  setup.data.trialGradeId = enter.trialGradeId;
  if (enter.battleType == BattleType::BT_RAND_BEACON) setup.data.spaceTowerTestData = FeaturesOf(enter.extData);
  for (const auto& [actor, member] : room.players) {
    const auto info = ReadPlayerNetInfo(member.properties.Text(Keys::kPlayerInfoData), member.baseProps.userId);
    if (!info) {
      Log::Error("{0} can't fight: the snapshot is damaged", member.baseProps.nickName);
      continue;
    }
    setup.data.curPlayers.push_back(BattlePlayerOf(*info));
    setup.data.curPlayers.back().netId = actor;
  }
  inBattleState_ = true;
  PayEntry(enter);
}

void TeamRoom::PayEntry(const EnterBattleData& battle) {
  if (battle.battleType == BattleType::BT_RAND_BEACON) {
    BeaconTeamFightRequest request;
    request.set_extdata(battle.extData);
    SendHearingRefusals<BeaconTeamFight>(std::move(request), &TeamRoom::OnEntryPaid<BeaconTeamFightResponse>);
  } else {
    SendHearingRefusals<MainTrialFight>(EntryOf(battle.trialType, battle.gradeGroup, battle.trialGradeId),
                                        &TeamRoom::OnEntryPaid<MainTrialFightResponse>);
  }
}

// Whoever can't pay goes, or the others would wait.
template <class Reply>
void TeamRoom::OnEntryPaid(const Reply& reply) {
  if (ProtocolManager::Instance().ProcessResultCode(reply.result())) return StartBattle();
  nextBattle_.reset();
  inBattleState_ = false;
  RoomClient::Instance().LeaveRoom();
}

void TeamRoom::StartBattle() {
  if (!nextBattle_) return;
  BattleSetup setup = std::move(*std::exchange(nextBattle_, std::nullopt));
  BattleManager& battles = BattleManager::Instance();
  if (setup.data.battleType == BattleType::BT_RAND_BEACON) battles.battleReturnType = ViewType::BeaconInfoView;
  battles.StartBattle(std::move(setup));
}

std::unique_ptr<StepSource> TeamRoom::MakeSteps(const Battle& battle) {
  auto steps = std::make_unique<RoomSteps>(battle, RoomClient::Instance());
  steps->onReconnecting = [](bool isReconnecting) { Tell(MsgType::NetworkMsg::kNetBattleSignMsg, isReconnecting); };
  steps->onOffline = [] { ShowTip(Lang::Team::FightOnAlone.Get()); };
  steps->onRejoinRefused = [end = Bind<&RoomSteps::End>(steps.get())] {
    ScreenManager::Instance().ShowConfirm(Lang::Team::BattleIsOver.Get(), end, true);
  };
  return steps;
}
