#pragma once
#include "config/texts/team.h"
#include "core/common/screens/teamview.h"
#include "ui/social/team.h"

// A member at the edge of the hall, with how good the line is; or a free place.
class LobbyTeamPlayerItem final : public UiPart {
 public:
  static constexpr Vec2f kSize{92, 136};
  static constexpr bool kHasCard = false;

  HeadIcon head{*this, "head"};
  Picture crown{*this, "crown", "Ui|crown"};
  Picture free{*this, "free", "Ui|plus"};
  Text ping{*this, "ping"};

  void InitItem(const RoomNet::Player* player, bool isMaster);
};

// The player's team in the hall: who is there, or the way to one. It also does what the room's master asks of all
// members: opens the team's screen and the question who is ready.
class LobbyNetSyncView final : public UiPart, private RoomListener {
 public:
  Button team{*this, "team", " ", &LobbyNetSyncView::OnClickTeamBtn};
  Picture teamIcon{*this, "team/icon", "Ui|team"};
  Text teamLabel{*this, "team/label", Lang::Team::TeamTitle};
  Button info{*this, "info", " ", &LobbyNetSyncView::OnClickTeamBtn};
  GridList<LobbyTeamPlayerItem> places{*this, "places", LobbyTeamPlayerItem::kSize, 8};
  OnRoom changed{*this};

  void Renew() override;

 private:
  void OnClickTeamBtn() { OpenScreen(Screens::TeamView()); }

  void OnRoomPropertiesUpdate(const RoomNet::Properties& changes) override;
  void OnPlayerChat(const RoomNet::Player& player, const std::string& text) override;
};
