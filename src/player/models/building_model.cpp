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

BuildingModel::SmelterHallData HallOf(const Messages::IdleSmeter& record) {
  BuildingModel::SmelterHallData hall{static_cast<int>(record.tplid()), static_cast<int>(record.lastplan()), {}};
  const std::int64_t now = TimeManager::Instance().GetCurrentTime();
  for (const Messages::IdleSmeterPosData& slot : record.posdata()) {
    hall.smelterList.push_back({static_cast<int>(slot.pos()), static_cast<std::uint64_t>(now) + slot.cd()});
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

void BuildingModel::SetupSmelterHallData(const Smelters& records) {
  smelterHallDatas.clear();
  UpdateSmelterHallData(records);
}

void BuildingModel::UpdateSmelterHallData(const Smelters& records) {
  for (const Messages::IdleSmeter& record : records) {
    if (SmelterHallData* hall = FindHall(smelterHallDatas, static_cast<int>(record.tplid()))) {
      *hall = HallOf(record);
    } else {
      smelterHallDatas.push_back(HallOf(record));
    }
  }
}

const BuildingModel::SmelterHallData* BuildingModel::GetSmelterHallData(int tplId) const {
  return FindHall(smelterHallDatas, tplId);
}

const BuildingModel::SmelterData* BuildingModel::SmelterHallData::GetSmelterData(int pos) const {
  const auto found = std::ranges::find(smelterList, pos, &SmelterData::pos);
  return found == smelterList.end() ? nullptr : &*found;
}

bool BuildingModel::GetSmelterRedPoint(int tplId) const {
  const SmelterHallData* hall = GetSmelterHallData(tplId);
  const auto now = static_cast<std::uint64_t>(TimeManager::Instance().GetCurrentTime());
  return hall && std::ranges::none_of(hall->smelterList, [now](const SmelterData& slot) { return slot.time > now; });
}

void BuildingModel::AddAdventureCommandHallData(int tplId, int level) {
  if (BattleSoulHostelData* hall = FindHall(adventureCommandHallDatas, tplId)) {
    hall->level = level;
  } else {
    adventureCommandHallDatas.push_back({tplId, level});
  }
}
