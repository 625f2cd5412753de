#include "ui/parts/page_stage.h"

#include <algorithm>
#include <cmath>

#include "engine/app.h"
#include "engine/ui/kit.h"

namespace {
constexpr float kUsual = 1080, kTurning = 14, kBreath = 0.012f, kPace = 2.2f, kLight = 0.22f;
constexpr float kDecorated = 1150;  // narrower stages have no room for more than the figure
constexpr Color kWarm = Color::Hex(0xffe2a0);

ImageWidget& AddPicture(Object& parent, std::string_view name, std::string_view sprite, Vec2f place, Vec2f size) {
  return *Kit::AddDrawing(parent, name, sprite, Area::At({0.5f, 0.5f}, place, size)).Get<ImageWidget>();
}

// Grows, fades and is gone.
void Burst(ImageWidget& image, float from, float to, float seconds, float delay = 0) {
  Object& object = image.GetObject();
  Tweens& tweens = object.GetApp().tweens;
  object.scale = {from, from, 1};
  tweens.Play(ScaleTo(object, {to, to, 1}, seconds).SetEase(Ease::OutCubic).SetDelay(delay));
  tweens.Play(FadeTo(image, 0, seconds).SetDelay(delay).OnDone([&object] { object.Destroy(); }));
}
}  // namespace

void RoomFloor::Carry(int stages) {
  stages_ += stages;
  GetObject().SetActive(stages_ > 0);
}

void PageStage::StandOnFloor(int stages) {
  for (Weak<Object> place = GetObject().Parent(); place; place = place->Parent()) {
    if (const Weak<Object> floor = place->Find("Room/Floor")) return floor->Get<RoomFloor>()->Carry(stages);
  }
}

void PageStage::OnCreate() {
  Object& group = GetObject().NewChild("Back");
  group_ = &group;
  group.area.anchorMin = group.area.anchorMax = {0.5f, kFloor};
  decor_ = &group.NewChild("Decor");
  for (const float side : {-1.f, 1.f}) {
    AddPicture(*decor_, "Glow", "Ui|glow", {side * 494, 520}, {520, 520}).color = kWarm.WithAlpha(0.2f);
    AddPicture(*decor_, "Banner", "Page|banner", {side * 494, 250}, {152, 342});
    AddPicture(*decor_, "Lamp", "Page|lamp", {side * 494, 510}, {84, 140});
  }
  AddPicture(group, "Window", "Page|window", {0, 308}, {556, 640});
  light_ = &AddPicture(group, "Light", "Ui|glow", {0, 210}, {760, 760});
  light_->color = kWarm.WithAlpha(kLight);
  rays_ = &AddPicture(group, "Rays", "Page|rays", {0, 210}, {900, 900});
  rays_->color.a = 0;
  AddPicture(group, "Podium", "Page|podium", {0, -8}, {560, 180});
  effects_ = &group.NewChild("Effects");
  figure_ = &group.NewChild("Figure");
  figure_->area = {{0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0}, {}, {}};
}

void PageStage::SetFigure(std::string_view sprite, Vec2f size) {
  if (!picture_) picture_ = &AddPicture(*figure_, "Picture", sprite, {}, size);
  picture_->sprite = GetApp().assets.LoadSprite(sprite);
  picture_->keepShape = true;
  picture_->GetObject().area = Area::At({0.5f, 0}, {}, size);
}

void PageStage::OnFrame() {
  const float time = static_cast<float>(GetApp().clock.time), height = GetObject().Size().y;
  const float size = std::clamp(height / kUsual, 0.6f, 1.2f);  // so that its window is never cut off
  group_->scale = {size, size, 1};
  decor_->SetActive(!hasWideSlots && GetObject().Size().x > kDecorated * size);
  const float flicker = 1 + 0.04f * std::sin(time * 9) + 0.03f * std::sin(time * 23);
  for (Object* part : decor_->Children()) {
    if (part->name == "Glow") part->scale = {flicker, flicker, 1};
  }
  rays_->GetObject().angles.z = time * kTurning;
  const float breath = std::sin(time * kPace) * kBreath;
  light_->color.a = kLight + breath * 3;
  if (const Weak<Object> body = figure_->Child(0)) body->scale = {1 - breath / 2, 1 + breath, 1};
}

void PageStage::Hop() {
  Tweens& tweens = GetApp().tweens;
  tweens.KillAllOf(*figure_);
  figure_->scale = {1.1f, 0.88f, 1};
  tweens.Play(ScaleTo(*figure_, {1, 1, 1}, 0.35f).SetEase(Ease::OutQuint));
  figure_->area.position = {};
  tweens.Play(JumpTo(*figure_, figure_->LocalPosition(), 34, 1, 0.35f));
  ImageWidget& ring = AddPicture(*effects_, "Ring", "Page|ring", {0, 200}, {440, 440});
  ring.color = kWarm;
  Burst(ring, 0.6f, 1.5f, 0.5f);
}

void PageStage::Celebrate(std::string_view word) {
  Tweens& tweens = GetApp().tweens;
  Hop();
  tweens.Play(Tween().Append(FadeTo(*rays_, 1, 0.15f)).Wait(0.9f).Append(FadeTo(*rays_, 0, 0.6f)));
  ImageWidget& beam = AddPicture(*effects_, "Beam", "Page|beam", {0, 10}, {430, 900});
  beam.GetObject().area.pivot = {0.5f, 0};
  beam.GetObject().scale = {0.2f, 1, 1};
  tweens.Play(ScaleTo(beam.GetObject(), {1, 1, 1}, 0.25f).SetEase(Ease::OutQuint));
  tweens.Play(FadeTo(beam, 0, 0.9f).SetDelay(0.5f).OnDone([&beam] { beam.GetObject().Destroy(); }));
  for (int i = 0; i < 3; ++i) {
    ImageWidget& ring = AddPicture(*effects_, "Ring", "Page|ring", {0, 0}, {520, 150});
    ring.color = Kit::kAccent;
    Burst(ring, 0.4f, 1.7f, 0.7f, 0.14f * static_cast<float>(i));
  }
  constexpr int kSparks = 14;
  for (int i = 0; i < kSparks; ++i) {
    const float angle = 6.2832f * static_cast<float>(i) / kSparks, reach = i % 2 ? 330.f : 250.f;
    ImageWidget& spark = AddPicture(*group_, "Spark", "Ui|star", {0, 210}, i % 2 ? Vec2f{60, 60} : Vec2f{38, 38});
    const Vec3f end{std::cos(angle) * reach, 210 + std::sin(angle) * reach, 0};
    tweens.Play(MoveTo(spark.GetObject(), end, 0.9f).SetEase(Ease::OutCubic));
    tweens.Play(TurnTo(spark.GetObject(), 200, 0.9f));
    tweens.Play(FadeTo(spark, 0, 0.5f).SetDelay(0.45f).OnDone([&spark] { spark.GetObject().Destroy(); }));
  }
  Object& sign = Kit::AddText(*group_, "Word", word, 84, Kit::kAccent);
  sign.area.size = {540, 130};    // as wide as the window
  sign.area.position = {0, 476};  // below the tip of the Power
  TextWidget& text = *sign.Get<TextWidget>();
  text.style.bold = true;
  text.style.outline = 9;
  text.style.wrap = false;
  text.style.outlineColor = Color::Hex(0x2b2140);
  sign.scale = {2.2f, 2.2f, 1};
  tweens.Play(ScaleTo(sign, {1, 1, 1}, 0.25f).SetEase(Ease::OutQuint));
  tweens.Play(FadeTo(text, 0, 0.4f).SetDelay(1.4f).OnDone([&sign] { sign.Destroy(); }));
}

REGISTER_COMPONENT(RoomFloor);
REGISTER_COMPONENT(PageStage);
