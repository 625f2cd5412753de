#pragma once
#include <cstdint>
#include <span>
#include <string_view>

#include "battle/data/logic_base.h"
#include "battle/data/readers.h"
#include "battle/setup.h"
#include "config/enums.h"

class BaseMuzzle;
class BattleRoutines;
struct DressequipData;
struct ItemData;

// A weapon: the trigger, the shots while it is held, the magazine and its reloading, and the skills and buffs that it
// gives its owner while it is the active one. It pays for its shots' damage.
//   weapon.cpp         firing cycle and ammunition
//   weapon_damage.cpp  damage
//   weapon_switch.cpp  what comes and goes with it
class Weapon final : public ILogicBase {
 public:
  enum class State { INVALID = -1, START, RUN, END };

  Weapon(Battle& battle, Avatar& owner);
  ~Weapon() override;
  bool Init(const EquipInfoData& equip);  // a hero's; false when its row or document is missing
  bool Init(std::string_view path);       // a monster's
  void Dispose();

  const EquipInfoData* infoData() const { return info_; }  // null for a monster's
  const ItemData* weaponItemData() const { return item_; }
  const WeaponUnitReader& weaponUnitData() const { return *data_; }
  State state() const { return state_; }

  // Firing.
  bool ClickTrigger();  // false when it already fires
  void Trigger(Vec2 pos, bool isRelease, bool isEnterCD) override;
  void Update() override;
  bool IsTriggerOver() const override { return triggerEnd_; }
  bool IsReady() const;
  bool IsMultiMuzzle() const;
  void ResumeWeaponAnimation(bool isForce);
  void EnterDodgeState();
  void GetOtherMuzzles(List<Counted<BaseMuzzle>>& made);  // fresh ones for extra shots

  // Ammunition.
  int curBullets() const { return curBullets_; }
  int UseBulletCount(int useCount) override;
  void Reload();
  void ForceReload();
  void AutoReload();
  bool IsReloadTimeZero() const;
  bool IsBulletEmpty(int storeBullet) const;
  bool IsBulletFull() const;
  int AutoAddBulletCount(int bulletValue, int addRate, int limitMin, bool isUseBank);
  int ManualAddBulletCount(int bulletValue, int addRate, int limitMin, bool isUseBank);
  BulletColorType GetColorType() const;

  // What comes and goes with it.
  void SwitchIn();
  void SwitchOut();
  void ReloadWeaponSpells();
  void ActiveAnyWeaponSkills();
  List<const BattleServantData*> curServants;
  List<const BattleEquipPartData*> curWeaponParts;
  List<const BattleWeaponRuneData*> curWeaponRunes;

  // ILogicBase
  DamageAnswer GetDmgRate(IEntity& target, const DamageRequest& request) override;
  std::int64_t GetWeaponAtkValue(std::int64_t curDamage) override;
  int GetFinalDmgType() const override;
  int GetLogicElementType() const override;
  int GetWeaponPosition() const override;
  Fixed GetBackForce() const override;
  void SetupDmgIncRate(int incRate) override { fixedIncRate_ = incRate; }
  void OnBulletCollision(BaseBullet& bullet, const PCollision2DData& data) override;
  void SetupExtraAttrs(bool isAdd, std::span<const AttrData> attrs) override;
  bool IsWeaponType() const override { return true; }
  std::string_view GetWeaponType() const override;
  int GetBaseLogicId() const override { return -1; }
  int GetLogicUid() const override { return -1; }
  ConfigRow GetConfigRow() const override;
  bool IsServantType() const override { return true; }
  bool IsSteadyBuff(int uid) const override;
  Fixed GetInterval() const override;
  bool IsInWeaponInterval() const override { return IsReady(); }
  bool IsInReload() const override;
  Vec2 GetBaseDir(Vec2 curPos) const override;
  void PlayAnimation(std::string_view name) override;
  void TriggerAnimationParam(std::string_view name) override;
  bool SetupMuzzleEffect(std::string_view path) override;
  int GetRandomDirValue() override;

 private:
  bool ParseUnitData(std::string_view path);
  void SendShotMsg();

  const EquipInfoData* info_ = nullptr;
  const ItemData* item_ = nullptr;
  const DressequipData* dress_ = nullptr;
  Counted<WeaponUnitReader> data_;
  List<Counted<BaseMuzzle>> muzzles_;
  State state_ = State::INVALID;
  bool triggerEnd_ = true;
  int curBullets_ = 0;
  int fireTime_ = 0, shotTime_ = 0, actionTime_ = 0, shotTimes_ = 0;  // frames; volleys
  int startReloadTime_ = 0, totalReloadTime_ = 0;
  int weaponMoveAddRate_ = 0;  // speed change while firing
  int fixedIncRate_ = 1000;
  List<int> muzzleEffectIds_;
  List<int> equipBuffUids_, permanentBuffUids_;
  List<int> talentSpellIds_, weaponSpellIds_, servantSpellIds_, partSpellIds_;
  List<AttrData> extAddAttrs_;  // of servants; worked out once
  bool isServantAttrAdd_ = false;
};
