#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "config/enums/servantaction.h"
#include "player/item.h"
#include "player/player_info.h"
#include "ui/framework/lists.h"
#include "ui/framework/view.h"
#include "ui/parts/placed_picture.h"

struct HeroicsoulData;
struct SpellData;

// What the screens of the servants share.

// Tells all of these screens, and the red marks, that a servant has changed. They keep ids and read it anew. Slots
// count from 0.
void TellServantChange(ServantAction action, ServantType type = {}, int slot = 0);

// A servant as a card, with the skill that it has in the shield or as what the hero turns into. Whoever doesn't own it
// sees it dark.
class ServantCard final : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  Picture back{*this, "back"};
  PlacedPicture picture{*this, "picture"};
  Picture frame{*this, "frame"};
  Picture chosen{*this, "chosen", "Ui|cellChosen"};
  Picture element{*this, "element"};
  Picture costBack{*this, "costBack", "Ui|disc"};
  Text cost{*this, "cost"};
  Text name{*this, "name"};
  Picture stars{*this, "stars"};
  Text level{*this, "level"};
  Picture skillBack{*this, "skillBack", "Ui|disc"};
  Picture skill{*this, "skill"};
  Picture stamp{*this, "stamp"};
  Picture mark{*this, "mark", "Ui|dot"};

  std::function<void()> onClick;

  void Show(const ServantData& servant, ServantType use = ServantType::Shield, bool isOwned = true);
  void Stamp(std::string_view sprite);  // the word for why it gives nothing where it is worn

  void OnCreate() override;

 private:
  void ShowSkill(const SpellData* spell);
};

// A servant's head, for conditions and sets. Touched, it tells more.
class ServantHead final : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  Picture ring{*this, "ring", "Page|ring"};
  Picture icon{*this, "icon"};
  Picture lock{*this, "lock", "Ui|lock"};
  Text weapon{*this, "weapon"};  // on which it is worn
  Text name{*this, "name"};
  Picture stars{*this, "stars"};
  Text missing{*this, "missing"};

  void ShowNeed(const HeroicsoulData& row, int stars);
  void ShowOfSet(const HeroicsoulData& row, std::string_view fault);  // why it isn't assigned; empty: it is

  void OnCreate() override;

 private:
  void Show(const HeroicsoulData& row, std::string_view fault);

  int servant_ = 0;
  std::optional<Item> sought_;  // what brings a servant that the player doesn't own; its tip looks at it
};

// Narrows a list to the servants of one final skill. It offers the skills that those of the list have.
class FinalSkillFilter : public DropDown {
 public:
  using DropDown::DropDown;
  void Offer(const std::vector<int>& servants);
  bool Passes(int servant) const;

 private:
  std::vector<int> series_{0};  // of each option; 0: all
};
