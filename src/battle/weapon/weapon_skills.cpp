/*
 * Collects the spell ids that a weapon brings from four sources, and gives them to the owner's
 * spellMgr or takes them back. SpellsOf works a source out on first use and keeps the list; for
 * servants the same pass also fills blessings_ and attack_, so whatever reads those depends on it
 * having run. Binding servants or parts marks their list as unknown again, while runes go straight
 * into the talent list. Blessings are weighed against the run's own buffs by spell id, the higher
 * being the better.
 */
#include "battle/weapon/weapon_skills.h"

#include <algorithm>
#include <utility>

#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/data/build/build_rules.h"
#include "battle/data/build/build_spells.h"
#include "battle/data/build/run_buffs.h"
#include "battle/data/unit_data.h"
#include "battle/effect/base_effect.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/skill/base_skill.h"
#include "battle/weapon/weapon.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/item.h"
#include "config/tables/randombuffspell.h"
#include "config/tables/spell.h"

namespace {
template <class T>
void Append(List<T>& list, const auto& more) {
  list.insert(list.end(), more.begin(), more.end());
}

using BuildRules::SpellOf;

constexpr WeaponSkills::Source kSources[] = {WeaponSkills::kServants, WeaponSkills::kParts, WeaponSkills::kTalents,
                                             WeaponSkills::kOwn};

// Of two servants with the same buff the one with the better skill counts, else the first.
void AddBlessing(const BattleServantData& servant, WeaponSkills::Blessings& blessings) {
  const auto soul = GetConfigDic<HeroicsoulData>().Find(servant.tplId);
  // A servant without a row, or whose row names no buff, brings no blessing.
  if (!soul || soul->rogueBuffId <= 0) return;
  const BattleRogueInfoData::RogueBuffData blessing{.buffId = soul->rogueBuffId,
                                                    .buffLevel = servant.skillLevel(),
                                                    .buffQuality = soul->rogueBuffQuality,
                                                    .isWeapon = true};
  const auto known =
      std::find_if(blessings.begin(), blessings.end(), [&](const auto& b) { return b.buffId == blessing.buffId; });
  if (known != blessings.end()) {
    // A tie keeps the earlier one. Spells 101 and then 103 for one buff leave only 103, and so
    // does the reverse order, so a buffId is listed once and the loops over blessings handle it
    // once.
    if (SpellOf(*known) >= SpellOf(blessing)) return;
    blessings.erase(known);
  }
  blessings.push_back(blessing);
}
}  // namespace

// ----- What is bound to it -----

Avatar& WeaponSkills::Owner() const { return *weapon_.GetOwner(); }

// Adds to what is already bound and replaces nothing. Bind before LendAttack(true): the rebuild
// that follows also renews attack_, and LendAttack(false) would then take back another sum than
// was given.
void WeaponSkills::BindServants(std::span<const BattleServantData> servants) {
  const EquipInfoData* info = weapon_.infoData();
  for (const BattleServantData& servant : servants) {
    if (info && servant.equipPos == int(info->curPos)) servants_.push_back(servant);
  }
  spells_[kServants].areKnown = false;
}

void WeaponSkills::BindParts(std::span<const BattleEquipPartData> parts) {
  const EquipInfoData* info = weapon_.infoData();
  for (const BattleEquipPartData& part : parts) {
    if (info && part.equipPos == int(info->curPos)) parts_.push_back(part);
  }
  spells_[kParts].areKnown = false;
}

void WeaponSkills::BindRunes(std::span<const BattleWeaponRuneData> runes) {
  const EquipInfoData* info = weapon_.infoData();
  for (const BattleWeaponRuneData& rune : runes) {
    // SpellsOf comes first, so the talents of the hero are already in the list and marked as
    // known; the runes' ids then stay behind them. That needs the owner and the item row to be set
    // by now. Ids aren't checked for duplicates.
    if (info && rune.weaponPos == int(info->curPos)) Append(SpellsOf(kTalents), rune.spellIds);
  }
}

List<BattleServantData> WeaponSkills::AvailableServants() const {
  return weapon_.infoData() ? BuildRules::GetWeaponServants(*weapon_.infoData(), servants_) : List<BattleServantData>();
}

// The pointer leads into servants_, so don't keep it across a later BindServants.
const BattleServantData* WeaponSkills::MorphServant() const {
  const auto found = std::ranges::find(servants_, ServantType::Morph, &BattleServantData::type);
  return found == servants_.end() ? nullptr : &*found;
}

// ----- Where they come from -----

List<int>& WeaponSkills::SpellsOf(Source source) {
  auto& [ids, areKnown] = spells_[source];
  const EquipInfoData* info = weapon_.infoData();
  // The flag is set before the work, so each source is worked out once until a Bind call clears
  // it. Without info the exchange isn't reached, and the list is returned as it stands.
  if (!info || std::exchange(areKnown, true)) return ids;  // a monster's weapon has none
  switch (source) {
    case kServants:
      ids = FindServantSpells();
      break;
    case kParts:
      ids = BuildRules::GetWeaponPartsSpellIds(parts_, int(info->curPos));
      break;
    case kTalents:
      // Nothing clears the flag of the talents, so this append runs once. If something did, they
      // would be listed twice and the runes and added talents would stay.
      Append(ids, Owner().avatarData.GetWeaponTalentSpellIds(weapon_.weaponItemData()->weaponSubType));
      break;
    case kOwn:
      ids = BuildRules::GetEquipSpells(*info);
  }
  return ids;
}

// Clears blessings_ and attack_ before it refills them, so a rebuild after another BindServants
// doesn't count the earlier servants twice.
List<int> WeaponSkills::FindServantSpells() {
  List<int> ids;
  blessings_.clear();
  attack_.clear();
  const Battle& battle = weapon_.battle;
  const bool isRun = battle.data.battleType == BattleType::BT_ROGUE_PVE;
  const auto what = isRun ? BuildRules::ServantSpells::kRogueRun : BuildRules::ServantSpells::kBattle;
  const bool areBlessed = BuildRules::DoServantsBless(battle.data);
  for (const BattleServantData& servant : AvailableServants()) {
    Append(ids, BuildRules::GetServantSpells(servant, weapon_.weaponItemData(), what));
    if (areBlessed) AddBlessing(servant, blessings_);
    const std::int64_t attack = BuildRules::GetServantAttack(servant);
    // The same value goes to the upper and the lower bound, so a servant worth 50 raises both ends
    // of the attack roll alike.
    attack_.push_back({.type = Number(AttrType::AT_ATK_MAX), .addValue = attack});
    attack_.push_back({.type = Number(AttrType::AT_ATK_MIN), .addValue = attack});
  }
  return ids;
}

// ----- Giving them and taking them back -----

void WeaponSkills::Give(Source source) { Owner().spellMgr->SetupOtherSpells(SpellsOf(source), true, true); }

// Uses the same kept list as Give, so what is taken matches what was given, including the talents
// that AddTalent put in since.
void WeaponSkills::Take(Source source) {
  const List<int>& ids = SpellsOf(source);
  Owner().spellMgr->UpdateGroupSpellDatas(ids);
  Owner().spellMgr->CancelWeaponTalentSkills(ids, true);
}

// Leaves the lent attack alone; LendAttack(false) takes that back. The managers of buffs and
// effects are optional for an owner, spellMgr is not.
void WeaponSkills::TakeBorrowed() {
  Avatar& owner = Owner();
  owner.spellMgr->UpdateGroupSpellDatas(SpellsOf(kServants));
  owner.spellMgr->UpdateGroupSpellDatas(SpellsOf(kParts));
  if (owner.buffMgr) owner.buffMgr->RemoveServantBuffs(true);
  if (owner.effectMgr) owner.effectMgr->RemoveServantEffect();
  TakeBlessings();
}

void WeaponSkills::Renew() {
  for (const Source source : kSources) Owner().spellMgr->ActiveNotGroupSpells(SpellsOf(source));
}

void WeaponSkills::GiveForAnyWeapon() {
  List<int> spells;
  for (const Source source : kSources) {
    const List<int>& ids = SpellsOf(source);
    std::copy_if(ids.begin(), ids.end(), std::back_inserter(spells), [&](int id) {
      const auto row = GetConfigDic<SpellData>().Find(id);
      // The record is found through the json of the spell's row. An id without a row or a record
      // is left out.
      const auto* record = row ? weapon_.battle.unitData->GetUnitDataInstance<SkillUnitData>(row->json) : nullptr;
      return record && record->spellAnyWeaponActive == 1;
    });
  }
  Owner().spellMgr->SetupOtherSpells(spells, true, true);
}

void WeaponSkills::AddTalent(int spellId, bool isGivenNow) {
  List<int>& talents = SpellsOf(kTalents);
  // The id is listed once, but activation runs whenever it is asked for, also for a talent already
  // known.
  if (std::find(talents.begin(), talents.end(), spellId) == talents.end()) talents.push_back(spellId);
  if (isGivenNow) Owner().spellMgr->ActiveWeaponTalentSkills({&spellId, 1});
}

void WeaponSkills::LendAttack(bool isLent) {
  // Acts only on a change, so lending twice doesn't add the attack twice. attack_ is empty until
  // SpellsOf(kServants) has run: lending before that adds nothing, yet sets the flag, and a later
  // call with true is then skipped.
  if (std::exchange(isAttackLent_, isLent) != isLent) weapon_.SetupExtraAttrs(isLent, attack_);
}

// ----- Blessings -----

const WeaponSkills::Blessings& WeaponSkills::ServantBlessings() {
  // Called for its side effect: it fills blessings_ if the servants haven't been worked out yet.
  SpellsOf(kServants);
  return blessings_;
}

// Builds a list of its own from the available servants. It doesn't ask DoServantsBless and leaves
// blessings_ as it is.
WeaponSkills::Blessings WeaponSkills::SurviveBlessings() const {
  Blessings blessings;
  for (const BattleServantData& servant : AvailableServants()) AddBlessing(servant, blessings);
  return blessings;
}

// Reads blessings_ as last filled, so the answer is false before the servants are worked out. An
// equal spell isn't better.
bool WeaponSkills::HasBetter(const BattleRogueInfoData::RogueBuffData& own) const {
  return std::ranges::any_of(blessings_, [&](const auto& blessing) {
    return blessing.buffId == own.buffId && SpellOf(blessing) > SpellOf(own);
  });
}

// Of a servant's and the run's own the better counts.
void WeaponSkills::GiveBlessings() {
  SpellMgr& spells = *Owner().spellMgr;
  for (const auto& blessing : blessings_) {
    // With 103 from the servant and 101 from the run, 101 is cancelled and 103 added; the other
    // way round 101 is cancelled and the run's 103 stays. The check of GetSkillById lets this be
    // called again without adding a spell twice.
    const int spell = SpellOf(blessing), own = SpellOfRun(blessing.buffId);
    if (spell == own) continue;
    spells.CancelWithTraces(std::min(spell, own), false);
    if (spell > own && !spells.GetSkillById(spell)) spells.AddRunSpell(spell);
  }
}

void WeaponSkills::TakeBlessings() {
  SpellMgr& spells = *Owner().spellMgr;
  for (const auto& blessing : blessings_) {
    const int spell = SpellOf(blessing), own = SpellOfRun(blessing.buffId);
    // Only a blessing that beats the run's own was put in its place, so only that is undone: 103
    // over 101 cancels 103 and brings 101 back. When the run has none, own is 0 and nothing
    // returns.
    if (spell <= own) continue;
    spells.CancelWithTraces(spell, true);
    if (own != 0) spells.AddRunSpell(own);
  }
}

// 0 when the hero didn't collect that blessing in the run.
int WeaponSkills::SpellOfRun(int buffId) const {
  const auto& run = weapon_.battle.data.run.info;
  if (!run) return 0;
  const auto found = std::ranges::find(run->battleBuffDatas, buffId, &BattleRogueInfoData::RogueBuffData::buffId);
  return found == run->battleBuffDatas.end() ? 0 : SpellOf(*found);
}
