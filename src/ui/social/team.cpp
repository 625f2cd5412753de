#include "ui/social/team.h"

#include <algorithm>

#include "base/log.h"
#include "config/texts/chat.h"
#include "config/texts/team.h"
#include "core/common/screens/teaminvitepromptview.h"
#include "core/common/screens/teaminviteview.h"
#include "core/common/time_manager.h"
#include "core/screen_manager.h"
#include "net/commands/social.h"
#include "net/messages/social.pb.h"
#include "net/room/team_invite.h"
#include "player/chat_manager.h"
#include "player/rules/sort_orders.h"
#include "player/user_info_manager.h"
#include "session/team_room.h"
#include "ui/parts/player_row.h"

REGISTER_COMPONENT(TeamPlayerInfoItem);

UserInfo ToUserInfo(const RoomNet::PlayerBaseProps& player) {
  return {.id = player.userId,
          .name = player.nickName,
          .headPic = player.pic,
          .framePic = player.framePic,
          .guardianLevel = player.guardianLevel};
}

std::vector<RoomNet::Player> TeamMembers() {
  std::vector<RoomNet::Player> members;
  const RoomClient& rooms = RoomClient::Instance();
  if (!rooms.InRoom()) return members;
  for (const auto& [actor, player] : rooms.CurrentRoom()->players) members.push_back(player);
  const auto isMaster = [&](const RoomNet::Player& player) {
    return player.actorNumber == rooms.CurrentRoom()->masterId;
  };
  std::stable_partition(members.begin(), members.end(), isMaster);
  return members;
}

// ----- Places -----

void TeamPlayerInfoItem::InitItem(const RoomNet::Player* player) {
  const RoomClient& rooms = RoomClient::Instance();
  const bool isMaster = player && player->actorNumber == rooms.CurrentRoom()->masterId;
  for (Widget* widget : std::initializer_list<Widget*>{&head, &name, &level}) widget->Show(player);
  for (Widget* widget : std::initializer_list<Widget*>{&plus, &invite}) widget->Show(!player && rooms.IsMaster());
  crown.Show(isMaster);
  own.Show(player && player->isLocal);
  kick.Show(player && !player->isLocal && rooms.IsMaster());
  card.GetObject().Get<ImageWidget>()->sprite = GetApp().assets.LoadSprite(player && player->isLocal ? "Ui|cardChosen"
                                                                           : player                  ? "Ui|card"
                                                                                                     : "Ui|glass");
  actor_ = player ? player->actorNumber : 0;
  if (!player) return;
  user_ = ToUserInfo(player->baseProps);
  head.Set(user_);
  name.Set(user_.name);
  level.Set(Format("Lv.{0}", user_.guardianLevel));
}

void TeamPlayerInfoItem::Press() {
  if (actor_ != 0) return ShowPlayerInfo(user_);
  if (!RoomClient::Instance().IsMaster()) return ScreenManager::Instance().ShowTip(Lang::Team::MasterOnly.Get());
  OpenScreen(Screens::TeamInviteView());
}

void TeamPlaces::RenewRoom() {
  const std::vector<RoomNet::Player> members = TeamMembers();
  const RoomNet::Room* room = RoomClient::Instance().CurrentRoom();
  const std::size_t places = members.empty() ? 0 : std::max(members.size(), std::size_t(room->baseProps.maxPlayerNum));
  Renew(int(places), [members](TeamPlayerInfoItem& item, int i) {
    item.InitItem(std::size_t(i) < members.size() ? &members[i] : nullptr);
  });
}

// ----- Invitations -----

void SendTeamInvite(std::uint64_t user) {
  const RoomClient& rooms = RoomClient::Instance();
  if (!rooms.IsMaster()) return;
  const TeamInviteData invite{
      .ip = rooms.host(),
      .port = rooms.port(),
      .roomId = rooms.CurrentRoom()->roomId,
      .time = std::uint64_t(TimeManager::Instance().GetCurrentTime()),
      .type = rooms.CurrentRoom()->properties.contains(RoomNet::RoomPropConfig::kLevelNameMsg) ? 1 : 0};
  OwnChats().RequestSendChat(ChatChannel::Private, ChatType::TeamInvite, WriteJson(invite), std::to_string(user));
}

void AcceptTeamInvite(const ChatItemData& line) {
  const auto tip = [](std::string_view text) { ScreenManager::Instance().ShowTip(text); };
  if (!IsValidInvite(line)) return tip(Lang::Chat::InviteInvalid.Get());
  if (RoomClient::Instance().InRoom()) return tip(Lang::Chat::AlreadyInTeam.Get());
  TeamInviteData invite;
  ReadJson(line.content, invite);
  TeamRoom::Instance().JoinInvited({invite.ip, std::uint16_t(invite.port)}, invite.roomId, invite.type == 1,
                                   line.userInfo.id);
}

// Friends who could join the player's team, those first who are there.
class TeamInviteView final : public View {
 public:
  Text title{*this, "title", Lang::Team::InviteFriends};
  Button back{*this, "back", &TeamInviteView::HideView};
  RowList<PlayerRow> list{*this, "friends", PlayerRow::kHeight};
  OnRoom changed{*this};

  TeamInviteView() {
    showMode = ViewShowMode::WaitNetwork;
    list.emptyText = Lang::Team::NobodyToInvite;
  }
  void BeginShow(const Args&) override {
    friends_.clear();
    GetAllFriendRequest request;
    request.set_id(1);
    OpenWith<GetAllFriend>(std::move(request), &TeamInviteView::OnFriends);
  }
  void Renew() override {
    const std::vector<RoomNet::Player> members = TeamMembers();
    list.Renew(int(friends_.size()), [this, members](PlayerRow& row, int i) {
      const InviteUserInfo& entry = friends_[i];
      const bool isMember = std::ranges::any_of(
          members, [&](const RoomNet::Player& member) { return member.baseProps.userId == entry.userInfo.id; });
      PlayerRow::Action invite;
      if (!entry.hasInvite && !isMember) {
        invite = {Lang::Team::InviteSlot, [this, i] { Invite(friends_[i]); }};
      }
      row.Show({.user = entry.userInfo, .first = invite});
    });
  }

 private:
  struct InviteUserInfo {
    UserInfo userInfo;
    bool hasInvite = false;  // since the screen was opened
  };

  void OnFriends(const GetAllFriendResponse& reply) {
    std::vector<UserInfo> users;
    for (const Messages::UserInfo& record : reply.userlist()) users.push_back(::ToUserInfo(record));
    std::ranges::stable_sort(users, kFriendOrder);
    for (UserInfo& user : users) friends_.push_back({std::move(user)});
  }
  void Invite(InviteUserInfo& entry) {
    SendTeamInvite(entry.userInfo.id);
    entry.hasInvite = true;
    RenewSoon();
  }

  std::vector<InviteUserInfo> friends_;
};
REGISTER_VIEW(TeamInviteView);

// Somebody invites the player.
class TeamInvitePromptView final : public View {
 public:
  Text title{*this, "title", Lang::Team::InviteTitle};
  Button back{*this, "back", &TeamInvitePromptView::HideView};
  HeadIcon head{*this, "head"};
  Text line{*this, "line"};
  Button accept{*this, "accept", Lang::Team::AcceptInvite, &TeamInvitePromptView::OnClickAcceptBtn};

  void BeginShow(const Args& args) override {
    const Screens::TeamInvitePromptView opened = args;
    invite_ = *opened.invitation;
    head.Set(invite_.userInfo, &ShowPlayerInfo);
    line.Set(Format(Lang::Team::InviteLine.Get(), Plain(invite_.userInfo.name)));
  }

 private:
  void OnClickAcceptBtn() {
    const bool canJoin = IsValidInvite(invite_) && !RoomClient::Instance().InRoom();
    AcceptTeamInvite(invite_);
    if (canJoin) HideView();
  }

  ChatItemData invite_;
};
REGISTER_VIEW(TeamInvitePromptView);
