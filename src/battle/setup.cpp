#include "battle/setup.h"

#include "config/tables/heroicsoulgrade.h"

int BattleServantData::skillLevel() const {
  const auto row = GetConfigDic<HeroicsoulgradeData>().Find(stageLevel);
  return row ? row->passiveSkill : 0;
}

int BattleServantData::shapeLevel() const {
  const auto row = GetConfigDic<HeroicsoulgradeData>().Find(stageLevel);
  return row ? row->transformSkill : 0;
}
