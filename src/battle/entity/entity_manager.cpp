#include "battle/entity/entity_manager.h"

#include <algorithm>

#include "base/guard.h"
#include "base/log.h"
#include "battle/battle.h"
#include "battle/bullet/base_barrier.h"
#include "battle/bullet/base_surrounder.h"
#include "battle/bullet/whole_bullet.h"
#include "battle/data/unit_data.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/surrounder_mgr.h"
#include "battle/entity/hero.h"
#include "battle/entity/monster.h"
#include "battle/entity/player_npc.h"
#include "config/tables/hero.h"
#include "config/tables/heroskin.h"
#include "config/tables/monster.h"

namespace {
bool IsTrap(const Avatar& avatar) {
  const Monster* monster = avatar.AsMonster();
  return monster && monster->IsTrap();
}

constexpr int kEntityDeadStayTime = 300;  // frames that a dead body lies around

template <class Entity>
void SortById(List<Entity*>& entities) {
  std::sort(entities.begin(), entities.end(),
            [](const Entity* a, const Entity* b) { return a->entityId < b->entityId; });
}

template <class Matches>
void Collect(const List<Counted<IEntity>>& entities, List<IEntity*>& found, bool needSort, Matches matches) {
  found.clear();
  for (const auto& entity : entities) {
    if (matches(*entity)) found.push_back(entity);
  }
  if (needSort) SortById(found);
}

bool IsBullet(const IEntity& entity) { return entity.entityType == EntityType::ET_BULLET; }

std::string_view HeroBody(int tplId) {
  const auto hero = ConfigUtility::GetHeroData(tplId);
  const auto skin = hero ? ConfigUtility::GetHeroskinData(hero->defaultSkinId) : nullptr;
  return skin ? skin->skinPath : std::string_view();
}
}  // namespace

// ----- The frame -----

// A frame that fails on odd data costs one entity a frame, not everybody the battle. Lists are walked by index, and
// entities held, because both may change meanwhile.
template <class Entity>
void EntityManager::Run(const List<Counted<Entity>>& entities, void (Entity::*frame)()) {
  for (std::size_t i = 0; i < entities.size(); ++i) {
    const Counted<Entity> entity = entities[i];
    Guard(entity->body.path(), [&] { (entity->*frame)(); });
  }
}

void EntityManager::Update() {
  RetireDead();
  Run(live_, &IEntity::Update);
  ClearOldBodies();
  Run(dying_, &Avatar::UpdateDeadLogic);
  Run(traps_, &Avatar::Update);
}

void EntityManager::RetireDead() {
  leaving_.clear();
  std::erase_if(live_, [&](const Counted<IEntity>& entity) {
    if (!entity->IsDead()) return false;
    leaving_.push_back(entity);
    return true;
  });
  for (const auto& entity : leaving_) Unregister(*entity);
  for (const auto& entity : leaving_) {
    if (Avatar* avatar = entity->AsAvatar()) {
      dying_.push_back(avatar);
    } else {
      entity->Dispose();
      battle_.Show(EntityRemoved{entity->entityId});
    }
  }
  leaving_.clear();
}

void EntityManager::ClearOldBodies() {
  const auto isOld = [&](const Counted<Avatar>& avatar) {
    return battle_.frameCount() - avatar->enterDeadTime() >= kEntityDeadStayTime;
  };
  if (std::none_of(dying_.begin(), dying_.end(), isOld)) return;
  std::erase_if(dying_, [&](const Counted<Avatar>& avatar) {
    if (!isOld(avatar)) return false;
    leaving_.push_back(avatar.get());
    return true;
  });
  for (const auto& avatar : leaving_) {
    avatar->Dispose();
    battle_.Show(EntityRemoved{avatar->entityId});
  }
  leaving_.clear();
}

void EntityManager::Register(IEntity& entity) {
  live_.push_back(&entity);
  entity.nextById_ = std::exchange(Chain(entity.entityId), &entity);
  if (entity.AsAvatar()) campsChanged_ = true;
}

void EntityManager::Unregister(IEntity& entity) {
  IEntity** link = &Chain(entity.entityId);
  while (*link && *link != &entity) link = &(*link)->nextById_;
  if (*link) *link = entity.nextById_;
  if (entity.AsAvatar()) campsChanged_ = true;
}

// ----- Who is there -----

IEntity* EntityManager::GetEntityByID(int entityId) const {
  if (entityId < 0) return nullptr;
  IEntity* entity = chains_[entityId & (kChains - 1)];
  while (entity && entity->entityId != entityId) entity = entity->nextById_;
  return entity;
}

const IEntity* EntityManager::FindBody(int entityId) const {
  if (const IEntity* registered = GetEntityByID(entityId)) return registered;
  const auto isMeant = [entityId](const auto& entity) { return entity->entityId == entityId; };
  if (const auto trap = std::ranges::find_if(traps_, isMeant); trap != traps_.end()) return trap->get();
  for (const auto& entity : live_) {
    const Avatar* avatar = entity->AsAvatar();
    if (!avatar || !avatar->surrounderMgr) continue;
    const auto& surrounders = avatar->surrounderMgr->curSurrounders();
    const auto surrounder = std::ranges::find_if(surrounders, isMeant);
    if (surrounder != surrounders.end()) return surrounder->get();
  }
  return nullptr;
}

Avatar* EntityManager::GetAvatarByMonsterId(int monsterId) const {
  for (const auto& entity : live_) {
    Avatar* avatar = entity->AsAvatar();
    if (avatar && avatar->avatarData.isMonster && avatar->avatarData.tplId == monsterId) return avatar;
  }
  return nullptr;
}

void EntityManager::GetEntitiesByCamp(const IEntity& host, CampType type, List<IEntity*>& found) const {
  const bool isKnown = type == CampType::FRIEND || type == CampType::ENEMY;
  Collect(live_, found, true, [&](const IEntity& entity) {
    return isKnown && !IsBullet(entity) && host.IsInSameCamp(entity.logicEntityType()) == (type == CampType::FRIEND);
  });
}

void EntityManager::GetEntitiesOfCamp(EntityType camp, List<IEntity*>& found, bool needSort) const {
  Collect(live_, found, needSort, [&](const IEntity& entity) { return entity.logicEntityType() == camp; });
}

void EntityManager::GetLiveEntitiesOfCamp(EntityType camp, List<IEntity*>& found, bool needSort) const {
  Collect(live_, found, needSort, [&](const IEntity& entity) {
    return !IsBullet(entity) && entity.logicEntityType() == camp && !entity.IsDead();
  });
}

void EntityManager::GetEntitiesByType(EntityType type, List<IEntity*>& found, bool needSort) const {
  Collect(live_, found, needSort, [&](const IEntity& entity) { return entity.entityType == type; });
}

void EntityManager::GetAllAvatars(List<Avatar*>& found) const {
  found.clear();
  for (const auto& entity : live_) {
    Avatar* avatar = entity->AsAvatar();
    if (avatar && !IsTrap(*avatar)) found.push_back(avatar);
  }
  SortById(found);
}

const List<Avatar*>& EntityManager::AvatarsOfCamp(EntityType camp) {
  if (campsChanged_) {
    for (auto& avatars : camps_) avatars.clear();
    for (const auto& entity : live_) {
      Avatar* avatar = entity->AsAvatar();
      const int number = avatar && !IsTrap(*avatar) ? int(avatar->logicEntityType()) : -1;
      if (number >= 0 && number < kCamps) camps_[number].push_back(avatar);
    }
    campsChanged_ = false;
  }
  return camps_[int(camp)];
}

bool EntityManager::IsHeroEntityId(int entityId) const {
  return std::find(heroIds_.begin(), heroIds_.end(), entityId) != heroIds_.end();
}

// ----- Avatars -----

Hero* EntityManager::CreateHero(AvatarData data, Vec2 position, Vec2 rotation) {
  const std::string_view body = HeroBody(data.tplId);
  if (body.empty()) {
    Log::Error("no hero {0}, or no look for it", data.tplId);
    return nullptr;
  }
  const Counted<Hero> hero = battle_.Make<Hero>();
  hero->Init(std::move(data), body);
  hero->SetupPosition(position, true);
  hero->SetupRotation(rotation);
  hero->startPosVec = position;
  Register(*hero);
  heroIds_.push_back(hero->entityId);
  return hero;
}

Hero* EntityManager::RebirthHero(Hero& hero, Vec2 position, int hpRate) {
  const Counted<Hero> kept = &hero;  // the dying list may be the last to hold it
  // The old managers take back what they gave to others before new ones stand in their place.
  hero.Dispose();
  hero.Init(hero.avatarData, HeroBody(hero.avatarData.tplId));
  hero.SetupPosition(position, true);
  hero.SetupRotation(kRight2);
  hero.startPosVec = position;
  hero.ClearControlState();
  std::erase_if(dying_, [&](const Counted<Avatar>& avatar) { return avatar == &hero; });
  if (GetEntityByID(hero.entityId) != &hero) Register(hero);
  hero.healthMgr->SetupHpByRate(hpRate);
  return &hero;
}

template <class Kind>
Counted<Kind> EntityManager::BuildFromMonsterRow(AvatarData data, Vec2 position, Vec2 rotation) {
  const auto row = ConfigUtility::GetMonsterData(data.tplId);
  if (!row) return nullptr;  // the table says so in the log
  const Counted<Kind> avatar = battle_.Make<Kind>();
  avatar->canAction = false;  // until whoever asked for it lets it
  data.isMonster = true;
  avatar->Init(std::move(data), row->prefabPath);
  avatar->SetupPosition(position);
  avatar->SetupRotation(rotation);
  avatar->startPosVec = position;
  return avatar;
}

Monster* EntityManager::CreateMonster(AvatarData data, Vec2 position, Vec2 rotation) {
  const Counted<Monster> monster = BuildFromMonsterRow<Monster>(std::move(data), position, rotation);
  if (!monster) return nullptr;
  if (monster->kind() == MonsterKind::kTrap) {
    traps_.push_back(monster.get());
  } else {
    Register(*monster);
  }
  return monster;
}

Counted<Avatar> EntityManager::CreatePlayerNpcEntity(AvatarData data, Vec2 position, bool isAddToList) {
  const Counted<PlayerNpc> npc = BuildFromMonsterRow<PlayerNpc>(std::move(data), position, kRight2);
  if (npc && isAddToList) Register(*npc);
  return npc.get();
}

// ----- Projectiles -----

// The record of a document if there is a path, else the one given.
template <class Record>
const Record* EntityManager::FindRecord(std::string_view path, const Record* record) {
  return path.empty() ? record : battle_.unitData->GetUnitDataInstance<Record>(path);
}

BaseBullet* EntityManager::CreateBulletEntity(IEntity& sender, ILogicBase* logic, std::string_view path,
                                              const BulletUnitData* record) {
  record = FindRecord(path, record);
  if (!record) return nullptr;
  const Counted<BaseBullet> bullet = MakeBullet(battle_, record->kind);
  bullet->Init(sender, *record, logic);
  bullet->SetLogicEntityType(sender.logicEntityType());
  bullet->body.Setup(bullet->curData().bulletShape());
  bullet->SetupSameCamps(sender.GetSameCampTypes());
  Register(*bullet);
  return bullet;
}

WholeBullet* EntityManager::CreateWholeBullet(IEntity& sender, ILogicBase* logic, std::span<BaseBullet* const> bullets,
                                              std::string_view path, const BulletUnitData* record) {
  if (!record) record = FindRecord(path, record);
  if (!record) return nullptr;
  const Counted<WholeBullet> carrier = battle_.Make<WholeBullet>();
  carrier->Init(sender, *record, logic);
  carrier->SetupBullets(bullets);
  Register(*carrier);
  return carrier;
}

BaseBarrier* EntityManager::CreateBarrierEntity(IEntity& sender, ILogicBase* logic, std::string_view path,
                                                const BarrierUnitData* record) {
  record = FindRecord(path, record);
  if (!record) return nullptr;
  const Counted<BaseBarrier> barrier = battle_.Make<BaseBarrier>();
  barrier->Init(sender, *record, logic);
  barrier->SetLogicEntityType(sender.logicEntityType());
  barrier->SetupSameCamps({sender.logicEntityType()});
  barrier->body.Setup(barrier->curData().barrierPrefab());
  Register(*barrier);
  return barrier;
}

Counted<BaseSurrounder> EntityManager::CreateSurrounderEntity(IEntity& sender, ILogicBase* logic, std::string_view path,
                                                              const SurrounderUnitData* record) {
  record = FindRecord(path, record);
  if (!record) return nullptr;
  const Counted<BaseSurrounder> surrounder = battle_.Make<BaseSurrounder>();
  surrounder->Init(sender, *record, logic);
  surrounder->SetLogicEntityType(sender.logicEntityType());
  surrounder->SetupSameCamps(sender.GetSameCampTypes());
  surrounder->body.Setup(surrounder->curData().funnelPrefab());
  return surrounder;
}
