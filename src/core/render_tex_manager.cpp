#include "core/render_tex_manager.h"

TextureId RenderTexManager::GetRT(RTType type) const {
  const auto found = textures_.find(type);
  return found == textures_.end() ? TextureId() : found->second.Id();
}

void RenderTexManager::SetupRT(RTType type, SceneCamera& camera) {
  Texture& texture = textures_[type];
  const Vec2f size = renderer_.ScreenSize();
  if (renderer_.TextureSize(texture.Id()) != size) texture = renderer_.NewRenderTexture(int(size.x), int(size.y));
  camera.target = texture.Id();
}
