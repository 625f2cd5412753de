#pragma once
#include "ui/battle/buff_icons.h"
#include "ui/battle/trailing_bar.h"
#include "ui/framework/view.h"

class Monster;

// The boss in the current fight: who it is, how it is doing, and how long until it goes wild.
class BossPanel final : public UIPanelBase {
 public:
  Bar health{*this, "health", Color::Hex(0xf2505f)};
  Bar shield{*this, "shield", Color::Hex(0x8fe3ff)};
  Picture head{*this, "head"};
  Text name{*this, "name"};
  Text share{*this, "share"};
  BuffRow buffs{*this, "buffs"};
  Node warning{*this, "warning"};
  Text warningText{*this, "warning/words"};

  void OnStart() override;
  void OnFrame() override;

 private:
  const Monster* FindBoss() const;
  void Introduce(const Monster& boss);

  int bossId_ = -1;  // the entity that it shows
};
