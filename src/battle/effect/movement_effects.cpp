#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/effect/art.h"
#include "battle/effect/base_effect.h"
#include "battle/entity/avatar.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/map/path/a_star_path.h"
#include "battle/map/path/path_finder_mgr.h"
#include "battle/stages.h"
#include "config/tables/monster.h"

// Effects that move entities, whatever these want themselves. Speeds are in thousandths of a unit a second, distances
// in thousandths of a unit.

namespace {
Vec2 StepOf(Vec2 direction, int speed) { return direction.Normalized() * speed / kFramesPerSecond / 1000; }

bool IsWithin(Vec2 a, Vec2 b, int range) { return Distance(a, b) * 1000 <= range; }

// Whoever is moved fast could leap over a wall. The grid alone is too coarse for edges that lie between its points.
bool CanStep(const Battle& battle, Vec2 from, Vec2 to) {
  return battle.aStarPath->IsNodeWalkable(to) && !battle.collisions->IsOnLowWall(to) &&
         battle.collisions->IsWayFree(from, to);
}

void StopPath(IEntity& entity) {
  if (PathFinderMgr* path = entity.GetPathFinder()) path->ClearFindPath();
}

// "effectImpact": its host rushes ahead by a profile of speeds, until it hits somebody, a wall or a limit.
class AvatarImpactEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    if (!call_ || host_->IsImpactImm()) return;
    GoOn();
    SetInControl(true);
    StopPath(*host_);
    direction_ = FindDirection();
  }

 protected:
  void SetupParams() override;
  void FirstFrame() override;
  void Frame() override;
  void End() override;

 private:
  using SpeedStage = std::array<int, 4>;  // first and last speed, frame in which it ends, whether the rush aims anew

  void SetInControl(bool isRushing);
  Vec2 FindDirection() const;
  int ChangeSpeed();  // and direction
  void FindHit(Vec2 next, List<Counted<IEntity>>& hit) const;

  const EffectImpactData::Reader* call_ = nullptr;
  List<SpeedStage> speeds_;
  TargetSearch aim_, collision_;
  bool isRushing_ = false;
  int startTime_ = 0;
  Vec2 origin_, direction_;
  int speed_ = 10;
};

void AvatarImpactEffect::SetupParams() {
  call_ = data_->effectImpact_Call();
  if (!call_) return;
  speeds_ = ReadStages<4>(call_->effectImpact_Speed());
  for (SpeedStage& stage : speeds_) stage[2] = FramesOf(stage[2]);
  aim_ = TargetSearch(call_->effectImpact_Target(), Context());
  collision_ = TargetSearch(call_->effectImpact_Collision_Target(), Context());
}

void AvatarImpactEffect::FirstFrame() {
  startTime_ = battle_.frameCount();
  origin_ = host_->GetPosition();
}

void AvatarImpactEffect::End() {
  if (!isRushing_) return;
  SetInControl(false);
  StopPath(*host_);
}

// Several rushes may hold the same avatar.
void AvatarImpactEffect::SetInControl(bool isRushing) {
  isRushing_ = isRushing;
  if (Avatar* avatar = host_->AsAvatar()) avatar->inControl.Set(isRushing);
}

Vec2 AvatarImpactEffect::FindDirection() const {
  Vec2 direction = host_->GetForward();
  List<IEntity*> targets;
  aim_.Find(targets);
  if (!targets.empty()) direction = targets.front()->GetPosition() - host_->GetPosition();
  if (const int angle = call_->effectImpact_Angle(); angle > 0) direction = direction.Turned(angle);
  if (std::string_view range = call_->effectImpact_AngleRandom(); !range.empty()) {
    const int low = ToInt(NextPart(range, ',')), high = ToInt(NextPart(range, ','));
    direction = direction.Turned(battle_.random.Range(low, high));
  }
  return direction;
}

int AvatarImpactEffect::ChangeSpeed() {
  const int time = battle_.frameCount() - startTime_;
  const SpeedStage* stage = FindStage(speeds_, time);
  if (!stage) return speed_;  // beyond the profile it keeps the last one
  if (stage->back() == 1) direction_ = FindDirection();
  return speed_ = StageValue(*stage, time);
}

void AvatarImpactEffect::Frame() {
  if (battle_.frameCount() - startTime_ >= call_->effectImpact_Time()) return Finish();
  const int speed = ChangeSpeed();
  const Vec2 next = host_->GetPosition() + StepOf(direction_, speed);
  if (Distance(origin_, host_->GetPosition()) * 1000 >= call_->effectImpact_Distance()) return Finish();
  if (!CanStep(battle_, host_->GetPosition(), next)) {
    if (speeds_.size() <= 1) Finish();  // else a later stage may turn away from the wall
    return;
  }
  List<Counted<IEntity>> hit;
  FindHit(next, hit);
  if (hit.empty()) return host_->SetupPosition(next);
  const EffectStarter effects{host_, logic_};
  for (const auto& target : hit) {
    effects.Start(*target, call_->effects());
  }
  Finish();
}

void AvatarImpactEffect::FindHit(Vec2 next, List<Counted<IEntity>>& hit) const {
  const auto radiusOf = [](const IEntity& entity) {
    const Vec3 size = entity.GetRendererBox().Size();
    return (size.x + size.y) * kHalf;
  };
  const bool isByDistance = call_->effectImpact_CalculateRenderer() != 0;
  const Vec2 position = host_->GetPosition();
  const Vec2 center = isByDistance ? position : (position + next) * kHalf;
  const Fixed radius = isByDistance ? Fixed(call_->effectImpact_CalculateDistance()) / 1000
                                    : Max(radiusOf(*host_), Distance(position, next) * kHalf);
  List<IEntity*> targets;
  collision_.Find(targets);
  for (IEntity* target : targets) {
    const Fixed size = isByDistance ? Fixed() : radiusOf(*target);
    if (IsCircleCrossFP(center, radius, target->GetPosition(), size)) hit.push_back(target);
  }
}

// What pushes and pulls others for a while.
class PushingEffect : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

 protected:
  // All that the search finds within the range about the centre; they don't get nearer to it than half a unit. A zero
  // direction leaves a target alone.
  template <class DirectionOf>
  void MoveTargets(int range, int speed, DirectionOf directionOf) const {
    List<IEntity*> targets;
    targets_.Find(targets);
    for (IEntity* target : targets) {
      const Vec2 position = target->GetPosition();
      if (target->IsDead() || !IsWithin(position, center_, range)) continue;
      const Vec2 direction = directionOf(*target), next = position + StepOf(direction, speed);
      if (direction == Vec2() || !CanStep(battle_, position, next) || Distance(next, center_) <= kHalf) continue;
      StopPath(*target);
      target->SetupPosition(next);
    }
  }

  int startTime_ = 0;
  TargetSearch targets_;
  Vec2 center_;
};

// "effectForce": moves others to or from its sender. "Attract" means away from him here.
class ForceEffect final : public PushingEffect {
 public:
  using PushingEffect::PushingEffect;

  void Begin() override {
    if (!call_ || !targets_ || !sender_) return;
    const FoundPosition found = SearchPosition(call_->effectForce_Position(), Context());
    if (found.type == SearchPositionType::None) return;
    startTime_ = battle_.frameCount();
    center_ = found.position;
    const auto* bullet = dynamic_cast<const BaseBullet*>(sender_.get());
    const IEntity* pusher = bullet ? bullet->realOwnerAvatar() : sender_.get();
    from_ = (pusher ? pusher : sender_.get())->GetPosition();
    GoOn();
  }

 protected:
  void SetupParams() override {
    call_ = data_->effectForce_Call();
    if (call_) targets_ = TargetSearch(call_->effectForce_Target(), Context());
  }

  void Frame() override {
    if (battle_.frameCount() - startTime_ >= call_->effectForce_Time()) return Finish();
    const bool isAway = call_->effectForce_Diretion_Attract();
    MoveTargets(call_->effectForce_Range(), call_->effectForce_Value(), [&](const IEntity& target) {
      return isAway ? target.GetPosition() - from_ : from_ - target.GetPosition();
    });
  }

 private:
  const EffectForceData::Reader* call_ = nullptr;
  Vec2 from_;
};

// "effectForceField": moves others to or from its centre, which may go along with somebody.
class ForceFieldEffect final : public PushingEffect {
 public:
  using PushingEffect::PushingEffect;

  void Begin() override {
    if (!call_ || !targets_ || !call_->effectForceField_Position()) return;
    startTime_ = battle_.frameCount();
    GoOn();
  }

 protected:
  void SetupParams() override {
    call_ = data_->effectForceField_Call();
    if (call_) targets_ = TargetSearch(call_->effectForceField_Target(), {*host_, host_, logic_});
  }

  void Frame() override {
    if (battle_.frameCount() - startTime_ >= call_->effectForceField_Time()) return Finish();
    if (call_->effectForceField_DestroyWithCarrier() && host_->IsDead()) return Finish();
    const FoundPosition found = SearchPosition(call_->effectForceField_Position(), Context());
    if (!isPlaced_ || found.follow == SearchFollowType::Follow) center_ = found.position;
    isPlaced_ = true;
    const bool isInwards = call_->effectForceField_Diretion_Attract();
    MoveTargets(call_->effectForceField_Range(), call_->effectForceField_Value(), [&](const IEntity& target) {
      if (StandsFirm(target)) return Vec2();
      return isInwards ? center_ - target.GetPosition() : target.GetPosition() - center_;
    });
  }

 private:
  static bool StandsFirm(const IEntity& target) {
    const Avatar* avatar = target.AsAvatar();
    if (!avatar || !avatar->avatarData.isMonster) return false;
    const auto row = ConfigUtility::GetMonsterData(avatar->avatarData.tplId);
    return row && row->isRepel == 0;
  }

  const EffectForceFieldData::Reader* call_ = nullptr;
  bool isPlaced_ = false;
};

// "effectTeleport": takes its host to another place, at once or after a while in which nothing touches it.
class TeleportEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    const FoundPosition found = SearchPosition(data_->effectTeleport_Position(), Context());
    if (found.type == SearchPositionType::None) return;
    place_ = battle_.aStarPath->GetNearestWalkablePos(found.position);
    GoOn();
    SetBoundsOff(true);
    if (data_->effectTeleportDelayTime() < 1) {
      host_->SetupPosition(place_, true);
      Finish();
    }
    if (data_->effectArtEffect_Call()) ShowArtEffect(data_->Record(), Context(), ArtPlace{place_});
  }

 protected:
  void FirstFrame() override { startTime_ = battle_.frameCount(); }
  void Frame() override {
    const int time = battle_.frameCount() - startTime_, delay = data_->effectTeleportDelayTime();
    if (time < delay) return;
    if (!isThere_) host_->SetupPosition(place_, true);
    isThere_ = true;
    const int lock = data_->effectTeleportLockTime();
    if (lock < 1 || time >= lock + delay) Finish();
  }
  void End() override { SetBoundsOff(false); }

 private:
  // Several teleports may run at once; the last to end gives the contacts back.
  void SetBoundsOff(bool isOff) {
    Avatar* avatar = host_->AsAvatar();
    if (avatar && isOff != isOff_) avatar->boundsOff.Set(isOff);
    isOff_ = isOff;
  }

  Vec2 place_;
  int startTime_ = 0;
  bool isThere_ = false, isOff_ = false;
};

// "effectTrack": turns its host, a bullet, towards its target: at most by an angle, each time it has flown a distance.
class TrackEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    const auto* call = data_->effectTrack_Call();
    std::string_view steps = call ? call->effectTrack_Approximate() : std::string_view();
    bullet_ = dynamic_cast<BaseBullet*>(host_);
    if (!bullet_ || steps.empty()) return;
    distance_ = ToInt(NextPart(steps, ','));
    angle_ = ToInt(NextPart(steps, ','));
    from_ = host_->GetPosition();
    GoOn();
  }

 protected:
  void Frame() override {
    if (bullet_->IsDead()) return Finish();
    const Vec2 position = bullet_->GetPosition();
    if (Distance(from_, position) * 1000 < distance_) return;
    if (const IEntity* target = bullet_->GetTarget()) {
      const Vec2 forward = bullet_->GetForward(), toTarget = target->GetPosition() - position;
      if (Dot(forward, toTarget) < 0) return;  // it lies behind; perhaps not for long
      bullet_->SetupOriginDirection(TurnTowards(forward, toTarget));
    }
    from_ = position;
  }

 private:
  // The way to the target keeps its length, so a far one turns the bullet further than the angle says.
  Vec2 TurnTowards(Vec2 from, Vec2 to) const {
    const Fixed between = Acos(Dot(from.Normalized(), to.Normalized()));
    const Fixed limit = kDegToRad * angle_;
    if (limit >= between * 2) return to;
    const Fixed share = limit / (between * 2);
    return (from * Sin((1 - share) * between) + to * Sin(share * between)) / Sin(between);
  }

  BaseBullet* bullet_ = nullptr;
  int distance_ = 0, angle_ = 0;  // degrees
  Vec2 from_;
};
}  // namespace

EFFECT_KIND(AvatarImpactEffect)
EFFECT_KIND(ForceFieldEffect)
EFFECT_KIND(TrackEffect)
EFFECT_KIND(TeleportEffect)
EFFECT_KIND(ForceEffect)
