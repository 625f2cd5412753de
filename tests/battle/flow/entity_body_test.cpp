#include <gtest/gtest.h>

#include "battle/flow/collision/entity_body_mgr.h"

namespace {
using Body = EntityBodyMgr;

Body Circle(Vec2 center, Fixed radius) { return {.position = center, .radius = radius}; }
Body Rectangle(Vec2 center, Fixed length, Fixed width, Fixed degrees = 0) {
  return {.bodyType = Body::BodyType::Rectangle,
          .position = center,
          .direction = kRight2.Turned(degrees),
          .length = length,
          .width = width};
}
Body Sector(Vec2 tip, Fixed radius, Fixed angle) {
  return {.bodyType = Body::BodyType::Sector, .position = tip, .radius = radius, .angle = angle};
}

TEST(EntityBody, OverlapsWhatItTouches) {
  struct Case {
    Body one, other;
    bool overlap;
  };
  const Case cases[] = {
      {Circle({0, 0}, 1), Circle({2, 0}, 1), true},  // just touching
      {Circle({0, 0}, 1), Circle({2, 1}, 1), false},
      {Rectangle({0, 0}, 4, 2), Circle({3, 0}, 1), false},  // just touching
      {Rectangle({0, 0}, 4, 2), Circle({2, 0}, 1), true},
      {Rectangle({0, 0}, 4, 2, 90), Circle({0, 2}, 1), true},
      {Rectangle({0, 0}, 4, 2, 90), Circle({Fixed(9) / 4, 0}, 1), false},  // its width, not its length
      {Rectangle({0, 0}, 10, 1), Rectangle({3, 2}, 10, 1, 90), true},      // no corner of one lies in the other
      {Rectangle({0, 0}, 2, 2), Rectangle({2, 2}, 2, 2, 45), false},
      {Sector({0, 0}, 5, 90), Circle({3, 2}, 1), true},
      {Sector({0, 0}, 5, 90), Circle({2, 3}, 1), false},
      {Sector({0, 0}, 5, 90), Circle({7, 0}, 1), false},
      {Sector({0, 0}, 5, 90), Rectangle({3, 2}, 1, 1), true},
      {Sector({0, 0}, 5, 90), Rectangle({-3, 0}, 1, 1), false},
      {Sector({0, 0}, 1, 90), Sector({9, 0}, 1, 90), true},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(c.one.CheckCollide(c.other), c.overlap) << &c - cases;
    EXPECT_EQ(c.other.CheckCollide(c.one), c.overlap) << &c - cases;
  }
}
}  // namespace
