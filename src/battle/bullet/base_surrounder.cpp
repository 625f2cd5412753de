#include "battle/bullet/base_surrounder.h"

#include "battle/battle.h"
#include "battle/effect/effect_starter.h"
#include "battle/entity/avatar.h"

BaseSurrounder::BaseSurrounder(Battle& battle) : Companion(battle, EntityType::ET_SURROUNDER) {}
BaseSurrounder::~BaseSurrounder() = default;

void BaseSurrounder::Init(IEntity& sender, const SurrounderUnitData& record, ILogicBase* logic) {
  // Its reader is its own, and leaves the sender's modifications with it.
  const Keywords weaponType = logic ? logic->GetWeaponType() : Keywords();
  data_ = new SurrounderUnitReader(record);
  data_->userLogicID = logic ? logic->GetBaseLogicId() : 0;
  if (ParamModifyMgr* modifications = sender.GetParamModifyMgr()) modifications->ModifyDatas(data_.get(), weaponType);
  paramModifyMgr_.ModifyDatas(data_.get(), weaponType);

  Setup(sender, logic, data_->funnelSurroundRotateSpeed());
  followRadius_ = Fixed(float(data_->funnelSurroundRadius()) / 1000);
  startDir_ = sender.GetForward();
  if (data_->funnelDestroySwitchWeapon() == 1) {
    subscriptions_.push_back(battle.bus.Listen(this, &BaseSurrounder::OnDestroySwitchWeapon));
  }
  StartBornEffects();
}

void BaseSurrounder::StartBornEffects() { EffectStarter{this, logic_}.Start(*this, data_->bornEffects()); }

void BaseSurrounder::SetupStartAngle(Fixed startAngle, Vec2 direction, Vec2 startPos) {
  SetupPosition(startPos + direction.Normalized().Turned(startAngle) * followRadius_);
  orbit_.SetAngle(startAngle.Floor());
  startDir_ = direction;
}

Vec2 BaseSurrounder::GetForward() const {
  const Avatar* owner = Creator();
  return owner ? owner->GetForward() : kRight2;
}

IEntity* BaseSurrounder::GetTarget() {
  Avatar* owner = Creator();
  return owner ? owner->GetTarget() : nullptr;
}

// While it stands still it keeps the direction from which the angles count, whatever its own start angle was.
void BaseSurrounder::Follow(const Avatar& creator) {
  Vec2 direction = startDir_;
  if (data_->funnelFaceLock() != 1) {
    if (orbit_.Step(battle.frameCount())) direction = startDir_.Turned(orbit_.angle());
    SetupRotation(direction.Normalized());
  }
  SetupPosition(creator.GetPosition() + direction.Normalized() * followRadius_);
}

bool BaseSurrounder::RevDmg(DamageTypeData&, Vec2) {
  const int hits = data_->funnelHpTimes();
  return !IsDead() && hits > 0 && TakeHit(hits);
}

void BaseSurrounder::RunDeadLogic() {
  if (IsDead()) return;
  Companion::RunDeadLogic();
  if (ParamModifyMgr* modifications = sender_->GetParamModifyMgr()) modifications->Forget(*data_);
}

void BaseSurrounder::OnDestroySwitchWeapon(const UpdateWeaponMsg& message) {
  if (message.entity && message.entity == sender_) RunDeadLogic();
}
