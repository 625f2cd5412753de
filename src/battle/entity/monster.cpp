#include "battle/entity/monster.h"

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
#include "battle/entity/player_ctrl.h"
#include "battle/graph/battle_graph.h"
#include "battle/map/path/path_finder_mgr.h"

Monster::Monster(Battle& battle)
    : Avatar(battle, EntityType::ET_MONSTER, {EntityType::ET_MONSTER, EntityType::ET_NPC}) {}
Monster::~Monster() = default;
void Monster::Update() {}
void Monster::RunDeadLogic() {}
int Monster::GetEffectScaleSize() const { return {}; }
int Monster::GetElementType() const { return {}; }
bool Monster::NeedCheckBounds() const { return {}; }
bool Monster::IsMonsterBoss() const { return {}; }
bool Monster::IsEndMonsterBoss() const { return {}; }
void Monster::SetLockState(bool) {}
void Monster::SetupLifeTime(int) {}
void Monster::StartMonsterAction() {}
void Monster::SetupFsmState(bool) {}
void Monster::SetupPatrol(std::string_view) {}
std::string_view Monster::GetCurPatrolPoint() { return {}; }
void Monster::InitComponents() {}
void Monster::RemoveRefences() {}
void Monster::OnCollisionEnter(PCollision2DData&) {}
void Monster::SetupWeapons(const MonsterData&) {}
void Monster::CheckNpcCollision(const PCollision2DData&) {}
void Monster::UpdateSummonTime() {}
