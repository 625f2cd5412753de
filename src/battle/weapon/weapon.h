#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "base/routine.h"
#include "battle/data/logic_base.h"
#include "battle/data/readers.h"
#include "battle/setup.h"
#include "config/enums.h"

class BaseMuzzle;
struct DressequipData;
struct ItemData;

// A weapon: the trigger, the shots while it is held, the magazine and its reloading, and the skills and buffs that it
// gives its owner while it is the active one. It pays for its shots' damage. The time between its volleys is its own:
// no press, roll or switch shortens it, and a reload that a switch breaks off begins anew.
//   weapon.cpp         firing cycle and ammunition
//   weapon_damage.cpp  damage
//   weapon_switch.cpp  what comes and goes with it
//   weapon_spells.cpp  the skills that it gives, and where they come from
class Weapon final : public ILogicBase {
 public:
  // A shot begins with the attack frame of its animation (START), then volleys follow each other (RUN).
  enum class State { INVALID = -1, START, RUN, END };

  Weapon(Battle& battle, Avatar& owner);
  ~Weapon() override;
  bool Init(const EquipInfoData& equip);  // a hero's; false when its row or document is missing
  bool Init(std::string_view path);       // a monster's
  void Dispose();

  const EquipInfoData* infoData() const { return info_ ? &*info_ : nullptr; }  // null for a monster's
  const ItemData* weaponItemData() const { return item_; }
  const WeaponUnitReader& weaponUnitData() const { return *data_; }
  std::string_view GetWeaponPrefabPath() const;
  State state() const { return state_; }

  // Firing.
  bool ClickTrigger();  // false when it already fires
  void Trigger(Vec2 pos, bool isRelease, bool isEnterCD) override;
  void Update() override;
  bool IsTriggerOver() const override { return triggerEnd_; }
  bool IsReady() const;
  void ResumeWeaponAnimation(bool isForce);
  void EnterDodgeState();
  void GetOtherMuzzles(List<Counted<BaseMuzzle>>& made);  // fresh ones for extra shots

  // Ammunition. The magazine is full from the moment a reload begins; its time only keeps the weapon from firing.
  int curBullets() const { return curBullets_; }
  int capacity() const { return data_->weaponMagazineCapacity(); }
  int UseBulletCount(int useCount) override;
  void Reload() { StartReload(false); }
  void ForceReload() { StartReload(true); }  // done at once
  bool IsReloadTimeZero() const { return ReloadTime() < 1; }
  bool IsBulletEmpty() const;  // and nothing is left to reload
  bool IsBulletFull() const { return curBullets_ >= data_->weaponMagazineCapacity(); }
  // Puts bullets in: a number, and a share of the magazine that is at least limitMin. The manual way also turns to the
  // default weapon when the bank is empty.
  void AutoAddBulletCount(int bulletValue, int addRate, int limitMin, bool isUseBank) {
    AddBullets(bulletValue, addRate, limitMin, isUseBank, false);
  }
  void ManualAddBulletCount(int bulletValue, int addRate, int limitMin, bool isUseBank) {
    AddBullets(bulletValue, addRate, limitMin, isUseBank, true);
  }
  BulletColorType GetColorType() const { return color_; }
  int lastReloadStart() const { return startReloadTime_; }  // frame
  int lastReloadTime() const { return totalReloadTime_; }   // frames

  // What comes and goes with it.
  void Active();
  void Disactive();
  int GetEquipPos() const;  // 1 or 2, 0 without a row

  // Servants, parts and runes are bound before it is first active; it takes those of its slot.
  void BindServants(std::span<const BattleServantData> servants);
  void BindParts(std::span<const BattleEquipPartData> parts);
  void BindRunes(std::span<const BattleWeaponRuneData> runes);
  const List<BattleServantData>& curServants() const { return servants_; }
  const BattleServantData* GetChangeServantData() const;  // whose form the hero can take, or null

  // Its skills: those of its own affixes and stars, of servants, of parts, and of the hero's talents for its type.
  void SetupServantSpells(bool isSwitchWeapon);
  void SetupWeaponPartSpells();
  void ResumeServantSpells();  // takes back what the two gave
  void ReloadWeaponSpells();
  void ActiveAnyWeaponSkills();  // those that work whichever weapon is active
  void AddOtherSpellToTalentSpellIds(int spellId, bool forceActive);

  // The buffs that servants bring into a rogue run.
  using RogueBuffs = List<BattleRogueInfoData::RogueBuffData>;
  const RogueBuffs& SetupWeaponRogueBuffDatas();
  RogueBuffs GetSurviveRogueBuffDatas() const;
  bool HasBetterRogueBuff(const BattleRogueInfoData::RogueBuffData& own) const;
  void SetupRogueBuffDatas(bool isSwitchWeapon);  // also when the run's own buffs have changed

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
  std::string_view GetWeaponType() const override { return data_->weaponType(); }
  int GetBaseLogicId() const override { return -1; }
  int GetLogicUid() const override { return -1; }
  ConfigRow GetConfigRow() const override;
  bool IsServantType() const override { return true; }
  bool IsSteadyBuff(int uid) const override;
  Fixed GetInterval() const override { return data_->weaponShotInterval(); }
  bool IsInWeaponInterval() const override { return IsReady(); }
  bool IsInReload() const override;
  void PlayAnimation(std::string_view name) override;
  void TriggerAnimationParam(std::string_view name) override;
  bool SetupMuzzleEffect(std::string_view path) override;
  int GetRandomDirValue() override;

 private:
  bool SetupData(std::string_view path);
  template <class Take>
  void MakeMuzzles(Take take);
  List<int> SetupBuffs(std::string_view paths, const BehaviourData* single, Records<BehaviourData> list);

  int Now() const;
  int ReloadTime() const;  // frames
  void SetState(State state);
  void RunCycle();
  void FireWhenDue();
  void SetupAvatarSpeed(bool isAdd);

  int BankBullets() const;
  void PayBullets(int bullets);
  std::optional<int> FillMagazine();  // answers the bullets that the bank gave; none when it could not give one
  void ChangeToDefault();
  void AddBullets(int bulletValue, int addRate, int limitMin, bool isUseBank, bool isManual);
  void StartReload(bool isForced);
  void ShowReload(bool isForced, bool wasReloading, bool wasEmpty);
  void TellBullets(int shownAsUsed, int used) const;
  Routine TellBulletsLater();

  enum SpellSource { kServants, kParts, kTalents, kOwn, kSpellSources };
  List<int>& SpellsOf(SpellSource source);  // works them out when they are first needed
  List<int> FindServantSpells();            // and what else servants bring
  void GiveSpells(const List<int>& ids);
  void TakeSpells(const List<int>& ids);
  void SetupServantAttrs(bool isAdd);
  bool IsRogueRun() const;
  void RemoveRogueBuffData();
  int SpellOfRun(int buffId) const;

  std::optional<EquipInfoData> info_;
  const ItemData* item_ = nullptr;
  const DressequipData* dress_ = nullptr;
  Counted<WeaponUnitReader> data_;
  BulletColorType color_ = BulletColorType::weaponBulletColor_Normal;

  State state_ = State::INVALID;
  bool triggerEnd_ = false;
  bool owesShot_ = false;                             // pressed, and nothing has left since
  int fireTime_ = 0, shotTime_ = 0, actionTime_ = 0;  // frames of the last bullet, volley and animation
  int idleTime_ = -1;                                 // frame in which the idle animation returns, -1 for none
  int moveAddRate_ = 0;                               // speed change while firing

  int curBullets_ = 0;
  int startReloadTime_ = 0, totalReloadTime_ = 0;
  RoutineHandle tellBullets_;

  List<int> equipBuffUids_, permanentBuffUids_;
  List<BattleServantData> servants_;
  List<BattleEquipPartData> parts_;
  struct Spells {
    List<int> ids;
    bool areKnown = false;
  };
  std::array<Spells, kSpellSources> spells_;
  RogueBuffs rogueBuffs_;       // of servants
  List<AttrData> extAddAttrs_;  // of servants
  bool isServantAttrAdd_ = false;
};
