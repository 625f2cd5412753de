/*
 * Keeps a battle's rooms sorted by id and follows the players through them. Rooms are added and
 * joined first, then FinishBuild sets them all up and opens the start room. From then on bus
 * messages drive it: leaving shows the room behind the door, entering makes that room current for
 * collisions and path finding, and a broken prop has its spot scanned anew. These steps share
 * curRoomId and the rooms' flags active and hasEnter.
 */
#include "battle/map/map.h"

#include <algorithm>

#include "base/log.h"
#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/map/path/a_star_path.h"
#include "config/tables/map.h"

Map::Map(Battle& battle) : drops(battle), battle_(battle) {
  subscriptions_.push_back(battle.bus.Listen(MessageId::kLeaveRoom, this, &Map::LeaveRoom));
  subscriptions_.push_back(battle.bus.Listen(MessageId::kEnterRoom, this, &Map::EnterRoom));
  subscriptions_.push_back(battle.bus.Listen(MessageId::kRoomMusic, this, &Map::OnPlayRoomMusicMsg));
  subscriptions_.push_back(battle.bus.Listen(this, &Map::OnDestructObject));
}

// A refused room leaves no trace: it is listed, and the previous room's exit set, only after the
// overlap test, so a caller can try another door on the same exit. A room that stands already
// skips that test and needs no asset.
bool Map::AddRoom(const RoomRelation& relation, const RoomAsset* asset, bool isMaster) {
  Room* previous = GetRoom(relation.preRoomId);
  if (Room* placed = GetRoom(relation.curRoomId)) {
    placed->SetRoomInCross(previous, relation.preRoomOutId, relation.curRoomInId, false);
  } else {
    if (!asset) return false;
    auto room = std::make_unique<Room>(battle_, relation.curRoomId, relation.curRoomTplId, *asset, isMaster);
    room->SetRoomInCross(previous, relation.preRoomOutId, relation.curRoomInId);
    const auto overlaps = [&](const auto& other) { return other->RoomIntersect(*room); };
    if (std::ranges::any_of(rooms_, overlaps)) return false;
    AppendRoom(std::move(room));
  }
  if (previous) previous->SetRoomOutCross(relation.curRoomId, relation.curRoomInId, relation.preRoomOutId);
  return true;
}

// GetEndRoom relies on this order by id: with 1, 2 and 4 there, 3 goes before 4. The reference
// stays valid as the list grows, since the rooms themselves don't move.
Room& Map::AppendRoom(std::unique_ptr<Room> room) {
  const auto place =
      std::ranges::upper_bound(rooms_, room->roomId, {}, [](const auto& other) { return other->roomId; });
  return **rooms_.insert(place, std::move(room));
}

void Map::RemoveRoom(int roomId) {
  const auto found = std::ranges::find(rooms_, roomId, [](const auto& room) { return room->roomId; });
  if (found == rooms_.end()) return;
  battle_.collisions->RemoveRoomBounds(roomId);
  rooms_.erase(found);
}

void Map::CleanRoom() {
  drops.Clear();
  battle_.collisions->CleanRoomBounds();
  rooms_.clear();
}

// Throws before any room is set up if there is no start room. All flags and curRoomId are set
// before the first gate moves, and a grid can be put in use only after SetupRoom has scanned it.
void Map::FinishBuild() {
  Room* born = GetBornRoom();
  if (!born) throw std::runtime_error("The map has no start room.");
  for (const auto& room : rooms_) {
    SetupRoom(*room);
    room->active = room.get() == born;
  }
  curRoomId = born->roomId;
  born->hasEnter = true;
  for (const auto& room : rooms_) room->MoveGates();
  UseGrid(*born);
  // Each on its own, in this order: decorations draw.
  for (const auto& room : rooms_) room->CreateSpawnPoint();
  for (const auto& room : rooms_) room->CreateRoomModer();
}

void Map::SetupRoom(Room& room) {
  room.brokens.clear();
  for (const PropAsset& prop : room.asset.props) {
    room.brokens.push_back(
        std::make_unique<CustomBroken>(battle_, room.roomId, int(room.brokens.size()), prop, room.position()));
  }
  battle_.collisions->AddRoomWallBounds(room);
  battle_.collisions->SetupRoomCrossWallBounds(room);
  battle_.aStarPath->ScanAStarMap(room.roomId, room.RenderBounds(), room.UnwalkableBounds());
  room.StartGraphs();
}

Room* Map::GetRoom(int roomId) const {
  for (const auto& room : rooms_) {
    if (room->roomId == roomId) return room.get();
  }
  return nullptr;
}

// The current room is asked for first, as it has been entered too. With rooms 1 to 4 in a row, 1
// entered and 2 current, they are kEntered, kHere, kNext and kUnseen.
RoomSight Map::SightOf(const Room& room) const {
  if (room.roomId == curRoomId) return RoomSight::kHere;
  if (room.hasEnter) return RoomSight::kEntered;
  const auto& entries = room.allInCrossDic();
  const bool isNext = std::ranges::any_of(entries, [this](const RoomCross& entry) {
    const Room* previous = entry.enable ? GetRoom(entry.otherRoomId) : nullptr;
    return previous && previous->hasEnter;
  });
  return isNext ? RoomSight::kNext : RoomSight::kUnseen;
}

Room* Map::GetEndRoom() { return rooms_.empty() ? nullptr : rooms_.back().get(); }

Room* Map::JudgeBossRoom() {
  Room* last = GetEndRoom();
  if (last) last->bossRoom = true;
  return last;
}

Room* Map::GetBornRoom() const {
  for (const auto& room : rooms_) {
    if (room->bornRoom) return room.get();
  }
  return nullptr;
}

void Map::UseGrid(const Room& room) { battle_.aStarPath->InitWithSaveDatas(room.roomId); }

// The door may be an exit or an entry, as players can walk back. curRoomId stays as it is until
// EnterRoom.
void Map::LeaveRoom(const RoomFlowMsg& message) {
  Room* room = GetRoom(message.roomId);
  if (!room) return;
  const RoomCross* door = room->GetOutCrossInfo(message.text);
  if (!door) door = room->GetInCrossInfo(message.text);
  Room* behind = door ? GetRoom(door->otherRoomId) : nullptr;
  if (behind) behind->active = true;
}

void Map::EnterRoom(const RoomFlowMsg& message) {
  Room* room = GetRoom(message.roomId);
  if (!room || room->roomId == curRoomId) return;
  // Read before curRoomId changes, as GetCurRoom looks the room up by that id.
  Room* left = GetCurRoom();
  curRoomId = room->roomId;
  room->active = room->hasEnter = true;
  if (left) left->MoveGates();
  room->MoveGates();
  battle_.collisions->UpdateRoomWallBounds(curRoomId);
  UseGrid(*room);
  RelocatePlayerPosition();
}

// Contacts are searched in the new room from now on. Summons that came along may never move by themselves.
void Map::RelocatePlayerPosition() {
  List<Avatar*> avatars;
  battle_.entities->GetAllAvatars(avatars);
  for (Avatar* avatar : avatars) {
    const bool isPlayers =
        avatar->entityType == EntityType::ET_PLAYER || avatar->logicEntityType() == EntityType::ET_PLAYER;
    if (isPlayers) avatar->SetupPosition(avatar->GetPosition(), true);
  }
}

void Map::OnPlayRoomMusicMsg(const RoomFlowMsg& message) {
  const Room* room = GetRoom(message.roomId);
  const auto row = GetConfigDic<MapData>().Find(battle_.data.battleId);
  if (room && room->bossRoom && row && !row->bossBgPath.empty()) battle_.Show(MusicChanged{row->bossBgPath});
}

void Map::OnDestructObject(const DestructObjectMsg& message) {
  const Room* room = message.prop ? GetRoom(message.prop->roomId()) : nullptr;
  // Scan frees the prop's box, then blocks what UnwalkableBounds still holds there, so the prop
  // must be gone from those bounds by now.
  if (room) battle_.aStarPath->Rescan(room->roomId, message.prop->box(), room->UnwalkableBounds());
}
