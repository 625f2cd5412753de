/*
 * Works out how skill books grow by being fed: FoodFor gathers what can be fed, SortFood orders
 * it, ChooseFood sets how many of each to take, and ValueOf and LevelsFor tell what that brings.
 * Nothing is used up here; the functions only read the player's items and write counts into the
 * caller's list. The marks for worn books run through AnyWorn, which hands each book to one of the
 * two Can functions.
 */
#include "player/rules/skill_books.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <tuple>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/guidelevelp.h"
#include "config/tables/herospellgrade.h"
#include "config/tables/herospellgroup.h"
#include "config/tables/herospelllevel.h"
#include "config/tables/spell.h"
#include "player/rules/functions.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"

namespace {
constexpr int kBookExperience = 14;  // sub-type of such materials

// The helpers below read skillBookData unchecked, so this has to be asked first for items of
// unknown type.
bool IsBook(const Item& item) { return item.itemType() == ItemType::SkillBook && item.skillBookData; }
int LevelOf(const Item& book) { return static_cast<int>(book.skillBookData->level); }

int LevelCap(const Item& book) {
  const auto grade = GetConfigDic<HerospellgradeData>().Find(book.skillBookData->stage);
  // Without a row the cap is 0, and CanBookLevelUp then refuses any level from 0 up.
  return grade ? grade->gradeLimit : 0;
}

// The hero's two book slots.
std::vector<std::uint64_t> WornBooks() {
  const AvatarData* hero = User().playerInfo.selectAvatar();
  return hero ? hero->skillBookIds : std::vector<std::uint64_t>();
}

bool AnyWorn(bool (*can)(const Item& book)) {
  return IsFunctionOpen(GuideLevelP::skillBook) && std::ranges::any_of(WornBooks(), [&](std::uint64_t id) {
           // An id of 0 stands for an empty slot.
           const Item* book = id ? User().items.GetItemByDataId(id) : nullptr;
           return book && IsBook(*book) && can(*book);
         });
}
}  // namespace

Ref<const SpellData> GetBasicSpellData(const Item& book, int moreLevels) {
  for (const HerospellgroupData& row : GetConfigDic<HerospellgroupData>()) {
    // For a book at level 3, moreLevels = 1 finds the spell of level 4. Null where the group has
    // no such level.
    const bool fits = row.groupId == book.tplConfig->spellLvSkill && row.level == LevelOf(book) + moreLevels;
    if (fits) return ConfigUtility::GetSpellData(row.spellId);
  }
  return nullptr;
}

int GetMaxGrade(int quality) {
  for (const auto [of, grade] : PairList(Arg(HeroArg::kSpellQualityGrade))) {
    if (of == quality) return grade;
  }
  return 0;
}

std::vector<BookFood> FoodFor(const Item& book) {
  const std::vector<std::uint64_t> worn = WornBooks();
  std::vector<BookFood> food;
  for (const std::unique_ptr<Item>& item : User().items.items()) {
    const bool isMaterial = item->itemType() == ItemType::Material && item->tplConfig->subType == kBookExperience;
    // A book is never food for itself, nor is one that is locked or worn by the hero in use.
    const bool isSpareBook = IsBook(*item) && item->dataId != book.dataId && !item->skillBookData->isLock &&
                             std::ranges::find(worn, item->dataId) == worn.end();
    if (isMaterial || isSpareBook) food.push_back({item.get()});
  }
  return food;
}

void SortFood(std::vector<BookFood>& food) {
  std::ranges::stable_sort(food, {}, [](const BookFood& each) {
    const bool isBook = IsBook(*each.item);
    // Materials come first, then books; within each the lower quality leads, and among books of
    // one quality the lower level.
    return std::tuple(isBook, each.item->tplConfig->quality, isBook ? LevelOf(*each.item) : 0);
  });
}

std::int64_t FoodValue(const Item& food) {
  const std::int64_t own = food.tplConfig->spellExp;
  if (!IsBook(food)) return own;
  const auto level = GetConfigDic<HerospelllevelData>().Find(LevelOf(food));
  // A book also gives back part of what was fed to it. With 100 of its own, 251 gathered and a
  // share of 0.5, it is worth 100 + 125 = 225.
  const std::int64_t gathered = (level ? level->allExp : 0) + std::int64_t{food.skillBookData->curExp};
  const auto share = static_cast<float>(Number(Arg(HeroArg::kSpellExpFix)));
  return own + static_cast<std::int64_t>(std::floor(share * static_cast<float>(gathered)));
}

std::int64_t ValueOf(const std::vector<BookFood>& food) {
  std::int64_t value = 0;
  for (const auto& [item, count] : food) {
    if (count > 0) value += FoodValue(*item) * count;
  }
  return value;
}

int LevelsFor(const Item& book, std::int64_t experience) {
  // What the book has already gathered counts. With 20 there, 200 more and costs of 100 and 150,
  // one level is reached and 120 remain.
  experience += book.skillBookData->curExp;
  int levels = 0;
  for (;; ++levels) {
    const auto row = GetConfigDic<HerospelllevelData>().Find(LevelOf(book) + levels);
    // A cost below 1 ends the count like a missing row. The grade's cap isn't applied here;
    // callers compare with it themselves.
    if (!row || row->cost < 1 || experience < row->cost) return levels;
    experience -= row->cost;
  }
}

void ChooseFood(const Item& book, std::vector<BookFood>& food, int maxQuality) {
  for (BookFood& each : food) each.count = 0;
  // At the cap this is 0, and neither loop below takes anything.
  const int missing = LevelCap(book) - LevelOf(book);
  std::int64_t experience = 0;
  int books = 0;
  // One book more than the limit is taken.
  const int mostBooks = Int(Arg(HeroArg::kSpellExpNum)) + 1;
  for (BookFood& each : food) {
    // Asked before each book, so the last one taken may bring more than is missing. Books are
    // tried in the list's order, which makes the sorting matter.
    if (LevelsFor(book, experience) >= missing || books >= mostBooks) break;
    if (!IsBook(*each.item) || each.item->tplConfig->quality > maxQuality) continue;
    each.count = 1;
    ++books;
    experience += FoodValue(*each.item);
  }
  // Materials only fill what the books left open, one piece at a time, and maxQuality doesn't hold
  // for them.
  for (BookFood& each : food) {
    if (IsBook(*each.item)) continue;
    const std::int64_t value = FoodValue(*each.item);
    while (each.count < static_cast<int>(each.item->num()) && LevelsFor(book, experience) < missing) {
      ++each.count;
      experience += value;
    }
  }
}

bool CanBookLevelUp(const Item& book) {
  if (LevelOf(book) >= LevelCap(book)) return false;
  std::vector<BookFood> food = FoodFor(book);
  // No limit on quality: the mark asks what is possible at all, and one level gained is enough.
  ChooseFood(book, food, std::numeric_limits<int>::max());
  return LevelsFor(book, ValueOf(food)) > 0;
}

bool CanBookGradeUp(const Item& book) {
  const auto grade = GetConfigDic<HerospellgradeData>().Find(book.skillBookData->stage);
  // Two costs have to be covered, the items and the grade's own cost. The highest grade depends on
  // the book's quality.
  return grade && LevelOf(book) >= grade->gradeLimit && CanPay(grade->itemCost) &&
         CanGrow(book.skillBookData->stage, {GetMaxGrade(book.tplConfig->quality)}, grade->cost);
}

bool AnyBookLevelUp() { return AnyWorn(&CanBookLevelUp); }
bool AnyBookGradeUp() { return AnyWorn(&CanBookGradeUp); }
