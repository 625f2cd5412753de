#include "battle/bullet/base_mover.h"

namespace {
// "mover_SpeedRotationConfig"
class SpeedRotationMover final : public BaseMover {
 public:
  using BaseMover::BaseMover;
};

// "mover_Sin"
class SinMover final : public BaseMover {
 public:
  using BaseMover::BaseMover;
};

// "mover_Jump"
class JumpMover final : public BaseMover {
 public:
  using BaseMover::BaseMover;
};

// "mover_StillOrbit"
class StillOrbitMover final : public BaseMover {
 public:
  using BaseMover::BaseMover;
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
    default:
      return std::make_unique<BaseMover>(record, bullet);
  }
}
