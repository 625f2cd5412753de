#include "core/common/screens/skillbooktipview.h"
#include "ui/parts/skill_book_panel.h"

// Explains a skill book.
class SkillBookTipView final : public View {
 public:
  Button close{*this, "close", &SkillBookTipView::HideView};
  PanelOf<SkillBookPanel> book{*this, "book"};

  void BeginShow(const Args& args) override {
    const Screens::SkillBookTipView opened = args;
    if (opened.book) book->Show(*opened.book);
  }
};
REGISTER_VIEW(SkillBookTipView);
