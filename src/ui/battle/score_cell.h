#pragma once
#include <vector>

#include "ui/framework/view.h"

struct BattleData;
struct TrialmapscoregroupData;

// A condition of a stage's score: what it asks for, what it is worth, and whether it holds.
class BattleScoreCellNode final : public UiPart {
 public:
  static constexpr bool kHasCard = false;
  static constexpr float kHeight = 60;

  Picture star{*this, "star"};
  Text goal{*this, "goal"};
  Text score{*this, "score"};

  void SetupData(const TrialmapscoregroupData& row, bool isMatch);
};

std::vector<const TrialmapscoregroupData*> ScoreGoals(const BattleData& battle);  // in the order of the table

// A list as high as its goals, as long as there are few; without any it takes no room.
void FitToGoals(RowList<BattleScoreCellNode>& list, int count);
