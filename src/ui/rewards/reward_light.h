#pragma once
#include "engine/component.h"
#include "engine/geometry.h"

// The light behind something won: a glow with slow rays around it. It stands in the middle of its object, and whatever
// is added later lies upon it.
class RewardLight final : public Component {
 public:
  static RewardLight& Add(Object& parent, float size, const Color& color);

  void SetColor(const Color& color);
  void Flare();  // brighter for a moment

  void OnFrame() override;

 private:
  Weak<Object> rays_, glow_;
};

// Comes in a little too large, after the delay, and settles.
void PopIn(Object& object, float delay = 0);
