#include "player/rules/skill_books.h"

#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/herospellgroup.h"
#include "config/tables/spell.h"
#include "player/item.h"

Ref<const SpellData> GetBasicSpellData(const Item& book) {
  for (const HerospellgroupData& row : GetConfigDic<HerospellgroupData>()) {
    const bool fits = row.groupId == book.tplConfig->spellLvSkill && row.level == int(book.skillBookData->level);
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
