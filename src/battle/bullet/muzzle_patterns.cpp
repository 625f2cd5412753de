#include <algorithm>

#include "base/text.h"
#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_muzzle.h"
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
void BaseMuzzle::ForEachShot(const AbilityBulletSingleShotDataReader& shot, bool isBundled, Visit visit) {
  Vec2 aim = GetFireDirection(originFirePos_, shot.abilityBulletSingleShot_FollowTarget() == 1);
  if (shot.abilityBulletSingleShot_InitialAngle() == "abilityBulletSingleShot_InitialAngle_True") aim = originFireDir_;

  const std::string_view angles = shot.abilityBulletSingleShot_SingleGroupAngle();
  const int spread = shot.abilityBulletSingleShot_SingleBulletStabilityValue();
  const int turn = EntryOf(shot.abilityBulletSingleShot_SingleGroupAngle_Change(), waveIndex_).value_or(0);
  std::string_view push = shot.abilityBulletSingleShot_RandomDistanceAdd();
  const bool isPushed = !push.empty();
  const bool isEachPushed = isPushed && ToInt(NextPart(push, '|')) == 0;

  Vec2 origin = originFirePos_;
  const int count = shot.abilityBulletSingleShot_SingleGroupBulletNumber();
  for (int i = 0; i < count; ++i) {
    const int listed = EntryOf(angles, i).value_or(0);
    const int angle = isBundled ? GetModifyAngleData(listed) : listed;
    Vec2 direction = aim.Turned(angle);
    if (spread >= 1) direction = direction.Turned(battle_.random.Range(-spread, spread));
    if (turn >= 1) direction = direction.Turned(turn);
    if (isPushed && (i == 0 || isEachPushed)) {
      origin = originFirePos_ + direction.Normalized() * Fixed(RandomOf(push, battle_.random)) / 1000;
    }
    visit(i, origin, direction, angle == 0);
  }
  visit(-1, origin, aim, false);
}

void BaseMuzzle::SendShotModeBullets() {
  const auto& shot = *data_->abilityBulletSingleShot();
  const int now = battle_.frameCount();
  if (const int delay = shot.abilityBulletSingleShot_ShotDelayTime(); delay > 0 && now - fireTime_ < delay) return;
  if (now - waveFireTime_ < shot.abilityBulletSingleShot_SingleGroupInterval()) return;

  int extra = shot.abilityBulletSingleShot_SingleGroupExtraZero();
  ForEachShot(shot, true, [&](int i, Vec2 origin, Vec2 direction, bool isAhead) {
    if (extra >= 1 && (isAhead || i < 0)) {
      SendExtraZeroBullets(origin, direction, i < 0 ? extra : extra + 1);
      extra = 0;
    } else if (i >= 0) {
      SendBulletEntities(origin, direction);
    }
    if (i < 0 && shot.abilityBulletSingleShot_SingleGroupExtraSlant() == 1) {
      SendBulletEntities(origin, direction.Turned(GetModifyAngleData(45)));
      SendBulletEntities(origin, direction.Turned(GetModifyAngleData(-45)));
    }
  });
  StartBullets();
  waveFireTime_ = now;
  if (++waveIndex_ >= shot.abilityBulletSingleShot_SingleGroupNumber()) SetState(State::END);
}

void BaseMuzzle::ResetSingleShotBullets() {
  ForEachShot(*data_->abilityBulletSingleShot(), false, [&](int i, Vec2 origin, Vec2 direction, bool) {
    if (i >= 0 && i < int(bullets_.size())) Place(*bullets_[i], origin, direction);
  });
}

// Side by side, half a unit apart, the middle at the origin.
void BaseMuzzle::SendExtraZeroBullets(Vec2 origin, Vec2 direction, int count) {
  const Vec2 side = direction.Perpendicular().Normalized();
  for (int i = 0; i < count; ++i) SendBulletEntities(origin + side * (Fixed(count - 1 - 2 * i) / 4), direction);
}

int BaseMuzzle::GetModifyAngleData(int degrees) const {
  const Fixed change = owner_->buffMgr ? owner_->buffMgr->GetAngleBundle() : Fixed();
  return change == 0 ? degrees : (degrees * (1000 + change) / 1000).Floor();
}

// ----- Bullets on the nodes of an effect -----

void BaseMuzzle::ShowPositionEffect(const AbilityBulletPositionDataReader& rule) {
  PositionEffect& effect = positionEffect_;
  const FoundPosition found = SearchPosition(data_->abilityShotPoint(), {*owner_, owner_, logic_});
  effect.isAttached = found.follow == SearchFollowType::Follow;
  const Vec2 offset = found.position - owner_->GetPosition();
  effect.place = effect.isAttached ? offset : found.position;
  if (rule.abilityBulletPosition_Toward() == 1) {
    const auto& direction = *data_->abilityShotDirection();
    effect.right = direction.abilityShotDirection_SelfCenterOutward() < 0
                       ? GetFireDirection(originFirePos_, false)
                       : GetGoalPointConnectCoordinate(direction, originFirePos_, true);
    effect.right = effect.right.Normalized();
  } else {
    effect.isMirrored = rule.abilityBulletPosition_Face() == 1 && !owner_->body.IsFaceRight();
  }
  effect.uid = owner_->body.PlayEffect({.path = rule.abilityBulletPosition_Call(),
                                        .follows = effect.isAttached,
                                        .position = offset,
                                        .direction = effect.isMirrored ? -kRight2 : effect.right});
}

// Nodes count from 1.
std::optional<Vec2> BaseMuzzle::FindNode(int number) const {
  const auto* rule = data_->abilityBulletPosition();
  const EffectAsset* asset = FindAsset(battle_.assets.effects, rule->abilityBulletPosition_Call());
  const Vec2* node = asset ? FindAsset(asset->nodes, "BulletPos_" + ToText(number)) : nullptr;
  if (!node) return {};
  const PositionEffect& effect = positionEffect_;
  const Vec2 place = effect.isAttached ? owner_->GetPosition() + effect.place : effect.place;
  const Vec2 up = effect.right.Perpendicular();
  return place + (effect.isMirrored ? Vec2{-node->x, node->y} : effect.right * node->x + up * node->y);
}

void BaseMuzzle::SendPositionBullets(const AbilityBulletPositionDataReader& rule) {
  const int interval = rule.abilityBulletPosition_BuildTime();
  const int count = rule.abilityBulletPosition_BulletAmount();
  if (count < 1) {
    SetState(State::RUN);
  } else if (interval < 1) {
    for (int i = 0; i < count && state_ == State::START; ++i) SendSinglePositionBullet(rule);
  } else if (battle_.frameCount() - buildTime_ >= interval) {
    SendSinglePositionBullet(rule);
  }
}

void BaseMuzzle::SendSinglePositionBullet(const AbilityBulletPositionDataReader& rule) {
  buildTime_ = battle_.frameCount();
  const int count = rule.abilityBulletPosition_BulletAmount();
  const int number = ++buildIndex_;
  const Vec2 direction = GetFireDirection(originFirePos_, false);
  if (rule.abilityBulletPosition_ShotPointSpread() >= 1) return SpreadBullets(rule, number, direction);

  const std::optional<Vec2> node = FindNode(number);
  if (!node) return SetState(State::END);
  const bool isHanging = rule.abilityBulletPosition_Follow() == 1;
  BaseBullet* bullet = SendBulletEntities(isHanging ? originFirePos_ : *node, direction);
  if (isHanging) {
    if (!bullet || bullet->IsDead()) return SetState(State::END);
    bullet->SetupPosition(*node, true);
    hangingBullets_.push_back(bullet->entityId);
  }
  if (buildIndex_ >= count) SetState(State::RUN);
}

// Bullets start at the muzzle and glide to their nodes; when all are there, they are fired.
void BaseMuzzle::SpreadBullets(const AbilityBulletPositionDataReader& rule, int number, Vec2 direction) {
  constexpr Fixed kShare = Fixed::FromRaw(1288490112);  // 0.29999998, as a float gives it
  const Fixed share = kShare / rule.abilityBulletPosition_ShotPointSpread();
  for (BulletPosData& data : positions_) {
    if (data.isInPos) continue;
    data.bullet->SetupPosition(Lerp(data.bullet->GetPosition(), data.target, share), true);
    // Their square vanishes before the distance does, which rounding may keep above 0 for ever.
    data.isInPos = (data.bullet->GetPosition() - data.target).SqrMagnitude() <= 0;
  }
  if (int(positions_.size()) < rule.abilityBulletPosition_BulletAmount()) {
    const std::optional<Vec2> node = FindNode(number);
    BaseBullet* bullet = node ? SendBulletEntities(originFirePos_, direction) : nullptr;
    if (!bullet) return SetState(State::END);
    if (rule.abilityBulletPosition_Follow() == 1) hangingBullets_.push_back(bullet->entityId);
    positions_.push_back({bullet, *node});
  } else if (std::all_of(positions_.begin(), positions_.end(), [](const auto& data) { return data.isInPos; })) {
    SetState(State::RUN);
  }
}

void BaseMuzzle::TriggerPositionBullets(const AbilityBulletPositionDataReader& rule) {
  if (rule.abilityBulletPosition_Whole() == "abilityBulletPosition_Whole_True") return TriggerWholeBullets();
  const int interval = rule.abilityBulletPosition_ShotDelayTime();
  if (interval < 1) {
    for (std::size_t i = 0; i < bullets_.size(); ++i) AimAndStart(*bullets_[i]);  // one may end the muzzle
    return SetState(State::END);
  }
  if (battle_.frameCount() - sendFireTime_ < interval) return;
  sendFireTime_ = battle_.frameCount();
  if (buildIndex_ < int(bullets_.size())) AimAndStart(*bullets_[buildIndex_]);
  if (++buildIndex_ >= int(bullets_.size())) SetState(State::END);
}

void BaseMuzzle::TriggerWholeBullets() {
  if (bullets_.empty()) return SetState(State::END);
  const List<BaseBullet*> children(bullets_.begin(), bullets_.end());
  const Counted<WholeBullet> carrier =
      battle_.entities->CreateWholeBullet(*owner_, logic_, children, {}, &children.front()->curData().Record());
  if (carrier) {
    bullets_.clear();  // the carrier's from now on, which also shows their nodes
    for (BaseBullet* bullet : children) BulletEnd(*bullet);
    carrier->body.Setup(data_->abilityBulletPosition()->abilityBulletPosition_Call());
    const PositionEffect& effect = positionEffect_;
    carrier->SetupPosition(effect.isAttached ? owner_->GetPosition() + effect.place : effect.place, true);
    carrier->SetupSameCamps(owner_->GetSameCampTypes());
    carrier->SetLogicEntityType(owner_->entityType);
    AimAndStart(*carrier);
  }
  SetState(State::END);
  if (carrier) wholeBullets_.push_back(carrier.get());
}

// ----- Rays -----

void BaseMuzzle::SendCirclePosBullets(const AbilityBulletCircleDataReader& rule) {
  const int interval = rule.abilityBulletCircle_BuildTime();
  const int count = rule.abilityBulletCircle_BuildCount();
  if (count < 1) {
    SetState(State::RUN);
  } else if (interval < 1) {
    for (int i = 0; i < count; ++i) BuildSingleCircleData(rule);
  } else if (battle_.frameCount() - buildTime_ >= interval) {
    BuildSingleCircleData(rule);
    buildTime_ = battle_.frameCount();
  }
}

void BaseMuzzle::BuildSingleCircleData(const AbilityBulletCircleDataReader& rule) {
  const int spread = rule.abilityBulletCircle_AngleRandValue();
  const int angle = rule.abilityBulletCircle_StartAngle() + rule.abilityBulletCircle_AngleInterval() * buildIndex_ +
                    battle_.random.Range(-spread, spread);
  const Vec2 direction = GetFireDirection(originFirePos_, false).Turned(angle);
  const int now = battle_.frameCount();
  circle_.push_back({.fireDir = direction,
                     .startTime = now,
                     .randTime = RandomOf(rule.abilityBulletCircle_AngleStartRandTime(), battle_.random),
                     .startFireTime = now - rule.abilityBulletCircle_AngleBulletInterval()});
  if (++buildIndex_ >= rule.abilityBulletCircle_BuildCount()) SetState(State::RUN);
}

void BaseMuzzle::TriggerCircleBullet(const AbilityBulletCircleDataReader& rule) {
  const int now = battle_.frameCount(), count = rule.abilityBulletCircle_AngleBulletNum();
  std::erase_if(circle_, [&](const CircleBuildData& ray) {
    return ray.sendCount >= count && now - ray.startTime >= ray.randTime;
  });
  for (std::size_t i = 0; i < circle_.size(); ++i) {
    CircleBuildData& ray = circle_[i];
    if (now - ray.startTime < ray.randTime) continue;
    if (now - ray.startFireTime < rule.abilityBulletCircle_AngleBulletInterval()) continue;
    ++ray.sendCount;
    ray.startFireTime = now;
    if (BaseBullet* bullet = SendBulletEntities(originFirePos_, ray.fireDir)) bullet->Trigger();
  }
  if (circle_.empty()) SetState(State::END);
}
