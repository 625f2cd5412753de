/*
 * Looks up and changes the weapon parts of the player, and draws a part in one of three states:
 * owned, not owned yet, or an empty slot. Show and ShowReady both go through ShowRow and then
 * correct what differs, while ShowEmpty sets its own look. A cell can pass from one state to
 * another, so each path sets again what another may have hidden, moved or coloured.
 */
#include "ui/weapon/part_cell.h"

#include <algorithm>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/weaponparts.h"
#include "config/text_reference.h"
#include "config/texts/parts.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/user_info_manager.h"
#include "ui/framework/ui_config.h"

// The pointer leads into the player's list and may dangle once the list grows, so look the part up
// anew instead of keeping it.
WeaponPartsData* FindWeaponPart(int part) {
  std::vector<WeaponPartsData>& own = User().playerInfo.ownWeaponPartsList;
  const auto found = std::ranges::find(own, part, &WeaponPartsData::tplId);
  return found == own.end() ? nullptr : &*found;
}

// Counts on from Muzzle: slot 1 is Muzzle itself, slot 2 the text after it.
std::string_view NameOfPartSlot(int slot) { return Lang::Parts::Muzzle[slot - 1].Get(); }

void TakeOff(WeaponPartsData& part) {
  part.isWear = false;
  part.heroTplId = 0;
  part.equipPos = {};
  part.partsPos = 0;
}

void PartCell::Show(const WeaponPartsData& part) {
  ShowRow(*ConfigUtility::GetWeaponpartsData(part.tplId), static_cast<int>(part.starLevel));
  ready.Hide();
}

void PartCell::ShowReady(const WeaponpartsData& row) {
  ShowRow(row, 0);
  // Has to follow ShowRow, which shows the stars.
  stars.Hide();
  ready.Show();
}

void PartCell::ShowRow(const WeaponpartsData& row, int reached) {
  constexpr float kStar = 24;
  frame.Set(GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kWeaponParts, row.rarity)));
  icon.Show();
  icon.Set(GetApp().assets.LoadSprite(row.icon));
  name.Set(Utility::GetLangValueByLine(row.nameText));
  name->color = Kit::kBright;
  name.GetObject().area.position.y = -59;
  // Only a cell of the full height, 184, has room for the slot's name.
  slot.Show(GetObject().Size().y >= kSize.y);
  // A part that fits several slots is named after the first; the list must not be empty.
  slot.Set(NameOfPartSlot(IntList(row.positionType)[0]));
  mark.Hide();
  stars.Show();
  const int most = Int(Arg(HeroArg::kMaxPartStar));
  Object& line = stars.GetObject();
  // Stars are added only until there are enough, then used again. They stand at 0, 24, 48 and so
  // on.
  while (static_cast<int>(line.Children().size()) < most) {
    const auto place = static_cast<float>(line.Children().size());
    Kit::AddDrawing(line, "star", "star", Area::At({0, 0.5f}, {place * kStar, 0}, {kStar, kStar}));
  }
  for (int i = 0; i < most; ++i) {
    line.Children()[i]->Get<ImageWidget>()->sprite = GetApp().assets.LoadSprite(i < reached ? "Ui|star" : "Ui|starOff");
  }
}

void PartCell::ShowEmpty(int place, bool isMarked) {
  frame.Set(GetApp().assets.LoadSprite("Ui|plus"));
  icon.Hide();
  stars.Hide();
  ready.Hide();
  slot.Hide();
  name.Set(NameOfPartSlot(place));
  name->color = Kit::kQuiet;
  name.GetObject().area.position.y = -75;
  mark.Show(isMarked);
}
REGISTER_COMPONENT(PartCell);
