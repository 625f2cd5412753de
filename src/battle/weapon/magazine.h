#pragma once
#include <limits>
#include <optional>

#include "battle/data/records/weapon.h"
#include "config/enums/bulletcolortype.h"

class Avatar;

// The bullets of a weapon. It is full from the moment a reload begins; the reload's time only keeps the weapon from
// firing. Bullets that have a colour come out of their owner's bank.
class Magazine {
 public:
  // Bullets to put in: a number, and a share of the capacity, per mille, that is at least so many.
  struct Refill {
    int bullets = 0, share = 0, least = 0;
    bool isPaid = false;  // by the bank
  };

  explicit Magazine(Avatar& owner) : owner_(owner) {}
  void Setup(const WeaponUnitReader& weapon, BulletColorType color, bool isFull);

  int bullets() const { return bullets_; }
  int capacity() const { return weapon_->weaponMagazineCapacity(); }
  BulletColorType color() const { return color_; }
  bool IsColored() const { return color_ != BulletColorType::weaponBulletColor_Normal; }
  bool IsFull() const { return bullets_ >= capacity(); }
  bool IsSpent() const;  // empty, and nothing is left to reload

  int Use(int bullets);  // answers how many that cost; some shots are free
  // These answer how many coloured bullets went in, or nothing where the bank has none.
  std::optional<int> Fill();
  std::optional<int> Add(const Refill& refill);
  // To screens, and to what listens in the owner's buffs and skills.
  void Tell(int shownAsUsed = 0, int used = 0) const;

  // Reloading, in frames.
  int ReloadTime() const;
  static constexpr int kWhole = std::numeric_limits<int>::max();
  void BeginReload(int passed);  // so much of it is over
  void BreakReload();            // the bullets that it took go back, and it begins anew
  bool IsReloading() const { return ReloadLeft() > 0; }
  int ReloadLeft() const;
  int reloadStart() const { return reloadStart_; }
  int reloadLength() const { return reloadLength_; }

 private:
  int Affordable() const;
  void Pay(int bullets);

  Avatar& owner_;
  const WeaponUnitReader* weapon_ = nullptr;
  BulletColorType color_ = BulletColorType::weaponBulletColor_Normal;
  int bullets_ = 0;
  int reloadStart_ = 0, reloadLength_ = 0;
};
