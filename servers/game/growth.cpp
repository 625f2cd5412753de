#include <algorithm>

#include "config/enums/equippos.h"
#include "servers/game/behaviours.h"

// What all that a player improves is worth. Stages ask for more and more of it. What has grown stays.

namespace {
constexpr int kGear = 1, kSkills = 2;  // rows of the table growthAbility

constexpr std::uint32_t kSlotGrade = 10, kSlotLevel = 2, kChip = 10, kTalent = 10, kServant = 5;

std::uint32_t GearOf(const Messages::Hero& hero) {
  std::uint32_t worth = 0;
  for (const Messages::EquipPos& slot : hero.equipposlist()) {
    worth += slot.grade() * kSlotGrade + slot.level() * kSlotLevel;
  }
  return worth;
}

std::uint32_t SkillsOf(const Player& player, const Messages::Hero& hero) {
  std::uint32_t worth = hero.weapontalentlevel() * kTalent;
  for (const Messages::BodyEnhance& chip : hero.bodyenhance()) worth += (chip.level() - 1) * kChip;
  for (const Messages::Servant& servant : player.servantlist()) worth += servant.level() * kServant;
  return worth;
}

void Raise(Player& player, int ability, std::uint32_t worth) {
  auto* known = FindIn(*player.mutable_abilitylist(), &Messages::Ability::tplid, std::uint32_t(ability));
  if (known) known->set_value(std::max(known->value(), worth));
}
}  // namespace

static const Feature growth([](Behaviours& on) {
  on.Always([](Caller& caller) {
    for (const Messages::Hero& hero : caller.player.herolist()) {
      Raise(caller.player, kGear, GearOf(hero));
      Raise(caller.player, kSkills, SkillsOf(caller.player, hero));
    }
  });
});
