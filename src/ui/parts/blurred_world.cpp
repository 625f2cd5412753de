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
    if (!camera_ || !RenderTexManager::Exists()) return;
    RenderTexManager::Instance().SetupRT(RTType::ImageFuzzy, *camera_);
    ImageWidget& image = *GetObject().Get<ImageWidget>();
    image.sprite = GetApp().renderer.Whole(camera_->target);
    image.OwnMaterial().SetShader(Shader::Blur);
    image.OwnMaterial().Set("_Size", kReach);
  }
  void OnDisable() override {
    if (camera_) camera_->target = {};
  }

 private:
  Weak<SceneCamera> camera_;
};
REGISTER_COMPONENT(BlurredWorld);
