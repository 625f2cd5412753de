#pragma once
#include <cstdint>

#include "engine/visual.h"

// The health of a monster, as a bar above it. Its picture comes from the template "Common/Battle/Common/EnemyHpBar".
class EnemyHpBar final : public Component {
 public:
  static constexpr const char* kTemplate = "Common/Battle/Common/EnemyHpBar";

  Weak<SpriteRenderer> fill;  // as wide as the whole health

  void SetHealth(std::int64_t current, std::int64_t maximum);

  void OnCreate() override { width_ = fill->size.value_or(fill->sprite.Size()).x; }
  void Describe(Fields& fields) override { fields("fill", fill); }

 private:
  float width_ = 0;
};
