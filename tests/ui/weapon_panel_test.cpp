/*
 * Checks the texts and the damage per second that a WeaponPanel derives from its plain fields,
 * without any screen.
 */
#include "ui/equip/weapon_panel.h"

#include <gtest/gtest.h>

namespace {
TEST(WeaponPanel, DamageFollowsStabilityAndStars) {
  WeaponPanel weapon;
  weapon.attackRate = 1100;
  weapon.attackSpeed = 2;
  weapon.SetDamage(100, 850);
  // The numbers fit 100 * 1.1 = 110, times 0.85 and 1.15, cut to 93 and 126. Their mean 109.5
  // times speed 2 is 219.
  EXPECT_EQ(weapon.DamageText(), "93-126");
  EXPECT_FLOAT_EQ(weapon.DamagePerSecond(), 219);
}

TEST(WeaponPanel, SeveralHitsAShotCountTogether) {
  WeaponPanel weapon;
  weapon.attackRate = 1100;
  weapon.attackSpeed = 2;
  weapon.shotTimes = 3;
  weapon.SetDamage(100, 850);
  EXPECT_EQ(weapon.DamageText(), "93-126(x3)");
  EXPECT_FLOAT_EQ(weapon.DamagePerSecond(), 657);
}

TEST(WeaponPanel, OnlyWhatRunsDryHasAReserve) {
  WeaponPanel weapon;
  weapon.magazine = 30;
  EXPECT_EQ(weapon.MagazineText(), "30");
  weapon.reserve = 200;
  EXPECT_EQ(weapon.MagazineText(), "30/200");
}
}  // namespace
