#include "player/rules/equipment.h"

#include <algorithm>

#include "base/text.h"
#include "config/arguments.h"
#include "config/enums/guidelevelp.h"
#include "config/rules/costs.h"
#include "config/rules/smithy.h"
#include "config/tables/equipposgrade.h"
#include "config/tables/equipposlv.h"
#include "config/tables/guardianlevel.h"
#include "config/texts/heroinfo.h"
#include "player/rules/functions.h"
#include "player/rules/sort_orders.h"
#include "player/user_info_manager.h"

namespace {
template <class Fits, class Order>
std::vector<Item*> Pieces(Fits fits, Order order) {
  std::vector<Item*> pieces;
  for (const std::unique_ptr<Item>& item : User().items.items()) {
    if (item->itemType() == ItemType::Equip && fits(*item)) pieces.push_back(item.get());
  }
  std::ranges::stable_sort(pieces, order);
  return pieces;
}

// "slots|qualities", both with commas.
bool IsAmong(std::string_view slotsAndQualities, const Item& piece) {
  const auto [slots, qualities] = CellFields<IntList, 2, '|'>(slotsAndQualities);
  return slots.Contains(piece.tplConfig->equipPosType) && qualities.Contains(piece.tplConfig->quality);
}

bool HasAll(const std::vector<ItemCount>& price) {
  return std::ranges::all_of(price, [](const ItemCount& part) { return User().items.Has(part); });
}

AvatarData::EquipPosLevelData SlotOf(const AvatarData& hero, int position) {
  const auto slot = hero.equipPosLevels.find(position);
  return slot == hero.equipPosLevels.end() ? AvatarData::EquipPosLevelData() : slot->second;
}
}  // namespace

bool IsWornBy(const AvatarData& hero, const Item& piece) {
  return piece.dataId != 0 &&
         std::ranges::find(hero.equipDatas, piece.dataId, &EquipInfoData::equipServerId) != hero.equipDatas.end();
}

bool IsWorn(const Item& piece) {
  return std::ranges::any_of(User().playerInfo.ownHeroList,
                             [&](const AvatarData& hero) { return IsWornBy(hero, piece); });
}

const EquipInfoData* GearAt(const AvatarData& hero, EquipPos position) {
  const auto worn = std::ranges::find(hero.equipDatas, static_cast<std::uint32_t>(position), &EquipInfoData::curPos);
  return worn == hero.equipDatas.end() ? nullptr : &*worn;
}

Item* WornAt(const AvatarData& hero, EquipPos position) {
  const EquipInfoData* worn = GearAt(hero, position);
  return worn ? User().items.GetItemByDataId(worn->equipServerId) : nullptr;
}

EquipPos PositionOf(const Item& piece) { return static_cast<EquipPos>(piece.tplConfig->equipPosType); }

// A better mark counts only where the quality isn't worse.
bool IsBetter(const Item& piece, const AvatarData& hero) {
  const Item* worn = WornAt(hero, PositionOf(piece));
  if (!worn) return true;
  const ItemData &ours = *worn->tplConfig, &its = *piece.tplConfig;
  return ours.equipQualityTag == its.equipQualityTag
             ? ours.quality < its.quality
             : ours.equipQualityTag < its.equipQualityTag && ours.quality <= its.quality;
}

bool IsSlotClosed(const Item& piece) {
  return PositionOf(piece) == EquipPos::Weapon2 && !IsFunctionOpen(GuideLevelP::weapon2Equip);
}

bool IsSlotTooLow(const AvatarData& hero, const Item& piece) {
  return static_cast<int>(SlotOf(hero, piece.tplConfig->equipPosType).level) < piece.tplConfig->requireGroup;
}

std::string WhyNotWear(const AvatarData& hero, const Item& piece) {
  if (IsSlotClosed(piece)) return LockText(GuideLevelP::weapon2Equip);
  if (!IsSlotTooLow(hero, piece)) return {};
  return Format(Lang::HeroInfo::SlotLevelNeeded.Get(), SlotOf(hero, piece.tplConfig->equipPosType).level,
                piece.tplConfig->requireGroup);
}

// ----- Levels -----

std::uint32_t AverageGearLevel(const AvatarData& hero) {
  constexpr std::uint32_t kSlots = 8;
  std::uint32_t sum = 0;
  for (const EquipInfoData& piece : hero.equipDatas) sum += piece.equipLevel;
  return sum / kSlots;
}

SlotGrowth GrowthOfSlot(const AvatarData& hero, int position) {
  const AvatarData::EquipPosLevelData slot = SlotOf(hero, position);
  const int level = static_cast<int>(slot.level);
  const auto grade = GetConfigDic<EquipposgradeData>().Find(static_cast<int>(slot.grade));
  const auto guardian = GetConfigDic<GuardianlevelData>().Find(User().guardianData.guardianLevel);
  const int gradeLimit = std::min(grade ? grade->gradeLimit : 0, Int(Arg(GameArg::kEquipPosLvLimit)));
  const int guardianLimit = guardian ? guardian->equipPosLv : 0;

  SlotGrowth growth;
  using enum SlotGrowth::Limit;
  if (level >= gradeLimit) {
    growth.limit = Grade;
  } else if (level >= guardianLimit) {
    growth.limit = Guardian;
  }
  const auto& rows = GetConfigDic<EquipposlvData>();
  while (level + growth.levels < std::min(gradeLimit, guardianLimit) && rows.Find(level + growth.levels)) {
    const std::vector<ItemCount> price = PriceOfLevels(hero, position, growth.levels + 1);
    if (!HasAll(price)) break;
    growth.price = price;
    ++growth.levels;
  }
  if (growth.levels > 0) return growth;
  if (growth.limit == None) growth.limit = Items;
  growth.price = PriceOfLevels(hero, position, 1);
  return growth;
}

std::vector<ItemCount> PriceOfLevels(const AvatarData& hero, int position, int levels) {
  const int level = static_cast<int>(SlotOf(hero, position).level);
  std::vector<ItemCount> price;
  for (int i = level; i < level + levels; ++i) {
    const auto row = GetConfigDic<EquipposlvData>().Find(i);
    if (row) AddItems(price, SlotPrice(*row, static_cast<std::uint32_t>(position)));
  }
  return price;
}

// ----- The smithy's lists -----

std::vector<Item*> PiecesToBreakDown() {
  return Pieces([](const Item& piece) { return !piece.isLock && !IsWorn(piece); }, kEquipLevelOrder);
}

std::vector<Item*> PiecesToStar() {
  return Pieces([](const Item& piece) { return IsAmong(Arg(ItemArg::kStarUpLimit), piece) && !HasAllStars(piece); },
                kEquipStarOrder);
}

std::vector<Item*> PiecesToInherit() {
  return Pieces([](const Item& piece) { return IsAmong(Arg(ForgeRoomArg::kInheriteLimit), piece); },
                kEquipQualityOrder);
}

std::vector<Item*> PiecesToRefine() {
  std::vector<Item*> pieces = Pieces([](const Item&) { return true; }, kEquipQualityOrder);
  const AvatarData* hero = User().playerInfo.selectAvatar();
  std::stable_partition(pieces.begin(), pieces.end(),
                        [&](const Item* piece) { return hero && IsWornBy(*hero, *piece); });
  return pieces;
}

std::vector<Item*> CopiesFor(const Item& piece) {
  return Pieces(
      [&](const Item& other) {
        return other.dataId != piece.dataId && other.tplId() == piece.tplId() && !other.isLock && !IsWorn(other);
      },
      kEquipStarOrder);
}

std::vector<Item*> TierSourcesFor(const Item& target) {
  return Pieces(
      [&](const Item& other) {
        return other.tplConfig->equipPosType == target.tplConfig->equipPosType &&
               other.tplConfig->quality == target.tplConfig->quality && other.tier > target.tier && !other.isLock &&
               !IsWorn(other);
      },
      kEquipTierOrder);
}

bool HasAllStars(const Item& piece) { return static_cast<int>(piece.star) >= Int(Arg(ItemArg::kEquipStarMax)); }

std::vector<ItemCount> YieldOf(const std::vector<Item*>& pieces) {
  std::vector<ItemCount> yield;
  for (const Item* piece : pieces) {
    const int level = static_cast<int>(piece->LevelOn(User().playerInfo.selectAvatar()));
    AddItems(yield, YieldOf(*piece->tplConfig, level, static_cast<int>(piece->star)));
  }
  return yield;
}

bool CanPutTogether(const Item& pieces) {
  const std::int64_t needed = PiecesNeeded(*pieces.tplConfig);
  return needed > 0 && pieces.num() >= static_cast<std::uint64_t>(needed);
}
