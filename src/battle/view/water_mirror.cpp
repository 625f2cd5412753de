#include "battle/view/water_mirror.h"

#include "battle/view/battle_bodies.h"
#include "core/render_tex_manager.h"
#include "engine/object.h"

namespace {
constexpr std::uint32_t kMirrored = 1u << int(Layer::WaterReflect);
}

void WaterMirror::Watch(const Object& rooms, SceneCamera& camera) {
  std::vector<SpriteField*> waters;
  for (const Object* room : rooms.Children()) {
    for (const Object* part : room->Children()) {
      if (part->name == "water") waters.push_back(part->Get<SpriteField>().get());
    }
  }
  if (mirror_) mirror_->GetObject().SetActive(!waters.empty());
  if (waters.empty() || !RenderTexManager::Exists()) return;
  if (!mirror_) {
    mirror_ = &scene_.root->NewChild("Mirror").Add<SceneCamera>();
    mirror_->layers = kMirrored;
    mirror_->background = Color{0, 0, 0, 0};
    camera.layers &= ~kMirrored;
    RenderTexManager::Instance().SetupRT(RTType::WaterReflect, *mirror_);
  }
  for (SpriteField* water : waters) {
    Material& look = water->OwnMaterial();
    look.SetShader(Shader::Water);
    look.SetTexture("MainTex", RenderTexManager::Instance().GetRT(RTType::WaterReflect));
  }
}

void WaterMirror::Follow(const BattleBodies& bodies, const SceneCamera& camera) {
  if (!mirror_ || !mirror_->Running()) return;
  mirror_->size = camera.size;
  mirror_->GetObject().SetPosition(camera.GetObject().Position());
  std::size_t count = 0;
  for (const auto& [id, body] : bodies.All()) {
    const Weak<SpriteRenderer> picture = body.skin.picture();
    if (!picture || !picture->Running() || body.isPointed) continue;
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
