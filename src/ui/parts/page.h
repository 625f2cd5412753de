#pragma once
#include "ui/framework/tab_group.h"
#include "ui/parts/details_card.h"
#include "ui/parts/page_stage.h"

// Large pages: tabs at the left edge, a figure on its stage, at the right all that can be chosen, and beside it what
// was chosen. Such a page declares little more than its own content:
//
//   class RunePage final : public FigurePage {
//    public:
//     GridList<PropsItem> runes{*this, "Side/runes"};
//     void InitPage() override {
//       stage->SetFigure(sprite, size);
//       runes.Show(...);
//       details->Show({.name = ..., .lines = ..., .action = ...});
//     }
//   };

// The tabs of a page, one below the other, each with a picture.
class SideTabs : public Tabs {
 public:
  using Tabs::Tabs;
  Object& Build(Object& parent, std::string_view name) override;
};

// Whatever stands behind a tab that fills the screen.
class Page : public UiPart {
 public:
  virtual void InitPage() = 0;  // each time its tab is chosen
  virtual void SlideIn() {}     // behind it: the page comes into sight
};

class FigurePage : public Page {
 public:
  PanelOf<PageStage> stage{*this, "Stage"};
  Node side{*this, "Side"};
  PanelOf<DetailsCard> details{*this, "Details"};

  void ShowDetails(bool shown);  // without them the stage has more room
  void SlideIn() override;       // what stands at the right comes in from there

  void OnCreate() override;

 private:
  void SetStage(float taken);

  float taken_ = 0;  // of the stage's width, by the details
};
