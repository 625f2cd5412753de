#pragma once
#include <memory>

#include "battle/data/records/mover.h"
#include "battle/entity/entity.h"
#include "battle/memory.h"

class BaseBullet;

// Brings a direction to length 1 that is mostly the same as the last time. Most bullets fly straight on, and to work it
// out anew took some 6 % of a frame that is full of them.
class SteadyDirection {
 public:
  Vec2 Normalized(Vec2 direction) {
    if (direction != last_) {
      last_ = direction;
      normalized_ = direction.Normalized();
    }
    return normalized_;
  }

 private:
  Vec2 last_, normalized_;
};

// Steers a bullet. A bullet has one or more, asked in turn each frame: for the direction to fly, then for the speed.
// The plain one flies straight on, or homes in on a target.
class BaseMover : public Recycled {
 public:
  BaseMover(const MoverUnitData& record, BaseBullet& bullet) : record_(record), bullet_(bullet) {}
  virtual ~BaseMover() = default;

  // `from` is the bullet's position for the first mover, and the direction that the mover before gave for the others.
  virtual Vec2 Update(Vec2 from, Vec2 direction);
  virtual Fixed ModifySpeed(Fixed speed, Fixed moveTime);   // frames since it began to move
  virtual bool IsUpdateDirection() const { return false; }  // the bullet turns for good

  void SetupTarget(IEntity* target) { target_ = target; }
  MoverKind kind() const { return record_.kind; }
  std::string_view moverTypeName() const { return record_.moverName; }

 protected:
  const MoverUnitData& record_;
  BaseBullet& bullet_;
  Counted<IEntity> target_;

 private:
  friend BaseBullet;

  std::unique_ptr<BaseMover> replaced_;  // comes back when this one is taken away
  Counted<IEntity> lastTarget_;
  Vec2 lastDir_;
  SteadyDirection ahead_;
};

// The mover that the record names; the plain one for any other name.
std::unique_ptr<BaseMover> MakeMover(const MoverUnitData& record, BaseBullet& bullet);
