#include "battle/weapon/magazine.h"

#include <algorithm>

#include "base/integer.h"
#include "battle/arg_helper.h"
#include "battle/battle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/bullet_bank_mgr.h"
#include "battle/entity/components/weapon_mgr.h"

void Magazine::Setup(const WeaponUnitReader& weapon, BulletColorType color, bool isFull) {
  weapon_ = &weapon;
  color_ = color;
  if (isFull) bullets_ = capacity();
}

// ----- The bank -----

int Magazine::Affordable() const {
  const BulletBankMgr* bank = owner_.bulletBankMgr.get();
  return Div(bank ? bank->GetBulletNumByType(color_) : 0, weapon_->weaponBulletExchangeRate());
}

void Magazine::Pay(int bullets) {
  if (BulletBankMgr* bank = owner_.bulletBankMgr.get()) {
    bank->UpdateBulletsByType(color_, -bullets * weapon_->weaponBulletExchangeRate());
  }
}

bool Magazine::IsSpent() const { return IsColored() && bullets_ < 1 && Affordable() < 1; }

// ----- Bullets -----

int Magazine::Use(int bullets) {
  // Drawn at every call, also for no bullets.
  const int freeRate = weapon_->weaponNoConsumption();
  const int used = freeRate < 1 || owner_.battle.random.Range(0, 1000) > freeRate ? bullets : 0;
  bullets_ = std::max(0, bullets_ - used);
  Tell(capacity() > 1 ? std::max(used, 0) : 0, used);
  return used;
}

std::optional<int> Magazine::Fill() {
  if (!IsColored()) {
    bullets_ = capacity();
    return 0;
  }
  const int affordable = Affordable();
  if (affordable < 1) return std::nullopt;
  const int paid = std::min(affordable, capacity() - bullets_);
  Pay(paid);
  bullets_ += paid;
  return paid;
}

// The bank is only asked whether it holds one bullet, and then pays for all.
std::optional<int> Magazine::Add(const Refill& refill) {
  const int most = capacity();
  const int added = std::min(refill.bullets + std::max(refill.share * most / 1000, refill.least), most - bullets_);
  if (IsColored() && refill.isPaid) {
    if (Affordable() == 0) return std::nullopt;
    Pay(added);
  }
  bullets_ += added;
  return IsColored() ? added : 0;
}

void Magazine::Tell(int shownAsUsed, int used) const {
  if (const WeaponMgr* weapons = owner_.weaponMgr.get()) weapons->bulletChangeEvent(bullets_, capacity(), used);
  owner_.battle.Show(ValueChanged{.entityId = owner_.entityId,
                                  .value = ValueChanged::Value::kMagazine,
                                  .current = bullets_,
                                  .maximum = capacity(),
                                  .id = shownAsUsed});
}

// ----- Reloading -----

int Magazine::ReloadTime() const { return weapon_->weaponReloadTime(owner_.battle.argHelper->maxReloadTime); }

void Magazine::BeginReload(int passed) {
  reloadLength_ = ReloadTime();
  reloadStart_ = owner_.battle.frameCount() - std::min(passed, reloadLength_);
}

int Magazine::ReloadLeft() const { return std::max(0, reloadStart_ + reloadLength_ - owner_.battle.frameCount()); }

void Magazine::BreakReload() {
  if (!IsReloading()) return;
  if (IsColored()) Pay(-bullets_);
  bullets_ = reloadLength_ = 0;
}
