#include "battle/map/map.h"

#include "battle/battle.h"

Map::Map(Battle& battle) : battle_(battle) {}
bool Map::AddRoom(const RoomRelation&, const RoomAsset&, bool) { return {}; }
void Map::RemoveRoom(int) {}
void Map::CleanRoom() {}
Room* Map::GetRoom(int) const { return {}; }
Room* Map::GetEndRoom() { return {}; }
Room* Map::JudgeBossRoom() { return {}; }
Room* Map::GetBornRoom() const { return {}; }
void Map::EnterRoom(const RoomFlowMsg&) {}
void Map::LeaveRoom(const RoomFlowMsg&) {}
void Map::OnPlayRoomMusicMsg(const RoomFlowMsg&) {}
void Map::RelocatePlayerPosition() {}
void Map::SortRoom() {}
