#pragma once
#include <array>

#include "battle/memory.h"
#include "config/enums/bulletcolortype.h"

class Avatar;

// A hero's ammunition outside of the magazines, by colour. Weapons take from it when they reload.
class BulletBankMgr : public Recycled {
 public:
  explicit BulletBankMgr(Avatar& owner);

  int GetBulletNumByType(BulletColorType color) const { return bullets_[int(color)]; }
  int GetBulletMaxNumByType(BulletColorType color) const { return max_[int(color)]; }
  void UpdateBulletsByType(BulletColorType color, int change);
  void PickUpBullets(BulletColorType color, int rate);  // per mille of the maximum
  bool lockBullet = false;

 private:
  int Refill(int bullets, int maximum) const;

  Avatar& owner_;
  std::array<int, 4> bullets_{}, max_{};
};
