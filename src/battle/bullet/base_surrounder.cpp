#include "battle/bullet/base_surrounder.h"

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"

BaseSurrounder::BaseSurrounder(Battle& battle) : IEntity(battle, EntityType::ET_SURROUNDER) {}
BaseSurrounder::~BaseSurrounder() = default;

void BaseSurrounder::Init(IEntity& sender, const SurrounderUnitData& record, ILogicBase* logic) {
  sender_ = &sender;
  logic_ = logic;
  buffMgr = std::make_unique<BuffMgr>(*this);
  effectMgr = std::make_unique<EffectMgr>(*this);

  // Its reader is its own, and leaves the sender's modifications with it.
  const std::string_view weaponType = logic ? logic->GetWeaponType() : std::string_view();
  data_ = new SurrounderUnitReader(record);
  data_->userLogicID = logic ? logic->GetBaseLogicId() : 0;
  if (ParamModifyMgr* modifications = sender.GetParamModifyMgr()) modifications->ModifyDatas(data_.get(), weaponType);
  paramModifyMgr_.ModifyDatas(data_.get(), weaponType);

  hitsLeft_ = data_->funnelHpTimes();
  createTime_ = battle.frameCount();
  followRadius_ = Fixed(float(data_->funnelSurroundRadius()) / 1000);
  startDir_ = sender.GetForward();
  orbit_.Setup(data_->funnelSurroundRotateSpeed(), createTime_);
  if (data_->funnelDestroySwitchWeapon() == 1) {
    subscriptions_.push_back(battle.bus.Listen(this, &BaseSurrounder::OnDestroySwitchWeapon));
  }
  StartBornEffects();
}

void BaseSurrounder::StartBornEffects() {
  const auto start = [&](const EffectUnitData* record) {
    if (record) effectMgr->SetupEffectWithData(this, *record, logic_);
  };
  start(data_->funnelBornEffect());
  for (const EffectUnitData* record : data_->funnelBornEffect_Array()) start(record);
  ForEachPath(data_->funnelBornEffect_Path(), '|',
              [&](std::string_view path) { effectMgr->SetupEffect(this, path, logic_); });
}

void BaseSurrounder::SetupStartAngle(Fixed startAngle, Vec2 direction, Vec2 startPos) {
  SetupPosition(startPos + direction.Normalized().Turned(startAngle) * followRadius_);
  orbit_.SetAngle(startAngle.Floor());
  startDir_ = direction;
}

IEntity* BaseSurrounder::GetLogicOwner() const { return logic_ ? logic_->GetOwner() : sender_.get(); }

Vec2 BaseSurrounder::GetForward() const {
  const Avatar* owner = logic_ ? logic_->GetOwner() : nullptr;
  return owner ? owner->GetForward() : kRight2;
}

IEntity* BaseSurrounder::GetTarget() {
  Avatar* owner = logic_ ? logic_->GetOwner() : nullptr;
  return owner ? owner->GetTarget() : nullptr;
}

// ----- Frame -----

void BaseSurrounder::Update() {
  effectMgr->Update();
  buffMgr->Update();
  const int limit = data_->funnelTime();
  if (limit >= 1 && !isDead_ && battle.frameCount() - createTime_ >= limit) RunDeadLogic();
  Follow();
}

// While it stands still it keeps the direction from which the angles count, whatever its own start angle was.
void BaseSurrounder::Follow() {
  const Avatar* owner = logic_ ? logic_->GetOwner() : nullptr;
  if (!owner) return;
  Vec2 direction = startDir_;
  if (data_->funnelFaceLock() != 1) {
    if (orbit_.Step(battle.frameCount())) direction = startDir_.Turned(orbit_.angle());
    SetupRotation(direction.Normalized());
  }
  SetupPosition(owner->GetPosition() + direction.Normalized() * followRadius_);
}

// ----- Life -----

bool BaseSurrounder::RevDmg(DamageTypeData&, Vec2) {
  const int hits = data_->funnelHpTimes();
  if (isDead_ || hits <= 0) return false;
  --hitsLeft_;
  body.SetupAnimatorParam("hpState", Fixed(hitsLeft_ * 1000 / hits) / 1000);
  if (hitsLeft_ <= 0) RunDeadLogic();
  return true;
}

void BaseSurrounder::RunDeadLogic() {
  if (isDead_) return;
  isDead_ = true;
  body.EnterDead(0);
  subscriptions_.clear();
  if (ParamModifyMgr* modifications = sender_->GetParamModifyMgr()) modifications->RemoveSpecifyData(*data_);
}

void BaseSurrounder::Dispose() {
  buffMgr->Dispose(true);
  effectMgr->Dispose();
  subscriptions_.clear();
}

void BaseSurrounder::OnDestroySwitchWeapon(const UpdateWeaponMsg& message) {
  if (message.entity && message.entity == sender_) RunDeadLogic();
}

// ----- Contacts -----

bool BaseSurrounder::IsCollisionEffect(const IEntity& other) const {
  return other.logicEntityType() != logicEntityType() || other.IsEffectOwner();
}

// Bullets do to themselves what a surrounder does to them, see BaseBullet.
void BaseSurrounder::OnCollisionOccur(PCollision2DData&) {}
