#pragma once
#include "battle/view/land.h"
#include "battle/view/room_plan.h"

constexpr float kHidden = 0.15f;  // of a wall's front hides what stands close behind it
constexpr float kRim = 0.05f;

// Where a wall's top is seen: all of it, or what lies near a floor if the land is seen behind it.
std::vector<Rect> TopsOf(const Rect& top, float height, const FloorPlan& plan, float breadth);

// A wall, a pillar or a gate. It hides who stands behind it, not who stands beside it: what counts is where its back
// is.
Object& AddBlock(Object& room, std::string_view name, const Rect& box, const BlockLook& look, const FloorPlan& plan,
                 float breadth = 0);

// Shadows fall to the right and towards the player. Where walls meet, the ground isn't darker.
void AddShadows(Object& room, const List<Box>& blocks, float length, std::vector<Rect>& shaded, const FloorPlan& plan);

// What hangs on the front of a wall, one every few steps.
void AddHangings(Object& room, Object& wall, const Rect& box, const Land& land, const FloorPlan& plan);

// Where two lands meet, a ridge of stone runs through the walls and a threshold through the way, so that neither ends
// in a bare line.
void AddSeam(const Room& room, const DoorAsset& door, const FloorPlan& plan, Object& parent);
