#include "battle/entity/components/warning_mgr.h"

#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/bullet/base_surrounder.h"
#include "battle/data/param_modify.h"
#include "battle/data/skill/base_skill.h"
#include "battle/data/weapon/weapon.h"
#include "battle/effect/base_effect.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/bullet_bank_mgr.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/components/element_effect_mgr.h"
#include "battle/entity/components/focus_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/surrounder_mgr.h"
#include "battle/entity/components/warning_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/monster.h"
#include "battle/entity/player_ctrl.h"
#include "battle/graph/battle_graph.h"
#include "battle/map/path/path_finder_mgr.h"

WarningMgr::WarningMgr(Avatar& owner, Fixed) : owner_(owner) {}
void WarningMgr::Update() {}
const List<Counted<Avatar>>& WarningMgr::GetTargets() {
  static List<Counted<Avatar>> none;
  return none;
}
int WarningMgr::GetSuitableFocusTargetValue(const Avatar&) const { return {}; }
void WarningMgr::SetupLockTarget(Avatar&) {}
void WarningMgr::SetupTauntTargets(std::span<IEntity* const>, bool) {}
void WarningMgr::CleanTauntTargets() {}
