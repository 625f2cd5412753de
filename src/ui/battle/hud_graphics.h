#pragma once
#include <vector>

#include "engine/ui/graphics.h"

// What the display of a battle draws besides images and texts.

// A ring around the middle of its object, clockwise from the top as far as its share: what has recharged, what is left
// in a magazine. In parts it can be counted.
class RingWidget final : public Graphic {
 public:
  RingWidget() { touchable = false; }

  float share = 1;
  float breadth = 0.1f;  // of the radius; 1 makes a disc
  int parts = 1;

  Vec2f PreferredSize(float) const override { return GetObject().Size(); }
  void OnCreate() override;
  void Draw(const Placement& place, float alpha) override;
  void Describe(Fields& fields) override;

 private:
  void AddArc(const Placement& place, float from, float to, const Color& color);

  Sprite edge_;  // from its inner edge, below, to the outer one
  std::vector<Quad> quads_;
};

// A colour that comes in from all edges of its rectangle: danger that is felt without looking for it.
class EdgeLight final : public Graphic {
 public:
  EdgeLight() { touchable = false; }

  float reach = 260;

  Vec2f PreferredSize(float) const override { return GetObject().Size(); }
  void OnCreate() override;
  void Draw(const Placement& place, float alpha) override;
  void Describe(Fields& fields) override;

 private:
  Sprite white_;
};
