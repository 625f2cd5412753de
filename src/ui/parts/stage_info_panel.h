#pragma once
#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>

#include "config/cells.h"
#include "config/texts/chapter.h"
#include "core/screen_manager.h"
#include "ui/framework/view.h"
#include "ui/parts/figure.h"
#include "ui/parts/props_item.h"

// What a stage is, as far as a player wants to know before the fight.
struct StageInfo {
  std::string_view name, text;
  std::string_view picture;  // where it is fought: "StageView|woods"
  IntList effects, monsters;
  std::string_view rewards;
  int energy = 0;     // its price
  ItemCount price{};  // or something else
  int power = 0;      // that it asks for
  std::string_view ability;
  int warnFrom = 0;  // whoever lacks so much of that ability is warned
  bool canSweep = false;
};

// A stage before its fight: where it is, who waits there, what can be won, how strong one should be, the price, and the
// button. A tap on the monsters or on the marks of the map explains them. Chapters, runs, towers, beacons and hunts
// fill it from their tables and say what the buttons do; the checks before a fight are one chain, in the screen's own
// order:
//
//   PanelOf<StageInfoPanel> stage{*this, "stage"};
//
//   stage->onFight = [this] {
//     if (Refuses({{IsLocked(), Lang::Chapter::LockedTip}, LacksEnergy(row.apCost)})) return;
//     stage->FightOrWarn([this] { Start(); });
//   };
//   stage->Show({.name = "Old Bridge", .monsters = IntList("1001,1005"), .energy = 10, .power = 500});
class StageInfoPanel final : public UiPart {
 public:
  Picture view{*this, "view"};
  Node crowd{*this, "crowd"};
  Picture frame{*this, "frame", "Journey|viewFrame"};
  Picture plate{*this, "plate", "Ui|panelTitle"};
  Text name{*this, "name"};
  Text text{*this, "text"};
  Picture effects[2]{{*this, "effect1"}, {*this, "effect2"}};
  Text rewardsLabel{*this, "rewardsLabel", Lang::Chapter::Rewards};
  GridList<PropsItem> rewards{*this, "rewards", {132, 132}, 14};
  Picture powerBar{*this, "powerBar", "Ui|barBack"};
  Picture powerFill{*this, "powerBar/fill", "Ui|bar"};
  Picture powerMark{*this, "powerBar/mark", "Ui|white"};
  Text ownPower{*this, "ownPower"};
  Text neededPower{*this, "neededPower"};
  Picture glow{*this, "glow", "Ui|glow"};
  Button fight{*this, "fight", Lang::Chapter::SoloFight, &StageInfoPanel::Fight};
  Button sweep{*this, "sweep", Lang::Chapter::Sweep, &StageInfoPanel::Sweep};
  Picture sweepLock{*this, "sweep/lock", "Ui|lock"};
  Picture swords{*this, "fight/swords", "Journey|swords"};
  Picture pricePill{*this, "fight/pill", "Ui|pill"};
  Picture energyIcon{*this, "fight/energy", "Ui|energy"};
  Text price{*this, "fight/price"};

  std::function<void()> onFight, onSweep;

  void Show(const StageInfo& stage);

  // Whose abilities are too far behind is warned first, and can fight all the same. His power is red.
  void FightOrWarn(const NoticeAction& fight) const;

  // From its screen's BeginShow. The second touch of a double tap was meant for the map, and closes nothing.
  void CloseByTouchBeside(View& screen);

  void Renew() override;  // what the player has of its price and the power that it asks for
  void OnCreate() override;
  void OnFrame() override;

 private:
  void ShowCrowd(const IntList& monsters);
  void ShowPrice();
  void ShowPower();
  bool IsBehind() const;
  void Fight() { onFight(); }
  void Sweep() { onSweep(); }

  std::vector<Item> items_;
  std::vector<int> effects_;
  std::string monsters_;
  ItemCount price_;
  int power_ = 0;        // that it asks for
  std::string ability_;  // so is this
  int warnFrom_ = 0;
  float shownPower_ = -1;  // how much of the bar is the player
  float sinceShine_ = 0;
};

// Shows the first tip whose condition holds; false: nothing speaks against it.
using Refusal = std::pair<bool, std::string>;
bool Refuses(std::initializer_list<Refusal> reasons);
Refusal LacksEnergy(int price);
Refusal Lacks(const ItemCount& price);
