#include "battle/map/room.h"

#include "battle/battle.h"
#include "config/tables/room.h"

Room::Room(Battle& battle, int roomId, int roomTplId, const RoomAsset& asset, bool isMaster)
    : roomId(roomId), roomTplId(roomTplId), asset(asset), isMasterLine(isMaster), battle_(battle) {}
Room::~Room() = default;
Ref<const RoomData> Room::roomTplData() const { return {}; }
RoomCross* Room::GetInCrossInfo(std::string_view) { return {}; }
RoomCross* Room::GetOutCrossInfo(std::string_view) { return {}; }
std::vector<RoomDir> Room::GetAvailableDir() const { return {}; }
void Room::SetRoomInCross(const Room&, std::string_view, std::string_view) {}
void Room::SetRoomOutCross(int, std::string_view, std::string_view) {}
void Room::OpenDoor(RoomCross&, bool) {}
void Room::CreateSpawnPoint() {}
const Vec2* Room::FindSpawnPoint(std::string_view) const { return {}; }
const Vec2* Room::FindPatrolPoint(std::string_view) const { return {}; }
Vec2 Room::GetBornPoint() const { return {}; }
bool Room::IsInUnwalkable(Vec2) const { return {}; }
Vec2 Room::GetUnwalkableClosestPoint(Vec2) const { return {}; }
std::vector<Box> Room::UnwalkableBounds() const { return {}; }
