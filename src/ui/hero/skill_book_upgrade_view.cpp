#include <algorithm>
#include <utility>

#include "base/messages/skillbookviewmsg.h"
#include "config/tables/herospellgrade.h"
#include "config/tables/herospelllevel.h"
#include "config/tables/spell.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "core/audio_mgr.h"
#include "core/common/screens/skillbookbreaksuccesspopview.h"
#include "core/common/screens/skillbookupgradeview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "player/rules/skill_books.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/skill_book_panel.h"
#include "ui/rewards/reward_light.h"

// Something that the book could take in: a touch takes one more of it, the button in the corner one less.
class SkillBookUpgradeCell final : public UiPart {
 public:
  ItemCell item{*this, "item"};
  Picture chosen{*this, "chosen", "Ui|cellChosen"};
  Text count{*this, "count"};
  Button less{*this, "less", " ", &SkillBookUpgradeCell::OnLess};
  Picture lessSign{*this, "less/sign", "Ui|minus"};

  std::function<void()> onLess;

  void Show(const BookFood& food) {
    const bool isBook = food.item->itemType() == ItemType::SkillBook;
    item->SetData({.item = food.item, .showItemNum = false});
    chosen.Show(food.count > 0);
    less.Show(food.count > 0);
    count.Set(isBook ? "" : Format("{0}/{1}", food.count, food.item->num()));
  }

 private:
  void OnLess() { onLess(); }
};
REGISTER_COMPONENT(SkillBookUpgradeCell);

// Feeds a skill book until it is at the highest level of its grade, then raises it to the next.
class SkillBookUpgradeView final : public View {
 public:
  Text title{*this, "title"};
  Button back{*this, "back", &SkillBookUpgradeView::HideView};
  PanelOf<SkillBookPanel> book{*this, "book"};

  Node feeding{*this, "feeding"};
  Text nextTitle{*this, "feeding/nextTitle", Lang::HeroInfo::SkillAfter};
  Text nextInfo{*this, "feeding/nextInfo"};
  Picture bar{*this, "feeding/bar", "Ui|barBack"};
  Picture barFill{*this, "feeding/bar/fill", "Ui|bar"};
  Text experience{*this, "feeding/experience"};
  Text newLevel{*this, "feeding/newLevel"};
  Text gain{*this, "feeding/gain"};
  Text foodTitle{*this, "feeding/foodTitle", Lang::HeroInfo::ChooseMaterials};
  GridList<SkillBookUpgradeCell> food{*this, "feeding/food"};
  Toggle upToBlue{*this, "feeding/upToBlue", Lang::HeroInfo::AutoUpToBlue, &SkillBookUpgradeView::OnBlue};
  Toggle upToPurple{*this, "feeding/upToPurple", Lang::HeroInfo::AutoUpToPurple, &SkillBookUpgradeView::OnPurple};
  Button levelUp{*this, "feeding/levelUp", Lang::HeroInfo::LevelUp, &SkillBookUpgradeView::LevelUp};

  Node grading{*this, "grading"};
  Text capTitle{*this, "grading/capTitle", Lang::HeroInfo::BookCapLabel};
  Text oldCap{*this, "grading/oldCap"};
  Picture capArrow{*this, "grading/arrow", "Ui|right"};
  Text newCap{*this, "grading/newCap"};
  Text costTitle{*this, "grading/costTitle", Lang::HeroInfo::BookBreakCost};
  ItemCells cost{*this, "grading/cost"};
  Button breakUp{*this, "grading/breakUp", Lang::HeroInfo::BreakThrough, &SkillBookUpgradeView::BreakUp};

  void BeginShow(const Args& args) override {
    const Screens::SkillBookUpgradeView opened = args;
    item_ = opened.book;
    ChooseNothing();
  }
  void Renew() override;

 private:
  static constexpr int kBlue = 3, kPurple = 4;

  void ChooseNothing();
  void ListFood();
  void ShowFood();
  void ShowGain();
  void ShowGrade();
  int LevelsLeft() const;  // that the choice doesn't reach yet

  void OnBlue(bool isOn) { ChooseUpTo(isOn ? kBlue : 0, *upToPurple); }
  void OnPurple(bool isOn) { ChooseUpTo(isOn ? kPurple : 0, *upToBlue); }
  void ChooseUpTo(int quality, ToggleWidget& other);
  void Change(const Item& item, int by);

  void LevelUp();
  void OnLevelUp(const SkillBookLevelUpResponse& reply, const SkillBookLevelUpRequest& request);
  void BreakUp();
  void OnBreakUp(const SkillBookGradeUpResponse& reply);

  Ref<const HerospellgradeData> Grade() const { return ConfigUtility::GetHerospellgradeData(Data().stage); }
  SkillBookData& Data() const { return *item_->skillBookData; }

  Weak<Item> item_;
  std::vector<BookFood> food_;
};
REGISTER_VIEW(SkillBookUpgradeView);

void SkillBookUpgradeView::Renew() {
  if (!item_) return HideViewSoon();
  const bool growsLevel = static_cast<int>(Data().level) < Grade()->gradeLimit;
  if (!growsLevel && Data().stage >= GetMaxGrade(item_->tplConfig->quality)) return HideViewSoon();
  title.Set((growsLevel ? Lang::HeroInfo::LevelUp : Lang::HeroInfo::BreakThrough).Get());
  book->Show(*item_);
  book->effects.Show(!growsLevel);
  feeding.Show(growsLevel);
  grading.Show(!growsLevel);
  growsLevel ? ShowFood() : ShowGrade();
}

void SkillBookUpgradeView::ChooseNothing() {
  food_.clear();
  upToBlue->SetOnQuietly(false);
  upToPurple->SetOnQuietly(false);
}

// ----- Levels -----

// What was chosen stays, as far as the bag still has it.
void SkillBookUpgradeView::ListFood() {
  const std::vector<BookFood> before = std::exchange(food_, FoodFor(*item_));
  SortFood(food_);
  for (BookFood& each : food_) {
    const auto same = std::ranges::find(before, each.item, &BookFood::item);
    if (same != before.end()) each.count = std::min(same->count, static_cast<int>(each.item->num()));
  }
}

void SkillBookUpgradeView::ShowFood() {
  ListFood();
  food.emptyText = Lang::HeroInfo::NoBookMaterials;
  food.Renew(static_cast<int>(food_.size()), [this](SkillBookUpgradeCell& cell, int i) {
    const BookFood& each = food_[i];
    cell.Show(each);
    cell.item->onClickItem = [this](Item& item) { Change(item, 1); };
    cell.onLess = [this, item = Weak<Item>(each.item)] {
      if (item) Change(*item, -1);
    };
  });
  ShowGain();
}

void SkillBookUpgradeView::ShowGain() {
  const std::int64_t gained = ValueOf(food_);
  const int now = static_cast<int>(Data().level);
  const int levels = std::min(LevelsFor(*item_, gained), Grade()->gradeLimit - now);
  const auto row = GetConfigDic<HerospelllevelData>().Find(now);
  const float needed = row ? static_cast<float>(std::max(1, row->cost)) : 1;
  const float held = static_cast<float>(Data().curExp), reached = held + static_cast<float>(gained);
  barFill.GetObject().area.anchorMax.x = std::min(1.0f, reached / needed);
  experience.Set(Format("{0}/{1}", Data().curExp, row ? row->cost : 0));
  newLevel.Set(levels < 1 ? Format(Lang::HeroInfo::BookLevel.Get(), now)
                          : Format(Lang::HeroInfo::BookLevelGain.Get(), now, levels));
  gain.Set(gained < 1 ? "" : Format("+{0}", gained));
  Kit::SetLook(*levelUp, gained > 0 ? Kit::Look::Accent : Kit::Look::Normal);
  const auto next = levels < 1 ? nullptr : GetBasicSpellData(*item_, levels);
  nextTitle.Show(bool(next));
  nextInfo.Set(next ? Utility::GetLangValueByLine(next->infoTextPath) : std::string_view());
}

int SkillBookUpgradeView::LevelsLeft() const {
  return Grade()->gradeLimit - static_cast<int>(Data().level) - LevelsFor(*item_, ValueOf(food_));
}

void SkillBookUpgradeView::ChooseUpTo(int quality, ToggleWidget& other) {
  other.SetOnQuietly(false);
  ListFood();
  for (BookFood& each : food_) each.count = 0;
  if (quality > 0) ChooseFood(*item_, food_, quality);
  RenewSoon();
}

void SkillBookUpgradeView::Change(const Item& item, int by) {
  ListFood();
  const auto found = std::ranges::find(food_, &item, &BookFood::item);
  if (found == food_.end()) return;
  BookFood& each = *found;
  const bool isBook = each.item->itemType() == ItemType::SkillBook;
  if (isBook && by > 0 && each.count > 0) by = -1;  // a second touch leaves it
  const int most = isBook ? 1 : static_cast<int>(each.item->num());
  if (by > 0 && (each.count >= most || LevelsLeft() <= 0)) return;
  each.count = std::max(0, each.count + by);
  RenewSoon();
}

void SkillBookUpgradeView::LevelUp() {
  ListFood();
  SkillBookLevelUpRequest request;
  request.set_leveupskillbookid(item_->dataId);
  for (const BookFood& each : food_) {
    if (each.count < 1) continue;
    if (each.item->itemType() == ItemType::SkillBook) {
      request.add_deleteskillbookidlist(each.item->dataId);
    } else {
      Messages::Item& material = *request.add_itemlist();
      material.set_id(each.item->dataId);
      material.set_tplid(each.item->tplId());
      material.set_count(static_cast<std::uint32_t>(each.count));
    }
  }
  const bool isEmpty = request.deleteskillbookidlist().empty() && request.itemlist().empty();
  if (isEmpty) return ScreenManager::Instance().ShowTip(Lang::HeroInfo::NoMaterialChosenTip.Get());
  Send<SkillBookLevelUp>(std::move(request), &SkillBookUpgradeView::OnLevelUp);
}

// The server need not name the books that are gone.
void SkillBookUpgradeView::OnLevelUp(const SkillBookLevelUpResponse& reply, const SkillBookLevelUpRequest& request) {
  for (const std::uint64_t eaten : request.deleteskillbookidlist()) User().items.RemoveItem(eaten);
  if (!item_) return;
  Data().level = reply.level();
  Data().curExp = reply.exp();
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_ChipUp");
  PopIn(book->icon.GetObject());
  ChooseNothing();
  Tell(SkillBookViewMsg::SkillBookUpgrade());
}

// ----- Grades -----

void SkillBookUpgradeView::ShowGrade() {
  const auto next = GetConfigDic<HerospellgradeData>().Find(Data().stage + 1);
  oldCap.Set(Format(Lang::HeroInfo::BookLevel.Get(), Grade()->gradeLimit));
  newCap.Set(next ? Format(Lang::HeroInfo::BookLevel.Get(), next->gradeLimit) : "");
  cost.ShowPrice(Format("{0}|{1}", Grade()->itemCost, Grade()->cost));
}

void SkillBookUpgradeView::BreakUp() {
  const bool canPay = CanPay(Grade()->itemCost) && CanPay(Grade()->cost);
  if (!canPay) return ScreenManager::Instance().ShowTip(Lang::HeroInfo::BookMaterialsShortTip.Get());
  SkillBookGradeUpRequest request;
  request.set_id(item_->dataId);
  Send<SkillBookGradeUp>(std::move(request), &SkillBookUpgradeView::OnBreakUp);
}

void SkillBookUpgradeView::OnBreakUp(const SkillBookGradeUpResponse& reply) {
  if (!item_) return;
  Data().level = reply.level();
  Data().curExp = reply.exp();
  Data().stage = static_cast<int>(reply.grade());
  std::vector<int>& effects = Data().exEffectIds;
  const auto isNew = [&](std::uint32_t id) {
    return std::ranges::find(effects, static_cast<int>(id)) == effects.end();
  };
  const auto found = std::ranges::find_if(reply.extraeffect(), isNew);
  const int newEffect = found == reply.extraeffect().end() ? 0 : static_cast<int>(*found);
  effects.assign(reply.extraeffect().begin(), reply.extraeffect().end());
  ChooseNothing();
  OpenScreen(Screens::SkillBookBreakSuccessPopView{.book = item_.get(), .effect = newEffect});
  Tell(SkillBookViewMsg::SkillBookUpgrade());
}
