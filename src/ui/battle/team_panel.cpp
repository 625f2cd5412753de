#include "ui/battle/team_panel.h"

#include "battle/battle.h"
#include "battle/entity/hero.h"
#include "net/room/room_client.h"
#include "session/battle_manager.h"
#include "ui/battle/clock_text.h"
#include "ui/framework/ping_text.h"

REGISTER_COMPONENT(TeamPanel);

void TeamPanel::OnCreate() {
  UIPanelBase::OnCreate();
  reconnect.Hide();
  respawn.Hide();
}

void TeamPanel::OnNetworkSignMsg(const Args& args) { reconnect.Show(!args.empty() && args[0].As<bool>()); }

void TeamPanel::OnReviveInfoStateMsg(const Args& args) {
  const Hero* hero = BattleManager::Instance().GetPlayer();
  if (!hero || args[0].As<int>() != hero->entityId) return;
  respawnStart_ = hero->battle.frameCount();
  respawnFrames_ = args[1].As<int>();
}

void TeamPanel::OnFrame() {
  ShowPing();
  const Hero* hero = BattleManager::Instance().GetPlayer();
  const int left = hero ? respawnFrames_ - (hero->battle.frameCount() - respawnStart_) : 0;
  respawn.Show(left > 0 && hero->IsDead() && !hero->battle.IsOver());
  if (!respawn.Shown()) return;
  ring->share = float(left) / float(respawnFrames_);
  respawnTime.Set(ClockText(left / kFramesPerSecond));
}

void TeamPanel::ShowPing() {
  const RoomClient& rooms = RoomClient::Instance();
  ping.Show(rooms.InRoom());
  if (!ping.Shown()) return;
  ::ShowPing(ping, rooms.ping());
}
