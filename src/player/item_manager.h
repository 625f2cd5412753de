#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "config/cells.h"
#include "player/item.h"

namespace Messages {
class EnterPlaceResponse;
class RecoverItem;
}  // namespace Messages

class SaveFiles;

// The bag: everything the player holds, by the server's ids. The reply to EnterPlace fills it, and each update that a
// reply carries keeps it current. Energy stands apart, since it grows back by itself: asking for its count gives what
// the player has at this moment.
//
// What the client's data doesn't know yet stays with the server until a login after the next patch, so whoever reads
// the bag can count on the rows of its items.
//
// New marks outlive the process: they are written to a record on the device and read back at the next login.
class ItemManager {
 public:
  explicit ItemManager(std::function<std::uint64_t()> energy) : energy_(std::move(energy)) {}
  void Init(const Messages::EnterPlaceResponse& response);

  // --- Reading. Items come in the order in which the player got them.
  const std::vector<std::unique_ptr<Item>>& items() const { return items_; }
  Item* individualPowerItem() { return power_.get(); }  // null before the first login
  Item* GetItemByDataId(std::uint64_t dataId);          // null where the bag has no such item
  Item* GetItemByTplId(int tplId);
  std::uint64_t GetItemNum(int tplId);
  bool Has(const ItemCount& price) { return GetItemNum(price.item) >= static_cast<std::uint64_t>(price.count); }

  // --- What the server says. Replies that tell of one change alone can use each of these.
  void AddItem(const Messages::Item& record);     // raises the count
  void UpdateItem(const Messages::Item& record);  // sets it; none left: removed
  void AddEquipItem(const Messages::EquipItem& record);
  void UpdateEquipItem(const Messages::EquipItem& record);  // one that wasn't there is marked as new
  void AddSkillBookItem(const Messages::SkillBook& record);
  void AddBeaconItem(const Messages::Beacon& record);
  void UpdateBeaconItem(const Messages::Beacon& record);
  void RemoveItem(std::uint64_t dataId);  // also equipment and beacons; one that isn't there is none to remove

  void SetNewSign(std::uint64_t dataId, bool isNew);
  void TakeOffNewSigns();  // the player has seen the bag
  void ReadItemRecord(const SaveFiles& files, std::string_view key);
  void SaveItemRecord(const SaveFiles& files, std::string_view key) const;

 private:
  template <class Record>
  void AddOnce(const Record& record) {
    if (!GetItemByDataId(record.id())) Add(record);
  }
  template <class Record>
  Item* Add(const Record& record) {  // null: the data doesn't know it
    auto item = std::make_unique<Item>(record);
    return item->IsKnown() ? items_.emplace_back(std::move(item)).get() : nullptr;
  }
  void UpdatePower(std::uint64_t count);

  std::vector<std::unique_ptr<Item>> items_;  // some hundreds: a search costs less than an index would
  std::unique_ptr<Item> power_;
  std::function<std::uint64_t()> energy_;  // at this moment
};
