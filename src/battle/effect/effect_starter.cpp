#include "battle/effect/effect_starter.h"

#include "battle/data/unit_data.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/entity.h"

void EffectStarter::Keep(int uid) const {
  if (uids && uid >= 0) uids->push_back(uid);
}

void EffectStarter::Start(IEntity& target, const EffectUnitData* record) const {
  if (record && target.effectMgr) Keep(target.effectMgr->SetupEffectWithData(sender, *record, logic, params));
}

void EffectStarter::Start(IEntity& target, Records<EffectUnitData> records) const {
  const List<const EffectUnitData*> now(records.begin(), records.end());  // what is started may edit the list
  for (const EffectUnitData* record : now) Start(target, record);
}

void EffectStarter::Start(IEntity& target, std::string_view paths, char separator) const {
  ForEachPath(paths, separator, [&](std::string_view path) {
    if (target.effectMgr) Keep(target.effectMgr->SetupEffect(sender, path, logic, params));
  });
}

void EffectStarter::Start(IEntity& target, const EffectUnitData* record, Records<EffectUnitData> records,
                          std::string_view paths, char separator) const {
  Start(target, record);
  Start(target, records);
  Start(target, paths, separator);
}
