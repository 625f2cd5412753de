#include "battle/effect/search.h"

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/entity/avatar.h"

TargetSearch::TargetSearch(const EffectUnitData*, const SearchContext& context)
    : host_(&context.host), sender_(context.sender), logic_(context.logic) {}
void TargetSearch::Find(List<IEntity*>&) const {}
bool TargetSearch::IsMatchTarget(EntityType, EntityType) const { return {}; }
FoundPosition SearchPosition(const EffectUnitData*, const SearchContext&) { return {}; }
