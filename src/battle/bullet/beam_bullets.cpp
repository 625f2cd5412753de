#include <algorithm>

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/flow/custom_broken.h"

namespace {
// What laser and liquid share: they don't fly but reach from where they stand, up to the nearest thing that stops them.
class BeamBullet : public BaseBullet {
 public:
  using BaseBullet::BaseBullet;
  Fixed BeamLength() const override { return length_; }
  void SetupWallPos() override {}

 protected:
  int Reach() const {
    const BUDestroyRuleDataReader* rule = curData().bulletDestroy();
    return rule ? rule->bulletDestroy_Distance() : 0;
  }

  // Destroy rules say what stops the beam; it looks for that and for the owner's enemies.
  void SetupDestroyCollisionTypes(bool isPlayerSide) {
    const CampSet enemies =
        isPlayerSide ? CampSet{EntityType::ET_MONSTER, EntityType::ET_PROP} : CampSet{EntityType::ET_PLAYER};
    if (const BUDestroyRuleDataReader* rules = curData().bulletDestroy()) {
      for (const EffectUnitData* record : rules->collisions().list) {
        const EffectSearchTargetData* target = record ? record->effectSearchTarget_Call : nullptr;
        if (!target) continue;
        if (target->effectSearchTarget_Type == SearchTargetType::effectSearchTarget_Type_Wall) {
          stops_ |= {EntityType::ET_WALL, EntityType::ET_PROP};
        } else if (target->effectSearchTarget_Type == SearchTargetType::effectSearchTarget_Type_Character) {
          const bool isFriend =
              target->effectSearchTarget_Faction == SearchTargetFactionType::effectSearchTarget_Faction_Source;
          stops_ |= isFriend && owner_ ? owner_->GetSameCampTypes() : enemies;
        } else if (target->effectSearchTarget_Type == SearchTargetType::effectSearchTarget_Type_Bullet) {
          isStoppedByBullets_ = true;
        }
      }
    }
    sought_ = stops_;
    sought_ |= enemies;
  }

  // In the order in which they lie on its way.
  void FindContacts(Fixed length, Fixed width) {
    battle.collisions->GetCollisionDatasByCircle(GetPosition(), length, width, dir_, sought_,
                                                 owner_ ? owner_->entityId : -1, contactsFound_);
    // The search takes boxes for circles: long walls, and crates that only stand beside the way.
    const Vec2 way = dir_.Normalized() * length;
    std::erase_if(contactsFound_, [&](const auto& data) {
      return data.collisionType == EntityType::ET_WALL ||
             (data.prop && !data.prop->box().TouchesSegment(GetPosition(), way));
    });
    if (sought_.Has(EntityType::ET_WALL)) {
      const auto wall = battle.collisions->FirstWall(GetPosition(), way);
      if (wall) contactsFound_.push_back({.collisionType = EntityType::ET_WALL, .collisionPos = *wall});
    }
    std::stable_sort(contactsFound_.begin(), contactsFound_.end(), [this](const auto& a, const auto& b) {
      return Distance(GetPosition(), a.collisionPos) < Distance(GetPosition(), b.collisionPos);
    });
  }

  bool IsStoppedBy(const PCollision2DData& data) const {
    const bool isBullet = data.avatar && data.avatar->entityType == EntityType::ET_BULLET;
    return stops_.Has(data.collisionType) && (isStoppedByBullets_ || !isBullet);
  }

  // Without a stop the beam has its reach, in whole units; 0 reaches as far as something stops it.
  Fixed FullLength() const {
    const Fixed reach = Reach() / 1000;
    if (!stopDistance_) return reach;
    return Reach() < 1 ? *stopDistance_ : Min(reach, *stopDistance_);
  }

  template <class Hit>
  void HitContacts(Fixed length, Hit hit) {
    List<const IEntity*> done;
    // A hit may start another search.
    List<PCollision2DData> contacts = std::move(contactsFound_);
    for (PCollision2DData& data : contacts) {
      if (data.avatar && std::find(done.begin(), done.end(), data.avatar) != done.end()) continue;
      if (Distance(GetPosition(), data.collisionPos) > length) continue;
      if (data.avatar) done.push_back(data.avatar);
      hit(data);
    }
  }

  List<PCollision2DData> contactsFound_;
  std::optional<Fixed> stopDistance_;  // to what stopped it last
  Fixed length_;

 private:
  CampSet stops_, sought_;
  bool isStoppedByBullets_ = false;
};

// "bulletType_Laser": one beam, which hits once and is gone.
class LaserBullet final : public BeamBullet {
 public:
  using BeamBullet::BeamBullet;

  Box GetRendererBox(Vec2) const override { return Box::Around(GetPosition(), {length_, 1, 0}); }
  bool IsCanHitProp() const override { return Reach() > 0; }
  void OnCollisionOccur(PCollision2DData&) override {}  // it finds its own

 private:
  void Begin() override {
    SetupDestroyCollisionTypes(owner_ && owner_->logicEntityType() == EntityType::ET_PLAYER);
    Extend();
  }

  void Frame() override {
    StartEffects();
    if (muzzle_) {
      SetupPosition(muzzle_->GetOriginPos(), true);
      if (curData().laserBulletFollowDir()) {
        SetupOriginDirection(muzzle_->GetOriginQuaternion(GetPosition()));
      }
    }
    OnMove();
    Finish();
  }

  void OnMove() override {
    Vec2 direction = GetPosition();
    if (AskMovers(direction).turns) dir_ = direction;
    Extend();
    HitContacts(length_, [this](PCollision2DData& data) { BaseBullet::OnCollisionOccur(data); });
  }

  void Extend() {
    Fixed length = Fixed(float(Reach()) / 1000);
    if (length <= 0) length = 20;
    FindContacts(stopDistance_ ? Distance(GetPosition(), stop_) : length, 1);
    stopDistance_.reset();
    Fixed nearest = Reach() > 0 ? Fixed(Reach()) / 1000 : Fixed(30);
    for (const PCollision2DData& data : contactsFound_) {
      const Fixed distance = Distance(GetPosition(), data.collisionPos);
      if (!IsStoppedBy(data) || distance >= nearest) continue;
      stopDistance_ = nearest = distance;
      stop_ = data.collisionPos;
    }
    length_ = FullLength();
  }

  void CheckCollisionDestroyState(PCollision2DData& data) override {
    if (IsCanHitProp()) {
      BaseBullet::CheckCollisionDestroyState(data);
    } else if (IsDestroyedBy(data.collisionType)) {
      ShowHitWallEffect(data.collisionType, data.collisionPos);
    }
  }

  Vec2 stop_;  // where it was stopped; whoever fires it may have moved since
};

// "bulletType_Liquid": a stream that grows, stays and hits again and again. Its muzzle holds it.
class LiquidBullet final : public BeamBullet {
 public:
  using BeamBullet::BeamBullet;

  void OnCollisionOccur(PCollision2DData&) override {}  // it finds its own

 private:
  bool MeetsEndRules(Fixed) override {
    const int limit = curData().bulletExsitTime();
    return limit >= 1 && battle.frameCount() - startTime_ > limit;
  }
  void Begin() override {
    SetupDestroyCollisionTypes(owner_ && owner_->entityType == EntityType::ET_PLAYER);
    fireTime_ = battle.frameCount() - curData().laserBulletTriggerInterval();
  }

  void Frame() override {
    EndByRules();
    if (HasEnded()) return;
    StartEffects();
    OnMove();
  }

  void OnMove() override {
    FindContacts(Reach() > 0 ? Reach() / 1000 : 20, GetRendererBox().Size().y);
    stopDistance_.reset();
    for (const PCollision2DData& data : contactsFound_) {
      if (!IsStoppedBy(data)) continue;
      const Fixed distance = Distance(GetPosition(), data.collisionPos);
      stopDistance_ = Min(distance, stopDistance_.value_or(Fixed(Max(Reach(), 0)) / 1000));
    }
    Grow();
    if (battle.frameCount() - fireTime_ < curData().laserBulletTriggerInterval()) return;
    fireTime_ = battle.frameCount();
    constexpr Fixed kTolerance = Fixed(0.1f);
    HitContacts(length_ + kTolerance, [this](PCollision2DData& data) { BaseBullet::OnCollisionOccur(data); });
  }

  void Grow() {
    const Fixed full = FullLength();
    if (Reach() < 1 || curData().bulletLiqiudDirectScale() != 0 || length_ > full) {
      length_ = full;
    } else {
      length_ += (full - length_) * (curData().bulletSpeed() * kFixedStep / 1000);
    }
  }

  void CheckCollisionDestroyState(PCollision2DData& data) override {
    if (IsDestroyedBy(data.collisionType)) ShowHitWallEffect(data.collisionType, data.collisionPos);
  }

  int fireTime_ = 0;  // frame of the last hits
};
}  // namespace

BULLET_KIND(LaserBullet)
BULLET_KIND(LiquidBullet)
