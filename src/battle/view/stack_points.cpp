#include "battle/view/stack_points.h"

#include "engine/app.h"
#include "engine/visual.h"

REGISTER_COMPONENT(StackPoints);

void StackPoints::Show(int count, int most) {
  constexpr Color kEmpty = Color::Hex(0x171c2e, 0.8f), kFull = Color::Hex(0xffc23d);
  constexpr float kSpacing = 0.2f, kSize = 0.15f, kGrown = 1.8f;
  Object& row = GetObject();
  if (std::exchange(most_, most) != most) {
    row.DestroyChildren();
    count_ = 0;
    for (int i = 0; i < most; ++i) {
      Object& point = row.NewChild("Point");
      point.SetLocalPosition(Vec2f{(float(i) - float(most - 1) / 2) * kSpacing, 0});
      SpriteRenderer& picture = point.Add<SpriteRenderer>();
      picture.sprite = GetApp().assets.LoadSprite("Ui|round");
      picture.size = Vec2f{kSize, kSize};
      picture.color = kEmpty;
      picture.layer = SortingLayer::UpEffect;
    }
  }
  if (count == count_) return;
  for (int i = 0; i < most; ++i) {
    Object& point = *row.Children()[i];
    point.Get<SpriteRenderer>()->color = i < count ? kFull : kEmpty;
    if (i >= count || i < count_) continue;
    point.scale = {kGrown, kGrown, 1};
    GetApp().tweens.Play(ScaleTo(point, {1, 1, 1}, 0.2f));
  }
  count_ = count;
}
