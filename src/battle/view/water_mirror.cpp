#include "battle/view/water_mirror.h"

#include "battle/view/battle_bodies.h"
#include "core/render_tex_manager.h"
#include "engine/object.h"

namespace {
constexpr std::uint32_t kMirrored = 1u << int(Layer::WaterReflect);
}

void WaterMirror::Watch(const Object& rooms, SceneCamera& camera) {
  waters_.clear();
  for (const Object* room : rooms.Children()) {
    for (const Object* part : room->Children()) {
      if (part->name == "water") waters_.push_back(part->Get<SpriteField>());
    }
  }
  if (mirror_) mirror_->GetObject().SetActive(!waters_.empty());
  if (waters_.empty() || !RenderTexManager::Exists()) return;
  if (!mirror_) {
    mirror_ = &scene_.root->NewChild("Mirror").Add<SceneCamera>();
    mirror_->layers = kMirrored;
    mirror_->background = Color{0, 0, 0, 0};
    camera.layers &= ~kMirrored;
  }
  for (const Weak<SpriteField>& water : waters_) water->OwnMaterial().SetShader(Shader::Water);
}

void WaterMirror::Follow(const BattleBodies& bodies, const SceneCamera& camera) {
  if (!mirror_ || !mirror_->Running()) return;
  RenderTexManager::Instance().SetupRT(RTType::WaterReflect, *mirror_);
  const TextureId picture = RenderTexManager::Instance().GetRT(RTType::WaterReflect);
  for (const Weak<SpriteField>& water : waters_) {
    if (!water || water->OwnMaterial().GetTexture("MainTex") == picture) continue;
    water->OwnMaterial().SetTexture("MainTex", picture);
  }
  mirror_->size = camera.size;
  mirror_->GetObject().SetPosition(camera.GetObject().Position());
  std::size_t count = 0;
  for (const auto& [id, body] : bodies.All()) {
    const Weak<SpriteRenderer> picture = body.skin.picture();
    if (!picture || !picture->Running() || body.flight) continue;
    const Placement place = picture->GetObject().WorldPlacement();
    SpriteRenderer& image = ImageAt(count++);
    image.sprite = picture->sprite;
    image.size = picture->size;
    image.color = picture->color;
    image.flipX = picture->flipX != (place.right.x < 0);
    image.flipY = true;
    const float feet = body.object->Position().y;
    image.GetObject().SetPosition(Vec2f{place.origin.x, 2 * feet - place.origin.y});
  }
  for (std::size_t i = 0; i < images_.size(); ++i) images_[i]->GetObject().SetActive(i < count);
}

SpriteRenderer& WaterMirror::ImageAt(std::size_t place) {
  if (place < images_.size()) return *images_[place];
  Object& object = mirror_->GetObject().Parent()->NewChild("Image");
  object.layer = Layer::WaterReflect;
  return *images_.emplace_back(&object.Add<SpriteRenderer>());
}
