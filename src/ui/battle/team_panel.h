#pragma once
#include "base/messages/battlemsg.h"
#include "base/messages/networkmsg.h"
#include "config/texts/login.h"
#include "ui/battle/hud_graphics.h"
#include "ui/framework/view.h"

// What only a team's battle has: how good the line to its room is, that it was lost, and how long the player's hero
// stays dead.
class TeamPanel final : public UiPart {
 public:
  Text ping{*this, "ping"};
  Node reconnect{*this, "reconnect"};
  Picture back{*this, "reconnect/back", "Ui|glass"};
  Text reconnectText{*this, "reconnect/words", Lang::Login::Reconnecting};
  Node respawn{*this, "respawn"};
  ComponentWidget<RingWidget> ring{*this, "respawn/ring"};
  Text respawnTime{*this, "respawn/time"};

  On line{*this, &TeamPanel::OnNetworkSignMsg};
  On died{*this, &TeamPanel::OnReviveInfoStateMsg};

  void OnCreate() override;
  void OnFrame() override;

 private:
  void OnNetworkSignMsg(const NetworkMsg::NetBattleSign& message);
  void OnReviveInfoStateMsg(const BattleMsg::ReviveState& message);
  void ShowPing();

  int heroId_ = -1;  // the player's
  int respawnStart_ = 0, respawnFrames_ = 0;
};
