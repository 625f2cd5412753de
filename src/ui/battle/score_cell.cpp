#include "ui/battle/score_cell.h"

#include <algorithm>

#include "battle/setup.h"
#include "config/tables/map.h"
#include "config/tables/trialmapscoregroup.h"
#include "config/text_reference.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "engine/ui/layout.h"

REGISTER_COMPONENT(BattleScoreCellNode);

void BattleScoreCellNode::SetupData(const TrialmapscoregroupData& row, bool isMatch) {
  star.Set(GetApp().assets.LoadSprite(isMatch ? "Ui|star" : "Ui|starOff"));
  goal.Set(Utility::GetLangValueByLine(row.scoreText));
  goal->color = isMatch ? Kit::kBright : Kit::kQuiet;
  score.Set("+" + std::to_string(row.score));
  score->color = isMatch ? Kit::kAccent : Kit::kQuiet;
}

std::vector<const TrialmapscoregroupData*> ScoreGoals(const BattleData& battle) {
  using enum BattleType;
  constexpr BattleType kWithoutScore[] = {BT_WARRIOR_PVE, BT_EVENT_PVE,  BT_GUIDE_PVE, BT_PROP_PVE,
                                          BT_WILD_BOSS,   BT_THEME_RACE, BT_ARENA,     BT_GUILD_PVE};
  std::vector<const TrialmapscoregroupData*> goals;
  const auto map = GetConfigDic<MapData>().Find(battle.battleId);
  const bool hasScore = std::ranges::find(kWithoutScore, battle.battleType) == std::end(kWithoutScore);
  if (!map || map->trialMapScore == 0 || !hasScore) return goals;
  for (const TrialmapscoregroupData& row : GetConfigDic<TrialmapscoregroupData>()) {
    if (row.groupId == map->trialMapScore) goals.push_back(&row);
  }
  return goals;
}

void FitToGoals(RowList<BattleScoreCellNode>& list, int count) {
  constexpr int kMost = 4;
  const ListWidget& rows = *list;
  const float row = BattleScoreCellNode::kHeight + rows.spacing;
  Object& object = list.GetObject();
  object.SetActive(count > 0);
  object.GetOrAdd<LayoutSize>().height =
      rows.marginStart + row * float(std::min(count, kMost)) - rows.spacing + rows.marginEnd;
}
