#include "ui/rogue/run_pop.h"

// Screens end with their scene, so the count returns to 0 by itself.
void HoldBattle(int change) {
  static int holders = 0;
  const bool wasHeld = holders > 0;
  holders += change;
  if (wasHeld != (holders > 0) && BattleManager::Exists()) BattleManager::Instance().Pause(holders > 0);
}
