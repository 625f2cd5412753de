#include "battle/setup.h"

int BattleServantData::skillLevel() const { return {}; }
int BattleServantData::shapeLevel() const { return {}; }
