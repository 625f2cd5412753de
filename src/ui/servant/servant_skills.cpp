#include "ui/servant/servant_skills.h"

#include "config/rules/servant_rows.h"
#include "config/tables/heroicsoulspell.h"
#include "config/tables/spell.h"
#include "player/player_info.h"

int SkillLevelOf(const ServantData& servant, ServantSkill skill) {
  switch (skill) {
    case ServantSkill::Shield:
      return servant.skillLevel();
    case ServantSkill::Shape:
      return servant.shapeLevel();
    case ServantSkill::Extra:
      return servant.exSpellLevel();
    case ServantSkill::Level:
      break;
  }
  const SpellData* spell = SkillOf(servant, skill);
  return spell ? spell->level : 0;
}

const HeroicsoulspellData* SkillRowOf(const ServantData& servant, ServantSkill skill, int level) {
  const auto soul = ConfigUtility::GetHeroicsoulData(servant.tplId);
  const int group = skill == ServantSkill::Shield  ? soul->spellGroupId
                    : skill == ServantSkill::Shape ? soul->transformAttack
                                                   : soul->exSpellGroup;
  return ServantRows::First<HeroicsoulspellData>(
      [&](const auto& row) { return row.groupId == group && row.spellLevel == level; });
}

const SpellData* SkillOf(const ServantData& servant, ServantSkill skill, int level) {
  if (skill == ServantSkill::Level) {
    return GetConfigDic<SpellData>().Find(ConfigUtility::GetHeroicsoulData(servant.tplId)->levelSpell).get();
  }
  const HeroicsoulspellData* row = SkillRowOf(servant, skill, level ? level : SkillLevelOf(servant, skill));
  return row ? GetConfigDic<SpellData>().Find(row->spellId).get() : nullptr;
}
