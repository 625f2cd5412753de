#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

#include "base/fixed.h"
#include "battle/data/damage.h"
#include "battle/memory.h"
#include "config/enums/resistancestatetype.h"

class BaseBehaviour;
class IEntity;
class ILogicBase;
enum class BehaviourKind : std::uint8_t;
struct BehaviourData;

// The buffs on an entity, stepped in the order of their coming; one that is added meanwhile is stepped in the same
// frame. Ended ones leave at the start of the next step.
class BuffMgr : public Recycled {
 public:
  explicit BuffMgr(IEntity& owner);
  ~BuffMgr();

  // Adds a buff, or stacks it onto one of its name and type. Answers the uid; -1 when the entity is immune or the
  // stacking ended the buff.
  int SetupBuffWithData(IEntity* sender, const BehaviourData& record, ILogicBase* logic);

  void Update();

  void RemoveBuffByUids(std::span<const int> uids);
  void RemoveByKeyword(const Keywords& keyword, const Keywords& name);
  void RemoveStackTimesByKeyword(const Keywords& keyword, const Keywords& name, int times);
  void RemoveInBattleBuffs(const ILogicBase& logic, bool isSwitchWeapon);
  void RemoveServantBuffs(bool checkSwitch);
  void RemoveFromSourceId(int spellId, bool checkWeapon, bool checkSoul);
  void RemoveFromSrcUid(int logicUid, bool checkWeapon);
  void Dispose(bool isDispose);  // false: modifiers stay

  const List<std::unique_ptr<BaseBehaviour>>& buffs() const { return buffs_; }  // ended ones too

  // Buffs that have not ended.
  BaseBehaviour* GetBuffByUid(int uid) const;
  BaseBehaviour* GetBuffByName(const Keywords& name, BehaviourKind type) const;
  BaseBehaviour* GetBuffByKeyword(const Keywords& keyword) const;
  bool HasBuffInKeyword(const Keywords& keyword) const { return GetBuffByKeyword(keyword); }
  void GetBuffsByType(BehaviourKind type, List<BaseBehaviour*>& found) const;
  bool HasBuffType(BehaviourKind type) const;
  bool HasFunctionType(ResistanceStateType state) const;
  bool IsImmuneState(ResistanceStateType state);  // shown to the player when it is

  // What all buffs together make of a hit. Each is asked with the damage as it came in. Asking has consequences: buffs
  // count hits, strike back, end.
  std::int64_t ConvertDmg(std::int64_t damage, IEntity& target, const BuffFilterDmgTypeData& type);   // dealt
  std::int64_t FilterDmg(std::int64_t damage, IEntity& attacker, const BuffFilterDmgTypeData& type);  // taken
  bool IsDamageImmune(const DamageTypeData& damage);
  std::int64_t HealthToKeep();  // HP to keep at a deadly hit
  std::int64_t GetShieldIncDmDatas(const DamageTypeData& damage, int element);
  std::int64_t ConvertAfterDmgData(const DamageTypeData& damage, int element);
  std::int64_t GetDamageExtraDmgData(std::int64_t damage, const Keywords& effectKeyword, bool needWeaponDmg);
  Fixed GetAngleBundle() const;  // per mille added to spread angles

 private:
  static int StacksOf(const BehaviourData& record, ILogicBase* logic);
  BaseBehaviour* FindStackable(const BehaviourData& record) const;
  bool AddStackTimes(BaseBehaviour& buff, int times);

  template <class Match>
  void Drop(Match match);
  template <class Visit>
  void ForEachLive(Visit visit) const;
  template <class Match>
  void End(Match match);
  template <class Match>
  BaseBehaviour* Find(Match match) const;
  template <class Ask>
  std::int64_t Sum(Ask ask) const;

  IEntity& owner_;
  List<std::unique_ptr<BaseBehaviour>> buffs_;
};
