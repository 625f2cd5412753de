#include "engine/physics.h"

#include <box2d/box2d.h>

#include <algorithm>
#include <map>

#include "base/guard.h"
#include "engine/app.h"

REGISTER_COMPONENT(BoxCollider);
REGISTER_COMPONENT(CircleCollider);
REGISTER_COMPONENT(PolygonCollider);

// Box2D finds the contacts. It reports those of sensors only where one body is dynamic, so all bodies are: without
// gravity and speed they stay where their objects are. A body at rest may not sleep, or it misses a partner that
// leaves.
struct Physics::World final : b2ContactListener {
  struct Shape {
    b2Body* body = nullptr;
    std::vector<Vec2f> corners;  // as the body has them: in the world, from its origin
  };
  struct Contact {
    Weak<Collider> one, other;
    bool begins;
  };

  b2World world{b2Vec2(0, 0)};
  std::map<Collider*, Shape> shapes;
  std::vector<Contact> contacts;

  World() {
    world.SetAllowSleeping(false);
    world.SetContactListener(this);
  }

  static Collider* Of(b2Fixture* fixture) {
    return reinterpret_cast<Collider*>(fixture->GetBody()->GetUserData().pointer);
  }
  void BeginContact(b2Contact* contact) override { Report(contact, true); }
  void EndContact(b2Contact* contact) override { Report(contact, false); }
  void Report(b2Contact* contact, bool begins) {
    contacts.push_back({Of(contact->GetFixtureA()), Of(contact->GetFixtureB()), begins});
  }

  void Follow(Collider& collider, Shape& shape) {
    const Placement place = collider.GetObject().WorldPlacement();
    std::vector<Vec2f> corners = collider.Outline();
    for (Vec2f& corner : corners) corner = place.Turn(corner);
    shape.body->SetTransform({place.origin.x, place.origin.y}, 0);
    if (corners == shape.corners) return;
    shape.corners = corners;
    if (b2Fixture* old = shape.body->GetFixtureList()) shape.body->DestroyFixture(old);
    if (corners.size() < 3 || corners.size() > b2_maxPolygonVertices || Area(corners) < kSmallestArea) return;
    b2Vec2 points[b2_maxPolygonVertices];
    std::ranges::transform(corners, points, [](Vec2f c) { return b2Vec2(c.x, c.y); });
    b2PolygonShape polygon;
    polygon.Set(points, int32(corners.size()));
    b2FixtureDef fixture;
    fixture.shape = &polygon;
    fixture.isSensor = true;
    shape.body->CreateFixture(&fixture);
  }

  // Box2D ends the process over a polygon without an area.
  static constexpr float kSmallestArea = 1e-3f;
  static float Area(const std::vector<Vec2f>& corners) {
    float area = 0;
    for (size_t i = 0; i < corners.size(); ++i) {
      const Vec2f a = corners[i], b = corners[(i + 1) % corners.size()];
      area += (a.x * b.y - a.y * b.x) / 2;
    }
    return std::abs(area);
  }
};

Physics::Physics() : world_(std::make_unique<World>()) {}
Physics::~Physics() = default;

void Physics::Add(Collider& collider) {
  b2BodyDef definition;
  definition.type = b2_dynamicBody;
  definition.fixedRotation = true;
  definition.userData.pointer = reinterpret_cast<uintptr_t>(&collider);
  World::Shape& shape = world_->shapes[&collider];
  shape.body = world_->world.CreateBody(&definition);
  world_->Follow(collider, shape);
}

// Its contacts end in this call; the partners hear of it at the next step.
void Physics::Remove(Collider& collider) {
  const auto found = world_->shapes.find(&collider);
  if (found == world_->shapes.end()) return;
  world_->world.DestroyBody(found->second.body);
  world_->shapes.erase(found);
}

void Physics::Step() {
  for (auto& [collider, shape] : world_->shapes) world_->Follow(*collider, shape);
  world_->world.Step(Clock::kFixedStep, 1, 1);

  for (const World::Contact& contact : std::exchange(world_->contacts, {})) {
    const auto tell = [&](const Weak<Collider>& listener, const Weak<Collider>& other) {
      if (!listener || !other) return;
      for (Component* component : listener->GetObject().GetAll<Component>()) {
        Guard(component->Class().name, [&] {
          contact.begins ? component->OnTriggerBegin(other->GetObject()) : component->OnTriggerEnd(other->GetObject());
        });
      }
    };
    tell(contact.one, contact.other);
    tell(contact.other, contact.one);
  }
}

std::vector<RayHit> Physics::RayCast(Vec2f from, Vec2f direction, float distance, uint32_t layers, size_t limit) {
  struct Callback final : b2RayCastCallback {
    float ReportFixture(b2Fixture* fixture, const b2Vec2& point, const b2Vec2& normal, float fraction) override {
      Collider* collider = World::Of(fixture);
      if (layers & LayerBit(collider->GetObject().layer)) {
        hits.push_back({collider, {point.x, point.y}, {normal.x, normal.y}, fraction * distance});
      }
      return 1;  // goes on to the end
    }
    uint32_t layers;
    float distance;
    std::vector<RayHit> hits;
  } callback;
  callback.layers = layers;
  callback.distance = distance;
  const Vec2f to = from + direction.Normalized() * distance;
  if (to == from) return {};
  for (auto& [collider, shape] : world_->shapes) world_->Follow(*collider, shape);
  world_->world.RayCast(&callback, {from.x, from.y}, {to.x, to.y});
  std::ranges::sort(callback.hits, {}, &RayHit::distance);
  if (callback.hits.size() > limit) callback.hits.resize(limit);
  return std::move(callback.hits);
}

// ---------------------------------------------------------------------------------------------------------------------

void Collider::OnEnable() { GetApp().physics.Add(*this); }
void Collider::OnDisable() { GetApp().physics.Remove(*this); }

Rect Collider::Bounds() const {
  const Placement place = GetObject().WorldPlacement();
  const std::vector<Vec2f> corners = Outline();
  Vec2f min = place * (corners.empty() ? Vec2f{} : corners[0]), max = min;
  for (const Vec2f corner : corners) {
    const Vec2f p = place * corner;
    min = {std::min(min.x, p.x), std::min(min.y, p.y)};
    max = {std::max(max.x, p.x), std::max(max.y, p.y)};
  }
  return Rect::Between(min, max);
}

Rect CircleCollider::Bounds() const {
  const Placement place = GetObject().WorldPlacement();
  const Vec2f center = place * offset;
  return Rect{center.x, center.y, 0, 0}.Grown(radius * std::max(place.right.Length(), place.up.Length()));
}

Vec2f Collider::ClosestPoint(Vec2f world) const {
  const Placement place = GetObject().WorldPlacement();
  std::vector<Vec2f> corners = Outline();
  for (Vec2f& corner : corners) corner = place * corner;
  bool left = false, right = false;
  Vec2f closest = world;
  float best = std::numeric_limits<float>::max();
  for (size_t i = 0; i < corners.size(); ++i) {
    const Vec2f a = corners[i], side = corners[(i + 1) % corners.size()] - a, to = world - a;
    (side.x * to.y < side.y * to.x ? right : left) = true;
    const float length = Dot(side, side);
    const Vec2f point = a + side * (length > 0 ? std::clamp(Dot(to, side) / length, 0.0f, 1.0f) : 0);
    if (const float distance = (world - point).Length(); distance < best) {
      best = distance;
      closest = point;
    }
  }
  return left && right ? closest : world;  // on the same side of all edges: inside
}

std::vector<Vec2f> BoxCollider::Outline() const {
  const Vec2f half = size / 2;
  return {offset - half, offset + Vec2f{half.x, -half.y}, offset + half, offset + Vec2f{-half.x, half.y}};
}

std::vector<Vec2f> CircleCollider::Outline() const {
  std::vector<Vec2f> corners;
  for (int i = 0; i < 8; ++i) corners.push_back(offset + Placement::At({}, 45.0f * float(i)).right * radius);
  return corners;
}

void BoxCollider::Describe(Fields& fields) { fields("offset", offset)("size", size); }
void CircleCollider::Describe(Fields& fields) { fields("offset", offset)("radius", radius); }
void PolygonCollider::Describe(Fields& fields) { fields("points", points); }
