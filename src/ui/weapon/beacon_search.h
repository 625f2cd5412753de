/*
 * Declares the panel that lists open teams, its cell, and the record that passes between them. The
 * panel owns the records in all_, chooses from them by pointer in shown_, and hands one to each
 * cell through Show. Changes of the filters go through ShowOthers to Renew, while replies of the
 * server arrive in OnRooms and OnFound.
 */
#pragma once
#include <string>
#include <vector>

#include "config/texts/randombeacon.h"
#include "net/commands/room.h"
#include "net/commands/trial.h"
#include "net/messages/room.pb.h"
#include "net/messages/trial.pb.h"
#include "player/item.h"
#include "session/team_room.h"
#include "ui/parts/help_view.h"
#include "ui/parts/item_cells.h"

// A team that looks for others: its beacon, and the way to it.
struct BeaconTeam {
  RoomAddress address;
  std::uint64_t roomId = 0;
  std::uint32_t playerNum = 0;
  Item beacon;
};

class BeaconSearchCell final : public UiPart {
 public:
  static constexpr float kHeight = 178;

  ItemCell beacon{*this, "beacon"};
  Text name{*this, "name"};
  Text features{*this, "features"};
  Picture peopleIcon{*this, "peopleIcon", "Ui|team"};
  Text people{*this, "people"};
  Text lock{*this, "lock"};
  Button rewards{*this, "rewards", Lang::RandomBeacon::RewardsTitle, &BeaconSearchCell::ShowRewards};
  Button join{*this, "join", Lang::RandomBeacon::Join, &BeaconSearchCell::Join};

  void Show(BeaconTeam& team);

 private:
  void ShowRewards();
  void Join();

  // Null until Show; ShowRewards and Join follow it unchecked, so Show has to come first.
  const RandombeaconmainData* row_ = nullptr;
  RoomAddress address_;
  std::uint64_t roomId_ = 0;
  std::uint32_t playerNum_ = 0;
};

// The open teams of other players, and how often one can still help today.
class BeaconSearchPanel final : public UiPart {
 public:
  HelpButton help{*this, "help", Lang::RandomBeacon::AssistHelp, Lang::RandomBeacon::AssistHelpTitle};
  Text title{*this, "title", Lang::RandomBeacon::OpenTeams};
  DropDown quality{*this, "quality"};
  Toggle hideUsedUp{*this, "hideUsedUp", Lang::RandomBeacon::HideClosedTeams, &BeaconSearchPanel::ShowOthers};
  Toggle refreshes{*this, "refreshes", Lang::RandomBeacon::AutoRefresh, &BeaconSearchPanel::KeepFresh};
  Text left{*this, "left"};
  RowList<BeaconSearchCell> teams{*this, "teams", BeaconSearchCell::kHeight};
  Button quickJoin{*this, "quickJoin", Lang::RandomBeacon::QuickJoin, &BeaconSearchPanel::QuickJoin};

  void OnCreate() override;
  void InitPage();
  void Renew() override;

 private:
  // The first request of a page passes true, the repeated ones false, so that they don't interrupt
  // the player.
  void Ask(bool locksScreen) { Send<GetRoomList>(ListRequest(), &BeaconSearchPanel::OnRooms, locksScreen); }
  static GetRoomListRequest ListRequest();
  void OnRooms(const GetRoomListResponse& reply);
  void CountLeft();
  // Filters the teams already in all_ anew, without asking the server.
  void ShowOthers() {
    teams->ShowStart();
    RenewSoon();
  }
  void KeepFresh();
  Routine AskAgainAndAgain();
  // The request is empty, so the filters of the panel have no say in which room is found.
  void QuickJoin() { Send<BeaconRoomQuickFight>({}, &BeaconSearchPanel::OnFound); }
  void OnFound(const BeaconRoomQuickFightResponse& reply);

  std::vector<BeaconTeam> all_;
  // Points into all_, and holds only until all_ changes.
  std::vector<BeaconTeam*> shown_;
  // Empty while hideUsedUp is off.
  std::vector<int> usedUp_;  // qualities without a fight left
  RoutineHandle refresh_;
};
