#include "ui/parts/skill_book_panel.h"

// Explains a skill book. Argument: the Item.
class SkillBookTipView final : public View<ViewType::SkillBookTipView> {
 public:
  Button close{*this, "close", &SkillBookTipView::HideView};
  PanelOf<SkillBookPanel> book{*this, "book"};

  void BeginShow(const Args& args) override {
    if (!args.empty()) book->Show(*args[0].As<Item*>());
  }
};
REGISTER_VIEW(SkillBookTipView);
