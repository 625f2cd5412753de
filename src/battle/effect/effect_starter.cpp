#include "battle/effect/effect_starter.h"

#include "battle/battle.h"
#include "battle/data/records/effect.h"
#include "battle/data/unit_data.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/entity.h"

void EffectStarter::Start(IEntity& target, const Named<EffectUnitData>& effects) const {
  if (!target.effectMgr) return;
  target.battle.unitData->ForEach(effects, [&](const EffectUnitData& record) {
    const int uid = target.effectMgr->SetupEffectWithData(sender, record, logic, params);
    if (uids && uid >= 0) uids->push_back(uid);
  });
}
