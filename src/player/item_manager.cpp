#include "player/item_manager.h"

#include <algorithm>
#include <utility>

#include "net/messages/session.pb.h"
#include "player/changes.h"
#include "player/save_files.h"

namespace {
constexpr std::string_view kItemRecord = "ItemRecord";
}  // namespace

void ItemManager::Init(const Messages::EnterPlaceResponse& response) {
  items_.clear();
  power_ = std::make_unique<Item>(kPowerId, 0);
  for (const Messages::Item& record : response.itemlist()) {
    if (record.tplid() == kPowerId) {
      power_ = std::make_unique<Item>(record);
    } else {
      AddOnce(record);
    }
  }
  for (const Messages::EquipItem& record : response.equipitemlist()) AddOnce(record);
  for (const Messages::SkillBook& record : response.skillbooklist()) AddOnce(record);
  for (const Messages::Beacon& record : response.beaconlist()) AddOnce(record);
}

Item* ItemManager::GetItemByDataId(std::uint64_t dataId) {
  const auto item = std::ranges::find_if(items_, [dataId](const auto& each) { return each->dataId == dataId; });
  return item == items_.end() ? nullptr : item->get();
}

Item* ItemManager::GetItemByTplId(int tplId) {
  if (tplId == kPowerId) return power_.get();
  const auto item = std::ranges::find_if(items_, [tplId](const auto& each) { return each->tplId() == tplId; });
  return item == items_.end() ? nullptr : item->get();
}

std::uint64_t ItemManager::GetItemNum(int tplId) {
  if (tplId == kPowerId) return energy_();
  const Item* item = GetItemByTplId(tplId);
  return item ? item->num() : 0;
}

void ItemManager::UpdatePower(std::uint64_t count) {
  if (power_) power_->UpdateItem(count);
}

void ItemManager::AddItem(const Messages::Item& record) {
  if (record.tplid() == kPowerId) return UpdatePower(record.count());
  if (record.count() == 0) return;
  if (Item* item = GetItemByDataId(record.id())) {
    item->AddCount(record.count());
  } else {
    Add(record);
  }
}

void ItemManager::UpdateItem(const Messages::Item& record) {
  if (record.tplid() == kPowerId) return UpdatePower(record.count());
  Item* item = GetItemByDataId(record.id());
  if (!item) return AddItem(record);
  item->UpdateItem(record.count());
  if (record.count() == 0) RemoveItem(record.id());
}

void ItemManager::AddEquipItem(const Messages::EquipItem& record) {
  if (Item* item = GetItemByDataId(record.id())) {
    item->UpdateEquipItem(record);
  } else {
    Add(record);
  }
}

void ItemManager::UpdateEquipItem(const Messages::EquipItem& record) {
  const bool isNew = !GetItemByDataId(record.id());
  AddEquipItem(record);
  if (isNew) SetNewSign(record.id(), true);
}

void ItemManager::AddSkillBookItem(const Messages::SkillBook& record) { AddOnce(record); }
void ItemManager::AddBeaconItem(const Messages::Beacon& record) { AddOnce(record); }

void ItemManager::UpdateBeaconItem(const Messages::Beacon& record) {
  if (Item* item = GetItemByDataId(record.id())) {
    item->UpdateBeaconItem(record);
  } else {
    AddBeaconItem(record);
  }
}

void ItemManager::RemoveItem(std::uint64_t dataId) {
  std::erase_if(items_, [dataId](const auto& item) { return item->dataId == dataId; });
}

void ItemManager::SetNewSign(std::uint64_t dataId, bool isNew) {
  Item* item = GetItemByDataId(dataId);
  if (item && std::exchange(item->isNew, isNew) != isNew) PlayerState::Changed();
}

void ItemManager::TakeOffNewSigns() {
  for (const auto& item : items_) item->isNew = false;
  PlayerState::Changed();
}

void ItemManager::ReadItemRecord(const SaveFiles& files, std::string_view key) {
  const JsonValue record = files.Load(kItemRecord, key);
  for (const JsonValue& id : record.Items()) SetNewSign(id.UInt(), true);
}

void ItemManager::SaveItemRecord(const SaveFiles& files, std::string_view key) const {
  JsonValue ids = JsonValue::List();
  for (const auto& item : items_) {
    if (item->isNew) ids.Add(item->dataId);
  }
  files.Save(kItemRecord, key, std::move(ids));
}
