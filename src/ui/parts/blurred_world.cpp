#include "core/render_tex_manager.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "engine/visual.h"

// The world out of focus and in its own colour, so that one reads what lies in front. The scene's camera draws into a
// texture for as long: the world is drawn once, as always, and goes on behind a team's panels. Behind this picture is
// nothing, so where it fades, the world only comes back into focus.
class BlurredWorld final : public Visual {
 public:
  void OnEnable() override {
    camera_ = GetApp().scenes.FindComponent<SceneCamera>();
    OwnMaterial().SetShader(Shader::Blur);
    OnFrame();
  }
  void OnFrame() override {  // the window may have another size now
    if (camera_ && RenderTexManager::Exists()) RenderTexManager::Instance().SetupRT(RTType::ImageFuzzy, *camera_);
  }
  void OnDisable() override {
    if (camera_) camera_->target = {};
  }

  void Draw(const Placement& place, float alpha) override {
    constexpr float kReach = 9;
    if (!camera_ || !camera_->target) return;
    Renderer& renderer = GetApp().renderer;
    OwnMaterial().Set("_Size", kReach * alpha);
    renderer.Draw(renderer.Whole(camera_->target), place, GetObject().Rectangle(),
                  {.color = Mix(Color{}, color, alpha), .material = material.get()});
  }

 private:
  Weak<SceneCamera> camera_;
};
REGISTER_COMPONENT(BlurredWorld);
