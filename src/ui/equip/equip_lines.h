#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "battle/avatar_data.h"
#include "engine/ui/kit.h"
#include "player/item.h"
#include "ui/framework/view.h"

struct SpellData;

// The lines in which screens tell what a piece of equipment has: what it does, its stars, affixes, set and skill books.
struct EquipInfo {
  std::string name, value{};
  Color color = Kit::kQuiet;
  std::function<void()> onClick{};  // tells more
  std::string_view icon{};
};

class EquipLine final : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text value{*this, "value"};
  Picture more{*this, "more", "Ui|info"};

  void Show(const EquipInfo& info);
};

// What a raised position would do for the piece that is worn there.
struct SlotGain {
  std::uint32_t level = 0;  // of the position; a piece may have a higher one of its own
  int quality = 0;          // more than now
};

class EquipLines : public RowList<EquipLine> {
 public:
  EquipLines(Widgets& owner, std::string_view name) : RowList(owner, name, 52) {}
  using RowList::Renew;
  void Renew(std::vector<EquipInfo> lines);

  // All of a piece, on that hero, where its slot makes it stronger. `expects`: of one that nobody has yet, the affixes
  // that it can get.
  void ShowPiece(Item& piece, const AvatarData& hero, bool expects, const std::optional<SlotGain>& gain = {});
};

// The piece's set, with all that the hero wears of it.
std::optional<AttrSuitData> SuitOf(const Item& piece, const AvatarData& hero);
EquipInfo TellSkill(const SpellData& spell);             // that an affix or a set gives
std::vector<EquipInfo> TellAllStars(const Item& piece);  // those that it has stand out
