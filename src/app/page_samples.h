#pragma once
#include "ui/parts/page.h"
#include "ui/parts/skill_book_panel.h"
#include "ui/parts/stage_info_panel.h"

// The gallery's pages of the large parts: a stage before its fight beside a skill book, and a page with a figure.
class StagePanel final : public UiPart {
 public:
  PanelOf<StageInfoPanel> stage{*this, "stage"};
  PanelOf<SkillBookPanel> book{*this, "book"};

  void OnCreate() override;
};

class SamplePage final : public FigurePage {
 public:
  SideTabs kinds{*this, "Stage/kinds", &SamplePage::OnKind};
  GridList<PropsItem> gear{*this, "Side/gear", {120, 120}, 14};

  void OnCreate() override;
  void InitPage() override {}

 private:
  void OnKind(int kind);
  void Choose(Item& item);
};
