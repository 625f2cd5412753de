#include "battle/map/map_creator.h"

#include <stdexcept>

#include "base/text.h"
#include "battle/battle.h"
#include "battle/flow/collision/collision_manager.h"
#include "config/cells.h"
#include "config/tables/map.h"
#include "config/tables/room.h"
#include "config/tables/roomgroup.h"

void MapCreator::SetupMap(int mapId) {
  const auto row = GetConfigDic<MapData>().Find(mapId);
  if (!row) throw std::runtime_error(Format("not exist map id: {0}", mapId));
  battle_.map->CleanRoom();
  battle_.collisions->CleanRoomBounds();
  CreateFixedMap(*row);
  battle_.map->JudgeBossRoom();
  battle_.map->FinishBuild();
}

void MapCreator::SetupSingleRoom(int roomTplId) {
  battle_.map->CleanRoom();
  battle_.collisions->CleanRoomBounds();
  AddStartRoom(1, roomTplId);
  battle_.map->FinishBuild();
}

int MapCreator::ExtractRoomFromGroup(int groupId) {
  const auto row = GetConfigDic<RoomgroupData>().Find(groupId);
  if (!row || row->roomRandom.empty()) throw std::runtime_error(Format("error group id:{0}", groupId));
  const IntList rooms(row->roomRandom);
  return rooms[battle_.random.Range(0, rooms.size())];
}

const RoomAsset& MapCreator::Template(int roomTplId) const {
  const auto row = GetConfigDic<RoomData>().Find(roomTplId);
  if (!row) throw std::runtime_error(Format("There is no room {0}.", roomTplId));
  const std::string path = std::string(row->pathRoom).append(row->prefabRoomName);
  const RoomAsset* asset = FindAsset(battle_.assets.rooms, path);
  if (!asset) throw std::runtime_error(Format("There is no room template {0}.", path));
  return *asset;
}

void MapCreator::AddStartRoom(int roomId, int roomTplId) {
  const bool added = battle_.map->AddRoom({.curRoomId = roomId, .curRoomTplId = roomTplId}, &Template(roomTplId), true);
  if (!added) throw std::runtime_error(Format("Room {0} overlaps another.", roomId));
}

// "1,1,OR&2,2,IL|2,2,OU&3,3,ID": a room, its group and its exit, then the room behind it, its group and its entry.
void MapCreator::CreateFixedMap(const MapData& row) {
  Map& map = *battle_.map;
  for (const std::string_view entry : Split(row.exitInInfo, '|')) {
    std::string_view second = entry;
    const auto [id, group, exit] = CellFields<std::string_view, 3>(NextPart(second, '&'));
    const int roomId = Int(id);
    if (!map.GetRoom(roomId)) AddStartRoom(roomId, ExtractRoomFromGroup(Int(group)));
    if (second.empty()) continue;

    const auto [nextId, nextGroup, in] = CellFields<std::string_view, 3>(second);
    RoomRelation relation{.curRoomId = Int(nextId), .curRoomInId = in, .preRoomId = roomId, .preRoomOutId = exit};
    const RoomAsset* asset = nullptr;
    if (!map.GetRoom(relation.curRoomId)) {
      relation.curRoomTplId = ExtractRoomFromGroup(Int(nextGroup));
      asset = &Template(relation.curRoomTplId);
    }
    // Left out, it would be put at the origin by the next entry that names it.
    if (!map.AddRoom(relation, asset, true)) {
      throw std::runtime_error(Format("Room {0} overlaps another.", relation.curRoomId));
    }
  }
}
