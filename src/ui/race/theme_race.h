#pragma once
#include <functional>
#include <string>
#include <vector>

#include "player/item.h"
#include "player/models/race_season.h"
#include "ui/framework/lists.h"
#include "ui/framework/view.h"

class HeroModel;
struct ThemeracetimelineData;

// What the screens of the theme race share.

namespace ThemeRace {
Ref<const ThemeracetimelineData> Week();  // null: the server hasn't told
int StagesOf(int grade);

BattlePlayerData HeroOf(int role);  // as the race begins
BattlePlayerData HeroOfRun();       // with all that the player took on the way

struct Start {
  int grade = 0, stage = 0, layer = 1;
  int seconds = 0;            // left of a stage that is regained; 0: all of its time
  std::string heroRemains{};  // as the server keeps them
  bool isResumed = false;
};
// The hero and the supplies are those of OwnThemeRace().
void Fight(Start start);

bool RefuseWithoutFight();  // with a tip

HeroModel& ModelIn(Widget& node);  // stands upon it

// Parts of a build, to be looked at.
Item PieceOf(const EquipInfoData& worn);
Item BookOf(const AvatarBookSkillData& held);
void Explain(const BattleServantData& servant);
}  // namespace ThemeRace

// A stage on the way through a grade, with the best score there.
class ThemeRaceNode final : public UiPart {
 public:
  static constexpr Vec2f kSize{190, 170};

  Picture plinth{*this, "plinth"};
  Text number{*this, "number"};
  Text score{*this, "score"};

  void InitItem(int stage, int score, int now);
};

class ThemeRaceStages : public GridList<ThemeRaceNode> {
 public:
  ThemeRaceStages(Widgets& owner, std::string_view name) : GridList(owner, name, ThemeRaceNode::kSize, 10) {
    centred = true;
  }
  // The scores of a grade; `now` is the stage that is fought next, or was fought.
  void Renew(const ThemeRaceInfo& scores, int grade, int now);

 private:
  std::vector<int> points_;
  int now_ = 0;
};
