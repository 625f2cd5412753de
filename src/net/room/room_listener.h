#pragma once
#include <string>

#include "config/enums/leftroomreason.h"
#include "config/enums/returncode.h"
#include "net/room/room.h"

class RoomClient;

namespace google::protobuf {
template <class T>
class RepeatedPtrField;
}

namespace RoomNet {
class Frame;
using Frames = google::protobuf::RepeatedPtrField<Frame>;
enum class DisconnectReason { ClientDisconnect, ConnectTimeout };
}  // namespace RoomNet

// Whoever wants to hear from the room server derives from this, and hears as long as it lives.
//
//   class TeamPlayerView : ..., RoomListener {
//     void OnPlayerEnterRoom(const RoomNet::Player& player) override { Refresh(); }
class RoomListener {
 public:
  RoomListener();  // of the client's one line
  explicit RoomListener(RoomClient& client);
  RoomListener(const RoomListener&) = delete;
  virtual ~RoomListener();

  // The line.
  virtual void OnConnected() {}
  virtual void OnDisconnected(RoomNet::DisconnectReason) {}

  // The way into a room.
  virtual void OnCreatedRoom() {}
  virtual void OnCreateRoomFailed(ReturnCode, const std::string&) {}
  virtual void OnJoinedRoom() {}
  virtual void OnJoinRoomFailed(ReturnCode, const std::string&) {}
  virtual void OnRejoinedRoom() {}
  virtual void OnRejoinRoomFailed(ReturnCode, const std::string&) {}

  // Who is in it. The local player leaves by OnLeftRoom, OnDismissRoom, or as one who is kicked.
  virtual void OnPlayerEnterRoom(const RoomNet::Player&) {}
  virtual void OnPlayerLeftRoom(const RoomNet::Player&, LeftRoomReason) {}
  virtual void OnLeftRoom() {}
  virtual void OnDismissRoom() {}
  virtual void OnOnlineState(const RoomNet::Player&, bool) {}
  virtual void OnTransferMaster(int) {}

  // What they tell. Changes hold only what was written, also where it was the same before.
  virtual void OnRoomPropertiesUpdate(const RoomNet::Properties&) {}
  virtual void OnRoomBasePropsUpdate() {}
  virtual void OnPlayerPropertiesUpdate(const RoomNet::Player&, const RoomNet::Properties&) {}
  virtual void OnPlayerBasePropsUpdate(const RoomNet::Player&) {}
  virtual void OnPlayerChat(const RoomNet::Player&, const std::string&) {}

  // The battle: all enter, all have loaded, all have ended.
  virtual void OnEnterGame() {}
  virtual void OnStartGame() {}
  virtual void OnEndGame() {}
  // Each frame comes once, and in its order. After a lost line the last of those that were missed is marked.
  virtual void OnFrames(const RoomNet::Frames&, bool /*isLast*/) {}

 private:
  RoomClient& client_;
};
