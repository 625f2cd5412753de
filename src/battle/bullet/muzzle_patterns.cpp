#include "battle/bullet/muzzle_patterns.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/whole_bullet.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/entity_manager.h"

namespace {
// The entry of a list of numbers that begins anew at its end.
std::optional<int> EntryOf(std::string_view list, int index) {
  if (list.empty()) return {};
  const int count = 1 + int(std::count(list.begin(), list.end(), ','));
  for (index %= count; index > 0; --index) NextPart(list, ',');
  return ToInt(NextPart(list, ','));
}

int RandomOf(std::string_view range, Random& random) {
  const int low = ToInt(NextPart(range, ',')), high = ToInt(NextPart(range, ','));
  return random.Range(low, high);
}
}  // namespace

// ----- Waves of single shots -----

// Tells from where and which way each bullet of a wave flies, and whether it goes straight ahead; draws on the way.
template <class Visit>
void BaseMuzzle::Waves::ForEachShot(bool isBundled, Visit visit) {
  Vec2 aim = muzzle_.GetFireDirection(muzzle_.originFirePos_, rule_.abilityBulletSingleShot_FollowTarget() == 1);
  if (rule_.abilityBulletSingleShot_InitialAngle()) aim = muzzle_.originFireDir_;

  const std::string_view angles = rule_.abilityBulletSingleShot_SingleGroupAngle();
  const int spread = rule_.abilityBulletSingleShot_SingleBulletStabilityValue();
  const int turn = EntryOf(rule_.abilityBulletSingleShot_SingleGroupAngle_Change(), count_).value_or(0);
  std::string_view push = rule_.abilityBulletSingleShot_RandomDistanceAdd();
  const bool isPushed = !push.empty();
  const bool isEachPushed = isPushed && ToInt(NextPart(push, '|')) == 0;

  Vec2 origin = muzzle_.originFirePos_;
  const int count = rule_.abilityBulletSingleShot_SingleGroupBulletNumber();
  for (int i = 0; i < count; ++i) {
    const int listed = EntryOf(angles, i).value_or(0);
    const int angle = isBundled ? Bundled(listed) : listed;
    Vec2 direction = aim.Turned(angle);
    if (spread >= 1) direction = direction.Turned(muzzle_.battle_.random.Range(-spread, spread));
    if (turn >= 1) direction = direction.Turned(turn);
    if (isPushed && (i == 0 || isEachPushed)) {
      origin = muzzle_.originFirePos_ + direction.Normalized() * Fixed(RandomOf(push, muzzle_.battle_.random)) / 1000;
    }
    visit(i, origin, direction, angle == 0);
  }
  visit(-1, origin, aim, false);
}

void BaseMuzzle::Waves::Fire() {
  const int now = Now();
  if (const int delay = rule_.abilityBulletSingleShot_ShotDelayTime(); delay > 0 && now - muzzle_.fireTime_ < delay)
    return;
  if (now - lastTime_ < rule_.abilityBulletSingleShot_SingleGroupInterval()) return;

  int extra = rule_.abilityBulletSingleShot_SingleGroupExtraZero();
  ForEachShot(true, [&](int i, Vec2 origin, Vec2 direction, bool isAhead) {
    if (extra >= 1 && (isAhead || i < 0)) {
      SendSideBySide(origin, direction, i < 0 ? extra : extra + 1);
      extra = 0;
    } else if (i >= 0) {
      muzzle_.SendBulletEntities(origin, direction);
    }
    if (i < 0 && rule_.abilityBulletSingleShot_SingleGroupExtraSlant() == 1) {
      muzzle_.SendBulletEntities(origin, direction.Turned(Bundled(45)));
      muzzle_.SendBulletEntities(origin, direction.Turned(Bundled(-45)));
    }
  });
  muzzle_.StartBullets();
  lastTime_ = now;
  if (++count_ >= rule_.abilityBulletSingleShot_SingleGroupNumber()) muzzle_.SetPhase(Phase::kOver);
}

void BaseMuzzle::Waves::Turn() {
  ForEachShot(false, [&](int i, Vec2 origin, Vec2 direction, bool) {
    if (i >= 0 && i < int(muzzle_.bullets_.size())) muzzle_.Place(*muzzle_.bullets_[i], origin, direction);
  });
}

// Side by side, half a unit apart, the middle at the origin.
void BaseMuzzle::Waves::SendSideBySide(Vec2 origin, Vec2 direction, int count) {
  const Vec2 side = direction.Perpendicular().Normalized();
  for (int i = 0; i < count; ++i) muzzle_.SendBulletEntities(origin + side * (Fixed(count - 1 - 2 * i) / 4), direction);
}

int BaseMuzzle::Waves::Bundled(int degrees) const {
  const Fixed change = muzzle_.owner_->buffMgr ? muzzle_.owner_->buffMgr->GetAngleBundle() : Fixed();
  return change == 0 ? degrees : (degrees * (1000 + change) / 1000).Floor();
}

// ----- Bullets on the nodes of an effect -----

void BaseMuzzle::Nodes::Begin() {
  buildTime_ = count_ = 0;
  gliding_.clear();
  hanging_.clear();
  effect_ = {};
  ShowEffect();
}

void BaseMuzzle::Nodes::BeginFire() {
  count_ = 0;
  if (!hanging_.empty()) kept_.push_back({std::exchange(effect_.uid, -1), std::exchange(hanging_, {})});
}

void BaseMuzzle::Nodes::End() { muzzle_.owner_->body.DisableEffectByID(effect_.uid); }

void BaseMuzzle::Nodes::BulletEnd(int entityId) {
  std::erase_if(kept_, [&](KeptEffect& effect) {
    std::erase(effect.bulletIds, entityId);
    if (effect.bulletIds.empty()) muzzle_.owner_->body.DisableEffectByID(effect.uid);
    return effect.bulletIds.empty();
  });
}

void BaseMuzzle::Nodes::ShowEffect() {
  Effect& effect = effect_;
  const FoundPosition found =
      SearchPosition(muzzle_.data_->abilityShotPoint(), {*muzzle_.owner_, muzzle_.owner_, muzzle_.logic_});
  effect.isAttached = found.follow == SearchFollowType::Follow;
  const Vec2 offset = found.position - muzzle_.owner_->GetPosition();
  effect.place = effect.isAttached ? offset : found.position;
  if (rule_.abilityBulletPosition_Toward() == 1) {
    const auto& direction = *muzzle_.data_->abilityShotDirection();
    effect.right = direction.abilityShotDirection_SelfCenterOutward() < 0
                       ? muzzle_.GetFireDirection(muzzle_.originFirePos_, false)
                       : muzzle_.GetGoalPointConnectCoordinate(direction, muzzle_.originFirePos_, true);
    effect.right = effect.right.Normalized();
  } else {
    effect.isMirrored = rule_.abilityBulletPosition_Face() == 1 && !muzzle_.owner_->body.IsFaceRight();
  }
  effect.uid = muzzle_.owner_->body.PlayEffect({.path = rule_.abilityBulletPosition_Call(),
                                                .follows = effect.isAttached,
                                                .position = offset,
                                                .direction = effect.isMirrored ? -kRight2 : effect.right});
}

Vec2 BaseMuzzle::Nodes::EffectPlace() const {
  return effect_.isAttached ? muzzle_.owner_->GetPosition() + effect_.place : effect_.place;
}

// They count from 1.
std::optional<Vec2> BaseMuzzle::Nodes::FindNode(int number) const {
  const EffectAsset* asset = FindAsset(muzzle_.battle_.assets.effects, rule_.abilityBulletPosition_Call());
  const Vec2* node = asset ? FindAsset(asset->nodes, "BulletPos_" + ToText(number)) : nullptr;
  if (!node) return {};
  const Vec2 right = effect_.right, up = right.Perpendicular();
  return EffectPlace() + (effect_.isMirrored ? Vec2{-node->x, node->y} : right * node->x + up * node->y);
}

void BaseMuzzle::Nodes::Build() {
  const int interval = rule_.abilityBulletPosition_BuildTime();
  const int count = rule_.abilityBulletPosition_BulletAmount();
  if (count < 1) {
    muzzle_.SetPhase(Phase::kRunning);
  } else if (interval < 1) {
    for (int i = 0; i < count && muzzle_.phase_ == Phase::kBegun; ++i) BuildNext();
  } else if (Now() - buildTime_ >= interval) {
    BuildNext();
  }
}

void BaseMuzzle::Nodes::BuildNext() {
  buildTime_ = Now();
  const int count = rule_.abilityBulletPosition_BulletAmount();
  const int number = ++count_;
  const Vec2 direction = muzzle_.GetFireDirection(muzzle_.originFirePos_, false);
  if (rule_.abilityBulletPosition_ShotPointSpread() >= 1) return Spread(number, direction);

  const std::optional<Vec2> node = FindNode(number);
  if (!node) return muzzle_.SetPhase(Phase::kOver);
  const bool isHanging = rule_.abilityBulletPosition_Follow() == 1;
  BaseBullet* bullet = muzzle_.SendBulletEntities(isHanging ? muzzle_.originFirePos_ : *node, direction);
  if (isHanging) {
    if (!bullet || bullet->IsDead()) return muzzle_.SetPhase(Phase::kOver);
    bullet->SetupPosition(*node, true);
    hanging_.push_back(bullet->entityId);
  }
  if (count_ >= count) muzzle_.SetPhase(Phase::kRunning);
}

// Bullets start at the muzzle and glide to their nodes; when all are there, they are fired.
void BaseMuzzle::Nodes::Spread(int number, Vec2 direction) {
  constexpr Fixed kShare = Fixed::FromRaw(1288490112);  // 0.29999998, as a float gives it
  const Fixed share = kShare / rule_.abilityBulletPosition_ShotPointSpread();
  for (Gliding& data : gliding_) {
    if (data.isThere) continue;
    data.bullet->SetupPosition(Lerp(data.bullet->GetPosition(), data.target, share), true);
    // Their square vanishes before the distance does, which rounding may keep above 0 for ever.
    data.isThere = (data.bullet->GetPosition() - data.target).SqrMagnitude() <= 0;
  }
  if (int(gliding_.size()) < rule_.abilityBulletPosition_BulletAmount()) {
    const std::optional<Vec2> node = FindNode(number);
    BaseBullet* bullet = node ? muzzle_.SendBulletEntities(muzzle_.originFirePos_, direction) : nullptr;
    if (!bullet) return muzzle_.SetPhase(Phase::kOver);
    if (rule_.abilityBulletPosition_Follow() == 1) hanging_.push_back(bullet->entityId);
    gliding_.push_back({bullet, *node});
  } else if (std::all_of(gliding_.begin(), gliding_.end(), [](const auto& data) { return data.isThere; })) {
    muzzle_.SetPhase(Phase::kRunning);
  }
}

void BaseMuzzle::Nodes::Fire() {
  if (rule_.abilityBulletPosition_Whole()) return FireWhole();
  const int interval = rule_.abilityBulletPosition_ShotDelayTime();
  if (interval < 1) {
    for (std::size_t i = 0; i < muzzle_.bullets_.size(); ++i)
      AimAndStart(*muzzle_.bullets_[i]);  // one may end the muzzle
    return muzzle_.SetPhase(Phase::kOver);
  }
  if (Now() - startTime_ < interval) return;
  startTime_ = Now();
  if (count_ < int(muzzle_.bullets_.size())) AimAndStart(*muzzle_.bullets_[count_]);
  if (++count_ >= int(muzzle_.bullets_.size())) muzzle_.SetPhase(Phase::kOver);
}

void BaseMuzzle::Nodes::AimAndStart(BaseBullet& bullet) {
  bullet.SetupOriginDirection(muzzle_.GetFireDirection(bullet.GetPosition(), false));
  bullet.Trigger();
}

void BaseMuzzle::Nodes::FireWhole() {
  if (muzzle_.bullets_.empty()) return muzzle_.SetPhase(Phase::kOver);
  const List<BaseBullet*> children(muzzle_.bullets_.begin(), muzzle_.bullets_.end());
  const Counted<WholeBullet> carrier = muzzle_.battle_.entities->CreateWholeBullet(
      *muzzle_.owner_, muzzle_.logic_, children, {}, &children.front()->curData().Record());
  if (carrier) {
    muzzle_.bullets_.clear();  // the carrier's from now on, which also shows their nodes
    for (const BaseBullet* bullet : children) BulletEnd(bullet->entityId);
    carrier->body.Setup(rule_.abilityBulletPosition_Call());
    carrier->SetupPosition(EffectPlace(), true);
    carrier->SetupSameCamps(muzzle_.owner_->GetSameCampTypes());
    carrier->SetLogicEntityType(muzzle_.owner_->entityType);
    AimAndStart(*carrier);
  }
  muzzle_.SetPhase(Phase::kOver);
  if (carrier) muzzle_.wholeBullets_.push_back(carrier.get());
}

// ----- Rays -----

void BaseMuzzle::Rays::Begin() {
  buildTime_ = buildCount_ = 0;
  rays_.clear();
}

void BaseMuzzle::Rays::Build() {
  const int interval = rule_.abilityBulletCircle_BuildTime();
  const int count = rule_.abilityBulletCircle_BuildCount();
  if (count < 1) {
    muzzle_.SetPhase(Phase::kRunning);
  } else if (interval < 1) {
    for (int i = 0; i < count; ++i) BuildNext();
  } else if (Now() - buildTime_ >= interval) {
    BuildNext();
    buildTime_ = Now();
  }
}

void BaseMuzzle::Rays::BuildNext() {
  const int spread = rule_.abilityBulletCircle_AngleRandValue();
  const int angle = rule_.abilityBulletCircle_StartAngle() + rule_.abilityBulletCircle_AngleInterval() * buildCount_ +
                    muzzle_.battle_.random.Range(-spread, spread);
  const Vec2 direction = muzzle_.GetFireDirection(muzzle_.originFirePos_, false).Turned(angle);
  const int now = Now();
  rays_.push_back({.direction = direction,
                   .startTime = now,
                   .wait = RandomOf(rule_.abilityBulletCircle_AngleStartRandTime(), muzzle_.battle_.random),
                   .lastTime = now - rule_.abilityBulletCircle_AngleBulletInterval()});
  if (++buildCount_ >= rule_.abilityBulletCircle_BuildCount()) muzzle_.SetPhase(Phase::kRunning);
}

void BaseMuzzle::Rays::Fire() {
  const int now = Now(), count = rule_.abilityBulletCircle_AngleBulletNum();
  std::erase_if(rays_, [&](const Ray& ray) { return ray.count >= count && now - ray.startTime >= ray.wait; });
  for (std::size_t i = 0; i < rays_.size(); ++i) {
    Ray& ray = rays_[i];
    if (now - ray.startTime < ray.wait) continue;
    if (now - ray.lastTime < rule_.abilityBulletCircle_AngleBulletInterval()) continue;
    ++ray.count;
    ray.lastTime = now;
    if (BaseBullet* bullet = muzzle_.SendBulletEntities(muzzle_.originFirePos_, ray.direction)) bullet->Trigger();
  }
  if (rays_.empty()) muzzle_.SetPhase(Phase::kOver);
}
