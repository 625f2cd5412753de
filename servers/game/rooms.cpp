#include <algorithm>
#include <string>
#include <variant>

#include "config/tables/randombeaconmain.h"
#include "net/commands/room.h"
#include "net/commands/trial.h"
#include "net/message_json.h"
#include "net/messages/room.pb.h"
#include "net/messages/trial.pb.h"
#include "net/room/room.h"
#include "servers/game/behaviours.h"
#include "servers/room/room_server.h"

// Where teams meet. The room server knows who is in which; this one tells players the way.

namespace {
// What a team fights for, as the list of rooms tells it: the beacon that one of its members owns.
std::string BeaconOf(const Caller& caller, const RoomNet::RoomEntry& entry, const Messages::RoomInfo& room) {
  const RoomNet::Properties properties = RoomNet::Read(entry.roomproperties());
  const auto id = properties.find(RoomNet::RoomPropConfig::kBeaconId);
  const auto* number = id == properties.end() ? nullptr : std::get_if<std::int64_t>(&id->second);
  if (!number) return {};
  for (const Messages::UserInfo& member : room.userinfolist()) {
    const Player* player = member.id() == caller.id ? &caller.player : caller.players.Find(member.id());
    const auto* beacon =
        player ? FindIn(player->beaconlist(), &Messages::Beacon::id, static_cast<std::uint64_t>(*number)) : nullptr;
    if (beacon) return WriteMessageJson(*beacon);
  }
  return {};
}

template <class List>
void WriteRooms(const Caller& caller, std::string_view name, List& list) {
  if (!caller.rooms) return;
  for (const RoomNet::RoomEntry& entry : caller.rooms->Rooms(name)) {
    RoomNet::RoomBaseProps base;
    if (!RoomNet::Read(entry.roombase(), base) || base.visible != RoomVisibleType::Public) continue;
    Messages::RoomInfo& room = *list.Add();
    room.set_ip(RoomServer::kAddress);
    room.set_port(caller.rooms->Port());
    room.set_roomid(std::stoull(entry.room()));
    room.set_name(base.name);
    room.set_content(base.content);
    room.set_roomtype(static_cast<std::uint32_t>(base.roomGoal));
    room.set_visibletype(static_cast<std::uint32_t>(base.visible));
    for (const std::string& bytes : entry.players()) {
      RoomNet::PlayerBaseProps player;
      RoomNet::Read(bytes, player);
      Messages::UserInfo& user = *room.add_userinfolist();
      user.set_id(player.userId);
      user.set_name(player.nickName);
      user.set_pic(player.pic);
      user.set_headframe(player.framePic);
      user.set_guardianlevel(player.guardianLevel);
    }
    if (base.roomGoal == RoomGoalType::Beacon) room.set_extdata(BeaconOf(caller, entry, room));
  }
}
}  // namespace

static const Feature rooms([](Behaviours& on) {
  on.Command<CreateRoom>([](Caller& caller, const CreateRoomRequest&, CreateRoomResponse& reply) {
    if (!caller.rooms) return ERR_UNKNOW;
    reply.set_ip(RoomServer::kAddress);
    reply.set_port(caller.rooms->Port());
    return SUCCESSED;
  });
  on.Command<SearchRoom>([](Caller& caller, const SearchRoomRequest& request, SearchRoomResponse& reply) {
    WriteRooms(caller, request.name(), *reply.mutable_roominfolist());
    return SUCCESSED;
  });
  on.Command<GetRoomList>([](Caller& caller, const GetRoomListRequest& request, GetRoomListResponse& reply) {
    WriteRooms(caller, {}, *reply.mutable_roomlist());
    auto& list = *reply.mutable_roomlist();
    const auto isOther = [&](const Messages::RoomInfo& room) { return room.roomtype() != request.type(); };
    if (request.type() != 0) list.erase(std::remove_if(list.begin(), list.end(), isOther), list.end());
    return SUCCESSED;
  });
  // Any team that has a place left for its beacon.
  on.Command<BeaconRoomQuickFight>(
      [](Caller& caller, const BeaconRoomQuickFightRequest&, BeaconRoomQuickFightResponse& reply) {
        GetRoomListResponse rooms;
        WriteRooms(caller, {}, *rooms.mutable_roomlist());
        for (const Messages::RoomInfo& room : rooms.roomlist()) {
          Messages::Beacon beacon;
          if (!ReadMessageJson(room.extdata(), beacon)) continue;
          const auto row = GetConfigDic<RandombeaconmainData>().Find(beacon.tplid());
          if (!row || room.userinfolist_size() >= row->coopPeople) continue;
          reply.set_ip(room.ip());
          reply.set_port(room.port());
          reply.set_roomid(room.roomid());
          reply.set_hasroom(true);
          break;
        }
        return SUCCESSED;
      });
});
