#include <algorithm>

#include "battle/battle.h"
#include "battle/bullet/base_barrier.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/bullet/base_surrounder.h"
#include "battle/data/unit_data.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/flow/custom_broken.h"
#include "config/tables/monster.h"

namespace {
constexpr int kWallDelay = 2;   // frames in which a bullet that starts in a wall can leave it
constexpr int kBounceTime = 2;  // the same after a bounce

Fixed LongerSide(const Box& box) {
  const Vec3 size = box.Size();
  return Max(size.x, size.y);
}

// Of these kinds an effect on contact strikes what was hit; of the others, the bullet itself.
bool IsOnEntity(SearchTargetType type) {
  return type == SearchTargetType::effectSearchTarget_Type_Character ||
         type == SearchTargetType::effectSearchTarget_Type_Bullet ||
         type == SearchTargetType::effectSearchTarget_Type_Surrounder;
}

bool IsWallBounce(const EffectUnitData& record) {
  if (record.kind != EffectKind::effectBounce || !record.effectBounce_Call) return false;
  const EffectUnitData* target = record.effectBounce_Call->effectPenetration_CollisionTarget;
  return target && target->effectSearchTarget_Call &&
         target->effectSearchTarget_Call->effectSearchTarget_Type == SearchTargetType::effectSearchTarget_Type_Wall;
}

// Bullets turn to monsters only, and not to bosses' parts, traps and the like.
bool IsEjectionTarget(const IEntity& entity) {
  const Avatar* avatar = entity.AsAvatar();
  if (!avatar || !avatar->avatarData.isMonster) return false;
  const auto row = GetConfigDic<MonsterData>().Find(avatar->avatarData.tplId);
  return row && (row->type == 1 || row->type == 5);
}
}  // namespace

// ----- Rules -----

void BaseBullet::SetupCollisionRules() {
  const SearchContext context{*this, this, logic_};
  destroyRules_.clear();
  penetrationTarget_ = ejectionTarget_ = collisionTarget_ = {};
  if (const BUDestroyRuleDataReader* rules = data_->bulletDestroy()) {
    battle.unitData->ForEach(rules->collisions(), [&](const EffectUnitData& record) {
      if (TargetSearch rule(&record, context); rule) destroyRules_.push_back(rule);
    });
  }
  const BUEffectDataReader* effects = data_->bulletEffect();
  if (const auto* block = effects ? effects->bulletEffect_Collision() : nullptr) {
    collisionTarget_ = TargetSearch(block->bulletEffect_Collision_Target(), context);
  }
  wallDestroy_ = IsDestroyedBy(EntityType::ET_WALL);
}

bool BaseBullet::IsDestroyedBy(EntityType type) const {
  return std::any_of(destroyRules_.begin(), destroyRules_.end(),
                     [type](const TargetSearch& rule) { return rule.IsMatchTarget(type, type); });
}

// ----- Contacts -----

// A contact also ends when nobody tests it any longer and the two are far apart.
void BaseBullet::TrimContacts() {
  if (contacts_.empty()) return;
  const Fixed reach = LongerSide(GetRendererBox());
  std::erase_if(contacts_, [&](int id) {
    const IEntity* other = battle.entities->GetEntityByID(id);
    return other && Distance(other->GetPosition(), GetPosition()) > LongerSide(other->GetRendererBox()) + reach;
  });
}

void BaseBullet::OnCollisionOccur(PCollision2DData& data) {
  if (HasEnded()) return;
  if (JudgeHit(data)) OnCollisionEnter(data);
}

// Whether the contact counts, and as what.
bool BaseBullet::JudgeHit(PCollision2DData& data) const {
  IEntity* other = data.avatar;
  const auto judge = [&](EntityType type, EntityType real) {
    data.collisionType = type;
    data.realCollisionType = real;
  };
  switch (data.collisionType) {
    case EntityType::ET_PLAYER:
    case EntityType::ET_PLAYER_NPC:
      judge(EntityType::ET_PLAYER, EntityType::ET_PLAYER);
      return IsHittable(other) && !(IsEffectOwner() && (other == owner_ || other == realOwnerAvatar()));
    case EntityType::ET_MONSTER:
      if (other) judge(other->logicEntityType(), EntityType::ET_MONSTER);
      return IsHittable(other);
    case EntityType::ET_BULLET: {
      const auto* bullet = dynamic_cast<const BaseBullet*>(other);
      const bool hasHp = bullet && bullet->data_->Record().kind == BulletKind::bulletType_HpBullet;
      judge(hasHp ? EntityType::ET_MONSTER : EntityType::ET_BULLET,
            hasHp ? other->logicEntityType() : EntityType::ET_BULLET);
      if (!canBeAtk()) return false;
      return !bullet || !bullet->owner_ || !owner_ ||
             (!bullet->owner_->IsInSameCamp(owner_->logicEntityType()) && other != owner_);
    }
    case EntityType::ET_BARRIER: {
      judge(EntityType::ET_WALL, EntityType::ET_BARRIER);
      const auto* barrier = dynamic_cast<const BaseBarrier*>(other);
      return barrier && barrier->canBeAtk() && barrier->Stops(entityType, logicEntityType());
    }
    case EntityType::ET_SURROUNDER: {
      judge(EntityType::ET_WALL, EntityType::ET_SURROUNDER);
      const auto* surrounder = dynamic_cast<const BaseSurrounder*>(other);
      return surrounder && surrounder->canBeAtk() && surrounder->Stops(entityType, logicEntityType());
    }
    case EntityType::ET_PROP:
      judge(EntityType::ET_WALL, EntityType::ET_WALL);
      if (!data.prop) return true;
      if (data.prop->IsBroken()) return false;
      if (IsCanHitProp()) data.prop->Impact(1, DestroyTrigger::Bullet);
      return true;
    default:
      return false;
  }
}

bool BaseBullet::IsHittable(const IEntity* other) {
  const Avatar* avatar = other ? other->AsAvatar() : nullptr;
  return avatar && !avatar->enterDodge && !avatar->enterDodgeExt && avatar->canBeAtk();
}

void BaseBullet::SetupWallPos() {
  if (HasEnded() || isTriggerWall_ || !wallDestroy_ || InBounceState()) return;
  const Vec2 last = GetLastPosition(), now = GetPosition();
  if (last == Vec2()) return;
  const CollisionManager& walls = *battle.collisions;
  const bool isLeaving = battle.frameCount() - startTime_ < kWallDelay;
  if (isLeaving && (!walls.IsWayFree(last, last) || walls.IsWayFree(last, now))) return;
  CollisionManager::WallHit hit;
  const Box body = Box::Around(Vec3((last + now) * kHalf), GetRendererBox().Size());
  if (!walls.IsInWallBounds(body, last, now, hit)) return;
  PCollision2DData data{.collisionType = EntityType::ET_WALL,
                        .realCollisionType = EntityType::ET_INVALID,
                        .collisionPos = hit.point,
                        .wall = hit.wall};
  OnCollisionEnter(data);
}

// ----- What a hit does -----

void BaseBullet::OnCollisionEnter(PCollision2DData& data) {
  if (HasEnded()) return;
  if (data.collisionType == EntityType::ET_WALL) {
    if (isTriggerWall_) return;  // one wall at a time; only a bounce makes room for the next
    isTriggerWall_ = true;
    StartWallBounces(data);
  }
  if (const BUEffectDataReader* effects = data_->bulletEffect()) {
    if (const auto* block = effects->bulletEffect_Collision()) {
      StartBlock(*block, collisionTarget_, data, data.realCollisionType);
    }
    for (const BUEffectCollisionData* entry : effects->bulletEffect_Collision_Array()) {
      if (!entry) continue;
      const auto& block = *effects->Nested(entry);
      const TargetSearch filter(block.bulletEffect_Collision_Target(), {*this, this, logic_});
      StartBlock(block, filter, data, data.collisionType);
    }
    if (data.realCollisionType == EntityType::ET_BARRIER && data.avatar) StartBarrierEffects(*effects, data);
  }
  CheckCollisionDestroyState(data);
  if (muzzle_) muzzle_->BulletCollision(*this, data);
}

void BaseBullet::StartWallBounces(const PCollision2DData& data) {
  const BUEffectDataReader* effects = data_->bulletEffect();
  const auto* block = effects ? effects->bulletEffect_Collision() : nullptr;
  if (!block || !owner_ || !owner_->effectMgr) return;
  const EffectOtherParam params = ParamsAt(data.collisionPos);
  battle.unitData->ForEach(block->effects().Inline(), [&](const EffectUnitData& record) {
    if (!IsWallBounce(record)) return;
    owner_->effectMgr->SetupEffectWithData(this, record, logic_, &params);
    isTriggerWall_ = false;
  });
}

void BaseBullet::StartBlock(const BUEffectCollisionDataReader& block, const TargetSearch& filter,
                            const PCollision2DData& data, EntityType realType) {
  if (!filter || !filter.IsMatchTarget(data.collisionType, realType)) return;
  if (!IsOnEntity(filter.type())) {
    StartBlockOn(block, *this, data.collisionPos);
  } else if (data.avatar) {
    StartBlockOn(block, *data.avatar, data.collisionPos);
  }
}

void BaseBullet::StartBlockOn(const BUEffectCollisionDataReader& block, IEntity& target, Vec2 hitPos) {
  Start(block.effects(), target, ParamsAt(hitPos));
}

// A barrier gets the effects whatever they were meant for.
void BaseBullet::StartBarrierEffects(const BUEffectDataReader& effects, const PCollision2DData& data) {
  if (const auto* block = effects.bulletEffect_Collision()) StartBlockOn(*block, *data.avatar, data.collisionPos);
  for (const BUEffectCollisionData* entry : effects.bulletEffect_Collision_Array()) {
    if (entry) StartBlockOn(*effects.Nested(entry), *data.avatar, data.collisionPos);
  }
}

// ----- Whether it flies on -----

void BaseBullet::CheckCollisionDestroyState(PCollision2DData& data) {
  if (IsInEjection(data) || IsInPenetration(data) || !data_->bulletDestroy()) return;
  if (IsDestroyedBy(data.collisionType) ? InBounceState() : !IsDestroyedByBullet(data)) return;
  ShowHitWallEffect(data.collisionType, data.collisionPos);
  const Avatar* avatar = data.avatar ? data.avatar->AsAvatar() : nullptr;
  const Vec2 end = avatar ? avatar->body.FindPosition("Hit") : data.collisionPos;
  if (BeamLength() < 0) battle.Show(BulletStopped{entityId, end});
  Finish();
}

void BaseBullet::Bounce(Vec2 direction, Vec2 hitPos) {
  SetupOriginDirection(direction);
  ShowHitWallEffect(EntityType::ET_WALL, hitPos);
  ++bounceTimes_;
  bounceFrame_ = battle.frameCount();
}

// While it leaves a wall, it neither meets another nor ends at one.
bool BaseBullet::InBounceState() const { return bounceTimes_ > 0 && battle.frameCount() - bounceFrame_ < kBounceTime; }

bool BaseBullet::IsDestroyedByBullet(const PCollision2DData& data) {
  const auto* bullet = dynamic_cast<const BaseBullet*>(data.avatar);
  return bullet && bullet->NeedCheckBounds() && bullet->data_->collisonBulletDestroy() != 0;
}

void BaseBullet::ShowHitWallEffect(EntityType type, Vec2 position) {
  if (type != EntityType::ET_WALL || HasEnded()) return;
  const auto* look = data_->bulletColisionWallEffect();
  const bool isOwn = look && !look->bulletColisionWallEffect_Prefab().empty();
  battle.Show(EffectShown{
      .uid = battle.NextEffectResId(),
      .entityId = -1,
      .path = isOwn ? look->bulletColisionWallEffect_Prefab() : "Common/Effect/Prefabs/BattleScenes/Effect_WallHit",
      .point = EffectPointType::EPT_NORMAL,
      .position = position,
      .direction = dir_.Normalized(),
      .seconds = isOwn ? Fixed(look->bulletColisionWallEffect_Time()) / 1000 : kHalf,
      .follows = false,
      .isMuzzleEffect = false,
      .hasDisappear = false,
      .keyword = {},
      .scale = GetEffectScaleSize()});
}

// Whether a hit is one that may be passed through or turned from: by the record's filter, else on any enemy.
bool BaseBullet::IsPassable(const EffectUnitData* record, TargetSearch& filter, const PCollision2DData& data) {
  if (!record) return data.avatar && owner_ && !owner_->IsInSameCamp(data.avatar->entityType);
  if (!filter) filter = TargetSearch(record, {*this, this, logic_});
  return filter.IsMatchTarget(data.collisionType, data.collisionType);
}

void BaseBullet::ChangeFixedDmgRate(int change) {
  fixedDmgRate = (fixedDmgRate + 1000) * (change + 1000) / 1000 - 1000;
}

// The first time leaves the damage as it is; from then on the changes multiply, also that of the hit that ends it.
bool BaseBullet::IsInPenetration(const PCollision2DData& data) {
  const auto& rule = *data_->bulletPenetration();
  if (!IsPassable(rule.bulletPenetration_CollisionTarget(), penetrationTarget_, data)) return false;
  if (penetrationTimes_ > 0) ChangeFixedDmgRate(rule.bulletPenetration_DamageChange());
  if (penetrationTimes_ >= rule.bulletPenetration_Times()) return false;
  ++penetrationTimes_;
  if (Avatar* avatar = realOwnerAvatar()) {
    Start(rule.triggerEffects(), *avatar, ParamsAt(data.collisionPos));
  }
  return true;
}

bool BaseBullet::IsInEjection(const PCollision2DData& data) {
  const auto& rule = *data_->bulletEjection();
  if (!IsPassable(rule.bulletEjection_CollisionTarget(), ejectionTarget_, data)) return false;
  if (ejectionTimes > 0) ChangeFixedDmgRate(rule.bulletEjection_DamageChange());
  if (ejectionTimes >= rule.bulletEjection_Times() || !SetupEjectionTarget(data.avatar)) return false;
  if (Avatar* avatar = realOwnerAvatar()) {
    Start(rule.triggerEffects(), *avatar, ParamsAt(data.collisionPos));
  }
  ++ejectionTimes;
  return true;
}

bool BaseBullet::SetupEjectionTarget(const IEntity* hit) {
  lastTarget_ = target_.get();
  SetupTarget(nullptr);
  List<IEntity*> found;
  if (ejectionTarget_) {
    ejectionTarget_.Find(found);
  } else if (owner_) {
    battle.entities->GetEntitiesByCamp(*owner_, CampType::ENEMY, found);
  }
  const int range = data_->bulletEjection()->bulletEjection_Range();
  const auto next = std::find_if(found.begin(), found.end(), [&](const IEntity* entity) {
    return entity && !entity->IsDead() && entity != hit && entity != lastTarget_ && IsEjectionTarget(*entity) &&
           Distance(entity->GetPosition(), GetPosition()) * 1000 <= range;
  });
  if (next == found.end()) return false;
  SetupTarget((*next)->AsAvatar());
  return true;
}

// Asked after the hit was taken: one that passes through or turns gives energy for its first hit only.
bool BaseBullet::CollisionAddEnergy() const {
  if (data_->bulletPenetration()->bulletPenetration_Times() > 0) return penetrationTimes_ < 2;
  if (data_->bulletEjection()->bulletEjection_Times() > 0) return ejectionTimes < 2;
  return true;
}
