/*
 * Keeps inside Weapon the spell ids that come from servants, parts, talents and the equipment
 * itself, and passes them to and from the owner's spellMgr. SpellsOf builds a list on first need;
 * building that of the servants also fills rogueBuffs_ and extAddAttrs_. Methods that use these
 * two therefore rely on SpellsOf(kServants) having run. Servants of type Shield give spells,
 * attack and rogue buffs, while one of type Morph is only looked up.
 */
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
#include "battle/flow/battle_logic.h"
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

// Of two servants with the same buff the one with the better skill counts, else the first.
void AddServantRogueBuff(const BattleServantData& servant, Weapon::RogueBuffs& buffs) {
  // A null row covers both a servant of another type and an id that the table doesn't have.
  const auto soul = servant.type == ServantType::Shield ? GetConfigDic<HeroicsoulData>().Find(servant.tplId) : nullptr;
  if (!soul || soul->rogueBuffId <= 0) return;
  const BattleRogueInfoData::RogueBuffData buff{.buffId = soul->rogueBuffId,
                                                .buffLevel = servant.skillLevel(),
                                                .buffQuality = soul->rogueBuffQuality,
                                                .isWeapon = true};
  const auto known = std::find_if(buffs.begin(), buffs.end(), [&](const auto& b) { return b.buffId == buff.buffId; });
  if (known != buffs.end()) {
    // The first stays on a tie. A better one replaces it at the end of the list, so each buffId
    // occurs once and SetupRogueBuffDatas never weighs two servants' spells for the same buff.
    if (SpellOf(*known) >= SpellOf(buff)) return;
    buffs.erase(known);
  }
  buffs.push_back(buff);
}
}  // namespace

// ----- What is bound to it -----

void Weapon::BindServants(std::span<const BattleServantData> servants) {
  for (const BattleServantData& servant : servants) {
    if (info_ && servant.equipPos == int(info_->curPos)) servants_.push_back(servant);
  }
  // Makes the next SpellsOf(kServants) start over with the servants from all calls so far. It
  // renews extAddAttrs_ too, so bind while the attack isn't added, or SetupServantAttrs(false)
  // will remove a different amount.
  spells_[kServants].areKnown = false;
}

void Weapon::BindParts(std::span<const BattleEquipPartData> parts) {
  for (const BattleEquipPartData& part : parts) {
    if (info_ && part.equipPos == int(info_->curPos)) parts_.push_back(part);
  }
  // The parts' list is assigned anew on a rebuild, so parts bound earlier aren't doubled.
  spells_[kParts].areKnown = false;
}

void Weapon::BindRunes(std::span<const BattleWeaponRuneData> runes) {
  for (const BattleWeaponRuneData& rune : runes) {
    // The talents have to be loaded before the runes join them, which takes a set item_ and owner.
    // Binding the same runes again would list their ids again.
    if (info_ && rune.weaponPos == int(info_->curPos)) Append(SpellsOf(kTalents), rune.spellIds);
  }
}

// Gives the first of that type in the order of binding. The pointer is good only until servants_
// changes.
const BattleServantData* Weapon::GetChangeServantData() const {
  const auto found = std::find_if(servants_.begin(), servants_.end(),
                                  [](const BattleServantData& servant) { return servant.type == ServantType::Morph; });
  return found == servants_.end() ? nullptr : &*found;
}

// ----- Where its skills come from -----

List<int>& Weapon::SpellsOf(SpellSource source) {
  auto& [ids, areKnown] = spells_[source];
  // The order of the two tests matters: without info_ the flag stays false, so the sources are
  // still worked out if info_ is set later. The caller gets the kept list itself, and BindRunes
  // and the talents' method write into it.
  if (!info_ || std::exchange(areKnown, true)) return ids;  // a monster's weapon has none
  switch (source) {
    case kServants:
      ids = FindServantSpells();
      break;
    case kParts:
      ids = BuildRules::GetWeaponPartsSpellIds(parts_, int(info_->curPos));
      break;
    case kTalents:
      // Appended, not assigned, which is right only because this source is never marked as unknown
      // again.
      Append(ids, GetOwner()->avatarData.GetWeaponTalentSpellIds(item_->weaponSubType));
      break;
    default:
      ids = BuildRules::GetEquipSpells(*info_);
  }
  return ids;
}

// Starts from empty rogueBuffs_ and extAddAttrs_, since it runs again after each new binding and
// covers all of servants_.
List<int> Weapon::FindServantSpells() {
  List<int> ids;
  rogueBuffs_.clear();
  extAddAttrs_.clear();
  const auto what = IsRogueRun() ? BuildRules::ServantSpells::kRogueRun : BuildRules::ServantSpells::kBattle;
  // battleLogic may be null. A run then still uses the kRogueRun spells, but the servants bring no
  // buffs.
  const bool hasRogueBuffs = IsRogueRun() && battle.battleLogic && battle.battleLogic->NeedServantRogueBuff();
  for (const BattleServantData& servant : servants_) {
    if (servant.type != ServantType::Shield) continue;
    Append(ids, BuildRules::GetServantSpells(servant, item_, what));
    if (hasRogueBuffs) AddServantRogueBuff(servant, rogueBuffs_);
    // Gathered in every type of battle, unlike the buffs. It takes effect only when
    // SetupServantAttrs adds it.
    const std::int64_t attack = BuildRules::GetServantAttack(servant);
    extAddAttrs_.push_back({.type = Number(AttrType::AT_ATK_MAX), .addValue = attack});
    extAddAttrs_.push_back({.type = Number(AttrType::AT_ATK_MIN), .addValue = attack});
  }
  return ids;
}

// ----- Giving them and taking them back -----

void Weapon::GiveSpells(const List<int>& ids) { GetOwner()->spellMgr->SetupOtherSpells(ids, true, true); }

// Undoes GiveSpells for the same ids, in two steps: first the group data, then the skills
// themselves.
void Weapon::TakeSpells(const List<int>& ids) {
  GetOwner()->spellMgr->UpdateGroupSpellDatas(ids);
  GetOwner()->spellMgr->CancelWeaponTalentSkills(ids, true);
}

// The spells come first because SpellsOf fills rogueBuffs_, which the second call goes through. In
// the other order the first activation would find no buffs.
void Weapon::SetupServantSpells(bool isSwitchWeapon) {
  GiveSpells(SpellsOf(kServants));
  SetupRogueBuffDatas(isSwitchWeapon);
}

void Weapon::SetupWeaponPartSpells() { GiveSpells(SpellsOf(kParts)); }

// Undoes both SetupServantSpells and SetupWeaponPartSpells, and also removes servants' buffs and
// effects. The attack of servants and the weapon's own spells and talents are left to Disactive.
void Weapon::ResumeServantSpells() {
  SpellMgr& spells = *GetOwner()->spellMgr;
  spells.UpdateGroupSpellDatas(SpellsOf(kServants));
  spells.UpdateGroupSpellDatas(SpellsOf(kParts));
  if (GetOwner()->buffMgr) GetOwner()->buffMgr->RemoveServantBuffs(true);
  if (GetOwner()->effectMgr) GetOwner()->effectMgr->RemoveServantEffect();
  RemoveRogueBuffData();
}

void Weapon::ReloadWeaponSpells() {
  for (int source = 0; source < kSpellSources; ++source) {
    // The index is cast to the enum, so the sources must be numbered from 0 without gaps, and
    // kSpellSources must match their count.
    GetOwner()->spellMgr->ActiveNotGroupSpells(SpellsOf(SpellSource(source)));
  }
}

void Weapon::ActiveAnyWeaponSkills() {
  List<int> spells;
  for (int source = 0; source < kSpellSources; ++source) {
    const List<int>& ids = SpellsOf(SpellSource(source));
    std::copy_if(ids.begin(), ids.end(), std::back_inserter(spells), [&](int id) {
      const auto row = GetConfigDic<SpellData>().Find(id);
      const auto* record = row ? battle.unitData->GetUnitDataInstance<SkillUnitData>(row->json) : nullptr;
      // Keeps only the spells whose record has the flag set to 1, so they can be given while
      // another weapon is in hand.
      return record && record->spellAnyWeaponActive == 1;
    });
  }
  GiveSpells(spells);
}

void Weapon::AddOtherSpellToTalentSpellIds(int spellId, bool forceActive) {
  List<int>& talents = SpellsOf(kTalents);
  if (std::find(talents.begin(), talents.end(), spellId) == talents.end()) talents.push_back(spellId);
  // Runs even if the id was already listed; the search above only prevents a second entry.
  if (forceActive) GetOwner()->spellMgr->ActiveWeaponTalentSkills({&spellId, 1});
}

// ----- Rogue runs -----

bool Weapon::IsRogueRun() const { return battle.data.battleType == BattleType::BT_ROGUE_PVE; }

const Weapon::RogueBuffs& Weapon::SetupWeaponRogueBuffDatas() {
  // The result isn't needed here, only the filling of rogueBuffs_ that comes with the first call.
  SpellsOf(kServants);
  return rogueBuffs_;
}

// Unlike FindServantSpells, it asks neither for the type of battle nor for battleLogic, and it
// doesn't touch rogueBuffs_.
Weapon::RogueBuffs Weapon::GetSurviveRogueBuffDatas() const {
  RogueBuffs buffs;
  for (const BattleServantData& servant : servants_) AddServantRogueBuff(servant, buffs);
  return buffs;
}

// Of a servant's buff and the run's own one the better counts while the weapon is active.
void Weapon::SetupRogueBuffDatas(bool isSwitchWeapon) {
  SpellMgr& spells = *GetOwner()->spellMgr;
  for (const auto& buff : rogueBuffs_) {
    const int spell = SpellOf(buff), own = SpellOfRun(buff.buffId);
    if (spell == own) continue;
    // The weaker of the two goes. For 205 against the run's 203, 203 is cancelled and 205 added;
    // for 203 against 205, only 203 is cancelled. Equal spells were skipped above, since
    // cancelling would remove the one that should stay.
    spells.CancelWithTraces(std::min(spell, own), isSwitchWeapon);
    if (spell > own && !spells.GetSkillById(spell)) spells.AddRunSpell(spell);
  }
}

void Weapon::RemoveRogueBuffData() {
  SpellMgr& spells = *GetOwner()->spellMgr;
  for (const auto& buff : rogueBuffs_) {
    const int spell = SpellOf(buff), own = SpellOfRun(buff.buffId);
    // The run's spell stayed in force if it was equal or better, so there is nothing to give back.
    // Otherwise the servant's is cancelled before the run's returns, and 0 means that the run had
    // none.
    if (spell <= own) continue;
    spells.CancelWithTraces(spell, true);
    if (own != 0) spells.AddRunSpell(own);
  }
}

// Compares with rogueBuffs_ as last filled and doesn't fill it itself. A tie is not better.
bool Weapon::HasBetterRogueBuff(const BattleRogueInfoData::RogueBuffData& own) const {
  return std::any_of(rogueBuffs_.begin(), rogueBuffs_.end(),
                     [&](const auto& buff) { return buff.buffId == own.buffId && SpellOf(buff) > SpellOf(own); });
}

// 0 when the hero didn't collect that buff in the run.
int Weapon::SpellOfRun(int buffId) const {
  // Any positive spell id beats 0, so a servant's buff wins when the run has nothing to set
  // against it.
  if (!battle.data.rogueInfoData) return 0;
  const auto& buffs = battle.data.rogueInfoData->battleBuffDatas;
  const auto found = std::find_if(buffs.begin(), buffs.end(), [&](const auto& buff) { return buff.buffId == buffId; });
  return found == buffs.end() ? 0 : SpellOf(*found);
}
