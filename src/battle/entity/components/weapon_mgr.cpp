#include "battle/entity/components/weapon_mgr.h"

#include <algorithm>

#include "base/log.h"
#include "battle/battle.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/data/build/build_rules.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/bullet_bank_mgr.h"
#include "battle/entity/components/focus_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/warning_mgr.h"
#include "battle/entity/hero.h"
#include "battle/weapon/weapon.h"
#include "config/tables/hero.h"
#include "config/tables/item.h"
#include "config/tables/monster.h"

namespace {
constexpr int kWeaponSubType = 1;  // among gear
}

WeaponMgr::WeaponMgr(Avatar& owner) : owner_(owner) {}
WeaponMgr::~WeaponMgr() = default;

void WeaponMgr::Init(const AvatarData& build) {
  weapons_.clear();
  if (build.isMonster) {
    const auto row = ConfigUtility::GetMonsterData(build.tplId);
    Counted<Weapon> weapon = owner_.battle.Make<Weapon>(owner_);
    if (row && weapon->Init(row->weaponJson)) default_ = weapon;
    return;
  }
  if (const auto row = ConfigUtility::GetHeroData(build.tplId); row && row->defaultWeapon > 0) {
    EquipInfoData equip;
    equip.equipId = defaultWeaponId_ = row->defaultWeapon;
    equip.equipLevel = 1;
    default_ = MakeWeapon(equip);
  }
  if (!default_) Log::Warning("The hero {0} has no default weapon.", build.tplId);
  for (const EquipInfoData& equip : build.equipDatas) {
    if (equip.equipId <= 0 || equip.equipServerId == 0 || GetWeaponByServerId(equip.equipServerId)) continue;
    const auto item = ConfigUtility::GetItemData(equip.equipId);
    if (!item || item->subType != kWeaponSubType) continue;
    if (Counted<Weapon> weapon = MakeWeapon(equip)) weapons_.emplace_back(equip.equipServerId, weapon);
  }
}

Counted<Weapon> WeaponMgr::MakeWeapon(const EquipInfoData& equip) {
  Counted<Weapon> weapon = owner_.battle.Make<Weapon>(owner_);
  return weapon->Init(equip) ? weapon : nullptr;
}

// ----- Which one -----

Weapon* WeaponMgr::GetWeaponByServerId(std::uint64_t serverId) const {
  for (const auto& [id, weapon] : weapons_) {
    if (id == serverId) return weapon;
  }
  return nullptr;
}

// The one in the hand first: the hero may wear two of a kind, and the default one may be like them.
Weapon* WeaponMgr::GetWeaponByItemId(int itemId) const {
  const auto isMeant = [itemId](const Weapon& weapon) { return weapon.infoData()->equipId == itemId; };
  if (active_ && active_ != default_ && isMeant(*active_)) return active_;
  for (const auto& [id, weapon] : weapons_) {
    if (isMeant(*weapon)) return weapon;
  }
  return itemId == defaultWeaponId_ ? default_ : nullptr;
}

List<int> WeaponMgr::GetBookSkills() const {
  if (!active_ || !active_->infoData()) return {};
  return BuildRules::GetAvatarBookSkills(owner_.avatarData, true, active_->GetEquipPos());
}

List<BulletColorType> WeaponMgr::GetWeaponBulletColorTypes() const {
  List<BulletColorType> colors;
  for (const auto& [id, weapon] : weapons_) {
    const BulletColorType color = weapon->magazine().color();
    if (std::find(colors.begin(), colors.end(), color) == colors.end()) colors.push_back(color);
  }
  return colors;
}

Weapon* WeaponMgr::ChangeWeapon(std::uint64_t serverId) {
  const Counted<Weapon> last = active_,
                        next = serverId == 0 ? default_ : Counted<Weapon>(GetWeaponByServerId(serverId));
  if (!next || next == last || (serverId != 0 && next->magazine().IsSpent())) return nullptr;
  active_ = next;
  if (last) {
    last->skills.TakeBorrowed();
    last->Disactive();
  }
  if (next != default_) {
    next->skills.Give(WeaponSkills::kServants);
    next->skills.GiveBlessings();
    next->skills.Give(WeaponSkills::kParts);
    transform_ = next->skills.MorphServant();
    if (Hero* hero = owner_.AsHero()) hero->AddServantEnergy(0, 0);
  }
  ShowWeapon();  // before it may begin to reload
  next->Active();
  owner_.battle.bus.Send(UpdateWeaponMsg{&owner_, next, last});
  return next;
}

void WeaponMgr::ShowWeapon() const {
  owner_.battle.Show(WeaponShown{.entityId = owner_.entityId, .model = active_->GetWeaponPrefabPath()});
}

void WeaponMgr::SetupCurWeapon() {
  if (weapons_.empty()) {
    active_ = default_;
    if (!active_) return;
    ShowWeapon();
    active_->Active();
  } else {
    const auto first = std::min_element(weapons_.begin(), weapons_.end(), [](const auto& a, const auto& b) {
      return a.second->infoData()->curPos < b.second->infoData()->curPos;
    });
    const Counted<Weapon> weapon = first->second;
    ChangeWeapon(first->first);
    transform_ = weapon->skills.MorphServant();
  }
  SetupWeaponServantBigSpell();
  SetupAnyActiveSpells();
}

// ----- What players bring along -----

void WeaponMgr::SetupServantDatas(std::span<const BattleServantData> servants) {
  for (const auto& [id, weapon] : weapons_) weapon->skills.BindServants(servants);
}

void WeaponMgr::SetupWeaponPartDatas(std::span<const BattleEquipPartData> parts) {
  for (const auto& [id, weapon] : weapons_) weapon->skills.BindParts(parts);
}

void WeaponMgr::SetupWeaponRuneDatas(std::span<const BattleWeaponRuneData> runes) {
  for (const auto& [id, weapon] : weapons_) weapon->skills.BindRunes(runes);
}

void WeaponMgr::ReloadActiveWeaponSpells() {
  if (active_) active_->skills.Renew();
}

void WeaponMgr::SetupWeaponServantBigSpell() {
  if (owner_.spellMgr) owner_.spellMgr->SetupWeaponBigTypeSpells(false);
}

void WeaponMgr::SetupAnyActiveSpells() {
  for (const auto& [id, weapon] : weapons_) weapon->skills.GiveForAnyWeapon();
}

// ----- Trigger -----

bool WeaponMgr::ClickTrigger() {
  if (active_) active_->ClickTrigger();
  return active_;
}

bool WeaponMgr::ReleaseTrigger() {
  if (active_) active_->Trigger({}, true, true);
  return active_;
}

void WeaponMgr::AutoTrigger() {
  if (!active_) return;
  stateTime_ = active_->ClickTrigger() ? 0 : 1;
  fireTime_ = owner_.battle.frameCount();
  phase_ = Phase::kBegun;
  if (owner_.entityType == EntityType::ET_PLAYER || !owner_.warningMgr || !owner_.focusMgr) return;
  const auto targets = owner_.warningMgr->GetTargets();
  if (targets.empty()) return;
  owner_.focusMgr->SetupDirection(targets.front()->GetPosition() - owner_.GetPosition(), FocusState::TARGET);
}

void WeaponMgr::Reload() {
  if (active_) active_->Reload();
}

void WeaponMgr::ForceReload() {
  if (active_) active_->ForceReload();
}

void WeaponMgr::ForceResetWeaponBullets() {
  if (active_) active_->UseBulletCount(0);
}

void WeaponMgr::EnterDodgeState() {
  if (active_) active_->EnterDodgeState();
}

void WeaponMgr::Update() {
  if (default_) default_->Update();
  for (std::size_t i = 0; i < weapons_.size(); ++i) {
    const Counted<Weapon> weapon = weapons_[i].second;
    weapon->Update();
  }
  // An automatic shot ends by itself.
  if (phase_ == Phase::kBegun) {
    phase_ = Phase::kRunning;
  } else if (phase_ == Phase::kRunning && owner_.battle.frameCount() - fireTime_ > stateTime_) {
    ReleaseTrigger();
    phase_ = Phase::kOver;
  }
}

void WeaponMgr::EnterDead() {
  if (default_) default_->Dispose();
  for (std::size_t i = 0; i < weapons_.size(); ++i) weapons_[i].second->Dispose();
}

void WeaponMgr::Dispose() {
  EnterDead();
  weapons_.clear();
  phase_ = Phase::kNone;
}
