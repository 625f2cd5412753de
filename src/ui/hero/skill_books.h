#pragma once
#include <cstdint>
#include <vector>

#include "core/common/screens/skillbookinfoview.h"
#include "ui/framework/view.h"
#include "ui/parts/props_item.h"

struct AvatarData;
struct WeaponTalentInfo;
struct WeapontalentspellData;

// The argument of SkillBookInfoView, which tells all of a skill book.
struct SkillBookInfoLink {
  Item* item = nullptr;
  bool showWear = false;  // one from the bag, which the hero could wear
  bool onlyShow = false;  // nothing can be done with it here: it may be that of another player
};
inline void ShowSkillBook(SkillBookInfoLink link) { OpenScreen(Screens::SkillBookInfoView{.link = &link}); }

// The book in a slot of the hero, 0 or 1; null where there is none.
Item* BookIn(const AvatarData& hero, std::size_t slot);

// The books in the bag without those that are worn: the best first, and of equal ones the lowest level, which is food
// for others, or the highest. Of an element, or all for 0.
std::vector<Weak<Item>> BooksInBag(int element, const std::vector<std::uint64_t>& worn, bool highestFirst);

// A book in the bag.
class BookRow final : public UiPart {
 public:
  static constexpr float kHeight = 204;

  ItemCell item{*this, "item"};
  Text name{*this, "name"};
  Text info{*this, "info"};

  void Show(Item& book);
};

// The argument of SkillTalentTipsView: a level of a talent tree that has room for a book.
struct WeaponTalentMainItemData {
  const WeaponTalentInfo* weaponTalentInfo = nullptr;
  const WeapontalentspellData* weapontalentspellData = nullptr;
};
