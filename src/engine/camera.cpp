#include "engine/camera.h"

#include "engine/app.h"

REGISTER_COMPONENT(SceneCamera);

Camera SceneCamera::View() const {
  return {.position = GetObject().Position().Flat(),
          .angle = GetObject().Angle(),
          .halfHeight = size,
          .viewport = viewport};
}

Vec2f SceneCamera::TargetSize() const {
  const Renderer& renderer = GetApp().renderer;
  return target ? renderer.TextureSize(target) : renderer.ScreenSize();
}

Vec2f SceneCamera::ScreenToWorld(Vec2f screen) const { return View().View(TargetSize()).Inverse() * screen; }
Vec2f SceneCamera::WorldToScreen(Vec3f world) const { return View().View(TargetSize()) * world.Flat(); }

void SceneCamera::Describe(Fields& fields) {
  fields("size", size)("viewport", viewport)("layers", layers)("order", order)("background", background);
}
