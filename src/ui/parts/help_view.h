#pragma once
#include "config/language_row.h"
#include "ui/framework/view.h"
#include "ui/parts/text_page.h"

// Explains something: a title, a text of any length, and a picture where there is one. Three ids open it: the first
// with text and title, the others with the row of the table guideInfo that has them.
//
//   OpenScreen(Screens::HelpPopView{.text = text, .title = title});
//   OpenScreen(Screens::GuideNewFeaturesView{.guide = 12});
class HelpView : public View {
 public:
  Text title{*this, "title"};
  Button close{*this, "close", &HelpView::HideView};
  Picture picture{*this, "picture"};
  TextPage text{*this, "text"};

  void BeginShow(const Args& args) override;

 protected:
  std::string_view LayoutName() const override { return "HelpView"; }

 private:
  void Explain(std::string_view what, std::string_view name, std::string_view sprite = {});
};

// The way to it: a question mark in the upper left corner of its screen, or wherever the layout puts it.
//
//   HelpButton help{*this, "help", Lang::Smithy::HubHelp, Lang::Smithy::HubHelpTitle};      text and title
class HelpButton : public Widget {
 public:
  HelpButton(Widgets& owner, std::string_view name, LangText text, LangText title)
      : Widget(owner, name), text_(text), title_(title) {}

  void Bind(Object& object) override;
  Object& Build(Object& parent, std::string_view name) override;

 private:
  LangText text_, title_;
};
