#pragma once
#include <optional>
#include <string>

#include "config/texts/servant.h"
#include "player/player_info.h"
#include "ui/framework/view.h"
#include "ui/servant/servant_attributes_cell.h"
#include "ui/servant/servant_parts.h"
#include "ui/servant/servant_skills.h"

struct HeroicsoulData;

// A skill, or the grade that unlocks it. Touched, it tells more.
class ServantSkillCell final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  Picture lock{*this, "lock", "Ui|lock"};
  Text name{*this, "name"};
  Text kind{*this, "kind"};
  Text info{*this, "info"};

  ServantSkill skill{};
  std::function<void()> onClick;

  void Show(const ServantData& servant, ServantSkill shown, const std::string& why);  // why it doesn't count

  void OnCreate() override;
};

// What somebody wants to know of a servant.
struct ServantUse {
  ServantType type{};                  // that is asked about; none: all that it can do
  std::optional<int> weaponElement{};  // skills of other elements don't count; none: all of them do
  bool comparesSkills = false;         // touched ones are shown beside their next level
};

// Who a servant is, and all that it can do. Whoever shows one puts this into their screen, and adds what can be done
// with it.
//
//   PanelOf<ServantPanel> servant{*this, "servant"};
//   servant->Show(*own);
class ServantPanel final : public UiPart {
 public:
  Picture glow{*this, "glow", "Ui|glow"};
  PlacedPicture picture{*this, "picture"};
  Text name{*this, "name"};
  Picture element{*this, "element"};
  Picture stars{*this, "stars"};
  Text level{*this, "level"};
  Text grade{*this, "grade"};
  Text attack{*this, "attack"};
  Text info{*this, "info"};
  RowList<ServantSkillCell> skills{*this, "skills", 138};
  Node form{*this, "form"};  // how the hero then looks, where the form is asked about
  Text starTitle{*this, "starTitle", Lang::Servant::StarEffects};
  RowList<ServantAttributesCell> starSkills{*this, "starSkills", 50};

  void Show(const ServantData& servant, const ServantUse& use = {});
  void Flash(ServantSkill skill);

 private:
  void ShowForm(std::string_view body);
  void ShowStars(const HeroicsoulData& row, int starLevel, const ServantUse& use);
  void ShowSkills(const HeroicsoulData& row, const ServantUse& use);

  ServantData servant_;  // as it was shown
  std::vector<ServantSkill> shown_;
  std::string form_;  // the body that stands there
};
