#include "battle/arg_helper.h"

#include "base/integer.h"
#include "battle/frames.h"
#include "config/arguments.h"
#include "config/cells.h"

namespace {
// White, green and purple; weapons without a colour need none.
std::array<int, 4> ByColor(GameArg row) {
  const auto [white, green, purple] = CellFields<int, 3>(Arg(row));
  return {0, white, green, purple};
}

template <std::size_t N>
std::array<float, N> Floats(std::string_view cell) {
  std::array<float, N> floats{};
  const auto numbers = CellFields<double, N>(cell);
  for (std::size_t i = 0; i < N; ++i) floats[i] = float(numbers[i]);
  return floats;
}
}  // namespace

BattleArgHelper::BattleArgHelper() {
  const auto read = [](BattleArg row, int& first, int& second) {
    const auto fields = CellFields<int, 2>(Arg(row));
    first = fields[0];
    second = fields[1];
  };
  read(BattleArg::kCriteRate, criteRateParam1, criteRateParam2);
  read(BattleArg::kArmorReduce, armorReduce1, armorReduce2);
  read(BattleArg::kBlockRate, blockRate1, blockRate2);
  read(BattleArg::kAbilityParamLimits, abilityDmgParamLimit, abilityHitParamLimit);

  const std::pair<int&, BattleArg> numbers[] = {
      {criteDmg, BattleArg::kCriteDmg},
      {minCritDamage, BattleArg::kMinCritDamage},
      {armorReduceUpperLimit, BattleArg::kArmorReduceUpperLimit},
      {elementReduceUpperLimit, BattleArg::kElementReduceUpperLimit},
      {elementPeneUpperLimit, BattleArg::kElementPeneUpperLimit},
      {blockReduceRate, BattleArg::kBlockReduceRate},
      {injuryShineTimes, BattleArg::kInjuryShineTimes},
      {touchDmgRate, BattleArg::kTouchDmgRate},
      {dodgeTime, BattleArg::kDodgeTime},
      {dodgeChargeTime, BattleArg::kDodgeChargeTime},
      {dodgeChargeMaxTimes, BattleArg::kDodgeChargeMaxTimes},
      {dodgeInvincibleExtTime, BattleArg::kDodgeInvincibleExtTime},
      {transformCost, BattleArg::kTransformCost},
      {shootingEnergyPer, BattleArg::kShootingEnergyPer},
      {shootingFramePer, BattleArg::kShootingFramePer},
      {dmgDecUpperLimit, BattleArg::kDmgDecUpperLimit},
      {startSpellEnergyRate, BattleArg::kStartSpellEnergyRate},
      {shootingSpellEnergyPer, BattleArg::kShootingSpellEnergyPer},
      {shootingSpellFramePer, BattleArg::kShootingSpellFramePer},
      {multipleSpellCd, BattleArg::kMultipleSpellCd},
      {activeSpellCd, BattleArg::kActiveSpellCd},
      {elementReactionDecayTime, BattleArg::kElementReactionDecayTime},
      {elementReactionDecaySpeed, BattleArg::kElementReactionDecaySpeed},
      {shootingElementEnergyPer, BattleArg::kShootingElementEnergyPer},
      {shootingElementFramePer, BattleArg::kShootingElementFramePer},
      {coolDownLimit, BattleArg::kCoolDownLimit},
  };
  for (const auto& [number, row] : numbers) number = Int(Arg(row));
  maxReloadTime = FramesOf(Int(Arg(BattleArg::kMaxReloadTime)));

  const auto stamina = Floats<3>(Arg(BattleArg::kStaminaParams));
  staminaParamA = stamina[0], staminaParamB = stamina[1], staminaParamC = stamina[2];
  const auto enmity = Floats<4>(Arg(BattleArg::kEnmityParams));
  enmityParamA = enmity[0], enmityParamB = enmity[1], enmityParamC = enmity[2], enmityParamD = enmity[3];
  const auto garrison = Floats<4>(Arg(BattleArg::kGarrisonParams));
  garrisonParamA = garrison[0], garrisonParamB = garrison[1];
  garrisonParamC = garrison[2], garrisonParamD = garrison[3];

  startBullets = ByColor(GameArg::kStartBullets);
  maxBullets = ByColor(GameArg::kMaxBullets);
  maxPveRebirthTimes = Int(Arg(GameArg::kMaxPveRebirthTimes));
  const auto refills = Floats<2>(Arg(SurviveRogueArg::kBulletRefill));
  refillBelow = refills[0], refill = refills[1];
}

std::int64_t EnergyOfHit(std::string_view byStar, int star, int rate, int energyPer, int framePer) {
  const auto [energy, frames] = PairList(byStar).AtOrLast(star);
  return Div(std::int64_t(energy) * rate * energyPer, std::int64_t(frames) * framePer) / 1000;
}
