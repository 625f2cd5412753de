#pragma once
#include <cstdint>

#include "engine/visual.h"

// The health of a body as a bar above it, with its shield below. What was lost trails behind for a moment. Its picture
// comes from the template "Common/Battle/Common/EnemyHpBar".
class HpBar final : public Component {
 public:
  static constexpr const char* kTemplate = "Common/Battle/Common/EnemyHpBar";

  Weak<SpriteRenderer> fill, trail, shield;  // as wide as the whole health
  Weak<SpriteRenderer> icon;

  void Reset(bool isFriend);  // for its next owner
  void SetHealth(std::int64_t current, std::int64_t maximum);
  void SetShield(std::int64_t current, std::int64_t maximum);
  void ShowShield(bool isShown, int element = 0);
  void ShowModule(int module);  // of a monster: what it is good at; 0: nothing special

  void OnCreate() override;
  void OnFrame() override;
  void Describe(Fields& fields) override { fields("fill", fill)("trail", trail)("shield", shield)("icon", icon); }

 private:
  void Fill(SpriteRenderer& bar, float share) const;

  float width_ = 0;
  float share_ = 1, trailed_ = 1, waited_ = 0;
};
