#pragma once
#include "ui/framework/view.h"

struct SpellData;

// A skill that a servant's stars bring.
class ServantAttributesCell final : public UiPart {
 public:
  Picture element{*this, "SpellElementIcon"};
  Text info{*this, "AttInfo"};
  Text level{*this, "SpecialLevel"};

  // Locked ones are grey. `element`: of the weapons for which the skill counts, 0 for all.
  void InitItem(const SpellData& spell, bool isActive, int spellElement, bool isElementRight);
};
