#pragma once
#include <array>
#include <span>
#include <string_view>

#include "battle/entity/avatar.h"
#include "battle/memory.h"
#include "battle/state_count.h"
#include "config/enums/camptype.h"

class BaseBarrier;
class BaseBullet;
class BaseSurrounder;
class ILogicBase;
class WholeBullet;
struct BarrierUnitData;
struct BulletUnitData;
struct SurrounderUnitData;

// All entities of a battle: builds them, steps them, and answers who is there. Answers are filled into the caller's
// list, since what a caller does with one may ask again.
class EntityManager {
 public:
  explicit EntityManager(Battle& battle) : battle_(battle) {}

  // One logic frame: the dead leave, the live are stepped, then the dying and the traps.
  void Update();
  StateCount inPauseState;  // the battle stands while somebody holds it: the player, or a choice that waits for him

  // Who is there. By id means ascending entityId; otherwise in order of registration. What the lists held before is
  // dropped. The dead count until the next frame where nothing else is said.
  IEntity* GetEntityByID(int entityId) const;
  const IEntity* FindBody(int entityId) const;  // for views: also what isn't registered, traps and surrounders
  Avatar* GetAvatarByMonsterId(int monsterId) const;
  void GetEntitiesByCamp(const IEntity& host, CampType type, List<IEntity*>& found) const;  // no bullets, by id
  void GetEntitiesOfCamp(EntityType camp, List<IEntity*>& found, bool needSort = true) const;
  void GetLiveEntitiesOfCamp(EntityType camp, List<IEntity*>& found,
                             bool needSort = true) const;  // no bullets, no dead
  void GetEntitiesByType(EntityType type, List<IEntity*>& found, bool needSort = true) const;
  void GetAllAvatars(List<Avatar*>& found) const;  // no traps, by id
  static constexpr int kCamps = int(EntityType::ET_SURROUNDER) + 1;
  const List<Avatar*>& AvatarsOfCamp(EntityType camp);  // the same, by camp and unsorted; until the next change
  const List<Counted<IEntity>>& LiveEntities() const { return live_; }
  const List<Counted<Avatar>>& DyingAvatars() const { return dying_; }
  const List<Counted<Avatar>>& TrapActors() const { return traps_; }
  const List<int>& HeroEntityIds() const { return heroIds_; }
  bool IsHeroEntityId(int entityId) const;

  // Factories. An empty path uses the record; a missing row or document creates nothing, with a line in the log.
  Hero* CreateHero(AvatarData data, Vec2 position, Vec2 rotation = kRight2);
  Hero* RebirthHero(Hero& hero, Vec2 position, int hpRate);
  Monster* CreateMonster(AvatarData data, Vec2 position, Vec2 rotation = kRight2);
  Counted<Avatar> CreatePlayerNpcEntity(AvatarData data, Vec2 position, bool isAddToList);  // else the caller's
  BaseBullet* CreateBulletEntity(IEntity& sender, ILogicBase* logic, std::string_view path,
                                 const BulletUnitData* record);
  WholeBullet* CreateWholeBullet(IEntity& sender, ILogicBase* logic, std::span<BaseBullet* const> bullets,
                                 std::string_view path, const BulletUnitData* record);
  BaseBarrier* CreateBarrierEntity(IEntity& sender, ILogicBase* logic, std::string_view path,
                                   const BarrierUnitData* record);
  // Not registered: the manager of its owner keeps it.
  Counted<BaseSurrounder> CreateSurrounderEntity(IEntity& sender, ILogicBase* logic, std::string_view path,
                                                 const SurrounderUnitData* record);

  void OnCampChanged() { campsChanged_ = true; }

 private:
  template <class Entity>
  void Run(const List<Counted<Entity>>& entities, void (Entity::*frame)());
  template <class Kind>
  Counted<Kind> BuildFromMonsterRow(AvatarData data, Vec2 position, Vec2 rotation);
  template <class Record>
  const Record* FindRecord(std::string_view path, const Record* record);
  void Register(IEntity& entity);
  void Unregister(IEntity& entity);
  void RetireDead();
  void ClearOldBodies();
  IEntity*& Chain(int entityId) { return chains_[entityId & (kChains - 1)]; }

  static constexpr int kChains = 4096;

  Battle& battle_;
  List<Counted<IEntity>> live_;  // stepped by index: entities may be added meanwhile
  List<Counted<Avatar>> dying_;
  List<Counted<Avatar>> traps_;  // never retired by death
  List<int> heroIds_;
  List<Counted<IEntity>> leaving_;  // of one pass, kept for its memory
  List<Avatar*> camps_[kCamps];
  bool campsChanged_ = true;
  std::array<IEntity*, kChains> chains_{};  // the live, by the end of their id
};
