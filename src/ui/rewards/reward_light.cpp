#include "ui/rewards/reward_light.h"

#include "engine/app.h"
#include "engine/ui/kit.h"

RewardLight& RewardLight::Add(Object& parent, float size, const Color& color) {
  Object& object = parent.NewChild("Light");
  object.area.size = {size, size};
  RewardLight& light = object.Add<RewardLight>();
  light.glow_ = &Kit::AddDrawing(object, "Glow", "glow", Area::Fill());
  light.rays_ = &Kit::AddDrawing(object, "Rays", "rays", Area::Fill());
  light.SetColor(color);
  return light;
}

void RewardLight::SetColor(const Color& color) {
  glow_->Get<ImageWidget>()->color = color.WithAlpha(0.55f);
  rays_->Get<ImageWidget>()->color = color.WithAlpha(0.5f);
}

void RewardLight::Flare() {
  GetObject().scale = {0.4f, 0.4f, 1};
  GetApp().tweens.Play(ScaleTo(GetObject(), {1, 1, 1}, 0.5f).SetEase(Ease::OutQuint));
}

void RewardLight::OnFrame() {
  constexpr float kTurning = 12;  // degrees a second
  rays_->angles.z = static_cast<float>(GetApp().clock.realTime) * kTurning;
}

void PopIn(Object& object, float delay) {
  Tweens& tweens = object.GetApp().tweens;
  object.scale = {0, 0, 1};
  tweens.Play(
      Tween().Wait(delay).Append(ScaleTo(object, {1.14f, 1.14f, 1}, 0.14f)).Append(ScaleTo(object, {1, 1, 1}, 0.12f)));
}

REGISTER_COMPONENT(RewardLight);
