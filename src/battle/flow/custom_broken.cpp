#include "battle/flow/custom_broken.h"

CustomBroken::CustomBroken(Battle& battle, int roomId, int index, const PropAsset& asset, Vec2 roomPosition)
    : battle_(battle),
      roomId_(roomId),
      index_(index),
      asset_(asset),
      box_{asset.box.min + roomPosition, asset.box.max + roomPosition} {}
bool CustomBroken::Impact(int, DestroyTrigger) { return {}; }
void CustomBroken::Broken() {}
