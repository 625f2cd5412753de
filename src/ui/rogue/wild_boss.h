#pragma once
#include "config/tables/mainwildboss.h"
#include "config/tables/monster.h"
#include "ui/framework/view.h"
#include "ui/parts/item_cells.h"

Ref<const MonsterData> MonsterOf(const MainwildbossData& boss);  // who waits on his map
void ShowShare(Picture& fill, int part, int whole);              // of a bar that tells how near he is

// In a corner of the worlds' map: how near the next wild boss is. Once one was found, who he is and what he guards. It
// leads to the fight or to the search.
class WildBossPanel final : public UiPart {
 public:
  Picture plate{*this, "plate", "Ui|glass"};
  Picture disc{*this, "disc", "Ui|disc"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Picture bar{*this, "bar", "Ui|barBack"};
  Picture fill{*this, "bar/fill", "Ui|bar"};
  Text progress{*this, "bar/progress"};
  ItemCells rewards{*this, "rewards", {68, 68}, 6};

  void InitWildBossInfo();  // hidden while nobody searches yet

  void OnCreate() override;

 private:
  int boss_ = 0;  // on display
};
