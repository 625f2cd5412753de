#pragma once
#include "battle/data/build/avatar_data.h"
#include "engine/component.h"

// A hero as large as a hand, with what he wears. Each piece is a layer: the sprite of the sheet "HeroModel" that is
// named like the piece's icon. Pieces that have none, such as rings, aren't seen.
class HeroModel final : public Component {
 public:
  static constexpr Vec2f kSize{400, 560};

  void Show(const AvatarData& hero);  // a piece that is new pops into its place

  void OnFrame() override;  // eyes blink

 private:
  void SetLayer(std::string_view name, const std::string& sprite);
};
