#include "ui/lobby/team_bar.h"

#include "base/text.h"
#include "config/arguments.h"
#include "core/common/screens/teamplayerview.h"
#include "core/common/screens/teamreadyinfoview.h"
#include "core/common/time_manager.h"
#include "player/chat_manager.h"
#include "player/user_info_manager.h"
#include "ui/parts/ping_text.h"

REGISTER_COMPONENT(LobbyTeamPlayerItem);
REGISTER_COMPONENT(LobbyNetSyncView);

void LobbyTeamPlayerItem::InitItem(const RoomNet::Player* player, bool isMaster) {
  head.Show(player);
  crown.Show(isMaster);
  free.Show(!player);
  ping.Show(player);
  if (!player) return;
  head.Set(ToUserInfo(player->baseProps));
  ShowPing(ping, player->baseProps.ping);
}

void LobbyNetSyncView::Renew() {
  const bool isIn = RoomClient::Instance().InRoom();
  team.Show(!isIn && Int(Arg(GameArg::kLobbyTeamButton)) == 1);
  info.Show(isIn);
  places.Widget::Show(isIn);
  if (!isIn) return;
  const std::vector<RoomNet::Player> members = TeamMembers();
  const int count = std::max(Int(Arg(TeamArg::kMaxPlayers)), 0);
  places.Renew(count, [members](LobbyTeamPlayerItem& item, int i) {
    item.InitItem(std::size_t(i) < members.size() ? &members[i] : nullptr, i == 0);
  });
}

void LobbyNetSyncView::OnRoomPropertiesUpdate(const RoomNet::Properties& changes) {
  using namespace RoomNet::RoomPropConfig;
  if (!changes.Text(kEnterBattleData).empty()) OpenScreen(Screens::TeamReadyInfoView());
  if (changes.contains(kShowPlayerTeamView) && !RoomClient::Instance().IsMaster())
    OpenScreen(Screens::TeamPlayerView());
}

void LobbyNetSyncView::OnPlayerChat(const RoomNet::Player& player, const std::string& text) {
  ChatItemData line{.prefabType = player.isLocal ? ChatPrefabType::MineChat : ChatPrefabType::OtherChat,
                    .chatType = ChatType::Chat,
                    .channel = ChatChannel::Team,
                    .userInfo = ToUserInfo(player.baseProps),
                    .content = OneLine(text, Int(Arg(ChatArg::kMaxMessageWidth))),
                    .time = std::uint64_t(TimeManager::Instance().GetCurrentTime()),
                    .roomId = RoomClient::Instance().CurrentRoom()->roomId};
  OwnChats().Add({std::move(line)});
}
