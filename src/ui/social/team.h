#pragma once
#include <functional>
#include <string>
#include <vector>

#include "config/texts/team.h"
#include "net/room/room_client.h"
#include "net/room/room_listener.h"
#include "ui/framework/lists.h"
#include "ui/parts/head_icon.h"

// What the screens of teams share. The team itself is a room of the room server (session/team_room.h).

struct ChatItemData;

UserInfo ToUserInfo(const RoomNet::PlayerBaseProps& player);
std::vector<RoomNet::Player> TeamMembers();  // of the player's room, its master first; none outside of rooms

// Renews a part of a screen when its player comes into a room, leaves it, or anything in it has changed, or calls a
// method of it; only as long as the part is shown. So it reads the room anew each time, and keeps nothing of it.
//
//   OnRoom changed{*this};
//   OnRoom entered{*this, &TeamInfoView::OnEntered};
class OnRoom final : private RoomListener {
 public:
  explicit OnRoom(Renewed& part) : call_([&part] { part.RenewSoon(); }) {}
  template <class Part>
  OnRoom(Part& part, void (Part::*method)())
      : call_([&part, method] {
          if (part.GetObject().Active()) (part.*method)();
        }) {}

 private:
  void OnDisconnected(RoomNet::DisconnectReason) override { call_(); }
  void OnCreatedRoom() override { call_(); }
  void OnJoinedRoom() override { call_(); }
  void OnPlayerEnterRoom(const RoomNet::Player&) override { call_(); }
  void OnPlayerLeftRoom(const RoomNet::Player&, LeftRoomReason) override { call_(); }
  void OnLeftRoom() override { call_(); }
  void OnDismissRoom() override { call_(); }
  void OnOnlineState(const RoomNet::Player&, bool) override { call_(); }
  void OnTransferMaster(int) override { call_(); }
  void OnRoomBasePropsUpdate() override { call_(); }
  void OnRoomPropertiesUpdate(const RoomNet::Properties&) override { call_(); }
  void OnPlayerBasePropsUpdate(const RoomNet::Player&) override { call_(); }

  std::function<void()> call_;
};

// A place in a room: who has it, or an invitation to somebody who takes it. The master of the room can send others
// away.
class TeamPlayerInfoItem final : public UiPart {
 public:
  static constexpr Vec2f kSize{336, 392};

  Button card{*this, "card", " ", &TeamPlayerInfoItem::Press};
  HeadIcon head{*this, "head"};
  Picture crown{*this, "crown", "Ui|crown"};
  PlainText name{*this, "name"};
  Text level{*this, "level"};
  Text own{*this, "own", Lang::Team::OwnMark};
  Button kick{*this, "kick", Lang::Team::KickMember, &TeamPlayerInfoItem::Kick};
  Picture plus{*this, "plus", "Ui|plus"};
  Text invite{*this, "invite", Lang::Team::InviteSlot};

  void InitItem(const RoomNet::Player* player);  // none: the place is free

 private:
  void Press();
  void Kick() { RoomClient::Instance().KickUser(actor_); }

  int actor_ = 0;
  UserInfo user_;
};

// All places of the player's room.
class TeamPlaces final : public GridList<TeamPlayerInfoItem> {
 public:
  TeamPlaces(Widgets& owner, std::string_view name) : GridList(owner, name, TeamPlayerInfoItem::kSize, 20) {
    centred = true;
  }
  void RenewRoom();
};

// ----- Invitations, which are private chat lines -----

void SendTeamInvite(std::uint64_t user);          // by the master of a room; nobody else can
void AcceptTeamInvite(const ChatItemData& line);  // or a tip says why not
