#pragma once
#include "ui/framework/view.h"

struct SpellData;

// A skill that a servant's stars bring.
class ServantAttributesCell final : public UiPart {
 public:
  Picture star{*this, "star"};
  Picture element{*this, "SpellElementIcon"};
  Text info{*this, "AttInfo"};
  Text level{*this, "SpecialLevel"};

  // Grey until its star is reached. `element`: of the weapons for which it counts, 0 for all; `why`: the weapon has
  // another.
  void InitItem(const SpellData& spell, bool isReached, int spellElement, const std::string& why);
};
