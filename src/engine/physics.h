#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/component.h"

// Shapes that notice each other, and rays. Nothing is pushed around: an object moves as its components say, and when
// its shape begins or ends to touch another one, the components of both objects hear of it at the next fixed step. A
// collider that is switched off and on again ends all its contacts and begins them anew.

class Collider : public Component {
 public:
  virtual std::vector<Vec2f> Outline() const = 0;  // convex, three to eight corners, in own coordinates

  virtual Rect Bounds() const;            // in the world
  Vec2f ClosestPoint(Vec2f world) const;  // the point itself where it lies inside

  void OnEnable() override;
  void OnDisable() override;
};

class BoxCollider final : public Collider {
 public:
  Vec2f offset, size{1, 1};
  std::vector<Vec2f> Outline() const override;
  void Describe(Fields& fields) override;
};

class CircleCollider final : public Collider {
 public:
  Vec2f offset;
  float radius = 0.5f;
  std::vector<Vec2f> Outline() const override;  // eight corners
  Rect Bounds() const override;
  void Describe(Fields& fields) override;
};

class PolygonCollider final : public Collider {
 public:
  std::vector<Vec2f> points;
  std::vector<Vec2f> Outline() const override { return points; }
  void Describe(Fields& fields) override;
};

struct RayHit {
  Weak<Collider> collider;
  Vec2f point, normal;
  float distance = 0;
};

constexpr uint32_t LayerBit(Layer layer) { return 1u << int(layer); }

class Physics {
 public:
  Physics();
  ~Physics();

  // Nearest first, at most `limit`; only colliders on these layers. The direction's length doesn't matter.
  std::vector<RayHit> RayCast(Vec2f from, Vec2f direction, float distance, uint32_t layers = ~0u, size_t limit = 10);

  void Step();  // by the loop: shapes follow their objects, then contacts are reported

 private:
  friend class Collider;
  struct World;
  void Add(Collider& collider);
  void Remove(Collider& collider);

  std::unique_ptr<World> world_;
};
