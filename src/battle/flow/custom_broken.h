#pragma once
#include "battle/assets.h"

class Battle;

enum class DestroyTrigger { Actor, Bullet, Both };

// A prop of a room that hits can break. What flies off it, and how it shakes, is for those who show it.
class CustomBroken {
 public:
  CustomBroken(Battle& battle, int roomId, int index, const PropAsset& asset, Vec2 roomPosition);

  // Answers whether the prop is broken now. The hit that breaks it sends DestructObjectMsg; callers need not.
  bool Impact(int damage, DestroyTrigger by);
  void Broken();
  bool IsBroken() const { return isBroken_; }
  const Box& box() const { return box_; }
  int roomId() const { return roomId_; }

 private:
  Battle& battle_;
  int roomId_, index_;
  const PropAsset& asset_;
  Box box_;
  int damage_ = 0;
  bool isBroken_ = false;
};
