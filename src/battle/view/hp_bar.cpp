#include "battle/view/hp_bar.h"

#include <algorithm>

#include "engine/app.h"

REGISTER_COMPONENT(HpBar);

namespace {
float ShareOf(std::int64_t current, std::int64_t maximum) {
  return maximum > 0 ? std::clamp(float(current) / float(maximum), 0.0f, 1.0f) : 0;
}
}  // namespace

void HpBar::OnCreate() { width_ = fill->size.value_or(fill->sprite.Size()).x; }

void HpBar::Reset(bool isFriend) {
  fill->color = Color::Hex(isFriend ? 0x5fd068 : 0xe5484d);
  share_ = trailed_ = 1;
  ShowShield(false);
}

void HpBar::SetHealth(std::int64_t current, std::int64_t maximum) {
  share_ = ShareOf(current, maximum);
  trailed_ = std::max(trailed_, share_);
  waited_ = 0;
  Fill(*fill, share_);
}

void HpBar::SetShield(std::int64_t current, std::int64_t maximum) {
  if (shield) Fill(*shield, ShareOf(current, maximum));
}

void HpBar::ShowShield(bool isShown, int element) {
  constexpr int kYellow = 3;
  if (!shield) return;
  shield->GetObject().SetActive(isShown);
  shield->color = Color::Hex(element == kYellow ? 0xffd84a : 0x6fc8ff);
}

void HpBar::ShowModule(int module) {
  constexpr const char* kModules[] = {"Fire", "Ice", "Light", "Attack", "Defence", "Health", "FloatingGun", "Tower"};
  const bool isKnown = module >= 1 && module <= int(std::size(kModules));
  if (!icon) return;
  icon->GetObject().SetActive(isKnown);
  if (isKnown)
    icon->sprite = GetApp().assets.LoadSprite(std::string("MonsterModuleIcon|Module_") + kModules[module - 1]);
}

void HpBar::OnFrame() {
  constexpr float kWait = 0.25f, kPerSecond = 1.2f;
  if (!trail) return;
  waited_ += GetApp().clock.delta;
  if (waited_ > kWait) trailed_ = std::max(share_, trailed_ - kPerSecond * GetApp().clock.delta);
  Fill(*trail, trailed_);
}

void HpBar::Fill(SpriteRenderer& bar, float share) const {
  bar.size = Vec2f{width_ * share, bar.size.value_or(bar.sprite.Size()).y};
  bar.GetObject().SetLocalPosition({(share - 1) * width_ / 2, bar.GetObject().LocalPosition().y});
}
