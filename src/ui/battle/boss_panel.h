#pragma once
#include <functional>

#include "ui/battle/buff_icons.h"
#include "ui/battle/hud_graphics.h"
#include "ui/battle/shield_bar.h"
#include "ui/battle/trailing_bar.h"
#include "ui/framework/view.h"

class Monster;

// The boss in the current fight: how it is doing, and how long until it goes wild.
class BossPanel final : public UiPart {
 public:
  Node state{*this, "state"};
  Bar health{*this, "state/health", Color::Hex(0xf2505f)};
  PanelOf<ShieldBar> shield{*this, "state/shield"};
  Picture shieldIcon{*this, "state/shieldIcon"};  // the element that breaks it
  Picture head{*this, "state/head"};
  ComponentWidget<RingWidget> wild{*this, "state/wild"};  // the time until then
  Text wildSeconds{*this, "state/wildSeconds"};
  Picture element{*this, "state/element"};
  ComponentWidget<RingWidget> reaction{*this, "state/reaction"};  // that hits of an element build up
  Text name{*this, "state/name"};
  Text share{*this, "state/share"};
  BuffRow buffs{*this, "state/buffs"};

  std::function<void(const Monster&)> onBoss;  // one has come

  bool IsSeen() const;  // also for a moment after the boss's death

  void OnStart() override;
  void OnFrame() override;

 private:
  const Monster* FindBoss() const;
  void SetupBossHpbar(const Monster& boss);
  void ShowShield(const Monster& boss);
  void ShowWildTime(const Monster& boss);
  void ShowReaction(const Monster& boss);

  int bossId_ = -1;  // the entity that it shows
  int startFrame_ = 0, wildFrames_ = 0, shieldType_ = 0;
};
