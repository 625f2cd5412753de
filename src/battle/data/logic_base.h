#pragma once
#include <cstdint>
#include <span>
#include <string_view>

#include "base/vector.h"
#include "battle/data/damage.h"
#include "battle/data/reader.h"
#include "battle/memory.h"

class Avatar;
class BaseBullet;
class BaseMuzzle;
class Battle;
class IEntity;
struct PCollision2DData;

// The weapon or skill that fires, and pays for all that comes of it: muzzles, bullets, effects and buffs hold it to the
// end and ask it for damage, also after it was put away or its owner died. Weapon and BaseSkill are the only two.
class ILogicBase : public BattleObject {
 public:
  ILogicBase(Battle& battle, Avatar* owner);
  ~ILogicBase() override;

  Battle& battle;
  Avatar* GetOwner() const { return owner_; }

  virtual void Update() = 0;  // one logic frame
  virtual void Trigger(Vec2 pos, bool isRelease, bool isEnterCD) = 0;
  virtual bool IsTriggerOver() const = 0;

  // Damage.
  virtual DamageAnswer GetDmgRate(IEntity& target, const DamageRequest& request) = 0;
  virtual std::int64_t GetWeaponAtkValue(std::int64_t curDamage) = 0;  // may draw
  int GetFinalDmgType() const;
  virtual int GetSubDamageType() const { return 0; }
  virtual int GetLogicElementType() const = 0;
  virtual int GetWeaponPosition() const { return 0; }
  virtual Fixed GetBackForce() const = 0;
  virtual void OnBulletCollision(BaseBullet&, const PCollision2DData&) {}
  virtual void SetupExtraAttrs(bool /*isAdd*/, std::span<const AttrData>) {}

  // What it is.
  virtual bool IsWeaponType() const = 0;
  virtual Keywords GetWeaponType() const { return {}; }  // under which modifications apply; empty for a skill
  virtual int GetBaseLogicId() const = 0;                // row of a skill, -1 for a weapon
  virtual int GetLogicUid() const = 0;
  virtual ConfigRow GetConfigRow() const = 0;  // where documents find the columns that they name
  virtual bool IsServantType() const = 0;
  virtual bool IsInBattleLogic() const { return false; }   // gained during the battle
  virtual bool IsWeaponSwitchEnd() const { return true; }  // its buffs may end with a weapon switch
  virtual bool IsSteadyBuff(int /*uid*/) const { return false; }
  virtual bool RunsPastDeath() const { return false; }  // its effects run on after their host's death

  // Time and direction.
  virtual Fixed GetInterval() const = 0;  // frames
  virtual bool IsIntervalOver() const = 0;
  virtual bool IsInReload() const { return false; }
  virtual Vec2 GetBaseDir(Vec2 curPos) const;  // that of its first muzzle; a zero position stands for the muzzle's own
  virtual Vec2 GetFocusSetPosition() const { return {}; }
  virtual Vec2 GetFocusFireDirection() const { return {}; }  // zero: none is forced
  virtual void PlayAnimation(std::string_view) {}
  virtual void TriggerAnimationParam(std::string_view) {}

  // What its own muzzles call back.
  virtual bool SetupMuzzleEffect(std::string_view path) = 0;
  virtual int UseBulletCount(int) { return 0; }  // answers what the magazine really gave
  virtual int GetRandomDirValue() { return 0; }  // degrees to turn a shot by
  virtual void OnMuzzleEnd() {}

 protected:
  // An attack as the weapon or skill has rolled it, and what the target is left to take of it.
  struct Attack {
    std::int64_t value = 0;
    std::int64_t extra = 0;      // that nothing but buffs changes
    std::int64_t flat = 0;       // added to the damage before defence
    std::int64_t logicRate = 0;  // damage bonus of weapons or skills, per mille
    int weaponElement = 0;       // what damage of the weapon's element is
  };
  std::int64_t DamageOf(const Attack& attack, IEntity& target, const DamageRequest& request, DamageAnswer& answer);

  List<Counted<BaseMuzzle>> muzzles_;

 private:
  Counted<Avatar> owner_;
};
