#include "player/models/building_model.h"

#include <algorithm>

#include "core/common/time_manager.h"
#include "net/messages/session.pb.h"

namespace {
template <class List>
auto* FindHall(List& halls, int tplId) {
  const auto found = std::ranges::find(halls, tplId, [](const auto& hall) { return hall.tplId; });
  return found == halls.end() ? nullptr : &*found;
}

BuildingModel::SmeleterHallData HallOf(const Messages::IdleSmeter& record) {
  BuildingModel::SmeleterHallData hall{static_cast<int>(record.tplid()), static_cast<int>(record.lastplan()), {}};
  const std::int64_t now = TimeManager::Instance().GetCurrentTime();
  for (const Messages::IdleSmeterPosData& slot : record.posdata()) {
    hall.smeleterList.push_back({static_cast<int>(slot.pos()), static_cast<std::uint64_t>(now) + slot.cd()});
  }
  return hall;
}
}  // namespace

BuildingModel::BuildingModel(const Messages::EnterPlaceResponse& login) : smithyRefineNum(login.equipshufflecount()) {
  for (const Messages::BuildLevel& building : login.buildlevellist()) {
    levels_[static_cast<BuildingType>(building.buildid())] = static_cast<int>(building.level());
  }
  for (const Messages::RogueControl& hall : login.roguecontrollist()) {
    adventureCommandHallDatas.push_back({static_cast<int>(hall.tplid()), static_cast<int>(hall.level())});
  }
}

int BuildingModel::GetBuildingLv(BuildingType building) const {
  const auto found = levels_.find(building);
  return found == levels_.end() ? 0 : found->second;
}

void BuildingModel::SetupSmeleterHallData(const Smelters& records) {
  smeleterHallDatas.clear();
  UpdateSmeleterHallData(records);
}

void BuildingModel::UpdateSmeleterHallData(const Smelters& records) {
  for (const Messages::IdleSmeter& record : records) {
    if (SmeleterHallData* hall = FindHall(smeleterHallDatas, static_cast<int>(record.tplid()))) {
      *hall = HallOf(record);
    } else {
      smeleterHallDatas.push_back(HallOf(record));
    }
  }
}

const BuildingModel::SmeleterHallData* BuildingModel::GetSmeleterHallData(int tplId) const {
  return FindHall(smeleterHallDatas, tplId);
}

const BuildingModel::SmeleterData* BuildingModel::SmeleterHallData::GetSmeleterData(int pos) const {
  const auto found = std::ranges::find(smeleterList, pos, &SmeleterData::pos);
  return found == smeleterList.end() ? nullptr : &*found;
}

bool BuildingModel::GetSmeleterRedPoint(int tplId) const {
  const SmeleterHallData* hall = GetSmeleterHallData(tplId);
  const auto now = static_cast<std::uint64_t>(TimeManager::Instance().GetCurrentTime());
  return hall && std::ranges::none_of(hall->smeleterList, [now](const SmeleterData& slot) { return slot.time > now; });
}

void BuildingModel::AddAdventureCommandHallData(int tplId, int level) {
  if (BattleSoulHostelData* hall = FindHall(adventureCommandHallDatas, tplId)) {
    hall->level = level;
  } else {
    adventureCommandHallDatas.push_back({tplId, level});
  }
}
