#include "base/integer.h"
#include "base/text.h"
#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_mover.h"
#include "battle/stages.h"

namespace {
// "mover_SpeedRotationConfig": flies by a table of speeds and turns.
class SpeedRotationMover final : public BaseMover {
 public:
  SpeedRotationMover(const MoverUnitData& record, BaseBullet& bullet) : BaseMover(record, bullet) {
    const MoverSpeedRotationData* config = record.mover_SpeedRotationConfig;
    if (!config) return;
    for (const auto& [speedA, speedB, angle, angleType, time] : ReadStages<5>(config->mover_StraightConfig_Param)) {
      stages_.push_back({speedA, speedB, angle, angleType != 0, time});
    }
    isLooping_ = config->mover_StraightConfig_Loop;
  }

  Vec2 Update(Vec2, Vec2 direction) override {
    const Leg* stage = CurrentStage();
    if (!stage) return direction;
    stageTime_ = stage == lastStage_ ? stageTime_ + 1 : 1;
    lastStage_ = stage;
    ++time_;
    const int turn = stage->turnsFaster ? stage->angle * stageTime_ / kFramesPerSecond % 360 : stage->angle;
    return turn < 1 ? direction : direction.Turned(turn).Normalized();
  }

  Fixed ModifySpeed(Fixed speed, Fixed) override {
    const Leg* stage = CurrentStage();
    if (!stage) return speed;
    return stage->speedA + Div((stage->speedB - stage->speedA) * stageTime_, stage->time);
  }

  bool IsUpdateDirection() const override { return true; }

 private:
  struct Leg {
    int speedA, speedB;
    int angle;  // degrees a frame, or a second when it turns faster and faster
    bool turnsFaster;
    int time;  // frame in which it ends, counted from the start
  };

  const Leg* CurrentStage() {
    if (stages_.empty()) return nullptr;
    for (const Leg& stage : stages_) {
      if (stage.time > time_) return &stage;
    }
    if (!isLooping_) return &stages_.back();
    time_ = 0;
    return &stages_.front();
  }

  List<Leg> stages_;
  bool isLooping_ = false;
  const Leg* lastStage_ = nullptr;
  int time_ = 0, stageTime_ = 0;
};

// "mover_Sin": sways from side to side.
class SinMover final : public BaseMover {
 public:
  SinMover(const MoverUnitData& record, BaseBullet& bullet)
      : BaseMover(record, bullet), wave_(record.mover_Sin ? *record.mover_Sin : kEmpty<MoveSinData>) {
    const Avatar* avatar = bullet.realOwnerAvatar();
    isFaceRight_ = !avatar || avatar->body.IsFaceRight();
  }

  Vec2 Update(Vec2, Vec2 direction) override {
    const Vec2 ahead = direction.Normalized();
    const int amplitude = wave_.valueD + wave_.valueC * time_ / kFramesPerSecond;
    const int phase = (wave_.valueB + wave_.valueA * time_ / kFramesPerSecond) % 360;
    ++time_;
    return ahead + SideOf(ahead) * (amplitude * SinCosOfDegrees(phase).sin / 1000);
  }

 private:
  Vec2 SideOf(Vec2 ahead) const {
    if (Abs(ahead.y) <= kHalf) return kUp2;
    return (ahead.y > 0) == isFaceRight_ ? -kRight2 : kRight2;
  }

  const MoveSinData& wave_;
  bool isFaceRight_;
  int time_ = 0;
};

// "mover_Jump": swings up and back.
class JumpMover final : public BaseMover {
 public:
  JumpMover(const MoverUnitData& record, BaseBullet& bullet)
      : BaseMover(record, bullet), jump_(record.mover_jumpConfig ? *record.mover_jumpConfig : kEmpty<MoverJumpData>) {}

  Vec2 Update(Vec2, Vec2 direction) override {
    return direction.Normalized() + Vec2{0, Fixed(isReachMax_ ? -swing_ : swing_) / 1000};
  }

  Fixed ModifySpeed(Fixed speed, Fixed) override {
    swing_ += isReachMax_ ? -jump_.mover_JumpPower : jump_.mover_JumpPower;
    if (swing_ >= jump_.mover_JumpMax) {
      isReachMax_ = true;
      swing_ = jump_.mover_JumpMax;
    } else if (swing_ < 1) {
      isReachMax_ = false;
      swing_ = 0;
    }
    return Vec2{speed, swing_}.Magnitude();
  }

 private:
  const MoverJumpData& jump_;
  bool isReachMax_ = false;
  int swing_ = 0;
};

// "mover_StillOrbit": circles its owner, or the place where he stood.
class StillOrbitMover final : public BaseMover {
 public:
  StillOrbitMover(const MoverUnitData& record, BaseBullet& bullet)
      : BaseMover(record, bullet),
        orbit_(record.mover_StillOrbit ? *record.mover_StillOrbit : kEmpty<MoverStillOrbitData>),
        radii_(ReadStages<3>(orbit_.mover_StillOrbit_Radius)),
        speeds_(ReadStages<3>(orbit_.mover_StillOrbit_AV)),
        owner_(bullet.realOwnerAvatar()),
        startTime_(bullet.battle.frameCount()) {
    std::string_view offset = orbit_.mover_StillOrbit_PosOffset;
    offset_ = Vec2{ToInt(NextPart(offset, ',')), ToInt(NextPart(offset, ','))} / 1000;
    startPos_ = owner_ ? owner_->GetPosition() + offset_ : bullet.GetPosition();
  }

  Vec2 Update(Vec2 from, Vec2 direction) override {
    const int time = bullet_.battle.frameCount() - startTime_;
    const Vec2 center = Center(from);
    const ValueStage* stage = nullptr;
    const Fixed radius = Fixed(ValueAt(radii_, time, &stage)) / 1000;
    if (lastStage_ && stage != lastStage_) isOnCircle_ = false;
    lastStage_ = stage;
    const Fixed step = Fixed(ValueAt(speeds_, time)) / kOneAFrame;
    const auto onCircle = [&](Vec2 place) { return center + (place - center).Normalized() * radius; };

    if (!isOnCircle_) {
      isOnCircle_ = true;
      bullet_.SetupPosition(center + direction.Normalized() * radius);
      return onCircle(from + direction.Perpendicular().Normalized() * step) - from;
    }
    Vec2 place = from;
    if (lastCenter_ != Vec2() && lastCenter_ != center) {  // it goes along with the centre
      place = center + (from - lastCenter_).Normalized() * radius;
      if (place != from) bullet_.SetupPosition(place);
    }
    lastCenter_ = center;
    Vec2 tangent = (place - center).Perpendicular().Normalized();
    if (orbit_.mover_StillOrbit_Dir == 1) tangent = -tangent;
    return onCircle(place + tangent * step) - place;
  }

  Fixed ModifySpeed(Fixed, Fixed) override { return ValueAt(speeds_, bullet_.battle.frameCount() - startTime_); }

 private:
  using ValueStage = std::array<int, 3>;

  Vec2 Center(Vec2 from) const {
    if (orbit_.mover_StillOrbit_FollowType == 1) return startPos_;
    return owner_ ? owner_->GetPosition() + offset_ : from;
  }

  // Beyond the last stage the profile begins anew.
  int ValueAt(const List<ValueStage>& stages, int time, const ValueStage** used = nullptr) {
    if (stages.empty()) return 0;
    const ValueStage* stage = FindStage(stages, time);
    if (!stage) {
      stage = &stages.front();
      startTime_ = bullet_.battle.frameCount();
    }
    if (used) *used = stage;
    return StageValue(*stage, time);
  }

  const MoverStillOrbitData& orbit_;
  const List<ValueStage> radii_, speeds_;  // start, end, frames
  const Counted<Avatar> owner_;
  int startTime_;
  Vec2 offset_, startPos_, lastCenter_;
  const ValueStage* lastStage_ = nullptr;
  bool isOnCircle_ = false;
};
}  // namespace

std::unique_ptr<BaseMover> MakeMover(const MoverUnitData& record, BaseBullet& bullet) {
  switch (record.kind) {
    case MoverKind::mover_SpeedRotationConfig:
      return std::make_unique<SpeedRotationMover>(record, bullet);
    case MoverKind::mover_Sin:
      return std::make_unique<SinMover>(record, bullet);
    case MoverKind::mover_Jump:
      return std::make_unique<JumpMover>(record, bullet);
    case MoverKind::mover_StillOrbit:
      return std::make_unique<StillOrbitMover>(record, bullet);
    case MoverKind::None:
      break;
  }
  return std::make_unique<BaseMover>(record, bullet);
}
