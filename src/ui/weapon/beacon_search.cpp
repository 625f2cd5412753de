/*
 * Finds the open beacon rooms of other players and takes the player into one of them. InitPage
 * resets the filters and sends the first request, OnRooms turns the reply into all_, and Renew
 * picks from all_ into shown_ and fills the cells. Join and OnFound both end in TeamRoom, which
 * gets the address and the id of the room. shown_ points into all_, so the two have to be emptied
 * together and filled in that order.
 */
#include "ui/weapon/beacon_search.h"

#include <algorithm>

#include "config/rules/beacons.h"
#include "config/text_reference.h"
#include "config/texts/chat.h"
#include "config/texts/randombeacon.h"
#include "config/texts/team.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/room.h"
#include "net/commands/trial.h"
#include "net/message_json.h"
#include "player/rules/beacons.h"
#include "player/user_info_manager.h"
#include "ui/parts/stage_info_panel.h"
#include "ui/rewards/rewards.h"

REGISTER_COMPONENT(BeaconSearchCell);
REGISTER_COMPONENT(BeaconSearchPanel);

namespace {
bool IsLevelTooLow(const RandombeaconmainData& beacon) { return User().guardianData.guardianLevel < beacon.lvLimit; }
}  // namespace

// The address, the id and the number of players are copied, because OnRooms can empty all_ while
// the cell still shows its team. Both config pointers of the beacon are followed unchecked here,
// which holds because OnRooms drops rooms whose id lacks a row in either table.
void BeaconSearchCell::Show(BeaconTeam& team) {
  const RandombeaconmainData& row = *team.beacon.beaconTplConfig;
  row_ = &row;
  address_ = team.address;
  roomId_ = team.roomId;
  playerNum_ = team.playerNum;
  beacon.Set(team.beacon);
  name.Set(Utility::GetLangValueByLine(team.beacon.tplConfig->nameTextPath));
  std::string list;
  // The gap goes before each feature but the first, so two features a and b read "·a   ·b".
  for (const auto& feature : FeaturesOf(team.beacon)) {
    list += Format("{0}·{1}", list.empty() ? "" : "   ", Utility::GetLangValueByLine(feature->name));
  }
  features.Set(list);
  people.Set(Format("({0}/{1})", team.playerNum, row.coopPeople));
  lock.Show(IsLevelTooLow(row));
  lock.Set(Format(Lang::RandomBeacon::GuardianLevel.Get(), row.lvLimit));
}

void BeaconSearchCell::ShowRewards() {
  ShowPreviewList({GetRewardItems(row_->assistRewardShow)}, Lang::RandomBeacon::PossibleRewards.Get());
}

void BeaconSearchCell::Join() {
  // The number of players is the one given to Show: with places for 3, a room that had 3 is
  // refused and one that had 2 is tried.
  if (Refuses({LacksEnergy(row_->apCost),
               {IsLevelTooLow(*row_), Lang::RandomBeacon::LevelTooLow},
               {RoomClient::Instance().InRoom(), Lang::Team::AlreadyInTeam},
               {static_cast<int>(playerNum_) >= row_->coopPeople, Lang::Chat::TeamFull}})) {
    return;
  }
  TeamRoom::Instance().JoinRoom(address_, roomId_, true);
}

// ---------------------------------------------------------------------------------------------------------------------

void BeaconSearchPanel::OnCreate() {
  UiPart::OnCreate();
  teams.emptyText = Lang::RandomBeacon::NoOpenTeams;
  // The order counts: option 0 means no filter, and option n stands for entry n - 1 of
  // kFilterQualities, both in Renew and in CountLeft.
  quality->SetOptions({Lang::RandomBeacon::AllQualities, Lang::RandomBeacon::Purple, Lang::RandomBeacon::Orange,
                       Lang::RandomBeacon::Golden});
  quality->onChange = [this](int) { ShowOthers(); };
}

void BeaconSearchPanel::InitPage() {
  quality->SetValueQuietly(0);
  hideUsedUp->SetOnQuietly(true);
  refreshes->SetOnQuietly(true);
  teams->ShowStart();
  // The toggle was set quietly above, so the repeated asking is started by hand.
  KeepFresh();
  Ask(true);
}

GetRoomListRequest BeaconSearchPanel::ListRequest() {
  GetRoomListRequest request;
  request.set_type(static_cast<std::uint32_t>(RoomGoalType::Beacon));
  return request;
}

// What a room says of its beacon comes from another player: a room that says nonsense isn't shown.
void BeaconSearchPanel::OnRooms(const GetRoomListResponse& reply) {
  // Emptied first, since its pointers lead into all_, which the next line clears.
  shown_.clear();
  all_.clear();
  for (const Messages::RoomInfo& room : reply.roomlist()) {
    Messages::Beacon record;
    if (static_cast<RoomVisibleType>(room.visibletype()) != RoomVisibleType::Public) continue;
    // Both tables must know the id: Show follows the pointer to the beacon's row, and Renew and
    // Show the one to the item's row.
    if (!ReadMessageJson(room.extdata(), record) || !GetConfigDic<RandombeaconmainData>().Find(record.tplid()))
      continue;
    if (!GetConfigDic<ItemData>().Find(record.tplid())) continue;
    all_.push_back({{room.ip(), static_cast<std::uint16_t>(room.port())},
                    room.roomid(),
                    static_cast<std::uint32_t>(room.userinfolist_size()),
                    Item(record)});
  }
  // Pointers to the teams are taken only later, in Renew, because all_ may move its elements while
  // it grows.
  RenewSoon();
}

// Writes the fights left for each offered quality and, while the toggle is on, notes in usedUp_
// those that have none. Renew calls it first, as its filter reads usedUp_.
void BeaconSearchPanel::CountLeft() {
  usedUp_.clear();
  std::string text;
  const IntList offered(Arg(RandomBeaconArg::kFilterQualities));
  const auto& counts = User().beaconTeamCountInfos;
  for (const auto& [wanted, times] : PairList(Arg(RandomBeaconArg::kTeamTimes))) {
    if (!offered.Contains(wanted)) continue;
    const auto used =
        std::ranges::find(counts, static_cast<std::uint32_t>(wanted), &UserInfoManager::BeaconTeamCount::quality);
    // A quality without an entry has no fight used yet. With 3 times and a count of 1, 2 are left;
    // with a count of 3, 0 are left and the quality is used up.
    const int rest = times - (used == counts.end() ? 0 : static_cast<int>(used->count));
    if (rest < 1 && hideUsedUp->On()) usedUp_.push_back(wanted);
    std::size_t option = 1;  // the first stands for all
    // Finds the option that names the quality: if 4, 5 and 6 are offered, 5 passes over one entry
    // and gets option 2.
    for (const int each : offered) {
      if (each == wanted) break;
      ++option;
    }
    // A quality beyond the names in the drop-down is left out of the text, but can still be noted
    // as used up.
    if (option < quality->Options().size()) text += Format("{0} ×{1}    ", quality->Options()[option], rest);
  }
  left.Set(text);
}

void BeaconSearchPanel::Renew() {
  CountLeft();
  const int option = quality->Value();
  // Option 2 reads entry 1 of the list; 0 lets every quality through.
  const int wanted = option == 0 ? 0 : IntList(Arg(RandomBeaconArg::kFilterQualities))[option - 1];
  shown_.clear();
  for (BeaconTeam& team : all_) {
    const int own = team.beacon.tplConfig->quality;
    const bool isUsedUp = std::ranges::find(usedUp_, own) != usedUp_.end();
    if (!isUsedUp && (wanted == 0 || wanted == own)) shown_.push_back(&team);
  }
  teams.Renew(static_cast<int>(shown_.size()), [this](BeaconSearchCell& cell, int i) { cell.Show(*shown_[i]); });
}

void BeaconSearchPanel::KeepFresh() {
  // The old routine is stopped in either case, so that opening the page again doesn't leave two of
  // them asking side by side.
  refresh_.Stop();
  if (refreshes->On()) refresh_ = GetApp().routines.Start(*this, AskAgainAndAgain());
}

Routine BeaconSearchPanel::AskAgainAndAgain() {
  // At least one second, so that a zero or negative setting can't make the loop ask without a
  // pause.
  const auto pause = static_cast<float>(std::max(Int(Arg(RandomBeaconArg::kRoomRefreshInterval)), 1));
  for (;;) {
    // Waits before it asks, because InitPage sends the first request itself.
    co_await Seconds(pause);
    // While the panel is hidden the loop goes on but sends nothing.
    if (GetObject().Active()) Ask(false);
  }
}

void BeaconSearchPanel::OnFound(const BeaconRoomQuickFightResponse& reply) {
  if (Refuses({{RoomClient::Instance().InRoom(), Lang::Team::AlreadyInTeam},
               {!reply.hasroom(), Lang::RandomBeacon::NoTeamToJoin}}))
    return;
  TeamRoom::Instance().JoinRoom({reply.ip(), static_cast<std::uint16_t>(reply.port())}, reply.roomid(), true);
}
