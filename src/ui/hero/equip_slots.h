#pragma once
#include <functional>
#include <map>
#include <string>

#include "battle/avatar_data.h"
#include "player/item.h"
#include "player/rules/equipment.h"
#include "ui/framework/view.h"

// A slot of the hero: the piece that is worn there, or what belongs there.
class EquipSlot final : public UiPart {
 public:
  Picture frame{*this, "frame"};
  Picture icon{*this, "icon"};
  Picture chosen{*this, "chosen", "Ui|cellChosen"};
  Picture better{*this, "better", "Ui|better"};  // the bag has something better
  Text level{*this, "level"};

  void Show(EquipPos position, const Item* worn, std::uint32_t wornLevel);
  void Flash(float delay = 0);                             // something new has come into it
  Routine ShowSuit(std::string_view effect, float delay);  // one at a time

 private:
  Weak<Object> suitEffect_;
};

// The eight slots, four at either side of the figure.
class EquipSlots final : public Component {
 public:
  std::function<void(EquipPos)> onClick;

  void Show(const AvatarData& hero, bool marksBetter);
  void Choose(EquipPos position);  // Unknown: none
  EquipSlot& At(EquipPos position) const { return *slots_.at(position); }

  void OnCreate() override;

 private:
  std::map<EquipPos, Weak<EquipSlot>> slots_;
};

// What a touch on a slot is about: the piece there, for an empty one the first in the bag that belongs there. If there
// is none, a tip says where it would come from.
Item* TouchedPiece(const AvatarData& hero, EquipPos position);

std::string PictureOfWeapon(const ItemData& weapon);  // as large as the hero holds it
