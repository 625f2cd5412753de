#pragma once
#include "config/texts/heroinfo.h"
#include "player/item.h"
#include "ui/framework/lists.h"
#include "ui/framework/view.h"

// The look of a skill book: its picture, what its skill does, and its extra effects. Whoever shows a book puts this
// into their screen and adds only what can be done with it.
//
//   PanelOf<SkillBookPanel> book{*this, "book"};
//   book->Show(*item);

// An extra effect of a skill book, or the place for the next one.
class SkillBookEffectCell final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text content{*this, "content"};
  Text next{*this, "next", Lang::HeroInfo::NextEffectHint};

  void InitCell(int effectId);
  void InitNext();
};

class SkillBookPanel final : public UiPart {
 public:
  Picture frame{*this, "frame"};
  Picture icon{*this, "icon"};
  Picture property{*this, "property"};  // its element
  Text name{*this, "name"};
  Text level{*this, "level"};
  Text type{*this, "type"};
  Text coolDown{*this, "coolDown"};
  Text cost{*this, "cost"};
  Text info{*this, "info"};
  RowList<SkillBookEffectCell> effects{*this, "effects", 100};

  void Show(const Item& book);

  void OnCreate() override;

 private:
  void ShowSkill(const Item& book);
  void ShowEffects(const Item& book);
};
