#include "session/test_stage.h"

#include <stdexcept>

#include "base/text.h"
#include "config/tables/surviveroguesub.h"

namespace {
template <class Row>
const Row& RowOf(int id) {
  const auto row = GetConfigDic<Row>().Find(id);
  if (!row) throw std::runtime_error("There is no such stage.");
  return *row;
}
}  // namespace

BattleData TestStage(std::string_view name) {
  BattleData battle;
  const bool isMap = name.find(':') == name.npos;
  battle.battleType = isMap ? BattleType::BT_PVE : BattleType(ToInt(NextPart(name, ':')));
  const int id = ToInt(name);
  switch (battle.battleType) {
    case BattleType::BT_PVE:
      battle.battleId = id;
      battle.specifyMonsterData = "1,1";
      break;
    case BattleType::BT_SURVIVE_ROGUE: {
      const auto& row = RowOf<SurviveroguesubData>(id);
      battle.battleId = row.mapId;
      battle.trialType = int(TrialType::Survive_Rogue);
      battle.trialTplId = row.groupId;
      battle.trialGradeId = row.grade;
      break;
    }
    default:
      throw std::runtime_error("Battles of this type can't be started so.");
  }
  return battle;
}
