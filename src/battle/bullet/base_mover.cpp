#include "battle/bullet/base_mover.h"

#include "battle/bullet/base_bullet.h"

Vec2 BaseMover::Update(Vec2, Vec2) { return {}; }
Fixed BaseMover::ModifySpeed(Fixed, Fixed) { return {}; }
std::unique_ptr<BaseMover> MakeMover(const MoverUnitData&, BaseBullet&) { return {}; }
