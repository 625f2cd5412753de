#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "config/tables/map.h"
#include "config/texts/chapter.h"
#include "session/team_room.h"
#include "ui/framework/view.h"

// What the screens of single stages share: daily and key trials.

std::string ItemName(int item);
std::string HeadingOf(const MapData& map);  // "1-Snowy Path"

// Alone in a team's room the player leaves it to fight by himself, then it is true. The master of others begins the
// fight with them; who follows one hears that only he can.
bool FightsAlone(const TeamGoalData& goal, std::string mapName);

// What brings the three stars of a stage, and which of them the player has; below it how often he may still enter.
class StarGoals final : public UiPart {
 public:
  Picture card{*this, "card", "Ui|glass"};
  Text label{*this, "label", Lang::Chapter::StarGoals};
  Picture stars[3]{{*this, "star1", "Ui|star"}, {*this, "star2", "Ui|star"}, {*this, "star3", "Ui|star"}};
  Text texts[3]{{*this, "text1"}, {*this, "text2"}, {*this, "text3"}};
  Text count{*this, "count"};
  Picture clock{*this, "clock", "Ui|clock"};
  Text time{*this, "time"};  // that the fight may take

  void Show(int scoreGroup, const std::vector<std::uint32_t>& won);
  void ShowScore(int scoreGroup, int score, int seconds);  // of a map whose goals bring points instead
  void ShowCount(const std::string& text) { count.Set(text); }

  std::function<void()> onClick;  // tells more

  void OnCreate() override;

 private:
  template <class Fill>
  void ForEachGoal(int scoreGroup, Fill fill);
};
