#pragma once
#include <map>

#include "base/singleton.h"
#include "config/enums/rttype.h"
#include "engine/camera.h"
#include "engine/draw/renderer.h"

// Pictures of the size of the screen that one camera draws and others show: what water reflects, the small map. They
// last until the next change of scene.
class RenderTexManager : public OwnedSingleton<RenderTexManager> {
 public:
  explicit RenderTexManager(Renderer& renderer) : renderer_(renderer) {}

  TextureId GetRT(RTType type) const;              // none before a camera was set up for it
  void SetupRT(RTType type, SceneCamera& camera);  // in each frame: the picture follows the size of the window
  void ReleaseRT() { textures_.clear(); }

 private:
  Renderer& renderer_;
  std::map<RTType, Texture> textures_;
};
