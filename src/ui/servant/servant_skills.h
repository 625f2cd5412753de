#pragma once

struct HeroicsoulspellData;
struct ServantData;
struct SpellData;

// The four skills of a servant; a step of its grade improves one of them.
enum class ServantSkill { Shield, Shape, Extra, Level };

int SkillLevelOf(const ServantData& servant, ServantSkill skill);

// The skill at a level, the servant's own by default. Null: there is none.
const SpellData* SkillOf(const ServantData& servant, ServantSkill skill, int level = 0);
const HeroicsoulspellData* SkillRowOf(const ServantData& servant, ServantSkill skill, int level);  // not of Level
