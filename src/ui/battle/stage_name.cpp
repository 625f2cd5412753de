#include "ui/battle/stage_name.h"

#include <algorithm>

#include "battle/setup.h"
#include "config/tables/keytrial.h"
#include "config/tables/mainrogue.h"
#include "config/tables/map.h"
#include "config/tables/surviveroguesub.h"
#include "config/tables/warriorrecordevent.h"
#include "config/text_reference.h"

namespace {
std::string_view OwnName(const BattleData& battle) {
  if (battle.battleType == BattleType::BT_SURVIVE_ROGUE) {
    for (const SurviveroguesubData& row : GetConfigDic<SurviveroguesubData>()) {
      if (row.groupId == battle.trialTplId && row.grade == battle.trialGradeId) return row.name;
    }
  } else if (battle.battleType == BattleType::BT_PROP_PVE) {
    for (const KeytrialData& row : GetConfigDic<KeytrialData>()) {
      if (row.groupId == battle.trialTplId && row.sort == battle.trialGradeId) return row.nameText;
    }
  } else if (battle.battleType == BattleType::BT_ROGUE_PVE) {
    const auto row = ConfigUtility::GetMainrogueData(battle.trialGradeId);
    if (row) return row->rogueNameText;
  } else if (battle.battleType == BattleType::BT_WARRIOR_PVE) {
    const auto row = GetConfigDic<WarriorrecordeventData>().Find(battle.eventTplId);
    if (row) return row->nameText;
  }
  return {};
}
}  // namespace

std::string StageName(const BattleData& battle) {
  if (const std::string_view own = OwnName(battle); !own.empty()) return std::string(Utility::GetLangValueByLine(own));
  const auto map = GetConfigDic<MapData>().Find(battle.battleId);
  if (!map) return {};
  return Format("{0}  {1}", Utility::GetLangValueByLine(map->number), Utility::GetLangValueByLine(map->name));
}
