#include <algorithm>

#include "battle/avatar_data.h"
#include "config/tables/weapontalentspell.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "config/texts/heroinfo.h"
#include "config/texts/weapontalent.h"
#include "core/common/screens/skilltalenttipsview.h"
#include "player/user_info_manager.h"
#include "ui/framework/lists.h"
#include "ui/framework/tab_group.h"
#include "ui/hero/skill_books.h"
#include "ui/parts/skill_book_panel.h"

// The skill book in a weapon's talents, and those in the bag; a touch opens all of a book and what can be done with it.
// Scripts can open it: the server has no command that puts a book there.
class SkillTalentTipsView final : public View {
 public:
  Button close{*this, "close", &SkillTalentTipsView::HideView};
  PanelOf<SkillBookPanel> worn{*this, "worn"};
  Text used{*this, "used", Lang::WeaponTalent::BookInUse};
  Button levelUp{*this, "levelUp", Lang::HeroInfo::LevelUp, &SkillTalentTipsView::OpenWorn};
  Tabs elements{*this, "elements", &SkillTalentTipsView::OnElement};
  RowList<BookRow> bag{*this, "bag", BookRow::kHeight};

  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  void OnElement() {
    bag->ShowStart();
    RenewSoon();
  }
  void OpenWorn() {
    if (book_) ShowSkillBook({.item = book_.get()});
  }

  Weak<Item> book_;
  std::vector<Weak<Item>> listed_;
};
REGISTER_VIEW(SkillTalentTipsView);

void SkillTalentTipsView::BeginShow(const Args& args) {
  const Screens::SkillTalentTipsView opened = args;
  const auto& level = *opened.level;
  const auto& slots = level.weaponTalentInfo->talentSkills;
  const auto slot =
      std::ranges::find(slots, level.weapontalentspellData->talentLv, &WeaponTalentInfo::TalentSkill::talentSignLv);
  const std::uint64_t id = slot == slots.end() ? 0 : slot->contentId;
  book_ = id ? User().items.GetItemByDataId(id) : nullptr;
  elements->InitTabGroup({Lang::HeroInfo::AllSlots, Lang::BattlePve::FireElement, Lang::BattlePve::WaterElement,
                          Lang::BattlePve::WindElement},
                         0);
  for (int i = 0; i < 4; ++i) elements->GetTab(i)->GetObject().area.size = {118, 62};
}

void SkillTalentTipsView::Renew() {
  for (Widget* widget : std::initializer_list<Widget*>{&worn, &used, &levelUp}) widget->Show(bool(book_));
  if (book_) worn->Show(*book_);
  listed_ = BooksInBag(elements->Selected(), {book_ ? book_->dataId : 0}, false);
  bag.emptyText = Lang::HeroInfo::NoBooks;
  bag.Renew(static_cast<int>(listed_.size()), [this](BookRow& row, int i) { row.Show(*listed_[i]); });
}
