#pragma once
#include <array>
#include <span>

#include "battle/memory.h"
#include "battle/setup.h"

class Avatar;
class Weapon;

// The skills that a weapon brings to its owner, by where they come from. A servant bound to it also lends attack, and
// in a rogue run a blessing, which counts while the weapon is active and the run itself has none better.
class WeaponSkills {
 public:
  enum Source { kServants, kParts, kTalents, kOwn };  // own: of its affixes and stars
  using Blessings = List<BattleRogueInfoData::RogueBuffData>;

  explicit WeaponSkills(Weapon& weapon) : weapon_(weapon) {}

  // What players bring, before the weapon is first active; it takes what is meant for its slot.
  void BindServants(std::span<const BattleServantData> servants);
  void BindParts(std::span<const BattleEquipPartData> parts);
  void BindRunes(std::span<const BattleWeaponRuneData> runes);
  const List<BattleServantData>& servants() const { return servants_; }  // also those that only complete a series
  const BattleServantData* MorphServant() const;                         // whose form the hero can take, or null

  void Give(Source source);
  void Take(Source source);
  void TakeBorrowed();      // of servants and parts, with the buffs and effects that came of them
  void GiveForAnyWeapon();  // those that work whichever weapon is active
  void Renew();             // gives again what the owner lost meanwhile
  void AddTalent(int spellId, bool isGivenNow);
  void LendAttack(bool isLent);  // of servants

  const Blessings& ServantBlessings();  // of a rogue run
  Blessings SurviveBlessings() const;
  bool HasBetter(const BattleRogueInfoData::RogueBuffData& own) const;
  void GiveBlessings();  // also when the run's own have changed

 private:
  Avatar& Owner() const;
  List<BattleServantData> AvailableServants() const;  // as many shields as its quality lets work
  List<int>& SpellsOf(Source source);                 // works them out when they are first needed
  List<int> FindServantSpells();                      // and what else servants bring
  void TakeBlessings();
  int SpellOfRun(int buffId) const;

  Weapon& weapon_;
  List<BattleServantData> servants_;
  List<BattleEquipPartData> parts_;
  struct Spells {
    List<int> ids;
    bool areKnown = false;
  };
  std::array<Spells, 4> spells_;
  Blessings blessings_;    // of servants
  List<AttrData> attack_;  // of servants
  bool isAttackLent_ = false;
};
