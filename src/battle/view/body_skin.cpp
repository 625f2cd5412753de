#include "battle/view/body_skin.h"

#include "config/cells.h"
#include "engine/app.h"

namespace {
Color ByteColor(std::string_view cell) {
  const auto [r, g, b, a] = CellFields<int, 4>(cell);
  return {float(r) / 255, float(g) / 255, float(b) / 255, float(a) / 255};
}
}  // namespace

void BodySkin::Wear(Object& model) {
  const Weak<Object> child = model.Find("Body");
  const std::shared_ptr<const Material> before = picture_ ? picture_->material : nullptr;
  picture_ = child ? child->Get<SpriteRenderer>() : Weak<SpriteRenderer>();
  if (!picture_) return;
  picture_->GetApp().tweens.KillAllOf(*picture_);
  picture_->material = {};
  picture_->color.a = 1;
  if (!before || before->Get("_OpenOutline") == 0) return;
  for (const char* value : {"_OpenOutline", "_StartColor", "_EndColor", "_StartSize", "_EndSize", "_IntervalTime"}) {
    OwnMaterial()->Set(value, before->GetAll(value));
  }
}

// Bodies without any of these looks share no material, and are drawn together.
Material* BodySkin::OwnMaterial() const {
  if (!picture_) return nullptr;
  Material& own = picture_->OwnMaterial();
  if (own.GetShader() != Shader::Body) own.SetShader(Shader::Body);
  return &own;
}

void BodySkin::Set(std::string_view name, float value) const {
  if (picture_ && picture_->material) OwnMaterial()->Set(name, value);
}

void BodySkin::Flash(float seconds, float light) {
  Material* own = OwnMaterial();
  if (!own) return;
  own->Set("_AddColor", Color{light, light, light, 1});
  picture_->GetApp().tweens.Play(Tween().Wait(seconds).Call([skin = *this]() {
    if (Material* flashed = skin.picture_ && skin.picture_->material ? skin.OwnMaterial() : nullptr) {
      flashed->Set("_AddColor", Color{0, 0, 0, 0});
    }
  }));
}

void BodySkin::Blink(int times) {
  constexpr float kSeenThrough = 0.8f, kSeconds = kBlinkSeconds / 2;
  if (!picture_ || times < 1) return;
  picture_->GetApp().tweens.Play(
      Tween().Append(FadeTo(*picture_, kSeenThrough, kSeconds)).Append(FadeTo(*picture_, 1, kSeconds)).SetLoops(times));
}

void BodySkin::Dissolve(float delay, float seconds) {
  if (!OwnMaterial()) return;
  const auto get = [] { return 0.0f; };
  const auto set = [skin = *this](float share) { skin.Set("_DisolveValue", share); };
  picture_->GetApp().tweens.Play(Tween(*picture_, get, set, 1, seconds).SetDelay(delay));
}

void BodySkin::ShowOutline(const Outline& outline) {
  Material* own = OwnMaterial();
  if (!own) return;
  own->Set("_OpenOutline", 1);
  if (!outline.startColor.empty()) own->Set("_StartColor", ByteColor(outline.startColor));
  if (!outline.endColor.empty()) own->Set("_EndColor", ByteColor(outline.endColor));
  own->Set("_StartSize", outline.startSize);
  own->Set("_EndSize", outline.endSize);
  own->Set("_IntervalTime", outline.seconds);
}

void BodySkin::SetOwnOutline(const Outline& outline) {
  own_ = outline;
  HideOutline();
}

void BodySkin::HideOutline() {
  if (own_.endSize > 0) return ShowOutline(own_);
  Set("_OpenOutline", 0);
}

// All share one material, so that hundreds of them are drawn together.
void BodySkin::SetHostile(bool isHostile) const {
  static const std::shared_ptr<const Material> rim = [] {
    constexpr Color kRim = Color::Hex(0xffe3e6);
    auto material = std::make_shared<Material>(Shader::Body);
    material->Set("_OpenOutline", 1);
    for (const char* color : {"_StartColor", "_EndColor"}) material->Set(color, kRim);
    for (const char* size : {"_StartSize", "_EndSize"}) material->Set(size, 3);
    return material;
  }();
  if (picture_) picture_->material = isHostile ? rim : nullptr;
}

void BodySkin::ShowPulse(const Pulse& pulse) {
  Material* own = OwnMaterial();
  if (!own) return;
  own->Set("_OpenColorBlink", 1);
  if (!pulse.color.empty()) own->Set("_BlinkColor", ByteColor(pulse.color));
  own->Set("_BlinkInterval", pulse.seconds);
  own->Set("_BlinkMax", pulse.most);
  own->Set("_BlinkMin", pulse.least);
}
