#pragma once
#include "battle/events.h"
#include "engine/visual.h"

// How a body is doing, as bars above it: its health, of which the loss trails behind for a moment, its shield, and how
// near hits of another element have brought it to a reaction; of a team mate also mana and magazine. Those of monsters
// go when nothing has hit them for a while. Pictures come from the templates; only the health has to be there.
class HpBar final : public Component {
 public:
  static constexpr const char* kOfMonsters = "Common/Battle/Common/EnemyHpBar";
  static constexpr const char* kOfMates = "Common/Battle/Common/HpBar";

  Weak<SpriteRenderer> fill, trail, shield, element, mana, magazine;  // as wide as the whole
  Weak<SpriteRenderer> broken, icon;
  bool stays = false;

  static Color ElementColor(int element);

  void Reset();  // for its next owner
  void Show(const ValueChanged& change);
  void ShowShield(bool isShown, int element = 0);
  void Flash(const Color& color, float size);  // the shield breaks, or begins to fill
  void ShowModule(int module);                 // of a monster: what it is good at; 0: nothing special

  void OnCreate() override;
  void OnFrame() override;
  void Describe(Fields& fields) override;

 private:
  void SetHealth(float share);
  void Fill(const Weak<SpriteRenderer>& bar, float share) const;

  float width_ = 0;
  float share_ = 1, trailed_ = 1;
  float sinceHit_ = 0;  // seconds
};
