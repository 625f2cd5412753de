#include "core/sprite_trail.h"

#include <algorithm>

#include "engine/app.h"

REGISTER_COMPONENT(SpriteTrail);

void SpriteTrail::Setup(int segments, float seconds, const Color& start, const Color& end) {
  GetObject().DestroyChildren();
  segments_.assign(size_t(std::max(0, segments)), {});
  seconds_ = seconds;
  start_ = start;
  end_ = end;
  isLaying_ = false;
  for (Segment& segment : segments_) {
    segment.renderer = &GetObject().NewChild("Afterimage").Add<SpriteRenderer>();
    segment.renderer->SetEnabled(false);
  }
}

void SpriteTrail::SetEnabled(bool enabled, SpriteRenderer* leading) {
  if (enabled && !isLaying_) sinceLast_ = seconds_;  // the first copy comes at once
  isLaying_ = enabled;
  leading_ = leading;
}

void SpriteTrail::OnFrame() {
  const float delta = GetApp().clock.delta;
  for (Segment& segment : segments_) {
    if (segment.shown < 0) continue;
    segment.shown += delta;
    if (segment.shown >= seconds_) {
      segment.shown = -1;
      segment.renderer->SetEnabled(false);
    } else {
      segment.renderer->color = Mix(start_, end_, segment.shown / seconds_);
    }
  }
  if (!isLaying_ || !leading_) return;
  sinceLast_ += delta;
  const auto idle = std::ranges::find_if(segments_, [](const Segment& segment) { return segment.shown < 0; });
  if (idle != segments_.end() && sinceLast_ >= seconds_ / float(segments_.size())) Lay(*idle);
}

void SpriteTrail::Lay(Segment& segment) {
  sinceLast_ = 0;
  segment.shown = 0;
  SpriteRenderer& copy = *segment.renderer;
  copy.sprite = leading_->sprite;
  copy.flipX = leading_->flipX;
  copy.flipY = leading_->flipY;
  copy.layer = leading_->layer;
  copy.order = leading_->order - 1;
  copy.color = start_;
  copy.GetObject().SetWorldPlacement(leading_->GetObject().WorldPlacement(), 0);
  copy.SetEnabled(true);
}
