#include <algorithm>

#include "base/text.h"
#include "config/arguments.h"
#include "config/texts/team.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "session/team_room.h"
#include "ui/social/chat.h"
#include "ui/social/team.h"

// The room of a team that has a goal, and the moment before its fight.

namespace RoomKeys = RoomNet::RoomPropConfig;
namespace PlayerKeys = RoomNet::RoomPlayerPropConfig;

// What a room of any kind shows: what it is for, who is there and who is missing, and what they write. Its master
// begins the fight; the goal is that of the TeamRoom.
class TeamPlayerView final : public View {
 public:
  Text title{*this, "title", Lang::Team::RoomTitle};
  Button back{*this, "back", &TeamPlayerView::OnClickBackBtn};
  PlainText goal{*this, "goal"};
  Text name{*this, "name"};
  Text notice{*this, "notice"};
  Text roomId{*this, "roomId"};
  Text capacity{*this, "capacity"};
  TeamPlaces members{*this, "members"};
  PanelOf<TeamChatPanel> chat{*this, "chat"};
  Toggle isPublic{*this, "isPublic", Lang::Team::PublicTeam, &TeamPlayerView::OnVisibility};
  Button match{*this, "match", Lang::Team::MatchPlayers, &TeamPlayerView::OnClickMatchBtn};
  Button start{*this, "start", Lang::Team::StartFight, &TeamPlayerView::OnClickStartFightBtn};
  OnRoom changed{*this, &TeamPlayerView::OnRoomChanged};

  void Renew() override;

 private:
  void OnRoomChanged() { RoomClient::Instance().InRoom() ? RenewSoon() : HideView(); }
  void OnClickBackBtn();
  void OnClickMatchBtn() { ScreenManager::Instance().ShowTip(Lang::Team::MatchClosed.Get()); }
  void OnVisibility(bool isOn);
  void OnClickStartFightBtn();
};
REGISTER_VIEW(TeamPlayerView);

void TeamPlayerView::Renew() {
  const RoomClient& rooms = RoomClient::Instance();
  if (!rooms.InRoom()) return;
  const RoomNet::Room& room = *rooms.CurrentRoom();
  const auto& teamGoal = TeamRoom::Instance().goal.data;
  const bool canStart = rooms.IsMaster() && teamGoal;
  const bool isBeacon = canStart && teamGoal->trialType == TrialType::Beacon;
  goal.Set(room.properties.Text(RoomKeys::kLevelNameMsg));
  name.Set(Format(Lang::Team::RoomName.Get(), Plain(room.baseProps.name)));
  notice.Set(Format(Lang::Team::RoomNotice.Get(), Plain(room.baseProps.content)));
  roomId.Set(Format(Lang::Team::RoomId.Get(), room.roomId));
  capacity.Set(Format(Lang::Team::RoomCapacity.Get(), int(room.baseProps.maxPlayerNum)));
  start.Show(canStart);
  isPublic.Show(isBeacon);
  isPublic->SetOnQuietly(room.baseProps.visible == RoomVisibleType::Public);
  match.Show(!isBeacon);
  members.RenewRoom();
}

void TeamPlayerView::OnClickBackBtn() {
  const RoomClient& rooms = RoomClient::Instance();
  // Whoever became the master has no goal yet, and looks for one with the team.
  const bool lacksGoal = rooms.IsMaster() && !TeamRoom::Instance().goal.data;
  if (!rooms.InRoom() || lacksGoal) return HideView();
  ScreenManager::Instance().ShowDialog(
      (rooms.IsMaster() ? Lang::Team::MasterLeaveQuestion : Lang::Team::MemberLeaveQuestion).Get(), [] {
        if (RoomClient::Instance().InRoom()) RoomClient::Instance().LeaveRoom();
      });
}

void TeamPlayerView::OnVisibility(bool isOn) {
  RoomClient& rooms = RoomClient::Instance();
  if (!rooms.IsMaster()) return;
  RoomNet::RoomBaseProps props = rooms.CurrentRoom()->baseProps;
  props.visible = isOn ? RoomVisibleType::Public : RoomVisibleType::Private;
  rooms.SetRoomBaseProps(props);
}

void TeamPlayerView::OnClickStartFightBtn() {
  TeamGoal& teamGoal = TeamRoom::Instance().goal;
  const RoomClient& rooms = RoomClient::Instance();
  if (!rooms.IsMaster() || !teamGoal.data) return;
  if (!teamGoal.LeadsOthers()) return teamGoal.FightAlone();
  teamGoal.CheckFight(*teamGoal.data, rooms.CurrentRoom()->properties.Text(RoomKeys::kLevelNameMsg));
}

// ---------------------------------------------------------------------------------------------------------------------

class TeamReadyPlayerItem final : public UiPart {
 public:
  static constexpr Vec2f kSize{176, 216};
  static constexpr bool kHasCard = false;

  HeadIcon head{*this, "head"};
  Picture ready{*this, "ready", "Ui|tick"};
  Picture waiting{*this, "waiting", "Ui|hourglass"};
  PlainText name{*this, "name"};

  void InitItem(const RoomNet::Player& player, bool isReady) {
    head.Set(ToUserInfo(player.baseProps));
    head.GetObject().GetOrAdd<CanvasGroup>().alpha = isReady ? 1 : 0.45f;
    ready.Show(isReady);
    waiting.Show(!isReady);
    name.Set(player.baseProps.nickName);
  }
};
REGISTER_COMPONENT(TeamReadyPlayerItem);

// All members say whether they are ready, those who want to fight within some seconds. The master's client begins when
// everybody else is; whoever comes or goes ends the question.
class TeamReadyInfoView final : public View, private RoomListener {
 public:
  Text title{*this, "title", Lang::Team::ReadyTitle};
  Button back{*this, "back", &TeamReadyInfoView::CallOff};
  Text goal{*this, "goal"};
  Text count{*this, "count"};
  Text time{*this, "time"};
  GridList<TeamReadyPlayerItem> members{*this, "members", TeamReadyPlayerItem::kSize};
  Button ready{*this, "ready", Lang::Team::Ready, &TeamReadyInfoView::OnClickReadyBtn};
  Button notReady{*this, "notReady", Lang::Team::CancelReady, &TeamReadyInfoView::OnClickCancelReadyBtn};
  Button cancel{*this, "cancel", Lang::Team::CancelFight, &TeamReadyInfoView::CallOff};
  Every second{*this, 1, &TeamReadyInfoView::UpdateCountDownTime};

  TeamReadyInfoView() { members.centred = true; }
  void BeginShow(const Args& args) override;
  void Renew() override;
  void HideView() override;

 private:
  static bool IsReady(const RoomNet::Player& player) {
    const bool isMaster = player.actorNumber == RoomClient::Instance().CurrentRoom()->masterId;
    return player.isOnline && (isMaster || player.properties.Flag(PlayerKeys::kIsLobbyReady));
  }
  bool IsAsking() const { return GetObject().Active() && RoomClient::Instance().InRoom(); }
  void UpdateCountDownTime();
  void OnClickReadyBtn();
  void OnClickCancelReadyBtn() { RoomClient::Instance().SetOwnProperties({{PlayerKeys::kIsLobbyReady, false}}); }
  void CallOff();
  void Close() {
    if (GetObject().Active()) HideView();
  }

  void OnPlayerPropertiesUpdate(const RoomNet::Player& player, const RoomNet::Properties& changes) override;
  void OnRoomPropertiesUpdate(const RoomNet::Properties& changes) override {
    if (changes.contains(RoomKeys::kEnterBattleData) && changes.Text(RoomKeys::kEnterBattleData).empty()) Close();
  }
  void OnPlayerEnterRoom(const RoomNet::Player&) override { Close(); }
  void OnPlayerLeftRoom(const RoomNet::Player&, LeftRoomReason) override { Close(); }
  void OnLeftRoom() override { Close(); }
  void OnDismissRoom() override { Close(); }
  void OnDisconnected(RoomNet::DisconnectReason) override { Close(); }

  int time_ = 0;  // seconds
  bool hasEntered_ = false;
};
REGISTER_VIEW(TeamReadyInfoView);

void TeamReadyInfoView::BeginShow(const Args&) {
  hasEntered_ = false;
  time_ = Int(Arg(TeamArg::kReadyTime));
  time.Set(Format(Lang::Team::ReadyCountdown.Get(), time_));
  RoomClient& rooms = RoomClient::Instance();
  if (!rooms.InRoom()) return;
  EnterBattleData battle;
  ReadJson(rooms.CurrentRoom()->properties.Text(RoomKeys::kEnterBattleData), battle);
  goal.Set(Format(Lang::Team::ReadyGoal.Get(), Plain(battle.mapName)));
  rooms.SetOwnProperties({{PlayerKeys::kPlayerInfoData, TeamRoom::OwnSnapshot()}});  // gear may have changed
}

// The next question is a new one: nobody is ready for it yet.
void TeamReadyInfoView::HideView() {
  RoomClient& rooms = RoomClient::Instance();
  if (rooms.InRoom() && rooms.LocalPlayer().properties.Flag(PlayerKeys::kIsLobbyReady)) OnClickCancelReadyBtn();
  View::HideView();
}

void TeamReadyInfoView::Renew() {
  const RoomClient& rooms = RoomClient::Instance();
  if (!rooms.InRoom()) return;
  const std::vector<RoomNet::Player> players = TeamMembers();
  const bool isReady = IsReady(rooms.LocalPlayer());
  ready.Show(!isReady);
  notReady.Show(isReady && !rooms.IsMaster());
  cancel.Show(rooms.IsMaster());
  count.Set(Format(Lang::Team::ReadyCount.Get(), std::ranges::count_if(players, &IsReady), players.size()));
  members.Renew(int(players.size()), [players](TeamReadyPlayerItem& item, int i) {
    const RoomNet::Player& player = players[i];
    item.InitItem(player, IsReady(player));
  });
}

void TeamReadyInfoView::OnPlayerPropertiesUpdate(const RoomNet::Player&, const RoomNet::Properties& changes) {
  if (!IsAsking() || !changes.contains(PlayerKeys::kIsLobbyReady)) return;
  RenewSoon();
  RoomClient& rooms = RoomClient::Instance();
  if (hasEntered_ || !rooms.IsMaster() || !std::ranges::all_of(TeamMembers(), &IsReady)) return;
  hasEntered_ = true;
  rooms.EnterGame();
}

void TeamReadyInfoView::OnClickReadyBtn() {
  RoomClient::Instance().SetOwnProperties(
      {{PlayerKeys::kPlayerInfoData, TeamRoom::OwnSnapshot()}, {PlayerKeys::kIsLobbyReady, true}});
}

void TeamReadyInfoView::CallOff() {
  if (!RoomClient::Instance().InRoom()) return HideView();
  RoomClient::Instance().SetRoomProperties({{RoomKeys::kEnterBattleData, std::string()}});
}

void TeamReadyInfoView::UpdateCountDownTime() {
  if (hasEntered_) return;  // the battle is on its way
  if (--time_ >= 0) return time.Set(Format(Lang::Team::ReadyCountdown.Get(), time_));
  if (RoomClient::Instance().IsMaster()) return CallOff();
  HideView();
}
