#pragma once
#include "ui/battle/buff_icons.h"
#include "ui/battle/hud_graphics.h"
#include "ui/battle/trailing_bar.h"
#include "ui/framework/view.h"

class Hero;

// How the hero is doing. It covers the whole screen, since danger is seen at its edges; the rest keeps to its corner.
class HeroPanel final : public UIPanelBase {
 public:
  ComponentWidget<EdgeLight> edges{*this, "edges"};
  Bar health{*this, "health", Color::Hex(0x6fd65c)};
  Text healthText{*this, "healthText"};
  Bar energy{*this, "energy", Color::Hex(0x4ba6f5)};
  Picture head{*this, "head"};
  Picture frame{*this, "frame", "HeadIcon|frameSilver"};
  BuffRow buffs{*this, "buffs"};

  void Show(const Hero& hero);
  void OnDisable() override { SetHeartbeat(false); }

 private:
  void ShowHealth(const Hero& hero);
  void SetHeartbeat(bool isHeard);

  int heroId_ = 0;  // whose head it shows
  float hurt_ = 0;  // 1 right after a hit, then less and less
  bool hasHeartbeat_ = false;
};
