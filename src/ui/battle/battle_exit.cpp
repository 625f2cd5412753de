#include "ui/battle/battle_exit.h"

#include <algorithm>

#include "base/message_bus.h"
#include "core/common/screens/battlebuffselectpopview.h"
#include "core/common/screens/battlepveendview.h"
#include "core/common/screens/battleroguepveendview.h"
#include "core/common/screens/battlewarriorendview.h"
#include "core/common/screens/themeraceendview.h"
#include "net/room/room_client.h"
#include "session/battle_manager.h"
#include "ui/framework/view.h"

namespace {
using enum BattleType;

// Those of the rest that end with the long page; a short one does for all others.
constexpr BattleType kShort[] = {BT_WARRIOR_PVE, BT_GUIDE_PVE, BT_EVENT_PVE, BT_DAILY_PVE, BT_PROP_PVE};
constexpr BattleType kAlone[] = {BT_WARRIOR_PVE, BT_GUIDE_PVE};

bool IsInRoom() {
  const Battle* battle = BattleManager::Instance().battle();
  return battle && battle->setup.isTeam && RoomClient::Instance().InRoom();
}
}  // namespace

void OpenBattleResult() {
  BattleManager& battles = BattleManager::Instance();
  if (battles.IsReplay()) return battles.Leave();
  const BattleType type = battles.battleType();
  const bool hasWon = battles.result.hasWin;
  if (IsRun(type)) return OpenScreen(Screens::BattleRoguePveEndView{.hasWon = hasWon});
  if (type == BT_THEME_RACE) return OpenScreen(Screens::ThemeRaceEndView());
  if (type == BT_PVE && hasWon && !battles.result.winBuffIds.empty())
    return OpenScreen(Screens::BattleBuffSelectPopView());
  if (IsInRoom() && std::ranges::find(kAlone, type) == std::end(kAlone)) {
    RoomClient::Instance().ToggleRoomProperty(RoomNet::RoomPropConfig::kShowBattleResultMsg);
    return;
  }
  const bool isShort = std::ranges::find(kShort, type) != std::end(kShort);
  if (isShort) return OpenScreen(Screens::BattleWarriorEndView{.hasWon = hasWon});
  OpenScreen(Screens::BattlePveEndView{.hasWon = hasWon});
}

bool EndsByItself() {
  const Battle* battle = BattleManager::Instance().battle();
  return battle && !battle->setup.isTeam && std::ranges::find(kShort, battle->data.battleType) != std::end(kShort);
}

void LeaveBattle(ViewType next) {
  BattleManager& battles = BattleManager::Instance();
  if (next != kNoScreen) battles.returnView = next;
  if (!IsInRoom() || next != kNoScreen) return battles.Leave();  // the others may look on
  RoomClient::Instance().ToggleRoomProperty(RoomNet::RoomPropConfig::kBackToHomeMsg);
}

void LeaveResult(View& result, ViewType next) {
  BattleManager::Instance().battle() ? LeaveBattle(next) : result.HideView();
}

void GiveUpBattle() {
  BattleManager& battles = BattleManager::Instance();
  if (IsInRoom()) RoomClient::Instance().LeaveRoom();
  const auto requests = battles.requests();
  if (!requests || !requests->GiveUp()) battles.Leave();
}
