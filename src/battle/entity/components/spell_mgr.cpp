#include "battle/entity/components/spell_mgr.h"

#include <algorithm>

#include "base/messages/battleviewmsg.h"
#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/data/build/build_rules.h"
#include "battle/data/build/build_spells.h"
#include "battle/data/build/run_buffs.h"
#include "battle/data/param_modify.h"
#include "battle/effect/base_effect.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/skill/base_skill.h"
#include "battle/weapon/weapon.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/blessbuff.h"
#include "config/tables/item.h"
#include "config/tables/monster.h"
#include "config/tables/spell.h"

namespace {
List<int> Numbers(std::string_view cell) {
  List<int> numbers;
  for (const int number : IntList(cell)) numbers.push_back(number);
  return numbers;
}

int FirstWeaponSlot(const AvatarData& build) {
  const auto has = [&](std::uint32_t slot) {
    return std::any_of(build.equipDatas.begin(), build.equipDatas.end(),
                       [&](const EquipInfoData& equip) { return equip.curPos == slot; });
  };
  return !has(1) && has(2) ? 2 : 1;
}
}  // namespace

SpellMgr::SpellMgr(Avatar& owner) : owner_(owner) {}
SpellMgr::~SpellMgr() = default;

// ----- Set-up -----

void SpellMgr::Init() {
  skills_.clear();
  groups_.clear();
  if (!owner_.avatarData.isMonster) return InitHeroSkills();
  const auto row = ConfigUtility::GetMonsterData(owner_.avatarData.tplId);
  if (!row) return;
  for (const int id : IntList(row->spellGroup)) AddNew(id);
}

void SpellMgr::InitHeroSkills() {
  const AvatarData& build = owner_.avatarData;
  heroSkills_ = BuildRules::GetAvatarBookSkills(build, false, FirstWeaponSlot(build));
  SetupOtherSpells(heroSkills_, true, false);
  SetupOtherSpells(Numbers(Arg(BattleArg::kInitialSpells)), false, false);
}

BaseSkill* SpellMgr::AddNew(int spellId) {
  Counted<BaseSkill> skill = owner_.battle.Make<BaseSkill>(owner_);
  return skill->Init(spellId) ? skills_.emplace_back(std::move(skill)).get() : nullptr;
}

BaseSkill* SpellMgr::AddSpellToList(int spellId, bool isInBattle) {
  if (BaseSkill* known = GetSkillById(spellId)) return known;
  BaseSkill* skill = AddNew(spellId);
  if (skill) skill->inBattleSign = isInBattle;
  return skill;
}

SpellMgr::SpellGroupData& SpellMgr::GroupOf(int groupId) {
  const auto found = std::find_if(groups_.begin(), groups_.end(),
                                  [&](const SpellGroupData& group) { return group.groupId == groupId; });
  return found != groups_.end() ? *found : groups_.emplace_back(SpellGroupData{.groupId = groupId});
}

void SpellMgr::SetupOtherSpells(std::span<const int> spellIds, bool isServant, bool checkSame) {
  for (const int id : spellIds) {
    const auto row = GetConfigDic<SpellData>().Find(id);
    if (!row) continue;
    if (row->groupId != 0) {
      SpellGroupData& group = GroupOf(row->groupId);
      group.level += row->level;
      group.isDirty = true;
    } else if (BaseSkill* skill = checkSame ? AddSpellToList(id, false) : AddNew(id)) {
      skill->servantSign = isServant;
    }
  }
}

// What heroes bring into a battle besides their weapons: gear, blessings and suits.
void SpellMgr::SetupGroupSkillDatas(std::span<const int> buffIds) {
  BuildRules::SpellSum sum;
  sum.Add(BuildRules::GetHeroEquipSpells(owner_.avatarData));
  for (const int id : buffIds) {
    const auto bless = GetConfigDic<BlessbuffData>().Find(id);
    const bool isKnown = bless && std::find(sum.loose.begin(), sum.loose.end(), bless->spellId) != sum.loose.end();
    if (bless && !isKnown) sum.Add(bless->spellId);
  }
  SetupOtherSpells(sum.loose, false, false);
  for (const BuildRules::GroupSkillData& group : sum.groups) GroupOf(group.groupId).level += group.level;
  SetupOtherSpells(BuildRules::GetSuitSpells(owner_.avatarData), false, false);
}

void SpellMgr::SetupGroupSpell() {
  for (SpellGroupData& group : groups_) {
    const SpellData* row = group.isDirty ? BuildRules::GetGroupSpellData(group.groupId, group.level) : nullptr;
    const BaseSkill* skill = row ? AddNew(row->id) : nullptr;
    if (!skill) continue;
    group.skillUid = skill->skillUid();
    group.isDirty = false;
  }
}

// ----- Weapon switch -----

void SpellMgr::UpdateGroupSpellDatas(std::span<const int> spellIds) {
  for (const int id : spellIds) {
    const auto row = GetConfigDic<SpellData>().Find(id);
    const auto group = std::find_if(groups_.begin(), groups_.end(), [&](const SpellGroupData& known) {
      return row && row->groupId != 0 && known.groupId == row->groupId;
    });
    if (group == groups_.end()) continue;
    group->level -= row->level;
    group->isDirty = true;
  }
}

void SpellMgr::ReloadGroupSpells() {
  for (std::size_t i = 0; i < groups_.size(); ++i) {
    if (!groups_[i].isDirty) continue;
    if (BaseSkill* last = GetSkillByUid(groups_[i].skillUid); last && !last->isUndone) {
      last->RemoveAllSkillEffect();
      CancelSpecifySpell(last->GetBaseLogicId(), true, false);
    }
    const SpellData* row = BuildRules::GetGroupSpellData(groups_[i].groupId, groups_[i].level);
    const Counted<BaseSkill> skill = row ? AddSpellToList(row->id, false) : nullptr;
    if (!skill) continue;
    groups_[i].skillUid = skill->skillUid();
    groups_[i].isDirty = false;
    if (skill->IsPassive()) skill->Trigger({}, true, true);
    skill->isUndone = false;
  }
}

void SpellMgr::ResetHeroSkills() {
  for (const int id : std::exchange(heroSkills_, {})) {
    const Counted<BaseSkill> skill = CancelSpecifySpell(id, true, true);
    if (!skill) continue;
    std::erase_if(putAway_, [&](const auto& other) { return other->GetBaseLogicId() == id; });
    putAway_.push_back(skill);
  }
  const Weapon* weapon = owner_.weaponMgr ? owner_.weaponMgr->GetActiveWeapon() : nullptr;
  if (!weapon || !weapon->infoData()) return;
  const List<int> spells = BuildRules::GetAvatarBookSkills(owner_.avatarData, false, weapon->GetEquipPos());
  for (const int id : spells) {  // two books may bring the same
    const Counted<BaseSkill> skill = AddNew(id);
    if (!skill) continue;
    for (const auto& last : putAway_) {
      if (last->GetBaseLogicId() == id) skill->charges.GoOnFrom(last->charges);
    }
    if (skill->IsPassive()) skill->Trigger({}, true, true);
  }
  heroSkills_ = spells;
}

void SpellMgr::Activate(int spellId) {
  const Counted<BaseSkill> skill = AddSpellToList(spellId, false);
  if (!skill) return;
  skill->servantSign = true;
  skill->Trigger({}, true, true);
}

void SpellMgr::ActiveNotGroupSpells(std::span<const int> spellIds) {
  for (const int id : spellIds) {
    const auto row = GetConfigDic<SpellData>().Find(id);
    if (row && row->groupId == 0) Activate(id);
  }
}

void SpellMgr::ActiveWeaponTalentSkills(std::span<const int> spellIds) {
  for (const int id : spellIds) Activate(id);
}

void SpellMgr::CancelWeaponTalentSkills(std::span<const int> spellIds, bool isWeapon) {
  for (std::size_t i = 0; i < skills_.size(); ++i) {
    BaseSkill& skill = *skills_[i];
    const bool isMeant = std::find(spellIds.begin(), spellIds.end(), skill.GetBaseLogicId()) != spellIds.end();
    if (isMeant && !(isWeapon && !skill.IsWeaponSwitchEnd())) skill.ForceEnd(true, false);
  }
}

void SpellMgr::SetupWeaponBigTypeSpells(bool isSwitchWeapon) {
  const Weapon* weapon = owner_.weaponMgr ? owner_.weaponMgr->GetActiveWeapon() : nullptr;
  if (!weapon) return;
  for (const int id : std::exchange(serBigTypeSpells_, {})) CancelWithTraces(id, isSwitchWeapon);
  if (!CanHaveSeries()) return;
  for (const auto& [series, buffId, spellId] : BuildRules::GetServantSeriesSpells(weapon->skills.servants())) {
    serBigTypeSpells_.push_back(spellId);
    AddRunSpell(spellId, false);
    owner_.battle.Show(BattleViewMsg::ShowRogueExtraBuff{.entity = owner_.entityId, .buff = buffId});
  }
}

// The player has to have opened it, and a rogue run to ask for it.
bool SpellMgr::CanHaveSeries() const {
  const Battle& battle = owner_.battle;
  const auto& players = battle.data.curPlayers;
  const auto player = std::find_if(players.begin(), players.end(),
                                   [&](const BattlePlayerData& data) { return data.userId == owner_.userId; });
  if (player == players.end() || !player->hasServantSeries) return false;
  return battle.data.battleType != BattleType::BT_ROGUE_PVE || BuildRules::DoServantsBless(battle.data);
}

Counted<BaseSkill> SpellMgr::CancelSpecifySpell(int spellId, bool removeBuff, bool isForce) {
  const Counted<BaseSkill> skill = GetSkillById(spellId);
  if (!skill) return nullptr;
  skill->ForceEnd(removeBuff, isForce);
  Remove(skill);
  return skill;
}

void SpellMgr::Remove(const Counted<BaseSkill>& skill) {
  std::erase(skills_, skill);
  if (ParamModifyMgr* modifications = owner_.GetParamModifyMgr()) modifications->Forget(skill->curData());
}

void SpellMgr::AddRunSpell(int spellId, bool isInBattle) {
  const Counted<BaseSkill> skill = AddSpellToList(spellId, isInBattle);
  if (!skill) return;
  skill->inBattleSign |= isInBattle;
  skill->Trigger(owner_.GetPosition(), false, true);
}

void SpellMgr::CancelWithTraces(int spellId, bool isSwitchWeapon) {
  const Counted<BaseSkill> skill = CancelSpecifySpell(spellId, false, false);
  if (!skill) return;
  if (owner_.effectMgr) owner_.effectMgr->RemoveInBattleLogic(*skill);
  if (owner_.buffMgr) owner_.buffMgr->RemoveInBattleBuffs(*skill, isSwitchWeapon);
}

// ----- Casting -----

void SpellMgr::TriggerSpell(int spellId, Vec2 pos, bool isShowRange, bool isRelease, bool isEnterCD) {
  lastCastPos_ = pos;
  lastShowRange_ = isShowRange;
  const Counted<BaseSkill> skill = GetSkillById(spellId);
  if (skill) skill->Trigger(pos, isRelease, isEnterCD);
  current_ = skill;
}

BaseSkill* SpellMgr::GetSkillById(int spellId) const {
  for (const auto& skill : skills_) {
    if (skill->tplData().id == spellId) return skill;
  }
  return nullptr;
}

BaseSkill* SpellMgr::GetSkillByUid(int uid) const {
  for (const auto& skill : skills_) {
    if (skill->skillUid() == uid) return skill;
  }
  return nullptr;
}

List<int> SpellMgr::GetAllSpellCanCast() const {
  List<int> spells;
  for (const auto& skill : skills_) {
    if (skill->GetAnimatorIndex() >= 0) spells.push_back(skill->GetBaseLogicId());
  }
  return spells;
}

bool SpellMgr::IsSpellReady(int spellId) const {
  const BaseSkill* skill = GetSkillById(spellId);
  return skill && skill->charges.IsCooledDown();
}

bool SpellMgr::IsCurSpellEnd(int spellId) const {
  const BaseSkill* skill = spellId < 1 ? current_.get() : GetSkillById(spellId);
  return !skill || skill->IsEnd() || skill->IsInInvalid();
}

// ----- Charges -----

template <class Visit>
void SpellMgr::ForEachCastSkill(Visit visit) {
  for (std::size_t i = 0; i < skills_.size(); ++i) {
    if (!skills_[i]->IsPassive()) visit(*skills_[i]);
  }
}

void SpellMgr::AddSpellStorageTimes(int times) {
  addedCharges_ += times;
  ForEachCastSkill([&](BaseSkill& skill) { skill.charges.OnRoomAdded(times); });
}

void SpellMgr::ForceSetCastTime() {
  ForEachCastSkill([](BaseSkill& skill) { skill.charges.Fill(); });
}

void SpellMgr::AddSpellEnergy(int) {
  ForceSetCastTime();
  AddSpellStorageTimes(0);
}

// ----- Frame and end -----

void SpellMgr::Update() {
  for (std::size_t i = 0; i < skills_.size(); ++i) {
    if (!owner_.IsDead() || skills_[i]->RunsPastDeath()) skills_[i]->Update();
  }
}

void SpellMgr::PlayPassiveSkills() {
  for (std::size_t i = 0; i < skills_.size(); ++i) {
    if (skills_[i]->IsPassive()) skills_[i]->Trigger({}, true, true);
  }
}

void SpellMgr::EnterDead() {
  for (std::size_t i = 0; i < skills_.size(); ++i) skills_[i]->EnterDead();
}

void SpellMgr::CancelSpells() {
  if (const Counted<BaseSkill> skill = current_) skill->ForceEnd(false, false);
}

void SpellMgr::Dispose() {
  for (std::size_t i = 0; i < skills_.size(); ++i) skills_[i]->Dispose();
}
