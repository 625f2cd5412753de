#include "battle/bullet/base_muzzle.h"

namespace {
// "abilityShotMode_Mode_Chant"
class ChantMuzzle final : public BaseMuzzle {
 public:
  using BaseMuzzle::BaseMuzzle;
};

// "abilityShotMode_Mode_Charge"
class ChargeMuzzle final : public BaseMuzzle {
 public:
  using BaseMuzzle::BaseMuzzle;
};

// "abilityShotMode_Mode_Lead"
class LeadMuzzle final : public BaseMuzzle {
 public:
  using BaseMuzzle::BaseMuzzle;
};

// "abilityShotyMode_Mode_Charge_Multi"
class ChargeMultiMuzzle final : public BaseMuzzle {
 public:
  using BaseMuzzle::BaseMuzzle;
};

// "abilityShotyMode_Mode_Laser"
class LaserMuzzle final : public BaseMuzzle {
 public:
  using BaseMuzzle::BaseMuzzle;
};

}  // namespace

MUZZLE_KIND(ChantMuzzle)
MUZZLE_KIND(ChargeMuzzle)
MUZZLE_KIND(LeadMuzzle)
MUZZLE_KIND(ChargeMultiMuzzle)
MUZZLE_KIND(LaserMuzzle)
