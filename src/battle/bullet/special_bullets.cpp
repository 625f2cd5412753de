#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/effect/base_effect.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/effect_mgr.h"

namespace {
// "bulletType_MisslePosition": flies to a place on an arc, to one side or the other, and hits the ground there.
class MissilePositionBullet final : public BaseBullet {
 public:
  using BaseBullet::BaseBullet;

 private:
  void Begin() override {
    FindTargetPos();
    const bool isLeft = battle.random.Range(0, 360) % 2 == 0;
    const Vec2 middle = (GetPosition() + targetPos_) * kHalf;
    const Vec2 side = (targetPos_ - GetPosition()).Perpendicular() * kHalf;
    center_ = isLeft ? middle - side : middle + side;
  }

  // The effect that its time block starts at once, a damage area as a rule, knows where.
  void FindTargetPos() {
    const BUEffectDataReader* effects = curData().bulletEffect();
    if (!effects || !effects->bulletEffect_Time()) return;
    const int uid = TakeTimeEffects();
    if (const BaseEffect* effect = effectMgr->GetEffectByUid(uid)) targetPos_ = effect->BlastPosition();
  }

  void Frame() override {
    EndByRules();
    if (!IsDead()) OnMove();
  }

  void OnMove() override {
    Vec2 unused = GetPosition();
    const Fixed share = AskMovers(unused).speed / kOneAFrame * kFixedStep;
    const Vec3 arc = Slerp(Vec3(GetPosition() - center_), Vec3(targetPos_ - center_), share);
    const Vec2 next = center_ + arc.Flat();
    SetupOriginDirection(next - GetPosition());
    SetupPosition(next);
    if (Distance(next, targetPos_) > kHalf) return;
    PCollision2DData ground{
        .collisionType = EntityType::ET_WALL, .realCollisionType = EntityType::ET_INVALID, .collisionPos = targetPos_};
    OnCollisionEnter(ground);
  }

  Vec2 targetPos_, center_;
};

// "bulletType_HpBullet": can be shot down. Hits count, or the damage that they do.
class HpBullet final : public BaseBullet {
 public:
  using BaseBullet::BaseBullet;

  void Init(IEntity& sender, const BulletUnitData& record, ILogicBase* logic) override {
    BaseBullet::Init(sender, record, logic);
    hp_ = curData().bulletHP();
    hitsLeft_ = curData().bulletHp_Times();
    const Avatar* avatar = realOwnerAvatar();
    if (const int share = curData().bulletHP_Percent(); share > 0 && avatar) {
      hp_ = avatar->attrMgr->GetAttrValue(AttrType::AT_HP) * share / 1000;
    }
  }

  bool NeedCheckBounds() const override { return true; }

  void RestoreHp(std::int64_t amount) override {
    if (curData().bulletHP() > 0) hp_ += amount;
  }

  bool RevDmg(DamageTypeData& damage, Vec2) override {
    if (HasEnded()) return false;
    std::int64_t& left = hitsLeft_ >= 1 ? hitsLeft_ : hp_;
    if (left < 1) return true;
    left -= &left == &hitsLeft_ ? 1 : damage.revDmg;
    if (left >= 1) return true;
    left = 0;
    StartUsedUpEffects();
    Finish();
    return true;
  }

 private:
  // What it does to bullets that touch it, it then does to itself; only if it has more than one block of that.
  void StartUsedUpEffects() {
    const BUEffectDataReader* effects = curData().bulletEffect();
    if (!effects || effects->bulletEffect_Collision_Array().empty() || IsDead()) return;
    const auto start = [&](const BUEffectCollisionDataReader& block) {
      const EffectUnitData* target = block.bulletEffect_Collision_Target();
      if (!target || !target->effectSearchTarget_Call ||
          target->effectSearchTarget_Call->effectSearchTarget_Type !=
              SearchTargetType::effectSearchTarget_Type_Bullet) {
        return;
      }
      StartBlockOn(block, *this, GetPosition());
    };
    if (const auto* block = effects->bulletEffect_Collision()) start(*block);
    for (const BUEffectCollisionData* entry : effects->bulletEffect_Collision_Array()) {
      if (entry) start(*effects->Nested(entry));
    }
  }

  std::int64_t hp_ = 0;
  std::int64_t hitsLeft_ = 0;
};
}  // namespace

BULLET_KIND(MissilePositionBullet)
BULLET_KIND(HpBullet)
