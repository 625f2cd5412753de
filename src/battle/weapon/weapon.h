#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "base/routine.h"
#include "battle/data/logic_base.h"
#include "battle/data/records/weapon.h"
#include "battle/phase.h"
#include "battle/setup.h"
#include "battle/weapon/magazine.h"
#include "battle/weapon/weapon_skills.h"

class BaseMuzzle;
struct DressequipData;
struct ItemData;

// A weapon: the trigger, the shots while it is held, and reloading. Its magazine and the skills that it brings are
// members. It pays for its shots' damage. The time between its volleys is its own: no press, roll or switch shortens
// it, and a reload that a switch breaks off begins anew.
class Weapon final : public ILogicBase {
 public:
  Weapon(Battle& battle, Avatar& owner);
  ~Weapon() override;
  bool Init(const EquipInfoData& equip);  // a hero's; false when its row or document is missing
  bool Init(std::string_view path);       // a monster's
  void Dispose();

  const EquipInfoData* infoData() const { return info_ ? &*info_ : nullptr; }  // null for a monster's
  const ItemData* weaponItemData() const { return item_; }
  const WeaponUnitReader& weaponUnitData() const { return *data_; }
  std::string_view GetWeaponPrefabPath() const;
  Phase phase() const { return phase_; }

  // Firing.
  bool ClickTrigger();  // false when it already fires
  void Trigger(Vec2 pos, bool isRelease, bool isEnterCD) override;
  void Update() override;
  bool IsTriggerOver() const override { return triggerEnd_; }
  bool IsReady() const;
  void ResumeWeaponAnimation(bool isForce);
  void EnterDodgeState();
  void GetOtherMuzzles(List<Counted<BaseMuzzle>>& made);  // fresh ones for extra shots
  void Reload() { StartReload(0); }
  void ForceReload() { StartReload(Magazine::kWhole); }  // done at once
  // Without a reload. Where the bank is empty, the owner of a weapon in hand turns to his default one.
  void AddBullets(const Magazine::Refill& refill, bool isInHand);
  const Magazine& magazine() const { return magazine_; }

  // What comes and goes with it.
  void Active();
  void Disactive();
  int GetEquipPos() const;  // 1 or 2, 0 without a row
  WeaponSkills skills{*this};

  std::int64_t RaiseAttack(std::int64_t attack) const;  // by its star

  // ILogicBase
  DamageAnswer GetDmgRate(IEntity& target, const DamageRequest& request) override;
  std::int64_t GetWeaponAtkValue(std::int64_t curDamage) override;
  int GetLogicElementType() const override;
  int GetWeaponPosition() const override;
  Fixed GetBackForce() const override { return data_->weaponRepel(); }
  void OnBulletCollision(BaseBullet& bullet, const PCollision2DData& data) override;
  void SetupExtraAttrs(bool isAdd, std::span<const AttrData> attrs) override;
  bool IsWeaponType() const override { return true; }
  Keywords GetWeaponType() const override { return data_->weaponType(); }
  int GetBaseLogicId() const override { return -1; }
  int GetLogicUid() const override { return -1; }
  ConfigRow GetConfigRow() const override;
  bool IsServantType() const override { return true; }
  bool IsSteadyBuff(int uid) const override;
  Fixed GetInterval() const override { return data_->weaponShotInterval(); }
  bool IsIntervalOver() const override { return IsReady(); }
  bool IsInReload() const override { return magazine_.IsReloading(); }
  void PlayAnimation(std::string_view name) override;
  void TriggerAnimationParam(std::string_view name) override;
  bool SetupMuzzleEffect(std::string_view path) override;
  int GetRandomDirValue() override;
  int UseBulletCount(int useCount) override;

 private:
  bool SetupData(std::string_view path);
  template <class Take>
  void MakeMuzzles(Take take);
  List<int> SetupBuffs(const Named<BehaviourData>& named);

  int Now() const;
  void SetPhase(Phase phase);
  void RunCycle();
  void FireWhenDue();
  void SetupAvatarSpeed(bool isAdd);

  void StartReload(int passed);  // frames of it that are over; 0: one that runs goes on
  void ShowReload(bool wasReloading, bool wasEmpty);
  void ChangeToDefault();
  Routine TellBulletsLater(bool wasEmpty);

  std::optional<EquipInfoData> info_;
  const ItemData* item_ = nullptr;
  const DressequipData* dress_ = nullptr;
  Counted<WeaponUnitReader> data_;
  Magazine magazine_{*GetOwner()};
  RoutineHandle tellBullets_;

  Phase phase_ = Phase::kNone;  // begun: until the attack frame of its animation; running: volley after volley
  bool triggerEnd_ = false;
  bool owesShot_ = false;                             // pressed, and nothing has left since
  int fireTime_ = 0, shotTime_ = 0, actionTime_ = 0;  // frames of the last bullet, volley and animation
  int idleTime_ = -1;                                 // frame in which the idle animation returns, -1 for none
  int moveAddRate_ = 0;                               // speed change while firing

  List<int> equipBuffUids_, permanentBuffUids_;
};
