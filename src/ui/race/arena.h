#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "player/models/race_season.h"
#include "ui/framework/lists.h"
#include "ui/framework/view.h"

struct BattlearenamapfixData;
struct BattlearenastageData;
struct MapbuffData;

// What the screens of the arena share: stages that players defend, and what makes them harder.

// A stage: the picture of its map in the frame of its tier, and its name.
class ArenaStage final : public UiPart {
 public:
  Picture frame{*this, "frame"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};

  void Show(int stage);  // row of battleArenaStage; none leaves it empty

  static std::string NameOf(int stage);
  static std::string InfoOf(int stage);
};

// A modifier of a stage, and what it does. A touch tells more, or chooses it.
class ArenaBuffCell final : public UiPart {
 public:
  static constexpr Vec2f kSize{334, 140};

  Picture card{*this, "card", "Ui|card"};
  Picture chosen{*this, "chosen", "Ui|glassChosen"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text info{*this, "info"};
  Picture lock{*this, "lock", "Ui|lock"};

  std::function<void()> onClick;  // none: the tip

  void Show(int buff);                       // row of battleArenaMapFix
  void ShowChoice(int buff, bool isChosen);  // also whether the player may have it yet
  void OnCreate() override;

 private:
  int buff_ = 0;
};

class ArenaBuffs : public GridList<ArenaBuffCell> {
 public:
  ArenaBuffs(Widgets& owner, std::string_view name);
  void Renew(std::vector<std::int32_t> buffs);

 private:
  std::vector<std::int32_t> buffs_;
};

namespace ArenaRules {
const MapbuffData* BuffOf(int mapFix);
std::string BonusOf(const std::vector<std::int32_t>& mapFixes);  // what they add to the score, together
int GuardianLevel();

// Fights on a stage with its modifiers, to attack somebody or to test the own defence. `progress` sets how strong the
// monsters are: chapter times 1000 and stage of whoever defends.
void Fight(const DefendedStage& stage, int progress, bool isDefence);
}  // namespace ArenaRules
