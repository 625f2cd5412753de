#pragma once
#include "config/texts/parts.h"
#include "ui/framework/lists.h"
#include "ui/framework/view.h"

struct WeaponpartsData;
struct WeaponPartsData;

WeaponPartsData* FindWeaponPart(int part);  // the player's own; null: not owned
void TakeOff(WeaponPartsData& part);        // in the player's state
std::string_view NameOfPartSlot(int slot);  // from 1

// A part of a weapon: in its slot, in the bag, or above its details.
class PartCell final : public UiPart {
 public:
  static constexpr Vec2f kSize{244, 184};  // with the slot that it fits; slots themselves are lower

  Picture card{*this, "card", "Ui|card"};
  Picture frame{*this, "frame"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Node stars{*this, "stars"};
  Text slot{*this, "slot"};
  Text ready{*this, "ready", Lang::Parts::Ready};  // the player can pay for it
  Picture mark{*this, "mark", "Ui|dot"};

  void Show(const WeaponPartsData& part);
  void ShowReady(const WeaponpartsData& row);  // one that the player doesn't own yet
  void ShowEmpty(int place, bool isMarked);

 private:
  void ShowRow(const WeaponpartsData& row, int stars);
};
