#pragma once
#include "ui/framework/lists.h"
#include "ui/framework/page.h"

class ServantCard final : public UiPart {
 public:
  Picture frame{*this, "frame"};
  Picture icon{*this, "icon"};
  Picture chosen{*this, "chosen", "Ui|cellChosen"};
  Text level{*this, "level"};
};

// All servants there are; those that the player doesn't own are dark.
class ServantPage final : public FigurePage {
 public:
  Text name{*this, "Stage/name"};
  Text level{*this, "Stage/level"};
  GridList<ServantCard> servants{*this, "Side/servants"};

  void InitPage() override { Choose(0); }

 private:
  void Choose(int index);
};
