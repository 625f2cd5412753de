#pragma once
#include <span>

#include "battle/data/build/avatar_data.h"
#include "engine/component.h"

struct BattleServantData;

// A hero as large as a hand, in the clothes that he wears in the hall and in battles, too: those of his skin and his
// dresses over them. Of his gear only the weapon in his hand is seen. Each piece is a layer: a sprite of the sheet
// "HeroModel", "HeroModelDress" or "HeroModelWeapon". The hero can be that of another player.
//
//   model.Show(*player.selectAvatar());
//   model.ShowSeries(battlePlayer.servantDatas);       // what surrounds him when his servants are of a kind
class HeroModel final : public Component {
 public:
  static constexpr Vec2f kSize{400, 560};

  bool showsRunEffect = true;

  void Show(const AvatarData& hero);  // a piece that is new pops into its place
  void ShowSeries(std::span<const BattleServantData> servants);

  void OnFrame() override;  // eyes blink

 private:
  void SetLayer(std::string_view name, const std::string& sprite);
  void SetEffect(std::string_view name, std::string_view asset, bool isBehind);
};
