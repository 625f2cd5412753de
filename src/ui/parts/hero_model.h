#pragma once
#include <map>
#include <span>
#include <string>

#include "battle/avatar_data.h"
#include "engine/component.h"

struct BattleServantData;

// A hero as large as a hand, with what he wears. Each piece is a layer: the sprite of the sheet "HeroModel" that is
// named like the piece's icon, or of "HeroModelDress" for dresses. Pieces that have none, such as rings, aren't seen,
// nor is gear under a coat. The hero can be that of another player.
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

  std::map<std::string, std::string, std::less<>> effects_;  // the asset of each
};
