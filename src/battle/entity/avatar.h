#pragma once
#include <memory>
#include <string_view>

#include "battle/avatar_data.h"
#include "battle/entity/entity.h"
#include "battle/messages.h"
#include "battle/setup.h"
#include "battle/signal.h"
#include "battle/state_count.h"

class AttrMgr;
class BattleGraph;
class BulletBankMgr;
class ElementEffectMgr;
class FocusMgr;
class HealthMgr;
class Hero;
class MagicValueMgr;
class Monster;
class SpellMgr;
class SurrounderMgr;
class WarningMgr;
class WeaponMgr;
enum class FocusState;
struct BattleelementshieldData;
struct MonsterData;

// The base of heroes, monsters, traps and player NPCs. An avatar is made of managers, each of which owns one matter;
// this class steps them in their order and keeps what belongs to the body: movement, knock-back, counted states, death.
//   avatar.cpp         frame, movement, weapons, contacts
//   avatar_damage.cpp  damage, death and revival
//
// Nobody keeps a pointer to a manager: a revival replaces them all. Hold the avatar and ask it. Which managers an
// avatar has depends on its kind; those that may be missing are null then. attrMgr and healthMgr always exist.
class Avatar : public IEntity {
 public:
  Avatar(Battle& battle, EntityType type, CampSet friends);
  ~Avatar() override;

  // Builds the managers for this data and shows the body. Also run by a revival, after Dispose().
  void Init(AvatarData data, std::string_view bodyPath);

  Avatar* AsAvatar() override { return this; }
  virtual Hero* AsHero() { return nullptr; }        // null for all others
  virtual Monster* AsMonster() { return nullptr; }  // null for heroes and player NPCs
  const Hero* AsHero() const { return const_cast<Avatar*>(this)->AsHero(); }
  const Monster* AsMonster() const { return const_cast<Avatar*>(this)->AsMonster(); }

  AvatarData avatarData;
  Owned<AttrMgr> attrMgr;
  Owned<HealthMgr> healthMgr;
  Owned<SpellMgr> spellMgr;
  Owned<WarningMgr> warningMgr;
  Owned<FocusMgr> focusMgr;
  Owned<MagicValueMgr> magicMgr;
  Owned<WeaponMgr> weaponMgr;                // armed avatars
  Owned<BulletBankMgr> bulletBankMgr;        // heroes
  Owned<SurrounderMgr> surrounderMgr;        // heroes and monsters
  Owned<ElementEffectMgr> elementEffectMgr;  // monsters
  ParamModifyMgr* GetParamModifyMgr() override { return paramModifyMgr_.get(); }

  // States that others set. canAction: behaviour graphs run.
  bool canAction = true;
  bool isUntouchable = false;  // can't be hurt for now: a boss at its entrance, a hero after a hit
  bool lockRevDmg = false;
  bool lockState = false;
  bool enterDodge = false, enterDodgeExt = false;
  StateCount inControl, inFrozen, canNotBeFocus, boundsOff;
  void ClearControlState();
  void SetCanNotBeFocus(bool isHeld);  // nobody aims at it, and its health bar hides

  std::uint64_t userId = 0;  // of the player
  int ownerId = -1;          // of a summon
  int killerId = -1;         // last attacker
  int deadType = 0;          // 1: a state killed it
  int beHitCount = 0;
  Vec2 startPosVec, pathEndVec;
  List<std::pair<int, int>> castSpellTimes;  // how often its behaviour cast which skill

  void SetCanBeAtk(bool value) { canAtk_ = value; }
  bool canBeAtk() const override { return canAtk_; }

  // Frame.
  void Update() override;
  void UpdateDeadLogic() override;

  // Its body's behaviour graph, stepped while it may act.
  void StartMonsterAction() { SetupFsmState(true); }
  void SetupFsmState(bool isActive);
  virtual void SetLockState(bool /*isLock*/) {}  // lets it stand still, or go on
  void LockFsmStates(int frames);                // the graph goes on from its locked state
  void ResumeFsmStates();

  // Movement.
  Vec2 GetForward() const override;
  Fixed GetSize() const override { return body.GetSize(); }
  int GetSpeed() const override;
  void Move(Vec2 direction) override;
  void Stay() override;
  bool inMoveState() const { return inMoveState_; }
  bool isInBackState() const { return isInBackState_; }
  void AddBackForce(Fixed force, Vec2 direction) override;
  void BackState(int interval);
  void SetupMoveDirectionDelta(int degrees) { deltaMoveDir_ = degrees; }
  void ChangeCampTypes(CampSet camps, IEntity* entity, ILogicBase* logic, EntityType camp) override;

  // Aim and targets.
  Avatar* GetTarget() override;
  void FocusCallBack(Vec2 direction, FocusState state, bool isCancel);

  // Weapons and skills.
  void ChangeWeapon(std::uint64_t serverId, bool resetSkill);
  void Reload();
  void TriggerSkill(int spellId, Vec2 pos, bool isShowRange);

  // Damage, death and revival.
  bool RevDmg(DamageTypeData& damage, Vec2 hitPos) override;
  void RestoreHp(std::int64_t amount) override;
  int GetDmgValue(int dmgType, IEntity* attacker, int finalType) override;
  virtual std::int64_t GetSummonDmgRate();
  int ShieldIncDmg(DamageTypeData& damage);  // answers the look of the number, -1 for none
  Ref<const BattleelementshieldData> GetElementShieldData(int atkElement, int shieldElement, int weaponPosition) const;
  bool HasShield() const;
  bool IsDamageImmune(const DamageTypeData& damage);
  bool IsDead() const override;
  void RunDeadLogic() override;
  virtual void ForceDead();
  void ResumeDeadState();
  int enterDeadTime() const { return enterDeadTime_; }
  void Dispose() override;

  // Summons: the message that kills this one when it is about its owner, and what a new room does to it.
  void SetupDeadTrigger(std::string_view message);
  void SetupAutoTransferTag(bool isTransferred, bool isDestroyed);
  bool IsSummonAutoTransfer() const { return isAutoTransferred_; }
  bool IsSummonAutoDestroy() const { return isAutoDestroyed_; }

  // Contacts.
  void OnCollisionOccur(PCollision2DData& data) override;
  bool NeedCheckBounds() const override { return !boundsOff; }

  // Told to buffs of the same avatar.
  Signal<Avatar&, int> dodgeStateEvent;                        // 0 start, 1 end
  Signal<Avatar&, int, int, int, int, bool> dodgeChargeEvent;  // charges, frame of the running recharge, maximum,
                                                               // recharge time, whether one was added

 protected:
  virtual void InitComponents();
  void SetupFromRow(const MonsterData& row);  // range, aim, health and weapons of a kind that has such a row
  virtual void RemoveRefences();              // at death: what must not run on
  virtual void RevDmgFixed(DamageTypeData& damage);
  // Changes damage by what the growth of the monsters adds to or takes from it; at least 1 is left.
  void ScaleByGrowth(DamageTypeData& damage, bool isDmg, int sign, int limit);
  Vec2 TurnMove(Vec2 direction) const;  // by what a buff makes the avatar go astray
  void Slide(Vec2 velocity);            // a step, as far as the walls let it
  virtual void PlayHitAction(bool ignoreImmune);
  virtual void OnCollisionEnter(PCollision2DData&) {}

  Owned<ParamModifyMgr> paramModifyMgr_;

 private:
  void UpdateBehaviour();
  void OnDeadTriggerMsg(IEntity* about);
  void ForgetEndedContacts();

  bool canAtk_ = true;
  bool inMoveState_ = false;
  bool isAutoTransferred_ = true, isAutoDestroyed_ = false;
  bool enterDead_ = false;
  int enterDeadTime_ = 0;
  int deltaMoveDir_ = 0;  // degrees
  bool isInBackState_ = false;
  int backTime_ = 0;
  Vec2 backDir_;
  Fixed backVelocity_;
  Subscriptions deadTriggers_;
  std::unique_ptr<BattleGraph> graph_;  // made when it is first started
  bool isGraphOn_ = false;
  int lockTime_ = 0, lockStartTime_ = 0;
};
