#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "player/item.h"
#include "player/player_info.h"
#include "ui/framework/lists.h"
#include "ui/framework/view.h"

struct HeroicsoulData;

// What the screens of the servants share. Small pictures of them are columns of their table; this one is as large as a
// hero.
std::string ServantFigure(const HeroicsoulData& row);

// Tells all of these screens, and the red marks, that a servant has changed. They keep ids and read it anew.
void TellServantChange(ServantAction action, ServantType type = {}, int slot = 0);

// A servant as a card. Whoever doesn't own it sees it dark.
class ServantCard final : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  Picture back{*this, "back"};
  Picture picture{*this, "picture"};
  Picture frame{*this, "frame"};
  Picture chosen{*this, "chosen", "Ui|cellChosen"};
  Picture element{*this, "element"};
  Picture costBack{*this, "costBack", "Ui|disc"};
  Text cost{*this, "cost"};
  Text name{*this, "name"};
  Picture stars{*this, "stars"};
  Text level{*this, "level"};
  Picture stamp{*this, "stamp"};
  Picture mark{*this, "mark", "Ui|dot"};

  std::function<void()> onClick;

  void Show(const ServantData& servant, bool isOwned = true);
  void Stamp(std::string_view sprite);  // the word for why it gives nothing where it is worn

  void OnCreate() override;
};

// A servant's head, for conditions and sets. Touched, it tells more.
class ServantHead final : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  Picture ring{*this, "ring", "Page|ring"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Picture stars{*this, "stars"};
  Text missing{*this, "missing"};
  Text weapon{*this, "weapon"};  // on which it is worn

  void Show(const HeroicsoulData& row, int neededStars = -1);  // -1: none are asked for

  void OnCreate() override;

 private:
  int servant_ = 0;
  std::optional<Item> sought_;  // what brings a servant that the player doesn't own; its tip looks at it
};

// Lists that can be narrowed to the servants of one final skill. Option 0 is all of them.
std::vector<std::string> FinalSkillOptions();
bool IsOfFinalSkill(const ServantData& servant, int option);
