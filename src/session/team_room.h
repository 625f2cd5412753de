#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/singleton.h"
#include "config/enums/trialtype.h"
#include "net/messages/room.pb.h"
#include "net/messages/session.pb.h"
#include "net/messages/social.pb.h"
#include "net/protocol/requester.h"
#include "net/room/room_client.h"
#include "session/team_battle.h"
#include "session/team_goal.h"

struct RoomAddress {
  std::string ip;
  std::uint16_t port = 0;
};

// The player's team: how it finds together, and who comes and goes. What it is for is its goal; the battle that its
// master begins has a class of its own, too.
//
//   TeamRoom::Instance().FoundRoom({.name = name, .maxPlayerNum = 4, .visible = RoomVisibleType::Public});
//   TeamRoom::Instance().JoinRoom({found.ip(), port}, found.roomid(), false);
class TeamRoom final : public OwnedSingleton<TeamRoom>, public Requester, public Owner, private RoomListener {
 public:
  TeamRoom();
  ~TeamRoom() override;

  // The screen is locked until the room server answers or the line fails. With a goal the team's screen opens.
  void FoundRoom(RoomNet::RoomBaseProps baseProps, std::optional<TeamGoalData> goal = {});
  void CreateRoom(const RoomAddress& address, RoomNet::RoomBaseProps baseProps, RoomNet::Properties properties,
                  std::optional<TeamGoalData> goal = {});
  void JoinRoom(const RoomAddress& address, std::uint64_t roomId, bool showsTeam);
  // Where another player says that the room is. Friends are followed to any room server, others only to those that the
  // game server names.
  void JoinInvited(const RoomAddress& address, std::uint64_t roomId, bool showsTeam, std::uint64_t inviter);

  std::vector<std::string> roomServers;  // that are known to be; the game server names more

  TeamGoal goal;
  std::function<std::string()> heroPosition = [] { return std::string(); };  // in the hall, as others place it

  // The player as the other members build it; written again when gear has changed.
  static RoomNet::Property OwnSnapshot();
  static RoomNet::PlayerBaseProps OwnBaseProps();

 private:
  void OnRoomGranted(const Messages::CreateRoomResponse& reply);
  void OnFriends(const Messages::GetAllFriendResponse& reply);
  void OnRoomServer(const Messages::CreateRoomResponse& reply);
  bool IsKnown(const std::string& host) const;
  void Enter(const RoomAddress& address, std::function<void()> whenConnected);
  void EndEntry();  // the room has answered, or there is no way to it
  void PrepareProperties();
  void LeaveTeam(const std::string& tip);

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

  RoomNet::RoomBaseProps newRoom_;  // that the game server was asked for
  std::optional<TeamGoalData> newGoal_;
  struct Invitation {
    RoomAddress address;
    std::uint64_t roomId = 0;
    bool showsTeam = false;
    std::uint64_t inviter = 0;
  } invitation_;  // whose server isn't known yet
  std::function<void()> whenConnected_;
  bool isEntering_ = false;  // and the screen is locked for it
  bool showsTeam_ = false;
  TeamBattle battle_;
};
