#include "battle/assets.h"

void BattleAssets::Read(std::string_view) {}
