#include "ui/battle/trailing_bar.h"

#include <algorithm>

#include "engine/app.h"
#include "engine/ui/kit.h"

REGISTER_COMPONENT(TrailingBar);

void TrailingBar::SetShare(float share) {
  share = std::clamp(share, 0.0f, 1.0f);
  if (share == share_) return;
  share_ = share;
  fill->area.anchorMax.x = share;
  fill->SetActive(share > 0);
  if (following_) return following_->Retarget(share, kTrailTime);
  if (share > trailShare_) return SetTrail(share);
  following_ = GetApp().tweens.Play(Tween(
      *this, [this] { return trailShare_; }, [this](float now) { SetTrail(std::max(now, share_)); }, share,
      kTrailTime));
}

void TrailingBar::SetTrail(float share) {
  trailShare_ = share;
  trail->area.anchorMax.x = share;
}

void TrailingBar::SetColor(const Color& color) { fill->Get<ImageWidget>()->color = color; }

Object& Bar::Build(Object& parent, std::string_view name) {
  Object& bar = Kit::AddDrawing(parent, name, "barBack", Area::At({0.5f, 0.5f}, {}, {400, 36}));
  TrailingBar& trailing = bar.Add<TrailingBar>();
  const Area inside{{0, 0}, {0, 1}, {0, 0.5f}, {4, 0}, {-8, -8}};
  trailing.trail = &Kit::AddDrawing(bar, "Trail", "bar", inside, Kit::kBright);
  trailing.fill = &Kit::AddDrawing(bar, "Fill", "bar", inside, color_);
  return bar;
}
