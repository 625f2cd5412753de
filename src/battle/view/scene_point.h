#pragma once
#include "base/vector.h"
#include "engine/geometry.h"

// From the simulation's exact numbers to the engine's. There is no way back: what is seen never changes a battle.
inline Vec2f ToScene(Vec2 v) { return {v.x.ToFloat(), v.y.ToFloat()}; }
inline Rect ToScene(const Box& box) { return Rect::Between(ToScene(box.min.Flat()), ToScene(box.max.Flat())); }
