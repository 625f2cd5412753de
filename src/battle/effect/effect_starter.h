#pragma once
#include <string_view>

#include "battle/data/readers.h"
#include "battle/effect/effect_param.h"
#include "battle/memory.h"

class IEntity;
class ILogicBase;

// Starts effects in somebody's name. Documents name what comes next by a record, a list of records and a list of paths,
// any of which may be missing; in which order they start, each kind of document has for itself.
struct EffectStarter {
  IEntity* sender;
  ILogicBase* logic;
  const EffectOtherParam* params = nullptr;
  List<int>* uids = nullptr;  // takes in those of what was started

  void Start(IEntity& target, const EffectUnitData* record) const;
  void Start(IEntity& target, Records<EffectUnitData> records) const;
  void Start(IEntity& target, std::string_view paths, char separator) const;
  // All three, in this order.
  void Start(IEntity& target, const EffectUnitData* record, Records<EffectUnitData> records, std::string_view paths,
             char separator) const;

 private:
  void Keep(int uid) const;
};
