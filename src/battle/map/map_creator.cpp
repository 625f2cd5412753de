/*
 * Turns a map row into placed rooms, joined door to door, or places the rooms of a run one at a
 * time. A layout puts down a start room, extends the main road from the room with the highest id,
 * marks the last one as boss room and then hangs side rooms on the others. Each extension draws a
 * side, an exit, a group, a room and an entry, and goes back one level when nothing fits. The
 * order of draws and of the lists drawn from decides the map, so changing either changes what a
 * seed gives.
 */
#include "battle/map/map_creator.h"

#include <algorithm>
#include <numeric>
#include <stdexcept>

#include "base/text.h"
#include "battle/battle.h"
#include "config/cells.h"
#include "config/tables/map.h"
#include "config/tables/room.h"
#include "config/tables/roomgroup.h"

namespace {
const MapData& RowOf(int mapId) {
  const auto row = GetConfigDic<MapData>().Find(mapId);
  if (!row) throw std::runtime_error(Format("not exist map id: {0}", mapId));
  return *row;
}

// An entry has to face the exit it is joined to: an exit to the Right needs a door on the Left.
RoomDir GetReverseRoomDir(RoomDir side) {
  switch (side) {
    case RoomDir::Up:
      return RoomDir::Down;
    case RoomDir::Down:
      return RoomDir::Up;
    case RoomDir::Left:
      return RoomDir::Right;
    default:
      return RoomDir::Left;
  }
}

std::vector<int> Ids(std::string_view cell) {
  const IntList ids(cell);
  return {ids.begin(), ids.end()};
}
}  // namespace

// The row is looked up first, so an unknown id throws while the old map still stands. An unknown
// type throws after it is cleared.
void MapCreator::SetupMap(int mapId) {
  const MapData& row = RowOf(mapId);
  battle_.map->CleanRoom();
  // Filled anew for each map, because ExtendMainRoad takes a side out. Draw picks by index, so the
  // order of the four is part of the result.
  openSides_ = {RoomDir::Down, RoomDir::Left, RoomDir::Right, RoomDir::Up};
  switch (row.mapType) {
    case 0:
      CreateRandomMap(row);
      break;
    case 1:
      CreateFixedMap(row);
      break;
    case 2:
      CreateBlendMap(row);
      break;
    default:
      throw std::runtime_error(Format("Map {0} has the unknown type {1}.", mapId, row.mapType));
  }
  battle_.map->FinishBuild();
}

void MapCreator::SetupSingleRoom(int roomTplId) {
  battle_.map->CleanRoom();
  AddStartRoom(1, roomTplId);
  battle_.map->FinishBuild();
}

// ----- What there is to choose from -----

std::vector<int> MapCreator::RoomsOfGroup(int groupId) const {
  const auto row = GetConfigDic<RoomgroupData>().Find(groupId);
  // ExtractRoomFromGroup picks from the list without a test of its own and relies on this one.
  if (!row || row->roomRandom.empty()) throw std::runtime_error(Format("error group id:{0}", groupId));
  return Ids(row->roomRandom);
}

int MapCreator::ExtractRoomFromGroup(int groupId) {
  const std::vector<int> rooms = RoomsOfGroup(groupId);
  return rooms[battle_.random.Range(0, int(rooms.size()))];
}

// Answers the asset itself, not a copy, because IsOther compares addresses: two template ids with
// the same path count as the same room.
const RoomAsset& MapCreator::Template(int roomTplId) const {
  const auto row = GetConfigDic<RoomData>().Find(roomTplId);
  if (!row) throw std::runtime_error(Format("There is no room {0}.", roomTplId));
  const std::string path = std::string(row->pathRoom).append(row->prefabRoomName);
  const RoomAsset* asset = FindAsset(battle_.assets.rooms, path);
  if (!asset) throw std::runtime_error(Format("There is no room template {0}.", path));
  return *asset;
}

// Needs at least one candidate. Erasing keeps the others in order, so the next index drawn means
// the same on every peer.
template <class Candidate>
Candidate MapCreator::Draw(std::vector<Candidate>& candidates) {
  const auto drawn = candidates.begin() + battle_.random.Range(0, int(candidates.size()));
  const Candidate candidate = *drawn;
  candidates.erase(drawn);
  return candidate;
}

// ----- Layouts -----

void MapCreator::AddStartRoom(int roomId, int roomTplId) {
  const bool added = battle_.map->AddRoom({.curRoomId = roomId, .curRoomTplId = roomTplId}, &Template(roomTplId), true);
  if (!added) throw std::runtime_error(Format("Room {0} overlaps another.", roomId));
}

// The main road has normal and special rooms in a random order, then the boss room. Where none fits, it is shorter.
void MapCreator::CreateRandomMap(const MapData& row) {
  const std::vector<int> startGroups = Ids(row.startRoomGroupID);
  if (startGroups.empty()) throw std::runtime_error(Format("Map {0} has no start room.", row.id));
  const int startGroup = startGroups[battle_.random.Range(0, int(startGroups.size()))];
  AddStartRoom(1, ExtractRoomFromGroup(startGroup));

  // The max keeps a negative sum from becoming a huge size.
  std::vector<int> slots(std::max(row.mainNormalRoomNum + row.mainSpecialRoomNum, 0));
  std::iota(slots.begin(), slots.end(), 1);
  while (!slots.empty()) {
    // Slots up to mainNormalRoomNum stand for normal rooms, those above for special ones. With 3
    // normal and 2 special, the draws 2, 5, 1, 4, 3 give normal, special, normal, special, normal.
    const bool isSpecial = Draw(slots) > row.mainNormalRoomNum;
    ExtendMainRoad({Ids(isSpecial ? row.mainSpecialRoomGroupID : row.mainNormalRoomGroupID), true});
  }
  ExtendMainRoad({Ids(row.bossRoomGroupID), true});
  // Must come before the side rooms: they get higher ids, so one of them would be marked instead,
  // and AddSideRooms skips the boss room by this flag.
  battle_.map->JudgeBossRoom();
  if (row.roomMainRoadNum < row.roomNum) AddSideRooms(row);
}

// "1,1,OR&2,2,IL|2,2,OU&3,3,ID": a room, its group and its exit, then the room behind it, its group and its entry.
void MapCreator::CreateFixedMap(const MapData& row) {
  Map& map = *battle_.map;
  int entries = 0;
  for (const std::string_view entry : Split(row.exitInInfo, '|')) {
    ++entries;
    std::string_view second = entry;
    // NextPart leaves the rest in `second`. "1,1,OR&2,2,IL" gives id 1, group 1 and exit OR, with
    // "2,2,IL" left over; an entry without '&' leaves nothing and can only place its own room.
    const auto [id, group, exit] = CellFields<std::string_view, 3>(NextPart(second, '&'));
    const int roomId = Int(id);
    // In a chain the room usually stands already, as the second half of an earlier entry. Its
    // group is ignored then, and no number is drawn.
    if (!map.GetRoom(roomId)) AddStartRoom(roomId, ExtractRoomFromGroup(Int(group)));
    if (second.empty()) continue;

    const auto [nextId, nextGroup, in] = CellFields<std::string_view, 3>(second);
    RoomRelation relation{.curRoomId = Int(nextId), .curRoomInId = in, .preRoomId = roomId, .preRoomOutId = exit};
    const RoomAsset* asset = nullptr;
    // Where both rooms stand, the asset stays null and AddRoom just joins them, which is how a row
    // can close a loop.
    if (!map.GetRoom(relation.curRoomId)) {
      relation.curRoomTplId = ExtractRoomFromGroup(Int(nextGroup));
      asset = &Template(relation.curRoomTplId);
    }
    // Left out, it would be put at the origin by the next entry that names it.
    if (!map.AddRoom(relation, asset, true)) {
      throw std::runtime_error(Format("Room {0} overlaps another.", relation.curRoomId));
    }
  }
  map.JudgeBossRoom();
  if (entries < row.roomNum) AddSideRooms(row);
}

// "1,1|2,4|3,5": the groups of the main road's rooms, in order. The first number is for whoever edits the table.
void MapCreator::CreateBlendMap(const MapData& row) {
  for (const auto& [number, group] : PairList(row.exitInInfo)) {
    if (battle_.map->roomList().empty()) {
      AddStartRoom(1, ExtractRoomFromGroup(group));
    } else {
      // If nothing fits, this pair is passed over and the next one tries from the same last room.
      ExtendMainRoad({.groups = {group}, .isMaster = true, .isGroupDrawn = false});
    }
  }
  battle_.map->JudgeBossRoom();
  if (row.roomMainRoadNum < row.roomNum) AddSideRooms(row);
}

// ----- A room behind another -----

bool MapCreator::IsOther(int roomTplId, const Room& room) const { return &Template(roomTplId) != &room.asset; }

// An exit that is enabled is in use already. Failed tries leave the room's exits as they were, so
// the collected pointers hold until a room is placed, and then the search ends.
std::optional<RoomDir> MapCreator::AddRoomBehind(Room& room, std::vector<RoomDir> sides, const Wanted& wanted) {
  while (!sides.empty()) {
    const RoomDir side = Draw(sides);
    std::vector<const RoomCross*> exits;
    for (const RoomCross& exit : room.allOutCrossDic()) {
      if (!exit.enable && exit.dir() == side) exits.push_back(&exit);
    }
    while (!exits.empty()) {
      if (PlaceBehind(room, *Draw(exits), wanted)) return side;
    }
  }
  return std::nullopt;
}

bool MapCreator::PlaceBehind(const Room& room, const RoomCross& exit, const Wanted& wanted) {
  if (!wanted.isGroupDrawn) return PlaceOneOf(RoomsOfGroup(wanted.groups.front()), room, exit, wanted.isMaster);
  // Groups that would only repeat the room come last.
  std::vector<int> groups = wanted.groups, repeating;
  // With a room of look A, a group of only A rooms goes to `repeating`, while one of A and B stays
  // in `groups` and is tried first.
  std::erase_if(groups, [&](int group) {
    const std::vector<int> rooms = RoomsOfGroup(group);
    const bool repeats = std::none_of(rooms.begin(), rooms.end(), [&](int tplId) { return IsOther(tplId, room); });
    if (repeats) repeating.push_back(group);
    return repeats;
  });
  for (std::vector<int>* drawn : {&groups, &repeating}) {
    while (!drawn->empty()) {
      if (PlaceOneOf(RoomsOfGroup(Draw(*drawn)), room, exit, wanted.isMaster)) return true;
    }
  }
  return false;
}

bool MapCreator::PlaceOneOf(std::vector<int> roomTplIds, const Room& room, const RoomCross& exit, bool isMaster) {
  // Expects ids from 1 to n without a gap: with four rooms the new one is 5. An id that is taken
  // would make AddRoom join the old room instead of placing one. Failed tries add nothing, so it
  // holds for the whole loop.
  const int id = int(battle_.map->roomList().size()) + 1;
  const auto isOther = [&](int tplId) { return IsOther(tplId, room); };
  while (!roomTplIds.empty()) {
    // A room isn't followed by one of its own kind, unless there is no other: it is drawn again then.
    const int drawn = battle_.random.Range(0, int(roomTplIds.size())), tplId = roomTplIds[drawn];
    // The rejected room stays in the list, and each new try takes another number. Behind a room A,
    // the list A, A, B is drawn from until B comes up; if B doesn't fit it is erased, and then A
    // is allowed.
    if (!isOther(tplId) && std::any_of(roomTplIds.begin(), roomTplIds.end(), isOther)) continue;

    const RoomAsset& asset = Template(tplId);
    std::vector<const DoorAsset*> entries;
    for (const DoorAsset& door : asset.doors) {
      if (!door.isExit && door.dir == GetReverseRoomDir(exit.dir())) entries.push_back(&door);
    }
    while (!entries.empty()) {
      const RoomRelation relation{.curRoomId = id,
                                  .curRoomTplId = tplId,
                                  .curRoomInId = Draw(entries)->id,
                                  .preRoomId = room.roomId,
                                  .preRoomOutId = exit.crossId()};
      if (battle_.map->AddRoom(relation, &asset, isMaster)) return true;
    }
    // Reached when none of its entries fitted, so the room isn't tried again at this exit.
    roomTplIds.erase(roomTplIds.begin() + drawn);
  }
  return false;
}

// Once it has left the start room, the road never turns back towards it.
void MapCreator::ExtendMainRoad(const Wanted& wanted) {
  // The highest id is the end of the road only as long as there are no side rooms.
  Room* last = battle_.map->GetEndRoom();
  if (!last) return;
  const std::vector<RoomDir> free = last->GetAvailableDir();
  std::vector<RoomDir> sides = openSides_;
  std::erase_if(sides, [&](RoomDir side) { return std::find(free.begin(), free.end(), side) == free.end(); });
  const std::optional<RoomDir> taken = AddRoomBehind(*last, std::move(sides), wanted);
  // A start room left to the Right takes Left out for the rest of the map, so later rooms go Up,
  // Down or Right.
  if (taken && last->bornRoom) std::erase(openSides_, GetReverseRoomDir(*taken));
}

void MapCreator::AddSideRooms(const MapData& row) {
  AddSideRooms(row.minorNormalRoomNum, {Ids(row.minorNormalRoomGroupID), false});
  AddSideRooms(row.minorSpecialRoomNum, {Ids(row.minorSpecialRoomGroupID), false});
}

void MapCreator::AddSideRooms(int count, const Wanted& wanted) {
  for (int i = 0; i < count; ++i) {
    // Collected again for each new room, so a side room can hang on one added before it. When no
    // room has a place, this one is left out and the count goes on.
    std::vector<Room*> rooms;
    for (const auto& room : battle_.map->roomList()) {
      if (!room->bornRoom && !room->bossRoom) rooms.push_back(room.get());
    }
    bool isAdded = false;
    while (!isAdded && !rooms.empty()) {
      Room& room = *Draw(rooms);
      // All free sides are allowed here, not just openSides_, so side rooms may turn back towards
      // the start.
      isAdded = AddRoomBehind(room, room.GetAvailableDir(), wanted).has_value();
    }
  }
}

// ----- Runs -----

MapCreator::RunRoom MapCreator::RogueRoom(const BattleRogueRoomData& room, const BattleRogueLayerData* nextLayer) {
  RunRoom run{.mapId = room.mapId, .roomId = room.roomId, .nextRoomIds = {}};
  if (!nextLayer) return run;
  for (const BattleRogueRoomData& next : nextLayer->roomDatas) {
    if (!next.isTwiceEvent) run.nextRoomIds.push_back(next.roomId);
  }
  return run;
}

Room& MapCreator::LoadSingleRogueMap(const BattleRogueRoomData& room, const BattleRogueLayerData* nextLayer,
                                     Vec2 corner, bool isFirst) {
  return LoadRunRoom(RogueRoom(room, nextLayer), corner, isFirst);
}

Room& MapCreator::LoadSingleThemeRaceMap(const ThemeRaceLayerData& room, Vec2 corner, bool isFirst) {
  RunRoom run{.mapId = room.mapId, .roomId = room.roomId, .nextRoomIds = {}};
  const auto& layers = battle_.data.race.layers;
  // The next stage is found by its number, so the layers may be listed in any order. After the
  // last one nextRoomIds stays empty.
  const auto next = std::find_if(layers.begin(), layers.end(), [&](const ThemeRaceLayerData& layer) {
    return layer.layerSort == room.layerSort + 1;
  });
  if (next != layers.end()) run.nextRoomIds = {next->roomId};
  return LoadRunRoom(run, corner, isFirst);
}

// FinishBuild sets up the first room along with the whole map; a later one gets the same steps
// alone, in the same order. It doesn't become current here, that is left to Map::EnterRoom.
Room& MapCreator::LoadRunRoom(const RunRoom& run, Vec2 corner, bool isFirst) {
  if (isFirst) battle_.map->CleanRoom();
  Room& room = CreateRunRoom(run, corner, isFirst);
  if (isFirst) {
    battle_.map->FinishBuild();
  } else {
    battle_.map->SetupRoom(room);
    room.CreateSpawnPoint();
    room.CreateRoomModer();
  }
  return room;
}

// Its map row names a group and the entry: "1,4,IL".
Room& MapCreator::CreateRunRoom(const RunRoom& run, Vec2 corner, bool isBorn) {
  const auto [number, group, entry] = CellFields<std::string_view, 3>(RowOf(run.mapId).exitInInfo);
  const int tplId = ExtractRoomFromGroup(Int(group));
  auto room = std::make_unique<Room>(battle_, run.roomId, tplId, Template(tplId), true);
  // Puts the lower left corner of the render box on `corner`. A box from (-2, -1) to (8, 5) has
  // half size (5, 3) and center (3, 2), so the room is moved by (2, 1) from there.
  room->SetPosition(corner + room->asset.render.Size().Flat() / 2 - room->asset.render.Center().Flat());
  room->SetupRoomInOutState(entry, run.nextRoomIds, isBorn);
  return battle_.map->AppendRoom(std::move(room));
}

// Makes its own draw from the group, apart from the one in CreateRunRoom, so the two can pick
// different rooms. It moves the battle's random source on, so all peers must call it at the same
// moment. 0 if the room has no row.
int MapCreator::DrawMonsterSpawn(int mapId) {
  const auto [number, group] = CellFields<int, 2>(RowOf(mapId).exitInInfo);
  const auto room = GetConfigDic<RoomData>().Find(ExtractRoomFromGroup(group));
  return room ? room->monsterSpawn : 0;
}
