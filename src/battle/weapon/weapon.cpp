#include "battle/weapon/weapon.h"

#include <algorithm>

#include "base/log.h"
#include "base/messages/battleviewmsg.h"
#include "battle/arg_helper.h"
#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/data/build/build_rules.h"
#include "battle/data/param_modify.h"
#include "battle/data/unit_data.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/damage_rates.h"
#include "battle/entity/components/element_effect_mgr.h"
#include "battle/entity/components/focus_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/warning_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/hero.h"
#include "battle/entity/monster.h"
#include "config/cells.h"
#include "config/tables/dressequip.h"
#include "config/tables/item.h"

namespace {
// Animations of the weapon's own model.
constexpr std::string_view kWeaponUpName = "Weapon_01Gun";
constexpr std::string_view kWeaponReloadName = "Weapon_01PlayUp";
constexpr std::string_view kWeaponStayName = "Stay";

constexpr int kSkillDelay = 3;        // frames after a switch until the skills that it brings work
const Fixed kReloadEnd = Fixed(0.1);  // seconds that the animation outlasts the reload
}  // namespace

Weapon::Weapon(Battle& battle, Avatar& owner) : ILogicBase(battle, &owner) {}
Weapon::~Weapon() = default;

int Weapon::Now() const { return battle.frameCount(); }

// ----- Set-up -----

bool Weapon::Init(const EquipInfoData& equip) {
  info_ = equip;
  item_ = ConfigUtility::GetItemData(equip.equipId).get();
  if (!item_) return false;
  if (item_->weaponJson.empty()) {
    Log::Error("itemData id: {0}", item_->id);
    return false;
  }
  if (equip.skinId > 0) dress_ = ConfigUtility::GetDressequipData(equip.skinId).get();
  return SetupData(BuildRules::EntryOfStar(item_->weaponJson, ',', equip.equipStar));
}

bool Weapon::Init(std::string_view path) { return SetupData(path); }

bool Weapon::SetupData(std::string_view path) {
  const auto* record = battle.unitData->GetUnitDataInstance<WeaponUnitData>(path);
  if (!record) return false;
  if (!record->weaponAnimator) {
    Log::Error("weapon \"{0}\" doesn't say how long a shot takes", path);
    return false;
  }
  data_ = new WeaponUnitReader(*record);
  if (item_) data_->LoadExcelDatas(GetConfigRow());
  constexpr auto kColourless = BulletColorType::weaponBulletColor_Normal;
  const auto color = GetOwner()->avatarData.isMonster ? kColourless : record->weaponBulletColor.value_or(kColourless);
  if (ParamModifyMgr* modifications = GetOwner()->GetParamModifyMgr()) {
    modifications->ModifyDatas(data_.get(), record->weaponType);
  }
  magazine_.Setup(*data_, color, item_ != nullptr);  // full, before its own buffs make it larger
  MakeMuzzles([this](Counted<BaseMuzzle> muzzle) { muzzles_.push_back(std::move(muzzle)); });
  permanentBuffUids_ = SetupBuffs(data_->permanentBuffs());
  fireTime_ = shotTime_ = Now() - data_->weaponShotInterval();
  return true;
}

template <class Take>
void Weapon::MakeMuzzles(Take take) {
  const auto add = [&](const AbilityData& ability) {
    if (auto muzzle = MakeMuzzle(battle, this, *GetOwner(), ability, true)) take(std::move(muzzle));
  };
  battle.unitData->ForEach(data_->abilities(), add);
}

List<int> Weapon::SetupBuffs(const Named<BehaviourData>& named) {
  List<int> uids;
  BuffMgr* buffs = GetOwner()->buffMgr.get();
  if (!buffs) return uids;
  const auto add = [&](const BehaviourData& record) {
    uids.push_back(buffs->SetupBuffWithData(GetOwner(), record, this));
  };
  battle.unitData->ForEach(named.Documents(), add);  // first, against the usual order
  battle.unitData->ForEach(named.Inline(), add);
  return uids;
}

void Weapon::GetOtherMuzzles(List<Counted<BaseMuzzle>>& made) {
  made.clear();
  MakeMuzzles([&](Counted<BaseMuzzle> muzzle) { made.push_back(std::move(muzzle)); });
}

void Weapon::Dispose() {
  if (phase_ != Phase::kNone) SetPhase(Phase::kOver);
  if (BuffMgr* buffs = GetOwner()->buffMgr.get()) buffs->RemoveBuffByUids(permanentBuffUids_);
  for (std::size_t i = 0; i < muzzles_.size(); ++i) muzzles_[i]->Dispose(false);
}

ConfigRow Weapon::GetConfigRow() const {
  if (dress_) return {&ConfigUtility::GetConfigInfoByType(DressequipData::kTable), dress_};
  if (item_) return {&ConfigUtility::GetConfigInfoByType(ItemData::kTable), item_};
  return {};
}

std::string_view Weapon::GetWeaponPrefabPath() const {
  const auto* art = data_->weaponArtResource();
  return art ? art->weaponArtResource_Prefab() : std::string_view();
}

bool Weapon::IsSteadyBuff(int uid) const {
  return std::find(permanentBuffUids_.begin(), permanentBuffUids_.end(), uid) != permanentBuffUids_.end();
}

// ----- Firing cycle -----

bool Weapon::ClickTrigger() {
  triggerEnd_ = false;
  owesShot_ = true;
  if (phase_ == Phase::kBegun || phase_ == Phase::kRunning) return false;
  SetPhase(Phase::kBegun);
  return true;
}

void Weapon::Trigger(Vec2, bool, bool) {
  triggerEnd_ = true;
  SetupAvatarSpeed(false);
}

bool Weapon::IsReady() const { return Now() - fireTime_ >= data_->weaponShotInterval(); }

void Weapon::Update() {
  const Counted<Weapon> kept = this;  // its muzzles may bring its owner down
  const bool isHeldUp = GetOwner()->enterDodge || IsInReload();
  if (phase_ == Phase::kBegun || phase_ == Phase::kRunning) {
    if (isHeldUp) {
      if (triggerEnd_) SetPhase(Phase::kOver);
    } else if (phase_ == Phase::kRunning) {
      RunCycle();
    } else if (Now() - actionTime_ >= data_->weaponAnimator()->weaponAnimator_AtkFrame()) {
      SetPhase(Phase::kRunning);
      if (!owesShot_) FireWhenDue();  // a held trigger keeps the pace; only a press takes a frame to begin
    }
  }
  for (std::size_t i = 0; i < muzzles_.size(); ++i) muzzles_[i]->Update();
  if (idleTime_ >= 0 && Now() >= idleTime_) {
    idleTime_ = -1;
    if (phase_ == Phase::kOver || phase_ == Phase::kNone) PlayAnimation(kWeaponStayName);
  }
}

void Weapon::RunCycle() {
  const int length = data_->weaponAnimator()->weaponAnimator_TotalFrame();
  const bool isCycleOver = length < 1 || Now() - actionTime_ >= length;
  if (isCycleOver && triggerEnd_ && !owesShot_) return SetPhase(Phase::kOver);
  if (isCycleOver && length > 0) {
    phase_ = Phase::kBegun;  // the next cycle; the speed change stays
    actionTime_ = Now();
    PlayAnimation(kWeaponStayName);
  }
  FireWhenDue();
}

void Weapon::FireWhenDue() {
  if (Now() - shotTime_ < data_->weaponShotInterval()) return;
  owesShot_ = false;
  const auto named = std::find_if(muzzles_.begin(), muzzles_.end(),
                                  [](const auto& muzzle) { return !muzzle->GetMuzzleAnimator().empty(); });
  PlayAnimation(named == muzzles_.end() ? kWeaponUpName : (*named)->GetMuzzleAnimator());
  for (std::size_t i = 0; i < muzzles_.size(); ++i) muzzles_[i]->StartTrigger();
  shotTime_ = Now();
  battle.bus.Send(WeaponShotMsg{GetOwner(), this});
}

void Weapon::SetPhase(Phase phase) {
  if (phase == phase_) return;
  phase_ = phase;
  if (phase == Phase::kBegun) {
    SetupAvatarSpeed(true);
    actionTime_ = Now();
  } else if (phase == Phase::kRunning) {
    actionTime_ = Now();
  } else if (phase == Phase::kOver) {
    if (!IsInReload() || magazine_.ReloadTime() < 1) ResumeWeaponAnimation(true);
    for (std::size_t i = 0; i < muzzles_.size(); ++i) muzzles_[i]->EndTrigger();
  }
}

void Weapon::SetupAvatarSpeed(bool isAdd) {
  const int rate = isAdd ? data_->weaponMoveable() - 1000 : 0;
  if (rate == moveAddRate_ || (isAdd && moveAddRate_ != 0)) return;
  GetOwner()->attrMgr->SetupTmpAttrData(AttrType::AT_SPEED, 0, rate - moveAddRate_);
  moveAddRate_ = rate;
}

void Weapon::ResumeWeaponAnimation(bool isForce) {
  const auto wantsIt = [](const auto& muzzle) { return muzzle->IsNeedResumeAction(); };
  if (!isForce && !std::all_of(muzzles_.begin(), muzzles_.end(), wantsIt)) return;
  idleTime_ = std::max(actionTime_ + data_->weaponAnimator()->weaponAnimator_TotalFrame(), Now());
}

void Weapon::PlayAnimation(std::string_view name) {
  battle.Show(AnimationPlayed{.entityId = GetOwner()->entityId, .name = name, .isWeapon = true});
}

void Weapon::TriggerAnimationParam(std::string_view name) {
  battle.Show(AnimatorParameter{.entityId = GetOwner()->entityId, .name = name, .value = 1, .isWeapon = true});
}

void Weapon::EnterDodgeState() { GetOwner()->body.DisableMuzzleEffects(); }

bool Weapon::SetupMuzzleEffect(std::string_view path) {
  const auto* art = data_->weaponArtResource();
  if (path.empty() && art) path = art->weaponArtResource_MuzzleEffect();
  if (path.empty()) return false;
  GetOwner()->body.PlayEffect(
      {.path = path, .seconds = 1, .point = EffectPointType::WeaponEffectPoint, .isMuzzleEffect = true});
  return true;
}

int Weapon::GetRandomDirValue() {
  const int spread = data_->weaponStaBilityValue();
  return spread < 1 ? 0 : battle.random.Range(-spread, spread);
}

// ----- Reloading -----

int Weapon::UseBulletCount(int useCount) {
  const int before = magazine_.bullets(), used = magazine_.Use(useCount);
  if (magazine_.bullets() < 1) Reload();
  if (used > 0) fireTime_ = Now();
  return std::min(before, used);
}

void Weapon::StartReload(int passed) {
  const bool wasReloading = IsInReload(), wasEmpty = magazine_.bullets() == 0;
  if (wasReloading && passed == 0) return;
  magazine_.BeginReload(passed);
  idleTime_ = -1;
  for (std::size_t i = 0; i < muzzles_.size(); ++i) muzzles_[i]->Reload();
  const std::optional<int> paid = magazine_.Fill();
  if (!paid) return ChangeToDefault();
  if (magazine_.ReloadTime() < 1) {
    magazine_.Tell();
  } else {
    ShowReload(wasReloading, wasEmpty);
    if (phase_ == Phase::kRunning) phase_ = Phase::kBegun;
  }
  battle.bus.Send(WeaponReloadNumMsg{GetOwner(), *paid});
}

void Weapon::ShowReload(bool wasReloading, bool wasEmpty) {
  if (const auto sound = data_->weaponReloadSound(); !wasReloading && !sound.empty()) {
    battle.Show(SoundPlayed{.path = sound, .entityId = GetOwner()->entityId, .loops = false});
  }
  Fixed seconds = 0;
  if (const int left = magazine_.ReloadLeft(); left > 0) {
    seconds = Fixed(left) / kFramesPerSecond + kReloadEnd;
    PlayAnimation(kWeaponReloadName);
    idleTime_ = Now() + left + 2;
  } else if (phase_ != Phase::kBegun && phase_ != Phase::kRunning) {
    PlayAnimation(kWeaponStayName);
  }
  if (const WeaponMgr* weapons = GetOwner()->weaponMgr.get()) weapons->reloadEvent(wasEmpty);
  battle.Show(WeaponReloaded{.entityId = GetOwner()->entityId,
                             .seconds = seconds,
                             .bullets = magazine_.bullets(),
                             .capacity = magazine_.capacity(),
                             .wasEmpty = wasEmpty});
}

void Weapon::ChangeToDefault() {
  SetupAvatarSpeed(false);
  GetOwner()->ChangeWeapon(0, true);
  SetPhase(Phase::kOver);
  for (std::size_t i = 0; i < muzzles_.size(); ++i) {
    if (muzzles_[i]->IsNeedEndTrigger()) muzzles_[i]->EndTrigger();
  }
  battle.Show(BattleViewMsg::ChangeDefaultWeapon{.entity = GetOwner()->entityId});
}

void Weapon::AddBullets(const Magazine::Refill& refill, bool isInHand) {
  const std::optional<int> added = magazine_.Add(refill);
  if (added) {
    if (isInHand) magazine_.Tell();
    battle.bus.Send(WeaponReloadNumMsg{GetOwner(), *added});
  } else if (isInHand) {
    ChangeToDefault();
  }
}

// What listens in its buffs and skills has to be there first, and so has what makes it reload faster, or hold more.
Routine Weapon::TellBulletsLater(bool wasEmpty) {
  co_await Frames(kSkillDelay);
  if (wasEmpty && !magazine_.IsFull()) {
    const int passed = Now() - magazine_.reloadStart();
    magazine_.BreakReload();
    StartReload(passed);
  }
  magazine_.Tell();
}

// ----- What comes and goes with it -----

void Weapon::Active() {
  Avatar& owner = *GetOwner();
  if (info_) owner.attrMgr->SetupActiveWeapon(true, *info_);
  if (item_ && owner.warningMgr && !owner.avatarData.isMonster) {
    owner.warningMgr->ChangeWarningRange(Fixed(item_->weaponBulletDistance + 5.0f));
  }
  skills.Give(WeaponSkills::kOwn);
  equipBuffUids_ = SetupBuffs(data_->equipBuffs());
  skills.Give(WeaponSkills::kTalents);
  skills.LendAttack(true);
  const bool isEmpty = magazine_.bullets() < 1;
  if (info_ && info_->equipServerId != 0) {
    if (isEmpty) magazine_.BeginReload(0);  // nothing leaves it until the true one begins
    tellBullets_.Stop();
    tellBullets_ = battle.routines.Start(*this, TellBulletsLater(isEmpty));
  } else {
    if (isEmpty) Reload();
    magazine_.Tell();
  }
  if (owner.focusMgr) {
    const auto [x, y] = CellFields<int, 2>(data_->weaponRadiusOffset());
    owner.focusMgr->SetupOffsetVec({Fixed(x) / 1000, Fixed(y) / 1000});
    owner.focusMgr->Update();
  }
}

void Weapon::Disactive() {
  Avatar& owner = *GetOwner();
  if (info_) owner.attrMgr->SetupActiveWeapon(false, *info_);
  SetupAvatarSpeed(false);
  skills.Take(WeaponSkills::kOwn);
  skills.Take(WeaponSkills::kTalents);
  if (owner.buffMgr) owner.buffMgr->RemoveBuffByUids(equipBuffUids_);
  equipBuffUids_.clear();
  skills.LendAttack(false);
  magazine_.BreakReload();
  tellBullets_.Stop();
  idleTime_ = -1;
  SetPhase(Phase::kOver);
}

int Weapon::GetEquipPos() const { return item_ ? item_->equipPosType : 0; }

void Weapon::SetupExtraAttrs(bool isAdd, std::span<const AttrData> attrs) {
  GetOwner()->attrMgr->SetTmpAttrDatas(attrs, isAdd);
}

// ----- Damage -----

int Weapon::GetLogicElementType() const { return item_ ? item_->weaponElement : 1; }

int Weapon::GetWeaponPosition() const { return item_ ? item_->weaponBulletColor : 0; }

std::int64_t Weapon::RaiseAttack(std::int64_t attack) const {
  return item_ ? attack * IntList(item_->ATKChangeRate).AtOrLast(info_->equipStar) / 1000 : attack;
}

std::int64_t Weapon::GetWeaponAtkValue(std::int64_t curDamage) {
  const AttrMgr& attrs = *GetOwner()->attrMgr;
  const int attack = battle.random.Range(int(attrs.GetAttrValue(AttrType::AT_WEAPON_ATK_MIN, GetWeaponType())),
                                         int(attrs.GetAttrValue(AttrType::AT_WEAPON_ATK_MAX, GetWeaponType())));
  return RaiseAttack(curDamage) + attack;
}

// The order of the draws: attack, the weapon's attack, stability, then those of the target.
DamageAnswer Weapon::GetDmgRate(IEntity& target, const DamageRequest& request) {
  const AttrMgr& attrs = *GetOwner()->attrMgr;
  const Keywords weaponType = GetWeaponType();
  DamageAnswer answer;
  answer.realDmgType = request.dmgType;

  const int roll = battle.random.Range(int(attrs.GetAttrValue(AttrType::AT_ATK_MIN, weaponType)),
                                       int(attrs.GetAttrValue(AttrType::AT_ATK_MAX, weaponType)));
  std::int64_t attack = DamageRates(*GetOwner()).GetFinalAtkValue(roll, GetOwner()->healthMgr->GetHpRate());
  if (request.needWeaponDmg) {
    attack = GetWeaponAtkValue(attack);
    const int stability = data_->weaponDmgStability();
    if (stability != 1000) attack = attack * battle.random.Range(stability, 2000 - stability) / 1000;
  }
  if (attack * request.dmgRate < 1000) return answer;

  answer.damage = DamageOf({.value = attack * request.dmgRate / 1000,
                            .extra = attack * attrs.GetAttrValue(AttrType::AT_ADD_DMG, weaponType) / 1000,
                            .flat = attrs.GetAttrValue(AttrType::AT_WEAPON_DMG, weaponType),
                            .logicRate = attrs.GetAttrRate(AttrType::AT_WEAPON_DMG, weaponType),
                            .weaponElement = GetLogicElementType()},
                           target, request, answer);
  return answer;
}

// A player's hit on an enemy gives energy: for the servant's form, for skills, and for element reactions.
void Weapon::OnBulletCollision(BaseBullet& bullet, const PCollision2DData& data) {
  Hero* owner = GetOwner()->AsHero();
  if (!owner || !data.avatar || owner->IsInSameCamp(data.collisionType) || !item_) return;
  if (!bullet.CollisionAddEnergy()) return;
  const auto& args = *battle.argHelper;
  const auto energy = EnergyOfHit(item_->transformEnergy, info_->equipStar, owner->GetTransferEnergyRate(),
                                  args.shootingEnergyPer, args.shootingFramePer);
  owner->AddServantEnergy(int(std::max<std::int64_t>(energy, 1)), 0);
  owner->AddSpellEnergy(info_->equipStar, item_->id);
  if (Avatar* hit = data.avatar->AsAvatar(); hit && hit->elementEffectMgr) {
    hit->elementEffectMgr->AddElementEffectEnergy(*owner, GetLogicElementType(), *item_, info_->equipStar, *this,
                                                  data.collisionPos);
  }
}
