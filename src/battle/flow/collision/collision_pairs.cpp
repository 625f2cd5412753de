#include <algorithm>
#include <array>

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
Fixed RadiusOf(const Box& box) { return SizeSum(box) * kHalf * kHalf; }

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
  const Wide next = Wide(reach.raw) + 1;
  return Wide(way.x.raw) * way.x.raw + Wide(way.y.raw) * way.y.raw < next * next;
}

// The circles that an entity leaves on its way: nine, from where it was to where it is now; or the last one alone.
// They are worked out when first needed, since few targets lie near the way.
class Sweep {
 public:
  Sweep(const Box& box, Vec2 from, Vec2 to, bool isSingle)
      : center_(box.Center().Flat()), from_(from), to_(to), radius_(RadiusOf(box)) {
    if (isSingle) {
      circles_[0] = center_;
      count_ = 1;
      SetBounds(center_, center_);
    } else if (center_ == to) {
      // The steps between are rounded, so they may stray a little.
      constexpr Fixed kSlack = Fixed::FromRaw(1 << 20);
      SetBounds({Min(from.x, to.x) - kSlack, Min(from.y, to.y) - kSlack},
                {Max(from.x, to.x) + kSlack, Max(from.y, to.y) + kSlack});
    } else {
      SetCircles();
      const auto [left, right] = std::minmax_element(circles_.begin(), circles_.end(), LessX);
      const auto [low, high] = std::minmax_element(circles_.begin(), circles_.end(), LessY);
      SetBounds({left->x, low->y}, {right->x, high->y});
    }
  }

  bool Touches(Vec2 center, Fixed radius) {
    const Fixed sum = radius_ + radius;
    // On one axis alone it is too far from all of them.
    if (center.x - max_.x >= sum || min_.x - center.x >= sum || center.y - max_.y >= sum || min_.y - center.y >= sum) {
      return false;
    }
    if (count_ == 0) SetCircles();
    return std::any_of(circles_.begin(), circles_.begin() + count_,
                       [&](Vec2 circle) { return CollisionManager::IsCircleCrossFP(circle, radius_, center, radius); });
  }

 private:
  static bool LessX(Vec2 a, Vec2 b) { return a.x < b.x; }
  static bool LessY(Vec2 a, Vec2 b) { return a.y < b.y; }
  void SetBounds(Vec2 min, Vec2 max) {
    min_ = min;
    max_ = max;
  }
  void SetCircles() {
    count_ = int(circles_.size());
    const Vec2 step = (to_ - from_).Normalized() * (Distance(center_, from_) / (count_ - 1));
    for (int i = 0; i < count_; ++i) circles_[i] = from_ + step * i;
  }

  Vec2 center_, from_, to_;
  Fixed radius_;
  Vec2 min_, max_;
  std::array<Vec2, 9> circles_;
  int count_ = 0;
};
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
  const int move = int(moves_.size());
  bool isFiled = false;
  const auto file = [&](RoomCheckSplitData& section) {
    section.avatarBounds.push_back({&entity, filing_});
    section.hasBlockers |= isBlocker;
    section.checks.push_back(move);
    isFiled = true;
  };
  if (entity.entityType == EntityType::ET_MONSTER || entity.entityType == EntityType::ET_BULLET) {
    for (RoomCheckSplitData& section : current_->roomCheckSplitDatas) {
      if (IsWithin(section.center - position, current_->reach)) file(section);
    }
  } else {
    const Vec2 center = box.Center().Flat();
    const Fixed radius = SizeSum(box) * kHalf;
    for (RoomCheckSplitData& section : current_->roomCheckSplitDatas) {
      if (IsCircleRectCross(section.checkBounds, center, radius)) file(section);
    }
  }
  if (!isFiled) return;
  state.movedFrom.push_back(lastPosition);
  moves_.push_back({&entity, box, lastPosition, position});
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
  for (RoomCheckSplitData& section : current_->roomCheckSplitDatas) Tidy(section);
  for (RoomCheckSplitData& section : current_->roomCheckSplitDatas) {
    if (section.checks.empty()) continue;
    CollectTargets(section);
    for (auto check = section.checks.rbegin(); check != section.checks.rend(); ++check) {
      const Move& move = moves_[*check];
      const bool hasHit = CheckCollisionState(move);
      if (section.propBounds.empty()) continue;
      if (move.entity->entityType == EntityType::ET_PLAYER || (!hasHit && move.entity->IsCanHitProp())) {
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
  targetTypes_ = {};
  for (const RoomCheckSplitData::Filed& filed : section.avatarBounds) {
    IEntity& entity = *filed.entity;
    CollisionState& state = entity.collision;
    if (state.measured != search_) Measure(entity);
    if (!state.isTarget) continue;
    targets_.push_back({state.center, state.radius, &entity, entity.entityType, entity.entityId});
    targetTypes_.bits |= CampSet{entity.entityType}.bits;
  }
}

void CollisionManager::Measure(IEntity& entity) const {
  CollisionState& state = entity.collision;
  state.measured = search_;
  state.isTarget = entity.canBeAtk() && entity.NeedCheckBounds();
  if (!state.isTarget) return;
  const Box box = entity.GetRendererBox();
  state.center = box.Center().Flat();
  state.radius = RadiusOf(box);
}

// Tests a move against the targets of its section; answers whether it touched one.
bool CollisionManager::CheckCollisionState(const Move& move) {
  IEntity& entity = *move.entity;
  const CampSet wanted = TargetsOf(entity.entityType);
  if (!(wanted.bits & targetTypes_.bits)) return false;
  if (entity.entityType == EntityType::ET_MONSTER && !entity.NeedCheckBounds()) return false;

  Sweep sweep(move.box, move.from, move.to, isApproximate_);
  const List<int>& waitingFor = entity.collision.waitingFor;
  const bool hadContact = entity.HadContact();
  bool hasHit = false;
  for (const Target& target : targets_) {
    if (!wanted.Has(target.type) || target.entity == &entity) continue;
    const bool touches = sweep.Touches(target.center, target.radius);
    if (!touches && !(hadContact && entity.MayPartFrom(target.id))) continue;
    if (std::find(waitingFor.begin(), waitingFor.end(), target.id) != waitingFor.end()) continue;
    IEntity& other = *target.entity;
    if (!entity.IsCollisionEffect(other)) continue;
    if (touches) {
      Meet(entity, other);
      Meet(other, entity);
      hasHit = true;
    } else {
      entity.OnCollisionExit(other);
      other.OnCollisionExit(entity);
      std::erase(entity.collision.heldBy, other.entityId);
    }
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

// The first prop near the place where the move began.
void CollisionManager::MeetProps(const RoomCheckSplitData& section, const Move& move) {
  const Fixed radius = SizeSum(move.box) * kHalf;
  for (CustomBroken* prop : section.propBounds) {
    if (prop->IsBroken()) continue;
    if (!IsCircleCrossFP(prop->box().Center().Flat(), SizeSum(prop->box()) / 2, move.from, radius)) continue;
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
