#include "battle/weapon/weapon.h"

#include <algorithm>

#include "base/integer.h"
#include "base/log.h"
#include "battle/arg_helper.h"
#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/data/build/build_rules.h"
#include "battle/data/param_modify.h"
#include "battle/data/unit_data.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/bullet_bank_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "config/tables/dressequip.h"
#include "config/tables/item.h"

namespace {
// Animations of the weapon's own model.
constexpr std::string_view kWeaponUpName = "Weapon_01Gun";
constexpr std::string_view kWeaponReloadName = "Weapon_01PlayUp";
constexpr std::string_view kWeaponStayName = "Stay";

constexpr int kReportDelay = 3;       // frames after a switch
const Fixed kReloadEnd = Fixed(0.1);  // seconds that the animation outlasts the reload
}  // namespace

Weapon::Weapon(Battle& battle, Avatar& owner) : ILogicBase(battle, &owner) {}
Weapon::~Weapon() = default;

int Weapon::Now() const { return battle.frameCount(); }

int Weapon::ReloadTime() const { return data_->weaponReloadTime(battle.argHelper->maxReloadTime); }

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
  if (!GetOwner()->avatarData.isMonster) {
    color_ = EnumByName<BulletColorType>(record->weaponBulletColor).value_or(color_);
  }
  if (ParamModifyMgr* modifications = GetOwner()->GetParamModifyMgr()) {
    modifications->ModifyDatas(data_.get(), record->weaponType);
  }
  if (item_) curBullets_ = data_->weaponMagazineCapacity();  // before its own buffs make it larger
  MakeMuzzles([this](Counted<BaseMuzzle> muzzle) { muzzles_.push_back(std::move(muzzle)); });
  permanentBuffUids_ = SetupBuffs(record->weaponPermanentBehaviourCall_Path, record->weaponPermanentBehaviourCall,
                                  record->weaponPermanentBehaviourCall_Array);
  fireTime_ = shotTime_ = Now() - data_->weaponShotInterval();
  return true;
}

template <class Take>
void Weapon::MakeMuzzles(Take take) {
  const auto add = [&](const auto& ability) {
    if (auto muzzle = MakeMuzzle(battle, this, *GetOwner(), ability, true)) take(std::move(muzzle));
  };
  if (const AbilityData* ability = data_->weaponAbilityCall()) add(*ability);
  ForEachPath(data_->weaponAbilityCall_Path(), '|', add);
  for (const AbilityData* ability : data_->weaponAbilityCall_Array()) add(*ability);
}

List<int> Weapon::SetupBuffs(std::string_view paths, const BehaviourData* single, Records<BehaviourData> list) {
  List<int> uids;
  BuffMgr* buffs = GetOwner()->buffMgr.get();
  if (!buffs) return uids;
  ForEachPath(paths, '|', [&](std::string_view path) { uids.push_back(buffs->SetupBuff(GetOwner(), path, this)); });
  if (single) uids.push_back(buffs->SetupBuffWithData(GetOwner(), *single, this));
  for (const BehaviourData* record : list) uids.push_back(buffs->SetupBuffWithData(GetOwner(), *record, this));
  return uids;
}

void Weapon::GetOtherMuzzles(List<Counted<BaseMuzzle>>& made) {
  made.clear();
  MakeMuzzles([&](Counted<BaseMuzzle> muzzle) { made.push_back(std::move(muzzle)); });
}

void Weapon::Dispose() {
  if (state_ != State::INVALID) SetState(State::END);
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
  if (state_ == State::START || state_ == State::RUN) return false;
  SetState(State::START);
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
  if (state_ == State::START || state_ == State::RUN) {
    if (isHeldUp) {
      if (triggerEnd_) SetState(State::END);
    } else if (state_ == State::RUN) {
      RunCycle();
    } else if (Now() - actionTime_ >= data_->weaponAnimator()->weaponAnimator_AtkFrame()) {
      SetState(State::RUN);
      if (!owesShot_) FireWhenDue();  // a held trigger keeps the pace; only a press takes a frame to begin
    }
  }
  for (std::size_t i = 0; i < muzzles_.size(); ++i) muzzles_[i]->Update();
  if (idleTime_ >= 0 && Now() >= idleTime_) {
    idleTime_ = -1;
    if (state_ == State::END || state_ == State::INVALID) PlayAnimation(kWeaponStayName);
  }
}

void Weapon::RunCycle() {
  const int length = data_->weaponAnimator()->weaponAnimator_TotalFrame();
  const bool isCycleOver = length < 1 || Now() - actionTime_ >= length;
  if (isCycleOver && triggerEnd_ && !owesShot_) return SetState(State::END);
  if (isCycleOver && length > 0) {
    state_ = State::START;  // the next cycle; the speed change stays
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

void Weapon::SetState(State state) {
  if (state == state_) return;
  state_ = state;
  if (state == State::START) {
    SetupAvatarSpeed(true);
    actionTime_ = Now();
  } else if (state == State::RUN) {
    actionTime_ = Now();
  } else if (state == State::END) {
    if (!IsInReload() || IsReloadTimeZero()) ResumeWeaponAnimation(true);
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

// ----- Ammunition -----

int Weapon::BankBullets() const {
  const BulletBankMgr* bank = GetOwner()->bulletBankMgr.get();
  return bank ? bank->GetBulletNumByType(color_) : 0;
}

void Weapon::PayBullets(int bullets) {
  if (BulletBankMgr* bank = GetOwner()->bulletBankMgr.get()) {
    bank->UpdateBulletsByType(color_, -bullets * data_->weaponBulletExchangeRate());
  }
}

bool Weapon::IsBulletEmpty() const {
  return color_ != BulletColorType::weaponBulletColor_Normal && curBullets_ < 1 &&
         Div(BankBullets(), data_->weaponBulletExchangeRate()) < 1;
}

bool Weapon::IsInReload() const { return Now() - startReloadTime_ < totalReloadTime_; }

int Weapon::UseBulletCount(int useCount) {
  // Drawn at every call, also for no bullets.
  const int freeRate = data_->weaponNoConsumption();
  const int used = freeRate < 1 || battle.random.Range(0, 1000) > freeRate ? useCount : 0;
  const int before = curBullets_;
  curBullets_ = std::max(0, before - used);
  TellBullets(data_->weaponMagazineCapacity() > 1 ? std::max(used, 0) : 0, used);
  if (curBullets_ < 1) Reload();
  if (used > 0) fireTime_ = Now();
  return std::min(before, used);
}

std::optional<int> Weapon::FillMagazine() {
  const int capacity = data_->weaponMagazineCapacity();
  if (color_ == BulletColorType::weaponBulletColor_Normal) {
    curBullets_ = capacity;
    return 0;
  }
  const int affordable = Div(BankBullets(), data_->weaponBulletExchangeRate());
  if (affordable < 1) {
    ChangeToDefault();
    return std::nullopt;
  }
  const int paid = std::min(affordable, capacity - curBullets_);
  PayBullets(paid);
  curBullets_ += paid;
  return paid;
}

void Weapon::ChangeToDefault() {
  SetupAvatarSpeed(false);
  GetOwner()->ChangeWeapon(0, true);
  SetState(State::END);
  for (std::size_t i = 0; i < muzzles_.size(); ++i) {
    if (muzzles_[i]->IsNeedEndTrigger()) muzzles_[i]->EndTrigger();
  }
  battle.Show(MessageSent{.name = "msg.BattleViewMsg.kChangeDefaultWeaponMsg", .entityId = GetOwner()->entityId});
}

void Weapon::StartReload(bool isForced) {
  const bool wasReloading = IsInReload(), wasEmpty = curBullets_ == 0;
  if (wasReloading && !isForced) return;
  totalReloadTime_ = ReloadTime();
  startReloadTime_ = isForced ? Now() - totalReloadTime_ : Now();
  idleTime_ = -1;
  for (std::size_t i = 0; i < muzzles_.size(); ++i) muzzles_[i]->Reload();
  const std::optional<int> paid = FillMagazine();
  if (!paid) return;
  if (IsReloadTimeZero()) {
    TellBullets(0, 0);
  } else {
    ShowReload(isForced, wasReloading, wasEmpty);
    if (state_ == State::RUN) state_ = State::START;
  }
  battle.bus.Send(WeaponReloadNumMsg{GetOwner(), *paid});
}

void Weapon::ShowReload(bool isForced, bool wasReloading, bool wasEmpty) {
  if (const auto sound = data_->weaponReloadSound(); !wasReloading && !sound.empty()) {
    battle.Show(SoundPlayed{.path = sound, .entityId = GetOwner()->entityId, .loops = false});
  }
  Fixed seconds = 0;
  if (!isForced) {
    seconds = Fixed(ReloadTime()) / kFramesPerSecond + kReloadEnd;
    PlayAnimation(kWeaponReloadName);
    idleTime_ = Now() + ReloadTime() + 2;
  } else if (state_ != State::START && state_ != State::RUN) {
    PlayAnimation(kWeaponStayName);
  }
  if (const WeaponMgr* weapons = GetOwner()->weaponMgr.get()) weapons->reloadEvent(wasEmpty);
  battle.Show(WeaponReloaded{.entityId = GetOwner()->entityId,
                             .seconds = seconds,
                             .bullets = curBullets_,
                             .capacity = data_->weaponMagazineCapacity(),
                             .wasEmpty = wasEmpty});
}

// The bank is only asked whether it holds one bullet, and then pays for all.
void Weapon::AddBullets(int bulletValue, int addRate, int limitMin, bool isUseBank, bool isManual) {
  const int capacity = data_->weaponMagazineCapacity();
  const int added = std::min(bulletValue + std::max(addRate * capacity / 1000, limitMin), capacity - curBullets_);
  const bool isColored = color_ != BulletColorType::weaponBulletColor_Normal;
  if (isColored && isUseBank) {
    if (Div(BankBullets(), data_->weaponBulletExchangeRate()) == 0) {
      if (isManual) ChangeToDefault();
      return;
    }
    PayBullets(added);
  }
  curBullets_ += added;
  if (isManual) TellBullets(0, 0);
  battle.bus.Send(WeaponReloadNumMsg{GetOwner(), isColored ? added : 0});
}

void Weapon::TellBullets(int shownAsUsed, int used) const {
  if (const WeaponMgr* weapons = GetOwner()->weaponMgr.get()) {
    weapons->bulletChangeEvent(curBullets_, data_->weaponMagazineCapacity(), used);
  }
  battle.Show(ValueChanged{.entityId = GetOwner()->entityId,
                           .value = ValueChanged::Value::kMagazine,
                           .current = curBullets_,
                           .maximum = data_->weaponMagazineCapacity(),
                           .id = shownAsUsed});
}

// What listens in its buffs and skills has to be there first.
Routine Weapon::TellBulletsLater() {
  co_await Frames(kReportDelay);
  TellBullets(0, 0);
}
