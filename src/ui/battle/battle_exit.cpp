#include "ui/battle/battle_exit.h"

#include "session/battle_manager.h"
#include "ui/framework/view.h"

void LeaveResult(View& result, ViewType next) {
  const auto end = BattleManager::Instance().end();
  end ? end->Leave(next) : result.HideView();
}
