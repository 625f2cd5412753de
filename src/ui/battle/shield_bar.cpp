#include "ui/battle/shield_bar.h"

#include <algorithm>

#include "battle/entity/components/health_mgr.h"
#include "core/audio_mgr.h"
#include "engine/app.h"

REGISTER_COMPONENT(ShieldBar);

void ShieldBar::OnCreate() {
  UiPart::OnCreate();
  left.Hide();
  broken->color.a = 0;
}

void ShieldBar::Show(const HealthMgr& health) {
  if (left.Shown() && !health.shield.IsUp()) Break();
  left.Show(health.shield.IsUp());
  const std::int64_t most = std::max<std::int64_t>(health.shield.maximum(), 1);
  if (left.Shown()) left->SetShare(float(health.shield.value()) / float(most));
}

void ShieldBar::Break() {
  constexpr float kSeconds = 0.45f;
  Object& light = broken.GetObject();
  GetApp().tweens.KillAllOf(light);
  GetApp().tweens.KillAllOf(*broken);
  light.scale = {1, 0.5f, 1};
  broken->color.a = 0.9f;
  GetApp().tweens.Play(ScaleTo(light, {1.2f, 1.4f, 1}, kSeconds));
  GetApp().tweens.Play(FadeTo(*broken, 0, kSeconds));
}
