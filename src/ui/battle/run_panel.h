#pragma once
#include <functional>
#include <string>
#include <vector>

#include "base/messages/battleviewmsg.h"
#include "battle/setup.h"
#include "config/texts/battlepve.h"
#include "ui/battle/rogue_buff_node.h"
#include "ui/battle/trailing_bar.h"

// What a run through many rooms has beside the fight: its blessings, one place for each kind and the rest as a number;
// stage, coupons and bag; the level in a survive run; the clock of a race, the score of the arena. Each battle type
// shows its own of these.
class RunPanel final : public UiPart {
 public:
  PanelOf<RogueBuffNode> buffs[4]{{*this, "buffs/1"}, {*this, "buffs/2"}, {*this, "buffs/3"}, {*this, "buffs/4"}};
  Button more{*this, "buffs/more", "+0", &RunPanel::OpenBuffs};
  Node buffHint{*this, "buffHint"};  // while the tutorial speaks of them
  Picture buffHintBack{*this, "buffHint/back", "Ui|glass"};
  Text buffHintWords{*this, "buffHint/words", Lang::BattlePve::PauseTip};
  Node stage{*this, "stage"};
  Picture stageBack{*this, "stage/back", "Ui|pill"};
  Picture stageIcon{*this, "stage/icon", "Ui|flag"};
  Text stageNumber{*this, "stage/number"};
  Bar way{*this, "way", Color::Hex(0xffc23d)};  // to the next great fight of the run
  Picture wayEnd{*this, "way/end"};
  Node coupons{*this, "coupons"};
  Picture couponBack{*this, "coupons/back", "Ui|pill"};
  Picture couponIcon{*this, "coupons/icon", "RunIcon|coupon"};
  Text couponCount{*this, "coupons/count"};
  Button bag{*this, "bag", " ", &RunPanel::OpenBag};
  Picture bagIcon{*this, "bag/icon", "Ui|bag"};
  Button hero{*this, "hero", " ", &RunPanel::OpenHero};  // who runs a race, with all that he took on the way
  Picture heroIcon{*this, "hero/icon", "Ui|person"};
  Node race{*this, "race"};  // the seconds that are left, or the score
  Picture raceBack{*this, "race/back", "Ui|pill"};
  Picture raceIcon{*this, "race/icon"};
  Text raceNumber{*this, "race/number"};
  Node levels{*this, "levels"};
  Bar experience{*this, "levels/experience", Color::Hex(0x6fc8ff)};
  Picture levelBack{*this, "levels/back", "Ui|disc"};
  Text level{*this, "levels/level"};

  On hinted{*this, &RunPanel::OnShowRogueBuffMsg};

  bool isMiddleTaken = false;  // the middle of the upper edge, by the bar of a boss or of who is protected

  void OnCreate() override;
  void OnFrame() override;

 private:
  void OnShowRogueBuffMsg(const BattleViewMsg::ShowRogueBuff& message) { buffHint.Show(message.isShown); }
  void ShowBuffs(const Battle& battle);
  void ShowWay(const BattleData& battle);
  void ShowLevel(const Battle& battle);
  void ShowNumber(Text& text, std::int64_t number);
  void OpenBuffs();
  void OpenBag();
  void OpenHero();

  std::string shownBuffs_;
  int shownStage_ = -1;
};
