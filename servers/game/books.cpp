#include <algorithm>
#include <cmath>
#include <vector>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/equippos.h"
#include "config/enums/itemtype.h"
#include "config/tables/herospellex.h"
#include "config/tables/herospellgrade.h"
#include "config/tables/herospelllevel.h"
#include "config/tables/item.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "servers/game/behaviours.h"

// Skill books: a hero wears two, and they act through his first weapon. A book grows by taking in others.

namespace {
constexpr int kSlots = 2, kBookExperience = 14;  // sub-type of materials that books take in

bool Holds(const google::protobuf::RepeatedField<std::uint64_t>& books, std::uint64_t id) {
  return std::ranges::find(books, id) != books.end();
}

bool IsInUse(const Player& player, std::uint64_t book) {
  return std::ranges::any_of(player.herolist(),
                             [&](const auto& hero) { return Holds(hero.skillbookidlist(), book); }) ||
         std::ranges::any_of(player.equipitemlist(),
                             [&](const auto& equip) { return Holds(equip.skillbookidlist(), book); });
}

// The books of a hero are set in the weapon that he wears first, and in no other.
void SetBooksInWeapons(Caller& caller) {
  Player& player = caller.player;
  for (const Messages::Hero& hero : player.herolist()) {
    if (hero.skillbookidlist().empty()) continue;
    const auto* worn = FindIn(hero.equips(), &Messages::Equip::pos, static_cast<std::uint32_t>(EquipPos::Weapon1));
    for (Messages::EquipItem& equip : *player.mutable_equipitemlist()) {
      auto& books = *equip.mutable_skillbookidlist();
      if (worn && worn->id() == equip.id()) {
        books = hero.skillbookidlist();
      } else if (std::ranges::any_of(books, [&](auto id) { return id && Holds(hero.skillbookidlist(), id); })) {
        books.Clear();
      }
    }
  }
}

ErrorCodeEnum Wear(Player& player, std::uint64_t book, std::uint32_t slot) {
  if (slot < 1 || slot > kSlots) return ERR_SKILL_BOOK_POS;
  const Messages::SkillBook* chosen = FindIn(player.skillbooklist(), &Messages::SkillBook::id, book);
  if (!chosen) return ERR_SKILL_BOOK_NOT_EXIST;
  Messages::Hero* hero = FindIn(*player.mutable_herolist(), &Messages::Hero::isusing, true);
  if (!hero) return ERR_HERO_NOT_EXIST;
  if (IsInUse(player, book)) return ERR_SKILL_BOOK_USED;
  auto& worn = *hero->mutable_skillbookidlist();
  while (worn.size() < kSlots) worn.Add(0);
  const auto* other = FindIn(player.skillbooklist(), &Messages::SkillBook::id, worn[kSlots - static_cast<int>(slot)]);
  if (other && other->tplid() == chosen->tplid()) return ERR_SKILL_BOOK_REPEATED;
  worn.Set(static_cast<int>(slot) - 1, book);
  return SUCCESSED;
}

// What a book is worth as food: its own value, and a share of what it has taken in.
std::uint32_t ValueOf(const Messages::SkillBook& book) {
  const auto level = GetConfigDic<HerospelllevelData>().Find(static_cast<int>(book.level()));
  const auto gathered = static_cast<float>((level ? level->allExp : 0) + static_cast<int>(book.exp()));
  const auto share = static_cast<float>(Number(Arg(HeroArg::kSpellExpFix)));
  const int own = ConfigUtility::GetItemData(static_cast<int>(book.tplid()))->spellExp;
  return static_cast<std::uint32_t>(own + static_cast<int>(std::floor(share * gathered)));
}

int LevelCap(const Messages::SkillBook& book) {
  return ConfigUtility::GetHerospellgradeData(static_cast<int>(book.grade()))->gradeLimit;
}

// As far as the grade allows; what is left over counts after the next one.
void RaiseLevel(Messages::SkillBook& book) {
  while (static_cast<int>(book.level()) < LevelCap(book)) {
    const auto row = GetConfigDic<HerospelllevelData>().Find(static_cast<int>(book.level()));
    if (!row || row->cost < 1 || static_cast<int>(book.exp()) < row->cost) return;
    book.set_exp(book.exp() - static_cast<std::uint32_t>(row->cost));
    book.set_level(book.level() + 1);
  }
}

void Remove(Player& player, const Messages::SkillBook& book) {
  auto& books = *player.mutable_skillbooklist();
  for (int i = 0; i < books.size(); ++i) {
    if (&books[i] == &book) return books.DeleteSubrange(i, 1);
  }
}

ErrorCodeEnum Feed(Player& player, const SkillBookLevelUpRequest& request, Messages::SkillBook& book) {
  if (static_cast<int>(book.level()) >= LevelCap(book)) return ERR_SKILL_BOOK_GRADE_MAX;
  if (request.deleteskillbookidlist().empty() && request.itemlist().empty()) return ERR_SKILL_BOOK_LEVEL_UP_NO_ITEM;
  std::uint32_t gained = 0;
  for (const Messages::Item& material : request.itemlist()) {
    const auto row = ConfigUtility::GetItemData(material.tplid());
    const bool isFood = row && row->type == static_cast<int>(ItemType::Material) && row->subType == kBookExperience;
    if (!isFood) return ERR_SKILL_BOOK_LEVEL_UP_ITEM_TYPE;
    const bool hasAll = material.count() <= CountOf(player, material.tplid());
    if (!hasAll || !Pay(player, {material.tplid(), material.count()})) return ERR_ITEM_INSUFFICIENT;
    gained += static_cast<std::uint32_t>(row->spellExp) * material.count();
  }
  for (const std::uint64_t id : request.deleteskillbookidlist()) {
    const auto* food = FindIn(player.skillbooklist(), &Messages::SkillBook::id, id);
    if (!food) return ERR_SKILL_BOOK_NOT_EXIST;  // also one that is named twice
    if (food->islock()) return ERR_SKILL_BOOK_IS_LOCK;
    if (food == &book || IsInUse(player, id)) return ERR_SKILL_BOOK_USED;
    gained += ValueOf(*food);
    Remove(player, *food);
  }
  book.set_exp(book.exp() + gained);
  RaiseLevel(book);
  return SUCCESSED;
}

// One that the book doesn't have yet.
void AddEffect(Messages::SkillBook& book) {
  std::vector<int> open;
  for (const HerospellexData& row : GetConfigDic<HerospellexData>()) {
    const auto& had = book.extraeffect();
    if (!row.isOff && std::ranges::find(had, static_cast<std::uint32_t>(row.id)) == had.end()) open.push_back(row.id);
  }
  if (!open.empty()) book.add_extraeffect(static_cast<std::uint32_t>(open[book.id() % open.size()]));
}

ErrorCodeEnum RaiseGrade(Player& player, Messages::SkillBook& book) {
  const int quality = ConfigUtility::GetItemData(static_cast<int>(book.tplid()))->quality;
  const auto most = PairList(Arg(HeroArg::kSpellQualityGrade));
  const bool canRise = std::any_of(most.begin(), most.end(), [&](const auto& pair) {
    return pair[0] == quality && static_cast<int>(book.grade()) < pair[1];
  });
  const auto grade = ConfigUtility::GetHerospellgradeData(static_cast<int>(book.grade()));
  const auto next = GetConfigDic<HerospellgradeData>().Find(static_cast<int>(book.grade()) + 1);
  if (!canRise || !next) return ERR_SKILL_BOOK_GRADE_MAX;
  if (static_cast<int>(book.level()) < grade->gradeLimit) return ERR_SKILL_BOOK_LEVEL_NOT_MAX;
  if (!Pay(player, grade->itemCost) || !Pay(player, grade->cost)) return ERR_ITEM_INSUFFICIENT;
  book.set_grade(book.grade() + 1);
  while (book.extraeffect_size() < next->exEffect) {
    const int before = book.extraeffect_size();
    AddEffect(book);
    if (book.extraeffect_size() == before) break;
  }
  RaiseLevel(book);
  return SUCCESSED;
}
}  // namespace

static const Feature books([](Behaviours& on) {
  on.Always(SetBooksInWeapons);

  on.Command<WearSkillBook>([](Player& player, const WearSkillBookRequest& request, WearSkillBookResponse&) {
    return Wear(player, request.id(), request.pos());
  });
  on.Command<SkillBookLock>([](Player& player, const SkillBookLockRequest& request, SkillBookLockResponse&) {
    auto* book = FindIn(*player.mutable_skillbooklist(), &Messages::SkillBook::id, request.id());
    if (!book) return ERR_SKILL_BOOK_NOT_EXIST;
    book->set_islock(request.islock());
    return SUCCESSED;
  });
  on.Command<SkillBookLevelUp>(
      [](Player& player, const SkillBookLevelUpRequest& request, SkillBookLevelUpResponse& reply) {
        auto* book = FindIn(*player.mutable_skillbooklist(), &Messages::SkillBook::id, request.leveupskillbookid());
        if (!book) return ERR_SKILL_BOOK_NOT_EXIST;
        const ErrorCodeEnum result = Feed(player, request, *book);
        reply.set_level(book->level());
        reply.set_exp(book->exp());
        return result;
      });
  on.Command<SkillBookGradeUp>(
      [](Player& player, const SkillBookGradeUpRequest& request, SkillBookGradeUpResponse& reply) {
        auto* book = FindIn(*player.mutable_skillbooklist(), &Messages::SkillBook::id, request.id());
        if (!book) return ERR_SKILL_BOOK_NOT_EXIST;
        const ErrorCodeEnum result = RaiseGrade(player, *book);
        reply.set_level(book->level());
        reply.set_exp(book->exp());
        reply.set_grade(book->grade());
        *reply.mutable_extraeffect() = book->extraeffect();
        return result;
      });
});
