#include "base/messages/skillbookviewmsg.h"
#include "config/tables/herospellgrade.h"
#include "config/tables/spell.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "core/common/screens/skillbookbreaksuccesspopview.h"
#include "core/common/screens/skillbookinfoview.h"
#include "core/common/screens/skillbookupgradeview.h"
#include "engine/app.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "player/rules/skill_books.h"
#include "ui/framework/ui_config.h"
#include "ui/hero/skill_books.h"
#include "ui/parts/skill_book_panel.h"
#include "ui/rewards/reward_light.h"

namespace {
int LevelCap(int grade) {
  const auto row = GetConfigDic<HerospellgradeData>().Find(grade);
  return row ? row->gradeLimit : 0;
}
}  // namespace

// All of a skill book, and what can be done with it.
class SkillBookInfoView final : public View {
 public:
  PanelOf<SkillBookPanel> book{*this, "book"};
  Button back{*this, "back", &SkillBookInfoView::HideView};
  Button lock{*this, "lock", " ", &SkillBookInfoView::ToggleLock};
  Picture lockSign{*this, "lock/sign"};
  Text most{*this, "most", Lang::HeroInfo::MaxLevelEffect};
  Button replace{*this, "replace", Lang::HeroInfo::WearBook, &SkillBookInfoView::Replace};
  Button levelUp{*this, "levelUp", Lang::HeroInfo::LevelUp, &SkillBookInfoView::Upgrade};
  Button breakUp{*this, "breakUp", Lang::HeroInfo::BreakThrough, &SkillBookInfoView::Upgrade};
  Picture mark{*this, "mark", "Ui|dot"};

  void BeginShow(const Args& args) override {
    const Screens::SkillBookInfoView opened = args;
    const SkillBookInfoLink& link = *opened.link;
    item_ = link.item;
    showWear_ = link.showWear;
    onlyShow_ = link.onlyShow;
  }
  void Renew() override;

 private:
  void ToggleLock();
  void OnLocked();
  void Replace();
  void Upgrade() { OpenScreen(Screens::SkillBookUpgradeView{.book = item_.get()}); }

  Weak<Item> item_;
  bool showWear_ = false, onlyShow_ = false;
};
REGISTER_VIEW(SkillBookInfoView);

void SkillBookInfoView::Renew() {
  if (!item_) return HideViewSoon();  // it was food
  book->Show(*item_);
  const auto& data = *item_->skillBookData;
  const bool isAtCap = static_cast<int>(data.level) >= LevelCap(data.stage);
  const bool isLastGrade = data.stage >= GetMaxGrade(item_->tplConfig->quality);
  replace.Show(showWear_ && !onlyShow_);
  levelUp.Show(!onlyShow_ && !isAtCap);
  breakUp.Show(!onlyShow_ && isAtCap && !isLastGrade);
  most.Show(isAtCap && isLastGrade);
  mark.Show(!onlyShow_ && !showWear_ && (CanBookLevelUp(*item_) || CanBookGradeUp(*item_)));
  lock.Show(item_->dataId != 0);  // one that is only shown belongs to nobody here
  lockSign.Set(GetApp().assets.LoadSprite(data.isLock ? "Ui|lock" : "Ui|lockOpen"));
}

void SkillBookInfoView::ToggleLock() {
  SkillBookLockRequest request;
  request.set_id(item_->dataId);
  request.set_islock(!item_->skillBookData->isLock);
  Send<SkillBookLock>(std::move(request), &SkillBookInfoView::OnLocked);
}

void SkillBookInfoView::OnLocked() {
  if (item_) item_->skillBookData->isLock = !item_->skillBookData->isLock;
}

void SkillBookInfoView::Replace() {
  const Weak<Item> book = item_;
  HideView();
  if (book) Tell(SkillBookViewMsg::ShowWearSkillPanel{.book = book.get()});
}

// A book has reached its next grade. Arguments: the Item, and the new effect, 0 for none.
class SkillBookBreakSuccessPopView final : public View {
 public:
  Text title{*this, "title", Lang::HeroInfo::BookBreakDone};
  Picture frame{*this, "frame"};
  Picture icon{*this, "icon"};
  Picture property{*this, "property"};
  Text name{*this, "name"};
  Text capLabel{*this, "capLabel", Lang::HeroInfo::BookLevelCap};
  Text oldCap{*this, "oldCap"};
  Picture arrow{*this, "arrow", "Ui|right"};
  Text newCap{*this, "newCap"};
  Text effectLabel{*this, "effectLabel", Lang::HeroInfo::NewEffect};
  Picture effectCard{*this, "effectCard", "Ui|card"};
  PanelOf<SkillBookEffectCell> effect{*this, "effect"};
  TouchToClose hint{*this, "hint"};

  void BeginShow(const Args& args) override;
};
REGISTER_VIEW(SkillBookBreakSuccessPopView);

void SkillBookBreakSuccessPopView::BeginShow(const Args& args) {
  const Screens::SkillBookBreakSuccessPopView opened = args;
  const Item& book = *opened.book;
  const int newEffect = opened.effect, grade = book.skillBookData->stage;
  Assets& assets = GetApp().assets;
  frame.Set(assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kSkillBookQualityBg, book.tplConfig->quality)));
  if (const auto spell = GetBasicSpellData(book)) icon.Set(assets.LoadSprite(spell->iconPath));
  const int element = book.tplConfig->weaponElement;
  property.Show(element != 0);
  property.Set(assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kWeaponProperty, element)));
  name.Set(Utility::GetLangValueByLine(book.tplConfig->nameTextPath));
  name->color = UiConfig::QualityColor(book.tplConfig->quality);
  oldCap.Set(Format(Lang::HeroInfo::BookLevel.Get(), LevelCap(grade - 1)));
  newCap.Set(LevelCap(grade) ? Format(Lang::HeroInfo::BookLevel.Get(), LevelCap(grade)) : "Max");
  effectLabel.Show(newEffect != 0);
  effectCard.Show(newEffect != 0);
  effect.Show(newEffect != 0);
  if (newEffect) effect->InitCell(newEffect);
  PopIn(icon.GetObject());
}
