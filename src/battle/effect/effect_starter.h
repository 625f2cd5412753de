#pragma once
#include <string_view>

#include "battle/data/effect_param.h"
#include "battle/data/record_info.h"
#include "battle/memory.h"

class IEntity;
class ILogicBase;
struct EffectUnitData;

// Starts effects in somebody's name.
struct EffectStarter {
  IEntity* sender;
  ILogicBase* logic;
  const EffectOtherParam* params = nullptr;
  List<int>* uids = nullptr;  // takes in those of what was started

  void Start(IEntity& target, const EffectUnitData* record) const { Start(target, {.record = record}); }
  void Start(IEntity& target, const Named<EffectUnitData>& effects) const;
};
