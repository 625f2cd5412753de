#include <algorithm>
#include <map>

#include "battle/data/param_modify.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/map/room.h"
#include "battle_world.h"

namespace {
Box BoxAt(double x, double y, double width, double height) {
  return Box::Around({Fixed(x), Fixed(y), 0}, {Fixed(width), Fixed(height), 0});
}

RoomAsset RoomOf(double width, double height) {
  RoomAsset asset;
  asset.render = BoxAt(0, 0, width, height);
  return asset;
}

struct Contact {
  int entity;
  EntityType type;
  int other;
  Vec2 point;
  bool operator==(const Contact&) const = default;
};

// A body that writes down what it is told.
struct Probe final : IEntity {
  Probe(Battle& battle, EntityType type) : IEntity(battle, type) {}
  ParamModifyMgr* GetParamModifyMgr() override { return nullptr; }
  Vec2 GetForward() const override { return kRight2; }
  void Update() override {}
  bool IsDead() const override { return isDead; }
  void RunDeadLogic() override {}
  void Dispose() override {}
  bool canBeAtk() const override { return isTarget; }
  Box GetRendererBox(Vec2 = {}) const override { return Box::Around(GetPosition() + offset, {size, size, 0}); }
  void OnCollisionOccur(PCollision2DData& data) override {
    log->push_back({entityId, data.collisionType, data.avatar ? data.avatar->entityId : -1, data.collisionPos});
  }

  std::vector<Contact>* log = nullptr;
  Fixed size = 1;
  Vec2 offset;
  bool isDead = false, isTarget = true;
};

// The search of contacts in its plainest form: lists, walked from end to end.
class PlainSearch {
 public:
  PlainSearch(const Box& room, int sectionsPerSide) {
    const Vec3 size = room.Size() / sectionsPerSide;
    for (int row = 0; row < sectionsPerSide; ++row) {
      for (int column = 0; column < sectionsPerSide; ++column) {
        const Vec3 corner{room.min.x + size.x * column, room.max.y - size.y * (row + 1), 0};
        sections_.push_back({Box{corner, corner + size}, {}});
      }
    }
  }

  void Relocate(Probe& entity, Vec2 last) {
    for (const Check& check : checks_) {
      if (check.entity == &entity && check.last == last) return;
    }
    const Box box = entity.GetRendererBox();
    for (int i = 0; i < int(sections_.size()); ++i) {
      std::erase(sections_[i].entities, &entity);
      if (!IsNear(sections_[i].cell, entity, box)) continue;
      sections_[i].entities.push_back(&entity);
      checks_.push_back({i, &entity, box, last, entity.GetPosition()});
    }
  }

  void Update() {
    for (Section& section : sections_) std::erase_if(section.entities, [](Probe* entity) { return entity->isDead; });
    for (int i = 0; i < int(sections_.size()); ++i) {
      for (auto check = checks_.rbegin(); check != checks_.rend(); ++check) {
        if (check->section == i) Test(*check);
      }
    }
    checks_.clear();
    for (auto& [entity, other, data] : pairs_) {
      if (!entity->isDead && !other->isDead) entity->OnCollisionOccur(data);
    }
    pairs_.clear();
  }

 private:
  struct Section {
    Box cell;
    std::vector<Probe*> entities;
  };
  struct Check {
    int section;
    Probe* entity;
    Box box;
    Vec2 last, now;
  };
  struct Pair {
    Probe *entity, *other;
    PCollision2DData data;
  };

  static bool IsNear(const Box& cell, const Probe& entity, const Box& box) {
    const Vec2 center = cell.Center().Flat();
    const Vec3 size = cell.Size();
    if (entity.entityType == EntityType::ET_MONSTER || entity.entityType == EntityType::ET_BULLET) {
      return Distance(center, entity.GetPosition()) <= size.Flat().Magnitude() * 2 / 3;
    }
    const Vec2 p = box.Center().Flat();
    const Fixed radius = (box.Size().x + box.Size().y) * kHalf;
    const Fixed x = Min(Abs(center.x + size.x / 2 - p.x), Abs(center.x - size.x / 2 - p.x));
    const Fixed y = Min(Abs(center.y + size.y / 2 - p.y), Abs(center.y - size.y / 2 - p.y));
    if (x * x + y * y < 4 * (radius * radius)) return true;
    if (Abs(center.x - p.x) < (size.x + radius) / 2 && Abs(center.y - p.y) < size.y / 2) return true;
    return Abs(center.y - p.y) < (size.y + radius) / 2 && Abs(center.x - p.x) < size.x / 2;
  }

  static bool Starts(EntityType type, EntityType other) {
    using enum EntityType;
    static const std::map<EntityType, std::vector<EntityType>> kTargets = {
        {ET_BARRIER, {ET_BULLET}},
        {ET_BULLET, {ET_BARRIER, ET_PLAYER, ET_MONSTER, ET_SURROUNDER, ET_SUMMON, ET_BULLET, ET_PLAYER_NPC}},
        {ET_MONSTER, {ET_PLAYER}},
        {ET_PLAYER, {ET_MONSTER}},
        {ET_SUMMON, {ET_BULLET, ET_MONSTER}},
        {ET_SURROUNDER, {ET_BULLET}}};
    const auto found = kTargets.find(type);
    return found != kTargets.end() && std::ranges::count(found->second, other) > 0;
  }

  static bool Touches(const Check& check, const Box& other) {
    const auto radius = [](const Box& box) { return (box.Size().x + box.Size().y) * kHalf * kHalf; };
    const Vec2 center = check.box.Center().Flat();
    const Fixed step = Distance(center, check.last) / 8;
    const Vec2 way = (check.now - check.last).Normalized();
    for (int i = 0; i <= 8; ++i) {
      if (IsCircleCrossFP(check.last + way * step * i, radius(check.box), other.Center().Flat(), radius(other))) {
        return true;
      }
    }
    return false;
  }

  void Test(const Check& check) {
    Probe& entity = *check.entity;
    for (Probe* other : std::vector(sections_[check.section].entities)) {
      const bool isWaiting =
          std::ranges::any_of(pairs_, [&](const Pair& pair) { return pair.entity == &entity && pair.other == other; });
      if (other == &entity || !other->isTarget || other->isDead || isWaiting) continue;
      if (!Starts(entity.entityType, other->entityType) || !entity.IsCollisionEffect(*other)) continue;
      if (Touches(check, other->GetRendererBox())) {
        Meet(entity, *other);
        Meet(*other, entity);
      } else {
        entity.OnCollisionExit(*other);
        other->OnCollisionExit(entity);
      }
    }
  }

  void Meet(Probe& entity, Probe& other) {
    if (!entity.IsCollisionOccur(other)) return;
    const Vec2 point = other.GetRendererBox().ClosestPoint(entity.GetPosition()).Flat();
    pairs_.push_back({&entity, &other, {.collisionType = other.entityType, .collisionPos = point, .avatar = &other}});
  }

  std::vector<Section> sections_;
  std::vector<Check> checks_;
  std::vector<Pair> pairs_;
};

// One body under each search.
struct Twins {
  Counted<Probe> fast, plain;
  template <class Change>
  void Both(Change change) const {
    change(*fast);
    change(*plain);
  }
};

class Collision : public BattleWorld {
 protected:
  void EnterRoom(const RoomAsset& asset) {
    asset_ = asset;
    room_ = std::make_unique<Room>(battle, 1, 1, asset_, true);
    for (const PropAsset& prop : asset_.props) {
      room_->brokens.push_back(std::make_unique<CustomBroken>(battle, 1, 0, prop, Vec2{}));
    }
    battle.collisions->AddRoomWallBounds(*room_);
    battle.collisions->UpdateRoomWallBounds(1);
  }
  Probe& AddProbe(EntityType type, Vec2 position) {
    const Counted<Probe> probe = battle.Make<Probe>(type);
    probes_.push_back(probe);
    probe->log = &log;
    probe->SetupPosition(position);
    return *probe;
  }

  std::vector<Contact> log;

 private:
  RoomAsset asset_;
  std::unique_ptr<Room> room_;
  List<Counted<Probe>> probes_;
};
}  // namespace

// The same crowd lives twice, once under each search, and must be told the same in the same order.
TEST_F(Collision, FindsThePairsOfThePlainFormInItsOrder) {
  using enum EntityType;
  const RoomAsset asset = RoomOf(24, 18);
  EnterRoom(asset);
  PlainSearch plain(asset.render, 4);
  Battle other(BattleSetup{}, assets);

  Random random(7);
  const auto place = [&] { return Vec2{random.Range(Fixed(-12), Fixed(12)), random.Range(Fixed(-9), Fixed(9))}; };
  constexpr EntityType kTypes[] = {ET_PLAYER,  ET_MONSTER, ET_MONSTER, ET_MONSTER,    ET_BULLET,  ET_BULLET,
                                   ET_BULLET,  ET_BULLET,  ET_SUMMON,  ET_SURROUNDER, ET_BARRIER, ET_NPC,
                                   ET_MONSTER, ET_BULLET,  ET_BULLET,  ET_PLAYER_NPC};
  std::vector<Twins> crowd, dead;  // the plain search still points to the dead
  std::vector<Contact> plainLog;
  const auto move = [&](const Twins& twins, Vec2 to) {
    const Vec2 last = twins.fast->GetPosition();
    twins.Both([&](Probe& probe) { probe.SetPosition(to, false, false); });
    battle.collisions->RelocateEntityState(*twins.fast, last);
    plain.Relocate(*twins.plain, last);
  };
  const auto add = [&] {
    const EntityType type = kTypes[random.Range(0, int(std::size(kTypes)))];
    const Twins twins{battle.Make<Probe>(type), other.Make<Probe>(type)};
    twins.fast->log = &log;
    twins.plain->log = &plainLog;
    const Fixed size = random.Range(kHalf, Fixed(2));
    const bool isTarget = type != ET_BULLET || random.Range(0, 4) == 0;
    const Vec2 offset = random.Range(0, 8) == 0 ? Vec2{0, kHalf} : Vec2{};
    const auto camp = EntityType(random.Range(0, 2));
    twins.Both([&](Probe& probe) {
      probe.size = size;
      probe.isTarget = isTarget;
      probe.offset = offset;
      probe.SetLogicEntityType(camp);
    });
    crowd.push_back(twins);
    move(twins, place());
  };

  for (int i = 0; i < 150; ++i) add();
  for (int frame = 0; frame < 150; ++frame) {
    for (const Twins& twins : std::vector(crowd)) {
      const int action = random.Range(0, 12);
      if (action < 2) continue;  // stands still
      const Vec2 from = twins.fast->GetPosition();
      const Vec2 step{random.Range(Fixed(-2), Fixed(2)), random.Range(Fixed(-2), Fixed(2))};
      move(twins, action == 2 ? place() : from + step);
      if (action == 3) move(twins, from);
      if (action == 4) {  // back, and from there once more
        move(twins, from);
        move(twins, from - step);
      }
    }
    for (int i = 0; i < 3; ++i) {
      const Twins twins = dead.emplace_back(crowd[random.Range(0, int(crowd.size()))]);
      twins.Both([](Probe& probe) { probe.isDead = true; });
      std::erase_if(crowd, [&](const Twins& other) { return other.fast == twins.fast; });
      add();
    }
    battle.collisions->Update();
    plain.Update();
    const auto [here, there] = std::ranges::mismatch(log, plainLog);
    ASSERT_TRUE(here == log.end() && there == plainLog.end()) << "frame " << frame << ", pair " << here - log.begin();
  }
  EXPECT_GT(log.size(), 5000u);
}

TEST_F(Collision, MonstersAreFiledByDistanceFromTheSections) {
  EnterRoom(RoomOf(16, 12));  // sections of 4 x 3
  const auto filed = [&](const IEntity& entity) {
    std::vector<int> sections;
    const auto& all = battle.collisions->CurrentRoom()->roomCheckSplitDatas;
    for (int i = 0; i < int(all.size()); ++i) {
      for (const auto& filed : all[i].avatarBounds) {
        if (filed.entity == &entity && filed.IsCurrent()) sections.push_back(i);
      }
    }
    return sections;
  };
  Probe& monster = AddProbe(EntityType::ET_MONSTER, {-4, 3});
  EXPECT_EQ(filed(monster), (std::vector{0, 1, 4, 5}));  // their common corner
  battle.collisions->Update();
  monster.SetupPosition({-2, Fixed(3) / 2});
  EXPECT_EQ(filed(monster), (std::vector{1, 5, 9}));
}

TEST_F(Collision, AContactIsToldOnceUntilTheTwoPart) {
  EnterRoom(RoomOf(16, 12));
  Probe& hero = AddProbe(EntityType::ET_PLAYER, {1, 1});
  Probe& monster = AddProbe(EntityType::ET_MONSTER, {5, 1});
  const auto moveTo = [&](Vec2 position) {
    log.clear();
    monster.SetupPosition(position);
    battle.collisions->Update();
    return log.size();
  };
  EXPECT_EQ(moveTo({4, 1}), 0u);
  EXPECT_EQ(moveTo({Fixed(3) / 2, 1}), 2u);  // each is told of the other
  EXPECT_EQ(log[0], (Contact{monster.entityId, EntityType::ET_PLAYER, hero.entityId, {Fixed(3) / 2, 1}}));
  EXPECT_EQ(moveTo({Fixed(7) / 4, 1}), 0u);
  EXPECT_EQ(moveTo({5, 1}), 0u);  // the way begins in the contact
  EXPECT_EQ(moveTo({4, 1}), 0u);
  EXPECT_EQ(moveTo({Fixed(7) / 4, 1}), 2u);
}

TEST_F(Collision, AFastBulletMeetsWhatLiesOnItsWay) {
  EnterRoom(RoomOf(16, 12));
  Probe& monster = AddProbe(EntityType::ET_MONSTER, {2, 1});
  monster.size = kHalf;
  Probe& bullet = AddProbe(EntityType::ET_BULLET, {1, 1});
  bullet.size = kHalf;
  bullet.isTarget = false;
  battle.collisions->Update();
  bullet.SetupPosition({4, 1});
  battle.collisions->Update();
  EXPECT_EQ(log.size(), 2u);

  // Survive battles look at the end of the way alone.
  battle.collisions->SetApproState(true);
  bullet.SetupPosition({1, 1});
  battle.collisions->Update();
  log.clear();
  bullet.SetupPosition({4, 1});
  battle.collisions->Update();
  EXPECT_TRUE(log.empty());
}

// Heroes bump into props whatever else they touch; others only where they touch nobody.
TEST_F(Collision, PropsAreAsLargeAsTheyLook) {
  using enum EntityType;
  RoomAsset asset = RoomOf(40, 40);
  asset.props = {{.box = BoxAt(5, 5, 1, 1)}, {.box = BoxAt(-5, 5, 1, 8)}};
  EnterRoom(asset);
  AddProbe(ET_PLAYER, {4, 5});
  battle.collisions->Update();
  const auto meetsProp = [&](EntityType type, Vec2 from, Vec2 to) {
    Probe& probe = AddProbe(type, from);
    battle.collisions->Update();
    log.clear();
    probe.SetupPosition(to);
    battle.collisions->Update();
    probe.isDead = true;
    return std::ranges::any_of(log, [](const Contact& contact) { return contact.type == ET_PROP; });
  };
  EXPECT_TRUE(meetsProp(ET_PLAYER, {5, 8}, {5, 6}));
  EXPECT_FALSE(meetsProp(ET_PLAYER, {5, 8}, {5, Fixed(6.2f)}));
  EXPECT_FALSE(meetsProp(ET_BULLET, {3, Fixed(6.2f)}, {7, Fixed(6.2f)}));   // it passes by
  EXPECT_TRUE(meetsProp(ET_BULLET, {-7, Fixed(8.5f)}, {-3, Fixed(8.5f)}));  // near the end of a long one
  EXPECT_FALSE(meetsProp(ET_MONSTER, {5, 6}, {4, 5}));                      // it touches the hero
}

TEST_F(Collision, MovesSlideAlongWalls) {
  RoomAsset asset = RoomOf(32, 24);
  asset.walls = {BoxAt(3, 0, 2, 6)};
  asset.low = {BoxAt(-3, 0, 2, 6)};
  EnterRoom(asset);
  struct Case {
    Vec2 from, velocity, left;
  };
  const Case cases[] = {
      {{1, 0}, {3, 0}, {0, 0}},    // straight into the wall
      {{1, 0}, {3, 4}, {0, 5}},    // along it, at full speed
      {{-1, 0}, {-3, 4}, {0, 5}},  // a low obstacle stops avatars too
      {{-3, 0}, {3, 0}, {3, 0}},   // but lets go whoever stands in it
      {{1, 8}, {0, -4}, {0, -4}},  // past it
      {{3, 4}, {0, -1}, {0, 0}},   // from above: the edge counts
      {{0, 10}, {0, Fixed(1) / 8}, {0, Fixed(1) / 8}},
  };
  for (const Case& c : cases) {
    const Vec2 left = battle.collisions->AdjustTargetVelocityExt(c.from, c.velocity, kHalf);
    EXPECT_LT(Distance(left, c.left), Fixed::FromRaw(16)) << c.from.x.Floor() << " " << c.from.y.Floor();
  }
}

TEST_F(Collision, BulletsHitWallsButFlyOverLowOnes) {
  RoomAsset asset = RoomOf(32, 24);
  asset.walls = {BoxAt(5, 0, 2, 6), BoxAt(18, 0, 4, 24)};
  asset.low = {BoxAt(-5, 0, 2, 6)};
  EnterRoom(asset);
  const auto hits = [&](Vec2 from, Vec2 to, CollisionManager::WallHit& hit) {
    const Box body = Box::Around((from + to) * kHalf, {kHalf, kHalf, 0});
    return battle.collisions->IsInWallBounds(body, from, to, hit);
  };
  CollisionManager::WallHit hit;
  EXPECT_TRUE(hits({3, 1}, {8, 1}, hit));  // through it within one frame
  EXPECT_EQ(hit.point, (Vec2{4, 1}));
  EXPECT_EQ(hit.wall, BoxAt(5, 0, 2, 6));
  EXPECT_TRUE(hits({Fixed(13) / 4, 1}, {Fixed(7) / 2, 1}, hit));  // less than one unit ahead
  EXPECT_FALSE(hits({2, 1}, {Fixed(5) / 2, 1}, hit));
  EXPECT_FALSE(hits({8, 1}, {12, 1}, hit));
  EXPECT_FALSE(hits({-3, 1}, {-8, 1}, hit));
  EXPECT_TRUE(hits({18, 1}, {19, 1}, hit));  // fired with the muzzle in the outer wall
}

TEST_F(Collision, AreasFindWallsPropsAndBodies) {
  using enum EntityType;
  RoomAsset asset = RoomOf(32, 24);
  asset.walls = {BoxAt(6, 1, 2, 1)};
  asset.props = {{.box = BoxAt(4, 1.5, 1, 1)}};
  EnterRoom(asset);
  Probe& monster = AddProbe(ET_MONSTER, {2, 1});
  const auto find = [&](auto query) {
    std::map<EntityType, Vec2> places;
    List<PCollision2DData> hits;
    (battle.collisions.get()->*query)({1, 1}, 8, 1, kRight2, {ET_WALL, ET_PROP, ET_MONSTER}, -1, hits);
    for (const PCollision2DData& hit : hits) places.emplace(hit.collisionType, hit.collisionPos);
    return places;
  };
  const std::map<EntityType, Vec2> beam{{ET_MONSTER, {1, 1}}, {ET_WALL, {5, 1}}, {ET_PROP, {4, Fixed(3) / 2}}};
  EXPECT_EQ(find(&CollisionManager::GetCollisionDatasByCircle), beam);
  monster.isDead = true;
  EXPECT_EQ(find(&CollisionManager::GetCollisionDatasByCircle).size(), 2u);
}

TEST_F(Collision, ABeamReachesAsFarAsItsCircles) {
  EnterRoom(RoomOf(32, 24));
  Probe& near = AddProbe(EntityType::ET_MONSTER, {5, 2});
  Probe& beside = AddProbe(EntityType::ET_MONSTER, {4, Fixed(13) / 4});
  Probe& self = AddProbe(EntityType::ET_MONSTER, {1, 2});
  const auto found = [&](int exceptId) {
    List<PCollision2DData> hits;
    battle.collisions->GetCollisionDatasByCircle({1, 2}, 5, 1, kRight2, {EntityType::ET_MONSTER}, exceptId, hits);
    std::vector<int> ids;
    for (const PCollision2DData& hit : hits) ids.push_back(hit.avatar->entityId);
    std::sort(ids.begin(), ids.end());
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
    return ids;
  };
  EXPECT_EQ(found(-1), (std::vector{near.entityId, self.entityId}));
  EXPECT_EQ(found(self.entityId), (std::vector{near.entityId}));
  beside.SetupPosition({4, 3});
  EXPECT_EQ(found(self.entityId), (std::vector{near.entityId, beside.entityId}));
}
