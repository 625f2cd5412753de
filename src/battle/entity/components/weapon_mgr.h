#pragma once
#include <cstdint>
#include <span>
#include <utility>

#include "base/fixed.h"
#include "battle/memory.h"
#include "battle/phase.h"
#include "battle/setup.h"
#include "battle/signal.h"
#include "config/enums/bulletcolortype.h"

class Avatar;
class Weapon;

// The weapons of an avatar: those that a hero wears, by their server id in the order of their coming, and a default
// one.
class WeaponMgr : public Recycled {
 public:
  explicit WeaponMgr(Avatar& owner);
  ~WeaponMgr();
  void Init(const AvatarData& build);

  Weapon* GetActiveWeapon() const { return active_; }
  Weapon* GetWeaponByServerId(std::uint64_t serverId) const;
  Weapon* GetWeaponByItemId(int itemId) const;
  const List<std::pair<std::uint64_t, Counted<Weapon>>>& GetWeaponDatas() const { return weapons_; }
  List<int> GetBookSkills() const;  // that skill books give to the slot of the active weapon, in their order
  List<BulletColorType> GetWeaponBulletColorTypes() const;  // each once
  Weapon* ChangeWeapon(std::uint64_t serverId);             // 0: the default one; null when nothing changed
  void SetupCurWeapon();                                    // the first, when all that belongs to them is bound

  // What players bring along for the weapons of each slot.
  void SetupServantDatas(std::span<const BattleServantData> servants);
  void SetupWeaponPartDatas(std::span<const BattleEquipPartData> parts);
  void SetupWeaponRuneDatas(std::span<const BattleWeaponRuneData> runes);
  const BattleServantData* GetServantData() const { return transform_; }  // whose form the hero can take
  void ReloadActiveWeaponSpells();
  void SetupWeaponServantBigSpell();
  void SetupAnyActiveSpells();

  bool ClickTrigger();
  bool ReleaseTrigger();
  void AutoTrigger();
  void Reload();
  void ForceReload();
  void ForceResetWeaponBullets();
  void EnterDodgeState();
  void Update();
  void EnterDead();
  void Dispose();

  Signal<int, int, int> bulletChangeEvent;  // in the magazine, its capacity, spent
  Signal<bool> reloadEvent;                 // a reload takes time; whether the magazine was empty

 private:
  Counted<Weapon> MakeWeapon(const EquipInfoData& equip);
  void ShowWeapon() const;

  Avatar& owner_;
  Counted<Weapon> active_, default_;
  int defaultWeaponId_ = 0;
  List<std::pair<std::uint64_t, Counted<Weapon>>> weapons_;
  const BattleServantData* transform_ = nullptr;
  Phase phase_ = Phase::kNone;
  int stateTime_ = 0, fireTime_ = 0;
};
