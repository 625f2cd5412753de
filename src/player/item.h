#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "base/owner.h"
#include "base/ref.h"
#include "config/enums/itemtype.h"
#include "config/tables/item.h"
#include "config/tables/randombeaconmain.h"

struct AvatarData;
namespace Messages {
class Beacon;
class EquipItem;
class Item;
class Rune;
class SkillBook;
}  // namespace Messages

inline constexpr int kDiamondId = 200000001, kCoinId = 200000002, kPowerId = 200000003, kLotteryPointId = 200000004;
inline constexpr int kGuardianExpId = 400000001;

// What a shown item has beyond its template.
struct ItemPreview {
  std::uint32_t level = 0;
  std::vector<std::int32_t> skillIds = {};
  bool isLock = false;
  std::uint32_t star = 0;
  std::uint32_t tier = 0;
};

// What a skill book has beyond other items.
struct SkillBookData {
  std::int32_t stage = 0;  // the book's grade
  std::uint32_t level = 1;
  std::vector<std::int32_t> exEffectIds;
  bool isLock = false;
  std::uint32_t curExp = 0;
  std::uint64_t weaponDataId = 0;  // of the weapon that the book is set into; 0 when loose
};

// One thing that the player holds or is shown: a stack of a material or currency, a piece of equipment, a skill book, a
// beacon or a rune. The bag (item_manager.h) makes items from the server's records; screens make their own from a
// template to show rewards, prices and previews. Whoever keeps an item of the bag for longer than a call holds it as
// Weak<Item>, since the server may take it away.
class Item : public Owner {
 public:
  // A reward, a price, a preview: nothing that the server knows.
  Item(int tplId, std::uint64_t num, const ItemPreview& preview = {});

  explicit Item(const Messages::Item& record);
  explicit Item(const Messages::EquipItem& record);
  explicit Item(const Messages::SkillBook& record);
  explicit Item(const Messages::Beacon& record);
  explicit Item(const Messages::Rune& record);

  Ref<const ItemData> tplConfig;                      // its row of the item table
  Ref<const RandombeaconmainData> beaconTplConfig{};  // beacons only
  std::uint64_t dataId = 0;                           // the server's id; 0 for previews
  std::uint32_t star = 0;
  std::uint32_t tier = 0;
  std::int32_t refineTimes = 0;
  bool isLock = false;  // a skill book keeps its own in skillBookData
  bool isNew = false;
  std::vector<std::int32_t> equipSkillIds;
  std::vector<std::uint64_t> weaponSkillBookIds;
  std::optional<SkillBookData> skillBookData;
  std::vector<std::int32_t> baseFixTplIds, randomFixTplIds;  // of beacons
  std::uint32_t shuffleCount = 0;                            // how often a beacon's random affixes were drawn anew

  bool IsKnown() const;  // the data has all rows that it needs
  int tplId() const { return tplConfig->id; }
  ItemType itemType() const { return static_cast<ItemType>(tplConfig->type); }
  std::uint64_t num() const { return num_; }
  std::uint32_t equipLevel() const { return level_; }   // the piece's own
  std::uint32_t LevelOn(const AvatarData* hero) const;  // what counts: at least that of the hero's slot for it

  void UpdateItem(std::uint64_t num) { num_ = num; }
  void AddCount(std::uint64_t num) { UpdateItem(num_ + num); }
  void UpdateEquipItem(const Messages::EquipItem& record) { Read(record); }
  void UpdateBeaconItem(const Messages::Beacon& record) { Read(record); }

 private:
  void Read(const Messages::EquipItem& record);
  void Read(const Messages::Beacon& record);

  std::uint64_t num_ = 1;
  std::uint32_t level_ = 0;
};
