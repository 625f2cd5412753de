#include "battle/arg_helper.h"

BattleArgHelper::BattleArgHelper() {}
