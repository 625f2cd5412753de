#include "core/render_tex_manager.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "engine/ui/graphics.h"

// The picture beside it shows the world out of focus, so that one reads what lies in front. The scene's camera draws
// into a texture for as long: the world is drawn once, as always, and goes on behind a team's panels.
class BlurredWorld final : public Component {
 public:
  void OnEnable() override {
    constexpr float kReach = 9;
    camera_ = GetApp().scenes.FindComponent<SceneCamera>();
    Material& look = GetObject().Get<ImageWidget>()->OwnMaterial();
    look.SetShader(Shader::Blur);
    look.Set("_Size", kReach);
    OnFrame();
  }
  void OnFrame() override {
    if (!camera_ || !RenderTexManager::Exists()) return;
    RenderTexManager::Instance().SetupRT(RTType::ImageFuzzy, *camera_);
    GetObject().Get<ImageWidget>()->sprite = GetApp().renderer.Whole(camera_->target);
  }
  void OnDisable() override {
    if (camera_) camera_->target = {};
  }

 private:
  Weak<SceneCamera> camera_;
};
REGISTER_COMPONENT(BlurredWorld);
