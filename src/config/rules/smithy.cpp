#include "config/rules/smithy.h"

#include <algorithm>

#include "config/enums/itemtype.h"
#include "config/rules/costs.h"
#include "config/tables/equipaffixlevel.h"
#include "config/tables/equipapartlevel.h"
#include "config/tables/equipapartquality.h"
#include "config/tables/equipapartstar.h"
#include "config/tables/equipaparttype.h"
#include "config/tables/equipstarupsup.h"
#include "config/tables/equiptier.h"
#include "config/tables/resetequipaffixcost.h"

namespace {
// The yield of the first row that fits.
template <class Row, class Fits>
void AddYield(std::vector<ItemCount>& yield, int group, Fits fits) {
  for (const Row& row : GetConfigDic<Row>()) {
    if (row.groupId == group && fits(row)) return AddItems(yield, ItemList(row.apartItem));
  }
}
}  // namespace

const ForgeequipData* ForgeRow(int group, int smithyLevel) {
  for (const ForgeequipData& row : GetConfigDic<ForgeequipData>()) {
    if (row.groupId == group && row.roomLevel == smithyLevel) return &row;
  }
  return nullptr;
}

ItemCount SupportItem(const ForgeequipData& row, int rarity) {
  return rarity < 1 ? ItemCount() : ItemList(row.rarityItem)[rarity - 1];
}

int ForgedPiece(const ForgeequipData& row, int rarity) {
  const auto [plain, better] = CellFields<std::string_view, 2, '|'>(row.targetId);
  return rarity < 1 ? Int(plain) : IntList(better)[rarity - 1];
}

int BlueprintGroup(const ItemData& blueprint) { return IntList(blueprint.forgeDrawArg)[0]; }

bool IsBlueprint(const ItemData& item) {
  constexpr int kBlueprint = 3;
  return item.type == static_cast<int>(ItemType::Material) && item.subType == kBlueprint;
}

std::vector<ItemCount> YieldOf(const ItemData& piece, int level, int star) {
  const EquipapartlevelData* reached = nullptr;
  for (const EquipapartlevelData& row : GetConfigDic<EquipapartlevelData>()) {
    if (row.level > level) break;
    reached = &row;
  }
  std::vector<ItemCount> yield;
  if (!reached) return yield;
  AddItems(yield, ItemList(reached->basicItem));
  AddYield<EquipapartqualityData>(yield, reached->qualityItem,
                                  [&](const auto& row) { return row.quality == piece.quality; });
  AddYield<EquipapartstarData>(yield, reached->starItem, [&](const auto& row) {
    return row.star == star && row.quality == piece.quality && row.equipPosType == piece.equipPosType &&
           row.equipQualityTag == piece.equipQualityTag;
  });
  AddYield<EquipaparttypeData>(yield, reached->typeItem,
                               [&](const auto& row) { return row.type == piece.equipPosType; });
  return yield;
}

ItemCount StarMaterial(const ItemData& piece, int star) {
  const auto row = GetConfigDic<EquipstarupsupData>().Find(piece.id);
  ItemCount material;
  if (!row) return material;
  for (const std::string_view entry : CellList<std::string_view, '&'>(row->costItem)) {
    const auto [ofStar, price] = CellFields<std::string_view, 2, '|'>(entry);
    if (Int(ofStar) == star) material = SingleItem(price);
  }
  return material;
}

ItemCount TierPrice(int quality, int from, int to) {
  ItemCount price;
  for (const EquiptierData& row : GetConfigDic<EquiptierData>()) {
    if (row.id < from || row.id >= to) continue;
    const ItemCount step = SingleItem(quality >= 6 ? row.tierCost3 : quality == 5 ? row.tierCost2 : row.tierCost1);
    price = {step.item, price.count + step.count};
  }
  return price;
}

int AffixOf(int affixGroup, int tier) {
  const EquipaffixlevelData* nearest = nullptr;
  for (const EquipaffixlevelData& row : GetConfigDic<EquipaffixlevelData>()) {
    const bool fits = row.affixGroup == affixGroup && row.equipTier >= tier;
    if (fits && (!nearest || row.equipTier < nearest->equipTier)) nearest = &row;
  }
  return nearest ? nearest->spellId : 0;
}

std::string_view RefinePrice(const ItemData& piece, int times) {
  std::string_view price;
  for (const ResetequipaffixcostData& row : GetConfigDic<ResetequipaffixcostData>()) {
    if (row.equipPosType != piece.equipPosType || row.quality != piece.quality) continue;
    price = row.cost;
    if (row.times > times) break;
  }
  return price;
}

bool CanRefine(const ItemData& piece, int entry) { return IntList(piece.equipAffixIsRandom)[entry - 1] != 0; }

std::int64_t PiecesNeeded(const ItemData& item) {
  constexpr int kPieces = 1;
  const bool isInPieces = item.type == static_cast<int>(ItemType::Expendable) && item.subType == kPieces;
  return isInPieces ? IntList(item.forgeDrawArg)[0] : 0;
}

int WholeOf(const ItemData& pieces) { return IntList(pieces.forgeDrawArg)[1]; }
