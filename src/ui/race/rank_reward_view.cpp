/*
 * Draws one bracket of a rank reward list.
 */
#include "ui/race/rank_reward_view.h"

#include "engine/app.h"

REGISTER_COMPONENT(RankRewardRow);

void RankRewardRow::Show(int lastPlace, std::string_view label, std::string_view reward, bool isOwn) {
  // A bracket of several places, such as "2-3" with last place 3, gets its label instead of a
  // medal.
  const bool hasMedal = lastPlace <= 3 && label == std::to_string(lastPlace);
  card.Set(GetApp().assets.LoadSprite(isOwn ? "Ui|cardChosen" : "Ui|card"));
  medal.Show(hasMedal);
  if (hasMedal) medal.Set(GetApp().assets.LoadSprite("Ranks|medal" + std::to_string(lastPlace)));
  places.Show(!hasMedal);
  places.Set(label);
  rewards.ShowItems(reward);
}
