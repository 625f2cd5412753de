#pragma once
#include <cstdint>

#include "base/messages/battleviewmsg.h"
#include "ui/battle/buff_icons.h"
#include "ui/battle/hud_graphics.h"
#include "ui/battle/shield_bar.h"
#include "ui/battle/trailing_bar.h"
#include "ui/framework/view.h"

class Hero;

// How the hero is doing. It covers the whole screen, since danger is seen at its edges; the rest keeps to its corner.
class HeroPanel final : public UiPart {
 public:
  ComponentWidget<EdgeLight> edges{*this, "edges"};
  Picture glow{*this, "glow", "Ui|glow"};  // life that a run gives
  Bar health{*this, "health", Color::Hex(0x6fd65c)};
  PanelOf<ShieldBar> shield{*this, "shield"};
  Text healthText{*this, "healthText"};
  Bar energy{*this, "energy", Color::Hex(0x4ba6f5)};
  Picture head{*this, "head"};
  Picture frame{*this, "frame", "HeadIcon|frameSilver"};
  BuffRow buffs{*this, "buffs"};

  On lifeUp{*this, BattleViewMsg::RogueLifeUp::kId, &HeroPanel::Glow};

  void Show(const Hero& hero);
  void OnStart() override;
  void OnDisable() override {
    SetHeartbeat(false);
    headId_ = 0;  // the player may choose another picture meanwhile
  }

 private:
  void ShowHead(const Hero& hero);
  void ShowHealth(const Hero& hero);
  void Glow();
  void SetHeartbeat(bool isHeard);

  int headId_ = 0;  // of the hero whose head it shows; of a servant it is negative
  std::int64_t shownHealth_ = 0;
  float hurt_ = 0;  // 1 right after a hit, then less and less
  bool hasHeartbeat_ = false;
};
