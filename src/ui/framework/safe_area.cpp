#include "ui/framework/safe_area.h"

#include "engine/app.h"

namespace {
struct Sides {
  float left, right;  // fractions of the screen's width
};
Sides SafeSides(const App& app) {
  const Rect safe = app.interface.SafeArea();
  const float width = app.renderer.ScreenSize().x;
  return width > 0 ? Sides{safe.x / width, safe.Max().x / width} : Sides{0, 1};
}
}  // namespace

void UiAdaptive::OnLateFrame() {
  const Sides safe = SafeSides(GetApp());
  Area& area = GetObject().area;
  area.anchorMin = {safe.left, 0};
  area.anchorMax = {safe.right, 1};
}

void UiRecover::OnLateFrame() {
  const Sides safe = SafeSides(GetApp());
  const float width = safe.right - safe.left;
  if (width <= 0) return;
  Area& area = GetObject().area;
  area.anchorMin.x = -safe.left / width;
  area.anchorMax.x = 1 + (1 - safe.right) / width;
}

REGISTER_COMPONENT(UiAdaptive);
REGISTER_COMPONENT(UiRecover);
