#pragma once
#include <cstdint>
#include <initializer_list>

#include "base/vector.h"
#include "battle/entity/body.h"
#include "battle/entity/collision_state.h"
#include "battle/memory.h"
#include "config/enums/entitytype.h"

class Avatar;
class Battle;
class BuffMgr;
class CustomBroken;
class EffectMgr;
class ILogicBase;
class ParamModifyMgr;
class PathFinderMgr;
struct DamageTypeData;

// A set of camps; camps are entity types.
struct CampSet {
  std::uint32_t bits = 0;

  constexpr CampSet() = default;
  constexpr CampSet(std::initializer_list<EntityType> camps) {
    for (const EntityType camp : camps) bits |= 1u << int(camp);
  }
  constexpr bool Has(EntityType camp) const { return int(camp) >= 0 && bits >> int(camp) & 1; }
  constexpr bool operator==(const CampSet&) const = default;
  constexpr CampSet& operator|=(CampSet other) {
    bits |= other.bits;
    return *this;
  }
};

// Two entities that touch, as one of them is told.
struct PCollision2DData {
  EntityType collisionType{};      // what was hit; a receiver may judge it anew
  EntityType realCollisionType{};  // what it is, in the end
  Vec2 collisionPos = {};
  IEntity* avatar = nullptr;  // null for walls and props
  CustomBroken* prop = nullptr;
  Box wall = {};  // of a bullet's hit on a wall
};

// Whatever takes part in a battle: heroes, monsters, traps, bullets, barriers and surrounders. This class keeps what
// all of them have (place, camp, contacts, body); kinds answer the rest, neutral where it doesn't concern them.
// Entities come from the factories of EntityManager.
class IEntity : public BattleObject {
 public:
  IEntity(Battle& battle, EntityType type);
  ~IEntity() override;

  Battle& battle;
  const int entityId;  // never given again
  EntityType entityType;
  Body body;

  virtual Avatar* AsAvatar() { return nullptr; }  // null for bullets, barriers and surrounders
  const Avatar* AsAvatar() const { return const_cast<IEntity*>(this)->AsAvatar(); }

  // Null where the kind has none.
  Owned<BuffMgr> buffMgr;
  Owned<EffectMgr> effectMgr;
  virtual ParamModifyMgr* GetParamModifyMgr() = 0;  // with all that applies to it at this moment

  // Camps. A bullet's follows whoever fired it, so ask each time.
  virtual EntityType logicEntityType() const { return camp_; }
  void SetLogicEntityType(EntityType camp);
  CampSet GetSameCampTypes() const { return sameCamps_; }
  void SetupSameCamps(CampSet camps) { sameCamps_ = camps; }
  bool IsInSameCamp(EntityType camp) const { return sameCamps_.Has(camp); }
  virtual void ChangeCampTypes(CampSet, IEntity* /*entity*/, ILogicBase*, EntityType /*camp*/) {}

  // Place. A rotation is the direction of the body's own x axis.
  Vec2 GetPosition() const { return position_; }
  Vec2 GetLastPosition() const { return lastPosition_; }
  Vec2 GetRotation() const { return rotation_; }
  void SetupRotation(Vec2 right) { rotation_ = right; }
  void SetupPosition(Vec2 position, bool isForce = false) { SetPosition(position, isForce, true); }
  // isForce: a jump, nothing lies between. updatePos: files the entity anew for the search of contacts.
  void SetPosition(Vec2 position, bool isForce, bool updatePos);
  virtual Vec2 GetForward() const = 0;
  virtual Box GetRendererBox(Vec2 forward = {}) const;
  virtual void Move(Vec2 /*direction*/) {}
  virtual void Stay() {}
  virtual int GetSpeed() const { return 10000; }  // thousandths of a unit per second
  virtual Fixed GetSize() const { return kHalf; }
  virtual PathFinderMgr* GetPathFinder() { return nullptr; }

  // Life. Update() is one logic frame; after death avatars get UpdateDeadLogic() instead, the others are disposed.
  virtual void Update() = 0;
  virtual void UpdateDeadLogic() { Update(); }
  virtual bool IsDead() const = 0;
  virtual void RunDeadLogic() = 0;
  virtual void Dispose() = 0;

  // Damage. RevDmg answers whether the hit was taken, and may change the record.
  virtual bool canBeAtk() const { return true; }
  virtual bool RevDmg(DamageTypeData&, Vec2 /*hitPos*/) { return false; }
  virtual void RestoreHp(std::int64_t) {}
  // A roll of its attack, for whoever strikes without weapon or skill.
  virtual int GetDmgValue(int /*dmgType*/, IEntity* /*attacker*/, int /*finalType*/) { return 0; }
  virtual void AddBackForce(Fixed, Vec2 /*direction*/) {}
  virtual int GetElementType() const { return 0; }
  virtual int GetLogicEntityId() const { return entityId; }  // who is credited with its hits
  virtual IEntity* GetTarget() { return nullptr; }
  virtual bool IsImpactImm() const { return false; }
  virtual int GetEffectScaleSize() const { return 1000; }
  virtual bool IsInJoyControlState() const { return false; }

  // Contacts. Each is told once, until the two part.
  bool IsCollisionOccur(const IEntity& other);
  // False: neither has the other as a contact. Exact for bullets only.
  bool MayPartFrom(int otherId) const;
  std::uint32_t MayPartFromIds() const;  // a bit for the last five bits of each such id
  virtual void OnCollisionOccur(PCollision2DData& data) = 0;
  virtual void OnCollisionExit(const IEntity& other);
  virtual void SetupCollisionState(bool /*isWaiting*/) {}
  virtual bool IsCollisionEffect(const IEntity& other) const;
  virtual bool IsEffectOwner() const { return false; }
  virtual bool NeedCheckBounds() const { return true; }
  virtual bool NeedCheckWalkable() const { return false; }
  virtual bool IsCanHitProp() const { return true; }

  CollisionState collision;  // belongs to CollisionManager

 protected:
  CampSet sameCamps_;
  List<int> contacts_;  // ids of entities in contact

 private:
  friend class EntityManager;

  EntityType camp_;
  Vec2 position_, lastPosition_;
  Vec2 rotation_ = kRight2;
  IEntity* nextById_ = nullptr;  // belongs to EntityManager
};
