#include "session/team_room.h"

#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "config/texts/chat.h"
#include "config/texts/team.h"
#include "core/common/open_screen.h"
#include "core/common/screens/teamplayerview.h"
#include "core/screen_manager.h"
#include "engine/ui/widgets.h"
#include "net/commands/room.h"
#include "net/commands/session.h"
#include "net/commands/social.h"
#include "net/protocol/protocol_manager.h"
#include "player/chat_manager.h"
#include "player/hero_build.h"
#include "player/player_net_info.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"

namespace Keys = RoomNet::RoomPlayerPropConfig;

namespace {
void ShowTip(std::string_view text) { ScreenManager::Instance().ShowTip(text); }
void ShowTip(LangText text, const std::string& name) { ShowTip(Format(text.Get(), Plain(name))); }

}  // namespace

TeamRoom::TeamRoom() {
  RoomClient::Instance().reportPing = [this](std::int64_t average) {
    BattleServerPingTimeRequest request;
    request.set_maxpingtime(float(average));
    Send<BattleServerPingTime>(std::move(request), false);
  };
}

TeamRoom::~TeamRoom() { RoomClient::Instance().reportPing = {}; }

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
  this->goal.data = std::move(goal);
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

void TeamRoom::JoinInvited(const RoomAddress& address, std::uint64_t roomId, bool showsTeam, std::uint64_t inviter) {
  if (IsKnown(address.ip)) return JoinRoom(address, roomId, showsTeam);
  invitation_ = {address, roomId, showsTeam, inviter};
  Send<GetAllFriend>({}, &TeamRoom::OnFriends);
}

void TeamRoom::OnFriends(const GetAllFriendResponse& reply) {
  const auto& [address, roomId, showsTeam, inviter] = invitation_;
  const bool isFriend = std::ranges::find(reply.userlist(), inviter, &Messages::UserInfo::id) != reply.userlist().end();
  if (isFriend) return JoinRoom(address, roomId, showsTeam);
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
  if (goal.data) OpenScreen(Screens::TeamPlayerView());
}

void TeamRoom::OnCreateRoomFailed(ReturnCode, const std::string&) {
  EndEntry();
  ShowTip(Lang::Team::CreateFailed.Get());
}

void TeamRoom::OnJoinedRoom() {
  EndEntry();
  goal.data.reset();
  ShowTip(Lang::Team::MemberJoined, RoomClient::Instance().LocalPlayer().baseProps.nickName);
  if (std::exchange(showsTeam_, false)) OpenScreen(Screens::TeamPlayerView());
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
  if (reason == RoomNet::DisconnectReason::ClientDisconnect) OwnChats().RemoveTeamChatData();  // else he may be back
  // The steps of a battle tell of it.
  const Battle* battle = BattleManager::Instance().battle();
  const bool isFighting = battle && battle->setup.isTeam && !battle->IsOver();
  if (reason == RoomNet::DisconnectReason::ConnectTimeout && !isFighting) ShowTip(Lang::Team::ConnectionLost.Get());
}
