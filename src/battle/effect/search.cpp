#include "battle/effect/search.h"

#include <algorithm>

#include "base/text.h"
#include "battle/battle.h"
#include "battle/buff/listener_buff.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_surrounder.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/surrounder_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/shared_reader.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/map/map.h"
#include "config/tables/monster.h"

// ----- Targets -----

namespace {
using Type = SearchTargetType;
using Faction = SearchTargetFactionType;

// Whose camp counts, and which side of it.
bool IsOfSender(Faction faction) {
  return faction == Faction::effectSearchTarget_Faction_Source ||
         faction == Faction::effectSearchTarget_Faction_Summon_Source ||
         faction == Faction::effectSearchTarget_Faction_Source_Camp ||
         faction == Faction::effectSearchTarget_Faction_SourceOpponent ||
         faction == Faction::effectSearchTarget_Faction_Summon_Opponent;
}
bool IsOfHost(Faction faction) {
  return faction == Faction::effectSearchTarget_Faction_Self ||
         faction == Faction::effectSearchTarget_Faction_Summon_Self ||
         faction == Faction::effectSearchTarget_Faction_Self_Camp ||
         faction == Faction::effectSearchTarget_Faction_SelfOpponent;
}
bool IsOpponent(Faction faction) {
  return faction == Faction::effectSearchTarget_Faction_SourceOpponent ||
         faction == Faction::effectSearchTarget_Faction_Summon_Opponent ||
         faction == Faction::effectSearchTarget_Faction_SelfOpponent;
}

Ref<const MonsterData> MonsterRow(const Avatar& avatar) {
  return avatar.avatarData.isMonster ? GetConfigDic<MonsterData>().Find(avatar.avatarData.tplId) : nullptr;
}

// Traps and parts that can't be attacked are no enemies to aim at.
bool IsMatchMonsterType(const IEntity& entity) {
  const Avatar* avatar = entity.AsAvatar();
  const auto row = avatar ? MonsterRow(*avatar) : nullptr;
  return !row || row->type == 1 || row->type == 5;
}

template <class Entity>
void Cut(List<Entity*>& found, int count) {
  if (count > 0 && count < int(found.size())) found.resize(count);
}

bool Holds(std::string_view list, int number) {
  for (const std::string_view entry : Split(list, ',')) {
    if (ReadNumber<int>(entry) == number) return true;
  }
  return false;
}

Avatar* RealOwnerOf(IEntity* entity) {
  const auto* bullet = dynamic_cast<const BaseBullet*>(entity);
  return bullet ? bullet->realOwnerAvatar() : nullptr;
}
}  // namespace

TargetSearch::TargetSearch(const EffectUnitData* record, const SearchContext& context)
    : host_(&context.host), sender_(context.sender), logic_(context.logic) {
  if (!record || record->kind != EffectKind::effectSearchTarget || !record->effectSearchTarget_Call) return;
  const auto type = record->effectSearchTarget_Call->effectSearchTarget_Type;
  const auto reader = GetSharedReader(sender_, *record, logic_);
  const auto faction = reader->effectSearchTarget_Call()->effectSearchTarget_Faction();
  if (!type || !faction) return;
  data_ = record->effectSearchTarget_Call;
  type_ = *type;
  faction_ = *faction;
}

bool TargetSearch::IsInCamp(const IEntity& entity) const {
  EntityType camp = EntityType::ET_NPC;
  if (IsOfSender(faction_) && sender_) camp = sender_->logicEntityType();
  if (IsOfHost(faction_)) camp = host_->logicEntityType();
  return entity.IsInSameCamp(camp) != IsOpponent(faction_);
}

bool TargetSearch::IsMatchTarget(EntityType type, EntityType camp) const {
  switch (type_) {
    case Type::effectSearchTarget_Type_Barrier:
      return data_ && type == EntityType::ET_BARRIER;
    case Type::effectSearchTarget_Type_Wall:
      return data_ && type == EntityType::ET_WALL;
    case Type::effectSearchTarget_Type_Surrounder:
      return data_ && type == EntityType::ET_SURROUNDER;
    default:
      break;
  }
  if (!data_ || type == EntityType::ET_INVALID || type == EntityType::ET_WALL || type == EntityType::ET_BARRIER) {
    return false;
  }
  if ((type == EntityType::ET_BULLET) != (type_ == Type::effectSearchTarget_Type_Bullet)) return false;
  return host_->IsInSameCamp(camp) != IsOpponent(faction_);
}

void TargetSearch::Find(List<IEntity*>& found) const {
  found.clear();
  if (!data_) return;
  const auto only = [&](IEntity* entity) {
    if (entity) found.push_back(entity);
  };
  const bool isAvatar = type_ == Type::effectSearchTarget_Type_Character;
  switch (type_) {
    case Type::effectSearchTarget_Type_Character:
    case Type::effectSearchTarget_Type_Bullet:
      if (faction_ == Faction::effectSearchTarget_Faction_SourceOnly) return only(sender_);
      if (faction_ == Faction::effectSearchTarget_Faction_SelfOnly) return only(host_);
      if (faction_ == Faction::effectSearchTarget_Faction_OwnAvatar) {
        IEntity* bullet = isAvatar ? sender_ : host_;
        if (!isAvatar || dynamic_cast<BaseBullet*>(bullet)) return only(RealOwnerOf(bullet));
      }
      if (!isAvatar) {
        FindBullets(found);
      } else if (faction_ == Faction::effectSearchTarget_Faction_SpecifyData) {
        FindSpecified(found);
      } else {
        FindAvatars(found);
      }
      break;
    case Type::effectSearchTarget_Type_Surrounder: {
      IEntity* owner = faction_ == Faction::effectSearchTarget_Faction_SourceOnly ? sender_ : host_;
      const Avatar* avatar = owner ? owner->AsAvatar() : nullptr;
      if (!avatar || !avatar->surrounderMgr) return;
      for (const auto& surrounder : avatar->surrounderMgr->curSurrounders()) found.push_back(surrounder);
      break;
    }
    default:
      return;
  }
  Cut(found, data_->effectSearchTarget_Amount);
}

void TargetSearch::FindBullets(List<IEntity*>& found) const {
  host_->battle.entities->GetEntitiesByType(EntityType::ET_BULLET, found);
  std::erase_if(found, [this](const IEntity* bullet) { return !IsInCamp(*bullet); });
}

// Nearest to the sender first, then by id.
void TargetSearch::FindAvatars(List<IEntity*>& found) const {
  List<Avatar*> avatars;
  host_->battle.entities->GetAllAvatars(avatars);
  const Vec2 center = (sender_ ? sender_ : host_)->GetPosition();
  struct Candidate {
    Fixed distance;
    Avatar* avatar;
  };
  List<Candidate> candidates;
  for (Avatar* avatar : avatars) {
    if (IsSought(*avatar)) candidates.push_back({Distance(avatar->GetPosition(), center), avatar});
  }
  std::stable_sort(candidates.begin(), candidates.end(),
                   [](const Candidate& a, const Candidate& b) { return a.distance < b.distance; });
  for (const Candidate& candidate : candidates) found.push_back(candidate.avatar);
}

bool TargetSearch::IsSought(const Avatar& avatar) const {
  if (!IsInCamp(avatar)) return false;
  switch (faction_) {
    case Faction::effectSearchTarget_Faction_Source_Camp:
      return &avatar != sender_;
    case Faction::effectSearchTarget_Faction_Self_Camp:
      return &avatar != host_;
    case Faction::effectSearchTarget_Faction_SourceOpponent:
      return IsMatchMonsterType(avatar);
    case Faction::effectSearchTarget_Faction_Summon_Self:
      return avatar.ownerId == host_->entityId;
    case Faction::effectSearchTarget_Faction_Summon_Source:
    case Faction::effectSearchTarget_Faction_Summon_Opponent:
      return avatar.ownerId >= 0;
    default:
      return true;
  }
}

// "kind|values": monsters by template, property or buff, or one enemy within a distance.
void TargetSearch::FindSpecified(List<IEntity*>& found) const {
  enum { kTemplate, kProperty, kBuff, kRandomEnemy };
  std::string_view values = data_->effectSearchTarget_Faction_Param;
  if (values.empty()) return;
  const int kind = ToInt(NextPart(values, '|'), -1);
  EntityManager& entities = *host_->battle.entities;
  if (kind == kRandomEnemy) {
    entities.GetEntitiesByCamp(*host_, CampType::ENEMY, found);
    const int range = ToInt(values);
    std::erase_if(found, [&](const IEntity* entity) {
      return entity->IsDead() || !IsMatchMonsterType(*entity) ||
             Distance(entity->GetPosition(), host_->GetPosition()) * 1000 >= range;
    });
    if (!found.empty()) found = {found[host_->battle.random.Range(0, int(found.size()))]};
    return;
  }
  const Keywords buffs = kind == kBuff ? Keywords(values) : Keywords();
  List<Avatar*> avatars;
  entities.GetAllAvatars(avatars);
  for (Avatar* avatar : avatars) {
    if (!avatar->avatarData.isMonster) continue;
    bool isMeant = false;
    if (kind == kTemplate) {
      isMeant = Holds(values, avatar->avatarData.tplId);
    } else if (kind == kProperty) {
      const auto row = MonsterRow(*avatar);
      isMeant = row && Holds(values, row->propertyType);
    } else if (kind == kBuff) {
      isMeant = HasBuffWith(buffs, *avatar);
    }
    if (isMeant) found.push_back(avatar);
  }
}

// ----- Positions -----

namespace {
Vec2 ReadOffset(std::string_view text) {
  const float x = ToFloat(NextPart(text, ',')), y = ToFloat(NextPart(text, ','));
  return {Fixed(x), Fixed(y)};
}

Vec2 Along(Vec2 facing, Vec2 offset) {
  const Vec2 ahead = facing.Normalized();
  return ahead * offset.x + ahead.Perpendicular() * offset.y;
}

Vec2 Mirrored(const IEntity& entity, Vec2 offset) {
  return entity.GetForward().x < 0 ? Vec2{-offset.x, offset.y} : offset;
}

Vec2 PointOf(const IEntity& entity, std::string_view name = {}) { return entity.body.FindPosition(name); }

Vec2 KeptInRoom(const Battle& battle, Vec2 point) {
  const Room* room = battle.map->GetCurRoom();
  return !room || room->IsWellInside(point) ? point : room->ClosestInside(point);
}

// Draws distance, angle and spread, in this order.
Vec2 RandomAround(const CirculaRandomTypeData& area, const SearchContext& context) {
  Random& random = context.host.battle.random;
  int distance = 0;
  Vec2 offset;
  if (std::string_view radius = area.effectSearchPosition_Type_CircularRandom_Radius; !radius.empty()) {
    const int least = ToInt(NextPart(radius, ',')), most = ToInt(NextPart(radius, ','));
    distance = random.Range(least, most);
    offset = kRight2.Turned(random.Range(0, 360)) * distance / 1000;
  }
  if (std::string_view sector = area.effectSearchPosition_Type_CircularRandom_Sector; !sector.empty()) {
    const int angle = ToInt(NextPart(sector, ',')), length = ToInt(NextPart(sector, ','));
    const int spread = ToInt(NextPart(sector, ','));
    if (distance < 1) distance = length;
    offset = kRight2.Turned(angle + random.Range(spread / -2, spread / 2)) * distance / 1000;
  }
  const Vec2 center = SearchPosition(area.effectSearchPosition_Type_CircularRandom_Center, context).position;
  return KeptInRoom(context.host.battle, center + offset);
}

struct Rule {
  SearchPositionType type = SearchPositionType::Weapon;
  std::string_view param;
};

Rule RuleOf(const ESearchPosTypeData* types) {
  if (!types) return {};
  if (types->effectSearchPosition_Type_CircularRandom) return {SearchPositionType::CircularRandom, {}};
  const Rule rules[] = {
      {SearchPositionType::Camera, types->effectSearchPosition_Type_Camera},
      {SearchPositionType::Hit, types->effectSearchPosition_Type_Hit},
      {SearchPositionType::SceneCoordinate, types->effectSearchPosition_Type_SceneCoordinate},
      {SearchPositionType::ScenePoint, types->effectSearchPosition_Type_Scene_Point},
      {SearchPositionType::SelfCoordinate, types->effectSearchPosition_Type_SelfCoordinate},
      {SearchPositionType::SelfTowardCoordinate, types->effectSearchPosition_Type_SelfTowardCoordinate},
      {SearchPositionType::VictimCoordinate, types->effectSearchPosition_Type_VictimCoordinate},
      {SearchPositionType::VictimHitTowardCoordinate, types->effectSearchPosition_Type_VictimHitTowardCoordinate},
      {SearchPositionType::VictimTowardCoordinate, types->effectSearchPosition_Type_VictimTowardCoordinate},
      {SearchPositionType::Weapon, types->effectSearchPosition_Type_Weapon},
  };
  for (const Rule& rule : rules) {
    if (!rule.param.empty()) return rule;
  }
  return {};
}

Vec2 PositionOf(const Rule& rule, const ESearchPosTypeData* types, const SearchContext& context) {
  IEntity& host = context.host;
  const Vec2 facing = host.GetForward();
  IEntity* target = host.GetTarget();
  const IEntity& victim = target ? *target : host;
  const Vec2 ahead = host.GetPosition() + facing.Normalized() * 4;
  switch (rule.type) {
    case SearchPositionType::Weapon:
      return host.battle.collisions->BeforeWalls(host.GetPosition(), PointOf(host, rule.param));
    case SearchPositionType::SelfTowardCoordinate:
      return host.GetPosition() + Along(facing, ReadOffset(rule.param));
    case SearchPositionType::SelfCoordinate:
      return PointOf(host) + Mirrored(host, ReadOffset(rule.param));
    case SearchPositionType::VictimTowardCoordinate:
      return PointOf(victim) + Along(facing, ReadOffset(rule.param));
    case SearchPositionType::VictimCoordinate:
      return target ? PointOf(victim) + Mirrored(victim, ReadOffset(rule.param)) : ahead;
    case SearchPositionType::SceneCoordinate:
      return ReadOffset(rule.param);
    case SearchPositionType::Hit: {
      const Vec2 hitPos = context.params ? context.params->hitPos : Vec2();
      return (hitPos == Vec2() ? PointOf(host, "Hit") : hitPos) + ReadOffset(rule.param);
    }
    case SearchPositionType::ScenePoint: {
      const Room* room = host.battle.map->GetCurRoom();
      const Vec2* point = room ? room->FindSpawnPoint(rule.param) : nullptr;
      return point ? *point : Vec2();
    }
    case SearchPositionType::VictimHitTowardCoordinate:
      return target ? PointOf(victim, "Hit") + Along(facing, ReadOffset(rule.param)) : ahead;
    case SearchPositionType::CircularRandom:
      return RandomAround(*types->effectSearchPosition_Type_CircularRandom, context);
    default:
      return {};
  }
}
}  // namespace

FoundPosition SearchPosition(const EffectUnitData* record, const SearchContext& context) {
  if (!record || record->kind != EffectKind::effectSearchPosition) return {};
  FoundPosition found;
  const ESearchPosTypeData* types = nullptr;
  if (record->effectSearchPosition_Call) {
    const auto reader = GetSharedReader(context.sender, *record, context.logic);
    const auto& call = *reader->effectSearchPosition_Call();
    types = call.effectSearchPosition_Type();
    if (call.effectSearchPosition_FollowMove_NotFollow()) found.follow = SearchFollowType::NotFollow;
  }
  const Rule rule = RuleOf(types);
  found.type = rule.type;
  found.param = rule.param;
  // A skill that was aimed at a point means that point, whatever its rule says.
  if (context.logic) found.position = context.logic->GetFocusSetPosition();
  if (found.position == Vec2()) found.position = PositionOf(rule, types, context);
  return found;
}

Anchor FindAnchor(const FoundPosition& found, const SearchContext& context) {
  IEntity* host = &context.host;
  IEntity* target = host->GetTarget();
  IEntity* victim = target ? target : host;
  switch (found.type) {
    case SearchPositionType::Weapon:
      return {host, found.param, {}};
    case SearchPositionType::SelfTowardCoordinate:
      return {host, {}, Along(host->GetForward(), ReadOffset(found.param))};
    case SearchPositionType::SelfCoordinate:
      return {host, {}, Mirrored(*host, ReadOffset(found.param))};
    case SearchPositionType::VictimTowardCoordinate:
      return {victim, {}, Along(victim->GetForward(), ReadOffset(found.param))};
    case SearchPositionType::VictimCoordinate:
      return {victim, {}, Mirrored(*victim, ReadOffset(found.param))};
    case SearchPositionType::Hit:
      return {host, "Hit", ReadOffset(found.param)};
    case SearchPositionType::VictimHitTowardCoordinate:
      return {victim, "Hit", Along(victim->GetForward(), ReadOffset(found.param))};
    default:
      return {};
  }
}
