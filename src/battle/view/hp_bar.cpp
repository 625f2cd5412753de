#include "battle/view/hp_bar.h"

#include <algorithm>
#include <cmath>

#include "config/arguments.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"

REGISTER_COMPONENT(HpBar);

namespace {
constexpr float kShown = 2.5f, kFade = 0.4f;  // seconds after the last hit
}

void HpBar::Describe(Fields& fields) {
  fields("fill", fill)("trail", trail)("shield", shield)("element", element)("mana", mana)("magazine", magazine)(
      "broken", broken)("icon", icon)("stays", stays);
}

Color HpBar::ElementColor(int element) {
  constexpr Color kElements[] = {Color::Hex(0xff8a4a), Color::Hex(0x6fc8ff), Color::Hex(0x7ff0c0),
                                 Color::Hex(0xd9a066), Color::Hex(0xfff0a0), Color::Hex(0xb07bf7)};
  return element >= 1 && element <= int(std::size(kElements)) ? kElements[element - 1] : Color();
}

void HpBar::OnCreate() { width_ = fill->size.value_or(fill->sprite.Size()).x; }

void HpBar::Reset() {
  share_ = trailed_ = 1;
  sinceHit_ = 0;
  Fill(fill, 1);
  Fill(element, 0);
  if (shield) shield->GetObject().SetActive(false);
  if (broken) broken->color.a = 0;
}

void HpBar::Show(const ValueChanged& change) {
  using enum ValueChanged::Value;
  const float share = change.maximum > 0 ? std::clamp(float(change.current) / float(change.maximum), 0.0f, 1.0f) : 0;
  if (change.value == kHp) SetHealth(share);
  if (change.value == kShield) Fill(shield, share);
  if (change.value == kMana) Fill(mana, share);
  if (change.value == kMagazine) Fill(magazine, share);
  if (change.value == kElement && element) {
    element->color = ElementColor(change.id);
    Fill(element, share);
  } else {
    sinceHit_ = 0;
  }
}

void HpBar::SetHealth(float share) {
  share_ = share;
  trailed_ = std::max(trailed_, share_);
  Fill(fill, share_);
}

void HpBar::ShowShield(bool isShown, int element) {
  constexpr int kYellow = 3;
  if (!shield) return;
  if (!isShown && shield->GetObject().ActiveSelf()) Flash(shield->color, 2.2f);
  shield->GetObject().SetActive(isShown);
  shield->color = Color::Hex(element == kYellow ? 0xffd84a : 0x6fc8ff);
}

void HpBar::Flash(const Color& color, float size) {
  constexpr float kSeconds = 0.35f;
  if (!broken) return;
  Object& light = broken->GetObject();
  Tweens& tweens = GetApp().tweens;
  tweens.KillAllOf(light);
  tweens.KillAllOf(*broken);
  broken->color = color;
  light.scale = {1, 1, 1};
  tweens.Play(ScaleTo(light, {size, size, 1}, kSeconds));
  tweens.Play(FadeTo(*broken, 0, kSeconds));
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
  constexpr float kWait = 0.25f, kPerSecond = 1.2f, kBeat = 0.5f;
  const Clock& clock = GetApp().clock;
  sinceHit_ += clock.delta;
  if (sinceHit_ > kWait) trailed_ = std::max(share_, trailed_ - kPerSecond * clock.delta);
  Fill(trail, trailed_);
  const bool isLow = share_ * 1000 <= float(Int(Arg(BattleArg::kLowHpPrompt)));
  fill->color.a = isLow ? 0.7f + 0.3f * float(std::cos(clock.time / kBeat * 2 * M_PI)) : 1;
  GetObject().GetOrAdd<CanvasGroup>().alpha = stays ? 1 : std::clamp((kShown + kFade - sinceHit_) / kFade, 0.0f, 1.0f);
}

void HpBar::Fill(const Weak<SpriteRenderer>& bar, float share) const {
  if (!bar) return;
  bar->size = Vec2f{width_ * share, bar->size.value_or(bar->sprite.Size()).y};
  bar->GetObject().SetLocalPosition({(share - 1) * width_ / 2, bar->GetObject().LocalPosition().y});
}
