#pragma once
#include <string>

#include "config/enums/herotabtype.h"
#include "ui/parts/page.h"

// A page behind one of the tabs of HeroView. It joins with one line in its own source, and no list names it:
//
//   static const HeroTab runes(HeroTabType::Rune, &ClassOf<RunePage>);
//
// HeroView shows the tab once its function is open, builds the page when it is first chosen, and calls InitPage each
// time. The page is about the hero in use: User().playerInfo.selectAvatar().
class HeroTab {
 public:
  HeroTab(HeroTabType type, ComponentClass& (*page)()) : type_(type), page_(page), next_(first_) { first_ = this; }

  static const ComponentClass* PageOf(HeroTabType type) {  // null where none has joined
    const HeroTab* tab = first_;
    while (tab && tab->type_ != type) tab = tab->next_;
    return tab ? &tab->page_() : nullptr;
  }

 private:
  HeroTabType type_;
  ComponentClass& (*page_)();
  const HeroTab* next_;
  inline static const HeroTab* first_ = nullptr;
};

// The most important thing that can be done for the hero now: its tab, and a few words. Nothing to do: no text.
struct HeroHint {
  HeroTabType tab = HeroTabType::Property;
  std::string text;
};
HeroHint FindHeroHint();
