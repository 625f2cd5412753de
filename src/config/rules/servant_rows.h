#pragma once
#include <algorithm>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/heroicsoulstar.h"
#include "config/tables/item.h"
#include "config/tables/itemtransbasic.h"
#include "config/tables/soulhostelslevel.h"

// What client and server look up alike about servants. Null: there is no such row.
namespace ServantRows {

template <class Row, class Test>
const Row* First(Test test) {
  const auto& rows = GetConfigDic<Row>();
  const auto found = std::find_if(rows.begin(), rows.end(), test);
  return found == rows.end() ? nullptr : &*found;
}

// Its price leads to the next star.
inline const HeroicsoulstarData* Star(const HeroicsoulData& servant, int starLevel) {
  return First<HeroicsoulstarData>(
      [&](const auto& row) { return row.groupId == servant.starGroupId && row.starLevel == starLevel; });
}

// What it needs leads to the next level.
inline const SoulhostelslevelData* HostelLevel(int hostel, int level) {
  return First<SoulhostelslevelData>(
      [&](const auto& row) { return row.id > 0 && row.groupId == hostel && row.level == level; });
}

// What an item of a servant at its top star turns into, for each of them.
inline ItemCount Surplus(int item) {
  const auto of = GetConfigDic<ItemData>().Find(item);
  const auto* row = !of ? nullptr : First<ItemtransbasicData>([&](const auto& each) {
    return each.type == of->type && each.subType == of->subType && each.quality == of->quality;
  });
  return row ? SingleItem(row->transItem) : ItemCount();
}

// The level of the guardian that opens a slot of the shield, from 1.
inline int ShieldSlotLevel(int weaponPos, int slot) {
  const HeroicSoulArg limits = weaponPos == 1 ? HeroicSoulArg::kWeapon1SoulLimit : HeroicSoulArg::kWeapon2SoulLimit;
  return PairList(Arg(limits))[slot - 1][1];
}

}  // namespace ServantRows
