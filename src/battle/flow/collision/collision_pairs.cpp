#include <algorithm>
#include <array>
#include <bit>

#include "base/guard.h"
#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/entity/entity_manager.h"
#include "battle/flow/battle_logic.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/flow/custom_broken.h"

// Who touches whom.

namespace {
using Wide = __int128;

// Whom each type looks for. The others are only found.
constexpr CampSet TargetsOf(EntityType type) {
  using enum EntityType;
  switch (type) {
    case ET_BULLET:
      return {ET_BARRIER, ET_PLAYER, ET_MONSTER, ET_SURROUNDER, ET_SUMMON, ET_BULLET, ET_PLAYER_NPC};
    case ET_PLAYER:
      return {ET_MONSTER};
    case ET_MONSTER:
      return {ET_PLAYER};
    case ET_SUMMON:
      return {ET_BULLET, ET_MONSTER};
    case ET_BARRIER:
    case ET_SURROUNDER:
      return {ET_BULLET};
    default:
      return {};
  }
}

Fixed SizeSum(const Box& box) { return box.max.x - box.min.x + box.max.y - box.min.y; }

// Whether a body of any size reaches into a section, roughly.
bool IsCircleRectCross(const Box& section, Vec2 center, Fixed radius) {
  const Vec2 half = (section.Size() * kHalf).Flat();
  const Vec2 away = center - section.Center().Flat();
  const Fixed x = Abs(away.x), y = Abs(away.y);
  const Vec2 corner{Min(Abs(half.x - away.x), Abs(half.x + away.x)), Min(Abs(half.y - away.y), Abs(half.y + away.y))};
  return corner.SqrMagnitude() < 4 * (radius * radius) || (x < half.x + radius * kHalf && y < half.y) ||
         (y < half.y + radius * kHalf && x < half.x);
}

// Whether the distance, rounded down, is at most the reach.
bool IsWithin(Vec2 way, Fixed reach) {
  if (Abs(way.x) > reach || Abs(way.y) > reach) return false;
  const Wide next = Wide(reach.raw) + 1;
  return Wide(way.x.raw) * way.x.raw + Wide(way.y.raw) * way.y.raw < next * next;
}

// Calls visit(number) for each bit that is set, lowest first.
template <class Bits, class Visit>
void ForBits(Bits bits, Visit visit) {
  for (; bits; bits &= bits - 1) visit(std::countr_zero(bits));
}

// The targets that are in any of the chosen sets.
std::uint64_t AnyOf(const std::array<std::uint64_t, 32>& sets, std::uint32_t chosen) {
  std::uint64_t targets = 0;
  ForBits(chosen, [&](int number) { targets |= sets[number]; });
  return targets;
}
}  // namespace

// ----- Filing -----

void CollisionManager::RelocateEntityState(IEntity& entity, Vec2 lastPosition) {
  if (!current_) return;
  const Vec2 position = entity.GetPosition();
  if (battle_.battleLogic && !battle_.battleLogic->IsRelocateCollision(position)) return;
  CollisionState& state = entity.collision;
  if (state.search != search_) {
    state.search = search_;
    state.movedFrom.clear();
  }
  if (std::find(state.movedFrom.begin(), state.movedFrom.end(), lastPosition) != state.movedFrom.end()) return;

  state.filing = ++filing_;
  const Box box = entity.GetRendererBox();
  const bool isBlocker = entity.NeedCheckWalkable();
  // Nobody looks for a bullet that can't be hit, and most can't.
  const bool isFound = isBlocker || entity.entityType != EntityType::ET_BULLET || entity.NeedCheckBounds();
  const Vec2 center = box.Center().Flat();
  const Fixed reach = SizeSum(box) * kHalf;
  const int move = int(moves_.size());
  bool isFiled = false;
  const auto file = [&](RoomCheckSplitData& section) {
    if (isFound) section.avatarBounds.push_back({&entity, filing_});
    section.hasBlockers |= isBlocker;
    section.checks.push_back(move);
    isFiled = true;
  };
  if (entity.entityType == EntityType::ET_MONSTER || entity.entityType == EntityType::ET_BULLET) {
    for (RoomCheckSplitData& section : current_->roomCheckSplitDatas) {
      if (IsWithin(section.center - position, current_->reach)) file(section);
    }
  } else {
    for (RoomCheckSplitData& section : current_->roomCheckSplitDatas) {
      if (IsCircleRectCross(section.checkBounds, center, reach)) file(section);
    }
  }
  if (!isFiled) return;
  state.movedFrom.push_back(lastPosition);
  const Sweep sweep(center, reach * kHalf, lastPosition, position, isApproximate_);
  moves_.push_back({&entity, entity.entityType, sweep.Columns(), sweep.Rows(), entity.MayPartFromIds(), sweep});
}

void CollisionManager::RemoveDeadAvatar(IEntity& entity) { entity.collision.filing = 0; }

void CollisionManager::RegisterBulletEntity(IEntity& bullet) {
  if (std::exchange(bullet.collision.isInWallPass, true)) return;
  bullets_.push_back(&bullet);
}

// ----- Search -----

void CollisionManager::Update() {
  UpdateAvatarsCollision();
  UpdateCollisionDatas();
  UpdateBarrierCollision();
  if (battle_.data.battleType != BattleType::BT_SURVIVE_ROGUE) UpdateBulletTriggerWallState();
}

void CollisionManager::UpdateAvatarsCollision() {
  if (!current_) return;
  for (RoomCheckSplitData& section : current_->roomCheckSplitDatas) {
    Tidy(section);
    if (section.checks.empty()) continue;
    CollectTargets(section);
    for (auto check = section.checks.rbegin(); check != section.checks.rend(); ++check) {
      Move& move = moves_[*check];
      const bool hasHit = CheckCollisionState(move);
      if (section.propBounds.empty()) continue;
      if (move.type == EntityType::ET_PLAYER || (!hasHit && move.entity->IsCanHitProp())) {
        MeetProps(section, move);
      }
    }
    section.checks.clear();
  }
  moves_.clear();
  ++search_;
}

void CollisionManager::Tidy(RoomCheckSplitData& section) {
  section.hasBlockers = false;
  std::erase_if(section.avatarBounds, [&](const RoomCheckSplitData::Filed& filed) {
    if (!filed.IsCurrent() || filed.entity->IsDead()) return true;
    section.hasBlockers |= filed.entity->NeedCheckWalkable();
    return false;
  });
}

// Nothing that is read of a target changes while the search runs.
void CollisionManager::CollectTargets(const RoomCheckSplitData& section) {
  targets_.clear();
  targetBlocks_.clear();
  targetTypes_ = {};
  for (const RoomCheckSplitData::Filed& filed : section.avatarBounds) {
    IEntity& entity = *filed.entity;
    CollisionState& state = entity.collision;
    if (state.measured != search_) Measure(entity);
    if (!state.isTarget) continue;
    if (targets_.size() % 64 == 0) targetBlocks_.emplace_back();
    TargetBlock& block = targetBlocks_.back();
    const std::uint64_t bit = std::uint64_t(1) << targets_.size() % 64;
    const Vec2 center = state.center;
    const Fixed radius = state.radius;
    ForBits(StripsBetween(center.x - radius, center.x + radius), [&](int strip) { block.columns[strip] |= bit; });
    ForBits(StripsBetween(center.y - radius, center.y + radius), [&](int strip) { block.rows[strip] |= bit; });
    block.types[int(entity.entityType)] |= bit;
    block.ids[entity.entityId % 32] |= bit;
    targets_.push_back({center, radius, &entity, entity.entityId});
    targetTypes_ |= {entity.entityType};
  }
}

void CollisionManager::Measure(IEntity& entity) const {
  CollisionState& state = entity.collision;
  state.measured = search_;
  state.isTarget = entity.canBeAtk() && entity.NeedCheckBounds();
  if (!state.isTarget) return;
  const Box box = entity.GetRendererBox();
  state.center = box.Center().Flat();
  state.radius = SizeSum(box) * kHalf * kHalf;
}

// Tests a move against those targets of its section that are near or were touched; answers whether it touched one.
bool CollisionManager::CheckCollisionState(Move& move) {
  const std::uint32_t types = TargetsOf(move.type).bits & targetTypes_.bits;
  if (types == 0) return false;

  IEntity& entity = *move.entity;
  bool hasHit = false;
  const auto test = [&](const Target& target) {
    if (target.entity == &entity) return;
    const bool touches = move.sweep.Touches(target.center, target.radius);
    if (!touches && !(move.parting >> target.id % 32 & 1 && entity.MayPartFrom(target.id))) return;
    if (move.type == EntityType::ET_MONSTER && !entity.NeedCheckBounds()) return;
    const List<int>& waitingFor = entity.collision.waitingFor;
    if (std::find(waitingFor.begin(), waitingFor.end(), target.id) != waitingFor.end()) return;
    IEntity& other = *target.entity;
    if (!entity.IsCollisionEffect(other)) return;
    if (touches) {
      Meet(entity, other);
      Meet(other, entity);
      hasHit = true;
    } else {
      entity.OnCollisionExit(other);
      other.OnCollisionExit(entity);
      std::erase(entity.collision.heldBy, other.entityId);
    }
  };
  const Target* first = targets_.data();  // of the block
  for (const TargetBlock& block : targetBlocks_) {
    const std::uint64_t near = AnyOf(block.columns, move.columns) & AnyOf(block.rows, move.rows);
    const std::uint64_t parting = AnyOf(block.ids, move.parting);
    ForBits((near | parting) & AnyOf(block.types, types), [&](int number) { test(first[number]); });
    first += 64;
  }
  return hasHit;
}

void CollisionManager::Meet(IEntity& entity, IEntity& other) {
  if (!entity.IsCollisionOccur(other)) return;
  pairs_.push_back({&entity,
                    &other,
                    {.collisionType = other.entityType,
                     .collisionPos = other.GetRendererBox().ClosestPoint(entity.GetPosition()).Flat(),
                     .avatar = &other}});
  entity.collision.waitingFor.push_back(other.entityId);
  entity.SetupCollisionState(true);
}

// The first prop on its way.
void CollisionManager::MeetProps(const RoomCheckSplitData& section, Move& move) {
  constexpr Fixed kReach = Fixed(1) / 10;  // a prop is a wall, too, which stops a body just before it touches
  for (CustomBroken* prop : section.propBounds) {
    if (prop->IsBroken() || !move.sweep.Touches(prop->box(), kReach)) continue;
    pairs_.push_back(
        {move.entity,
         nullptr,
         {.collisionType = EntityType::ET_PROP, .collisionPos = move.entity->GetPosition(), .prop = prop}});
    return;
  }
}

// ----- Delivery -----

// What the entities do with a contact may move others, end them, or leave the room.
void CollisionManager::UpdateCollisionDatas() {
  for (std::size_t i = 0; i < pairs_.size(); ++i) {
    Pair pair = std::move(pairs_[i]);
    IEntity& entity = *pair.entity;
    entity.collision.waitingFor.clear();
    if (pair.other) entity.SetupCollisionState(false);
    if (!entity.IsDead() && !(pair.other && pair.other->IsDead())) {
      Guard("a contact", [&] { entity.OnCollisionOccur(pair.data); });
    }
    entity.SetupCollisionState(false);
  }
  pairs_.clear();
}

// Barriers act on the avatars that touch them, whatever their camps: their records choose.
void CollisionManager::UpdateBarrierCollision() {
  const auto& live = battle_.entities->LiveEntities();
  for (std::size_t i = 0; i < live.size(); ++i) {
    if (live[i]->entityType != EntityType::ET_BARRIER) continue;
    const Counted<IEntity> barrier = live[i];
    for (std::size_t k = 0; k < live.size() && !barrier->IsDead(); ++k) {
      const Counted<IEntity> other = live[k];
      if (!other->AsAvatar() || other->IsDead() || !other->NeedCheckBounds()) continue;
      if (!barrier->GetRendererBox().Intersects(other->GetRendererBox())) {
        barrier->OnCollisionExit(*other);
      } else if (barrier->IsCollisionOccur(*other)) {
        const EntityType camp = other->logicEntityType();
        PCollision2DData data{.collisionType = camp,
                              .realCollisionType = camp,
                              .collisionPos = barrier->GetRendererBox().ClosestPoint(other->GetPosition()).Flat(),
                              .avatar = other};
        Guard("a contact", [&] { barrier->OnCollisionOccur(data); });
      }
    }
  }
}

void CollisionManager::UpdateBulletTriggerWallState() {
  for (std::size_t i = bullets_.size(); i-- > 0;) {
    const Counted<IEntity> bullet = bullets_[i];
    if (!bullet->IsDead()) Guard("a hit on a wall", [&] { static_cast<BaseBullet&>(*bullet).SetupWallPos(); });
  }
  std::erase_if(bullets_, [](const Counted<IEntity>& bullet) { return bullet->IsDead(); });
}
