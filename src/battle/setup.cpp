#include "battle/setup.h"

#include <algorithm>

#include "config/tables/roguecontrol.h"
#include "config/tables/roguecontrollv.h"

const BattleRogueRoomData* GetRoomDataById(const BattleData& data, int roomId, int stageIndex) {
  for (const BattleRogueLayerData& stage : data.run.stages) {
    if (stage.stageIndex != stageIndex) continue;
    const auto room = std::ranges::find(stage.roomDatas, roomId, &BattleRogueRoomData::roomId);
    if (room != stage.roomDatas.end()) return &*room;
  }
  return nullptr;
}

int GetRogueCtrlParam(const BattleData& data, RogueCtrlType type) {
  const auto& halls = data.run.commandHalls;
  const auto hall = std::find_if(halls.begin(), halls.end(),
                                 [type](const BattleSoulHostelData& other) { return other.tplId == int(type); });
  const auto row = hall == halls.end() || hall->level == 0 ? nullptr : GetConfigDic<RoguecontrolData>().Find(int(type));
  if (!row) return 0;
  for (const RoguecontrollvData& level : GetConfigDic<RoguecontrollvData>()) {
    if (level.group == row->lvGroup && level.lv == hall->level) return level.typeArg;
  }
  return 0;
}
