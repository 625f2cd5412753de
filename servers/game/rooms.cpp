#include "net/messages/room.pb.h"
#include "net/room/room.h"
#include "servers/game/behaviours.h"
#include "servers/room/room_server.h"

// Where teams meet. The room server knows who is in which; this one tells players the way.

namespace {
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
  on.Command<GetRoomList>([](Caller& caller, const GetRoomListRequest&, GetRoomListResponse& reply) {
    WriteRooms(caller, {}, *reply.mutable_roomlist());
    return SUCCESSED;
  });
});
