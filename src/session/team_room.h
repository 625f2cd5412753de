#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/json.h"
#include "base/singleton.h"
#include "battle/setup.h"
#include "config/enums/trialtype.h"
#include "net/commands/room.h"
#include "net/commands/session.h"
#include "net/commands/trial.h"
#include "net/messages/room.pb.h"
#include "net/messages/session.pb.h"
#include "net/messages/trial.pb.h"
#include "net/protocol/requester.h"
#include "net/room/room_client.h"

class Battle;
class StepSource;

// The battle that a team enters: the master writes it into the room's properties when all are fit to fight.
struct EnterBattleData {
  TrialType trialType{};
  std::int32_t index = 0;
  std::int32_t trialTplId = 0;  // group of the goal, or the beacon's template
  std::int32_t battleId = 0;
  std::int32_t battleMapId = 0;
  BattleType battleType{};
  std::int32_t trialGradeId = 0;
  std::string mapName;  // as the players read it
  std::int32_t randFactor = 0;
  std::int32_t gradeGroup = 0;
  std::string extData;  // JSON of BeaconJsonData
};
JSON_FIELDS(EnterBattleData, trialType, index, trialTplId, battleId, battleMapId, battleType, trialGradeId, mapName,
            randFactor, gradeGroup, extData)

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

struct RoomAddress {
  std::string ip;
  std::uint16_t port = 0;
};

// The player's team: how it finds together, who comes and goes, and the way into the battle that its master begins.
//
//   TeamRoom::Instance().FoundRoom({.name = name, .maxPlayerNum = 4, .visible = RoomVisibleType::Public});
//   TeamRoom::Instance().JoinRoom({found.ip(), port}, found.roomid(), false);
//
// The screen of a stage that a team can fight has two buttons. One sets it as the team's goal, in a new room where
// there is none, and the room's screen opens for all members. The other fights at once, with the team that the player
// leads:
//
//   TeamRoom::Instance().SetGoal(goal);
//   if (TeamRoom::Instance().LeadsOthers()) return TeamRoom::Instance().CheckFight(goal, "Quarry - Hard");
class TeamRoom final : public OwnedSingleton<TeamRoom>, public Requester, public Owner, private RoomListener {
 public:
  TeamRoom();
  ~TeamRoom() override;

  // The screen is locked until the room server answers or the line fails. With a goal the team's screen opens.
  void FoundRoom(RoomNet::RoomBaseProps baseProps, std::optional<TeamGoalData> goal = {});
  void CreateRoom(const RoomAddress& address, RoomNet::RoomBaseProps baseProps, RoomNet::Properties properties,
                  std::optional<TeamGoalData> goal = {});
  void JoinRoom(const RoomAddress& address, std::uint64_t roomId, bool showsTeam);
  // Where another player says that the room is. The client only goes where the game server has rooms.
  void JoinInvited(const RoomAddress& address, std::uint64_t roomId, bool showsTeam);

  std::vector<std::string> roomServers;  // that are known to be; the game server names more

  // ----- The master's
  void SetGoal(TeamGoalData goal);
  bool LeadsOthers() const;
  // The game server says whether all may fight. Then they are asked whether they are ready, else they hear why not.
  void CheckFight(const TeamGoalData& goal, std::string mapName);
  void FightAlone();  // for the goal, and leaves the room

  std::optional<TeamGoalData> goalData;                                      // of the room; only its master has one
  std::function<std::string()> heroPosition = [] { return std::string(); };  // in the hall, as others place it

  // The player as the other members build it; written again when gear has changed.
  static RoomNet::Property OwnSnapshot();
  static RoomNet::PlayerBaseProps OwnBaseProps();

 private:
  void OnRoomGranted(const CreateRoomResponse& reply);
  void OnRoomServer(const CreateRoomResponse& reply);
  bool IsKnown(const std::string& host) const;
  void Enter(const RoomAddress& address, std::function<void()> whenConnected);
  void EndEntry();  // the room has answered, or there is no way to it
  void PrepareProperties();
  void LeaveTeam(const std::string& tip);
  void OnChecked(const CheckFightResponse& reply);
  void OnAllowedAlone(const MainTrialFightResponse& reply);
  void OnBeaconAllowedAlone();
  BattleData LeaveForGoal();
  static bool HasTooMany(const TeamGoalData& goal);  // for it, and says so
  void PayEntry(const EnterBattleData& battle);
  template <class Reply>
  void OnEntryPaid(const Reply& reply);
  void StartBattle();
  std::unique_ptr<StepSource> MakeSteps(const Battle& battle);

  void OnConnected() override;
  void OnDisconnected(RoomNet::DisconnectReason reason) override;
  void OnCreatedRoom() override;
  void OnCreateRoomFailed(ReturnCode code, const std::string& message) override;
  void OnJoinedRoom() override;
  void OnJoinRoomFailed(ReturnCode code, const std::string& message) override;
  void OnPlayerEnterRoom(const RoomNet::Player& player) override;
  void OnPlayerLeftRoom(const RoomNet::Player& player, LeftRoomReason reason) override;
  void OnLeftRoom() override;
  void OnDismissRoom() override;
  void OnEnterGame() override;
  void OnRoomPropertiesUpdate(const RoomNet::Properties& changes) override;

  RoomNet::RoomBaseProps newRoom_;  // that the game server was asked for
  std::optional<TeamGoalData> newGoal_;
  EnterBattleData checked_;  // the battle, if all may fight
  struct Invitation {
    RoomAddress address;
    std::uint64_t roomId = 0;
    bool showsTeam = false;
  } invitation_;  // whose server isn't known yet
  std::function<void()> whenConnected_;
  bool isEntering_ = false;  // and the screen is locked for it
  bool showsTeam_ = false;
  std::string battle_;                     // JSON of EnterBattleData: the last that the master named
  bool inBattleState_ = false;             // the entry to the room's battle was asked for
  std::optional<BattleSetup> nextBattle_;  // as the room was when its master began
};
