#include "ui/battle/team_panel.h"

#include "base/messages/battlemsg.h"
#include "battle/battle.h"
#include "battle/entity/hero.h"
#include "net/room/room_client.h"
#include "session/battle_manager.h"
#include "ui/parts/clock_text.h"
#include "ui/parts/ping_text.h"

REGISTER_COMPONENT(TeamPanel);

void TeamPanel::OnCreate() {
  UiPart::OnCreate();
  reconnect.Hide();
  respawn.Hide();
}

void TeamPanel::OnNetworkSignMsg(const NetworkMsg::NetBattleSign& message) { reconnect.Show(message.isReconnecting); }

void TeamPanel::OnReviveInfoStateMsg(const BattleMsg::ReviveState& message) {
  const Battle* battle = BattleManager::Instance().battle();
  if (!battle || message.entity != heroId_) return;
  respawnFrames_ = message.frames;
  respawnStart_ = battle->frameCount();
}

void TeamPanel::OnFrame() {
  ShowPing();
  const Battle* battle = BattleManager::Instance().battle();
  if (!battle) return;
  const Hero* hero = BattleManager::Instance().GetPlayer();  // none while it is dead
  if (hero) heroId_ = hero->entityId;
  const int left = respawnFrames_ - (battle->frameCount() - respawnStart_);
  respawn.Show(left > 0 && (!hero || hero->IsDead()) && !battle->IsOver());
  if (!respawn.Shown()) return;
  ring->share = float(left) / float(respawnFrames_);
  respawnTime.Set(ClockText((left + kFramesPerSecond - 1) / kFramesPerSecond));
}

void TeamPanel::ShowPing() {
  const RoomClient& rooms = RoomClient::Instance();
  ping.Show(rooms.InRoom());
  if (!ping.Shown()) return;
  ::ShowPing(ping, rooms.ping());
}
