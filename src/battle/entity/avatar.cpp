#include "battle/entity/avatar.h"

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

Avatar::Avatar(Battle& battle, EntityType type, CampSet) : IEntity(battle, type) {}
Avatar::~Avatar() = default;
void Avatar::Init(AvatarData, std::string_view) {}
void Avatar::ClearControlState() {}
void Avatar::Update() {}
void Avatar::UpdateDeadLogic() {}
Vec2 Avatar::GetForward() const { return {}; }
int Avatar::GetSpeed() const { return {}; }
void Avatar::Move(Vec2) {}
void Avatar::Stay() {}
void Avatar::AddBackForce(Fixed, Vec2, Fixed) {}
void Avatar::BackState(int) {}
void Avatar::ChangeCampTypes(CampSet, IEntity*, ILogicBase*, EntityType) {}
IEntity* Avatar::GetTarget() { return {}; }
void Avatar::FocusCallBack(Vec2, int, bool) {}
void Avatar::ChangeWeapon(std::uint64_t, bool) {}
void Avatar::Reload() {}
void Avatar::TriggerSkill(int, Vec2, bool) {}
bool Avatar::RevDmg(DamageTypeData&, Vec2) { return {}; }
void Avatar::RestoreHp(std::int64_t, int) {}
int Avatar::GetDmgValue(int, IEntity*, int) { return {}; }
std::int64_t Avatar::GetSummonDmgRate() { return {}; }
int Avatar::ShieldIncDmg(DamageTypeData&) { return {}; }
Ref<const BattleelementshieldData> Avatar::GetElementShieldData(int, int, int) const { return {}; }
bool Avatar::HasShield() const { return {}; }
int Avatar::GetShieldElementType() const { return {}; }
bool Avatar::IsDamageImmune(const DamageTypeData&) { return {}; }
void Avatar::RunDeadLogic() {}
void Avatar::ForceDead() {}
void Avatar::ResumeDeadState() {}
void Avatar::Dispose() {}
void Avatar::SetupDeadTrigger(std::string_view) {}
void Avatar::SetupAutoTransferTag(bool, bool) {}
void Avatar::OnCollisionOccur(PCollision2DData&) {}
void Avatar::InitComponents() {}
void Avatar::RemoveRefences() {}
void Avatar::PlayHitAction(bool) {}
Vec2 Avatar::UpdateMove(Vec2) { return {}; }
void Avatar::UpdateBackState() {}
bool Avatar::IsImmuneRepel() { return {}; }
void Avatar::OnDeadTriggerMsg(IEntity*) {}
