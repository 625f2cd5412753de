#include "battle/view/enemy_hp_bar.h"

#include <algorithm>

REGISTER_COMPONENT(EnemyHpBar);

void EnemyHpBar::SetHealth(std::int64_t current, std::int64_t maximum) {
  const float share = maximum > 0 ? std::clamp(float(current) / float(maximum), 0.0f, 1.0f) : 0;
  fill->size = Vec2f{width_ * share, fill->size.value_or(fill->sprite.Size()).y};
  fill->GetObject().SetLocalPosition({(share - 1) * width_ / 2, 0});
}
