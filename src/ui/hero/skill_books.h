#pragma once
#include <cstdint>

#include "ui/framework/view.h"

class Item;
struct AvatarData;

// The argument of SkillBookInfoView, which tells all of a skill book.
struct SkillBookInfoLink {
  Item* item = nullptr;
  bool showWear = false;  // one from the bag, which the hero could wear
  bool onlyShow = false;  // nothing can be done with it here: it may be that of another player
};
inline void ShowSkillBook(SkillBookInfoLink link) {
  MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, ViewType::SkillBookInfoView, nullptr, &link);
}

// The book in a slot of the hero, 0 or 1; null where there is none.
Item* BookIn(const AvatarData& hero, std::size_t slot);
