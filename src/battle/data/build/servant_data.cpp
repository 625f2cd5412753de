#include "battle/setup.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/heroicsoulspell.h"

int BattleServantData::transformSpellId() const {
  const auto soul = GetConfigDic<HeroicsoulData>().Find(tplId);
  int spellId = 0;
  if (!soul) return spellId;
  for (const auto& spell : GetConfigDic<HeroicsoulspellData>()) {
    if (spell.groupId == soul->transformAttack && spell.spellLevel == shapeLevel()) spellId = spell.spellId;
  }
  return spellId;
}
