#include <vector>

#include "base/text.h"
#include "config/arguments.h"
#include "config/texts/chat.h"
#include "config/texts/login.h"
#include "config/texts/team.h"
#include "core/common/screens/teamcreateview.h"
#include "core/common/screens/teaminfoview.h"
#include "core/common/screens/teaminviteview.h"
#include "core/common/screens/teamsearchview.h"
#include "core/common/text_checks.h"
#include "core/screen_manager.h"
#include "net/commands/room.h"
#include "net/messages/records.pb.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "session/team_room.h"
#include "ui/parts/player_row.h"
#include "ui/social/team.h"

// The ways into a team: a new one, the search for one, and the room of the one that the player is in.

namespace {
void Tip(std::string_view text) { ScreenManager::Instance().ShowTip(text); }
}  // namespace

class TeamView final : public View {
 public:
  Text title{*this, "title", Lang::Team::TeamTitle};
  Button back{*this, "back", &TeamView::HideView};

  Picture glow{*this, "glow", "Ui|glow"};
  Picture emblem{*this, "emblem", "Ui|team"};
  Button search{*this, "search", Lang::Team::SearchTeam, &TeamView::OnClickSearchBtn};
  Button create{*this, "create", Lang::Team::CreateTeam, &TeamView::OnClickCreateBtn};

  PlainText roomName{*this, "roomName"};
  TeamPlaces members{*this, "members"};
  Button leave{*this, "leave", Lang::Team::LeaveTeam, &TeamView::OnClickLeaveBtn};
  Button invite{*this, "invite", Lang::Team::InviteFriends, &TeamView::OnClickInviteBtn};
  OnRoom changed{*this};

  void Renew() override {
    const RoomClient& rooms = RoomClient::Instance();
    const bool isIn = rooms.InRoom();
    for (Widget* widget : std::initializer_list<Widget*>{&glow, &emblem, &search, &create}) widget->Show(!isIn);
    for (Widget* widget : std::initializer_list<Widget*>{&roomName, &leave}) widget->Show(isIn);
    members.Widget::Show(isIn);
    invite.Show(rooms.IsMaster());
    if (!isIn) return;
    roomName.Set(rooms.CurrentRoom()->baseProps.name);
    leave.SetText((rooms.IsMaster() ? Lang::Team::DissolveTeam : Lang::Team::LeaveTeam).Get());
    leave.GetObject().area.position.x =
        rooms.IsMaster() ? search.GetObject().area.position.x : 0;  // alone in the middle
    members.RenewRoom();
  }

 private:
  void OnClickSearchBtn() { OpenScreen(Screens::TeamSearchView()); }
  void OnClickCreateBtn() { OpenScreen(Screens::TeamCreateView()); }
  void OnClickInviteBtn() { OpenScreen(Screens::TeamInviteView()); }
  void OnClickLeaveBtn() { RoomClient::Instance().LeaveRoom(); }
};
REGISTER_VIEW(TeamView);

// ---------------------------------------------------------------------------------------------------------------------

class TeamCreateView final : public View {
 public:
  Text title{*this, "title", Lang::Team::CreateTeam};
  Button back{*this, "back", &TeamCreateView::HideView};
  Text nameLabel{*this, "nameLabel", Lang::Team::TeamName};
  TextField name{*this, "name", Lang::Team::NamePlaceholder};
  Text contentLabel{*this, "contentLabel", Lang::Team::TeamContent};
  Text contentLength{*this, "contentLength"};
  TextField content{*this, "content", Lang::Team::ContentPlaceholder};
  Button cancel{*this, "cancel", Lang::Team::CancelCreate, &TeamCreateView::HideView};
  Button create{*this, "create", Lang::Team::ConfirmCreate, &TeamCreateView::OnClickCreateBtn};
  OnRoom entered{*this, &TeamCreateView::OnEntered};

  void OnCreate() override {
    View::OnCreate();
    content->onChange = [this](const std::string&) { ShowLength(); };
  }
  void BeginShow(const Args&) override {
    name->SetValue(Format(Lang::Team::DefaultName.Get(), User().playerInfo.name));
    content->SetValue({});
    ShowLength();
  }

 private:
  void ShowLength() {
    const int width = TextWidth(content->Value()), most = Int(Arg(TeamArg::kMaxInfoWidth));
    contentLength.Set(
        Format((width <= most ? Lang::Team::ContentLength : Lang::Team::ContentLengthOver).Get(), width, most));
  }
  void OnEntered() {
    if (RoomClient::Instance().InRoom()) HideView();
  }
  void OnClickCreateBtn();
};
REGISTER_VIEW(TeamCreateView);

void TeamCreateView::OnClickCreateBtn() {
  std::string checked = name->Value();
  if (Trim(checked).empty()) return Tip(Lang::Team::NameEmpty.Get());
  if (TextWidth(checked) > Int(Arg(TeamArg::kMaxNameWidth))) return Tip(Lang::Team::NameTooLong.Get());
  if (!Utility::KoreaCheckStr(checked, SdkInterface::Instance().channelId()))
    return Tip(Lang::Login::NameCharacters.Get());
  if (TextWidth(content->Value()) > Int(Arg(TeamArg::kMaxInfoWidth))) return Tip(Lang::Team::ContentTooLong.Get());
  if (Utility::MaskForbiddenNames(checked)) {
    name->SetValue({});
    return Tip(Lang::Chat::BlockedWord.Get());
  }
  if (RoomClient::Instance().InRoom()) return Tip(Lang::Team::AlreadyInTeam.Get());
  TeamRoom::Instance().FoundRoom({.name = name->Value(),
                                  .maxPlayerNum = std::uint8_t(Int(Arg(TeamArg::kMaxPlayers))),
                                  .content = content->Value(),
                                  .visible = RoomVisibleType::Public});
}

// ---------------------------------------------------------------------------------------------------------------------

namespace {
UserInfo FirstOf(const Messages::RoomInfo& room) {
  return room.userinfolist().empty() ? UserInfo() : ToUserInfo(room.userinfolist(0));
}
}  // namespace

// Teams that have the text in their name.
class TeamSearchView final : public View {
 public:
  Text title{*this, "title", Lang::Team::SearchTeam};
  Button back{*this, "back", &TeamSearchView::HideView};
  TextField input{*this, "input", Lang::Team::SearchPlaceholder};
  Button search{*this, "search", " ", &TeamSearchView::OnClickSearchBtn};
  Picture searchIcon{*this, "search/icon", "Ui|search"};
  RowList<PlayerRow> list{*this, "teams", PlayerRow::kHeight};

  void BeginShow(const Args&) override {
    input->SetValue({});
    teams_.clear();
    hasSearched_ = false;
  }
  void Renew() override {
    list.emptyText = hasSearched_ ? Lang::Team::SearchNothing : Lang::Team::SearchHint;
    list.Renew(int(teams_.size()), [this](PlayerRow& row, int i) {
      const Messages::RoomInfo& team = teams_[i];
      UserInfo leader = FirstOf(team);
      const std::string names = Plain(leader.name);
      leader.name = team.name();
      const auto look = [this, i](const UserInfo&) { Look(i); };
      row.Show(
          {.user = leader, .state = names, .first = {Lang::Team::LookAtTeam, [this, i] { Look(i); }}, .onClick = look});
    });
  }

 private:
  void OnClickSearchBtn() {
    if (Trim(input->Value()).empty()) return Tip(Lang::Team::SearchPlaceholder.Get());
    SearchRoomRequest request;
    request.set_name(input->Value());
    Send<SearchRoom>(std::move(request), &TeamSearchView::OnFound);
  }
  void OnFound(const SearchRoomResponse& reply) {
    teams_ = {reply.roominfolist().begin(), reply.roominfolist().end()};
    hasSearched_ = true;
    input->SetValue({});
    list->ShowStart();
  }
  void Look(int team) {
    const Messages::RoomInfo* entry = &teams_[team];
    OpenScreen(Screens::TeamInfoView{.team = entry});
  }

  std::vector<Messages::RoomInfo> teams_;
  bool hasSearched_ = false;  // since it was opened
};
REGISTER_VIEW(TeamSearchView);

// A team that was found.
class TeamInfoView final : public View {
 public:
  PlainText title{*this, "title"};
  Button back{*this, "back", &TeamInfoView::HideView};
  HeadIcon head{*this, "head"};
  PlainText leader{*this, "leader"};
  PlainText content{*this, "content"};
  Button join{*this, "join", Lang::Team::JoinTeam, &TeamInfoView::OnClickJoinBtn};
  OnRoom entered{*this, &TeamInfoView::OnEntered};

  void BeginShow(const Args& args) override {
    const Screens::TeamInfoView opened = args;
    team_ = *opened.team;
    title.Set(team_.name());
    content.Set(team_.content());
    head.Set(FirstOf(team_));
    leader.Set(FirstOf(team_).name);
  }

 private:
  void OnClickJoinBtn() {
    if (RoomClient::Instance().InRoom()) return Tip(Lang::Team::AlreadyInTeam.Get());
    TeamRoom::Instance().JoinRoom({team_.ip(), std::uint16_t(team_.port())}, team_.roomid(), false);
  }
  void OnEntered() {
    if (!RoomClient::Instance().InRoom()) return;
    HideView();
    CloseScreen(Screens::TeamSearchView());
  }

  Messages::RoomInfo team_;
};
REGISTER_VIEW(TeamInfoView);
