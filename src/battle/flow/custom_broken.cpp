#include "battle/flow/custom_broken.h"

#include "battle/battle.h"

CustomBroken::CustomBroken(Battle& battle, int roomId, int index, const PropAsset& asset, Vec2 roomPosition)
    : battle_(battle),
      roomId_(roomId),
      index_(index),
      asset_(asset),
      box_{asset.box.min + roomPosition, asset.box.max + roomPosition} {}

bool CustomBroken::Impact(int damage, DestroyTrigger by) {
  const auto breaks = DestroyTrigger(asset_.by);
  if (breaks != by && breaks != DestroyTrigger::Both) return false;
  damage_ += damage;
  if (damage_ >= asset_.blood) {
    Broken();
  } else {
    battle_.Show(PropShaken{roomId_, index_});
  }
  return isBroken_;
}

void CustomBroken::Broken() {
  if (isBroken_) return;
  isBroken_ = true;
  battle_.Show(PropBroken{roomId_, index_});
  battle_.bus.Send(DestructObjectMsg{this});
}
