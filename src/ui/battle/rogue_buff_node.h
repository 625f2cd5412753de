#pragma once
#include <string_view>
#include <vector>

#include "ui/framework/view.h"

class Battle;

// A blessing that the player's hero has in this battle.
struct HeldBuff {
  std::string_view icon, name, text;
  int level = 1, quality = 0;
  int numbered = 0;  // its id, if its text has numbers to fill in
  int tag = 0;       // 1 to 4: the place that it takes on the display; others are only counted
};
std::vector<HeldBuff> HeldBuffs(const Battle& battle);  // of a trial, or of a run
int CountOtherBuffs(const Battle& battle);  // of a run: upgrades of the weapon in hand, and what lasts for a time

// Its icon, with its level from the second on. A touch tells what it does.
class RogueBuffNode final : public UiPart {
 public:
  Button frame{*this, "frame", " ", &RogueBuffNode::Tell};
  Picture icon{*this, "frame/icon"};
  Text level{*this, "frame/level"};

  void InitData(const HeldBuff& buff);

 private:
  void Tell();

  HeldBuff buff_;
};
