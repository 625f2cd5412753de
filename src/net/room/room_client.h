#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/singleton.h"
#include "config/enums/operationcode.h"
#include "net/room/frame_exchange.h"
#include "net/room/room.h"
#include "net/room/room_line.h"
#include "net/room/room_listener.h"

// The client's end of the room server: the line, the room that the player is in, and what its members tell. The game
// server names address and port with each room; there is none built in.
//
//   RoomClient& rooms = RoomClient::Instance();
//   rooms.Connect(reply.ip(), reply.port(), ownBaseProps);   // OnConnected, then:
//   rooms.JoinRoom(id);                                      // OnJoinedRoom, then:
//   for (const auto& [actor, player] : rooms.CurrentRoom()->players) ...
//
// Answers and events come to RoomListeners, from inside Update. Operations say whether they went out; one that can't is
// logged and never sent later. Only the room's master may kick, begin a battle and end it; the server sees to that.
class RoomClient final : public OwnedSingleton<RoomClient>, private RoomLine::Listener {
 public:
  enum class State : std::uint8_t {
    PeerCreated,
    Connecting,
    Connected,
    Disconnecting,
    Disconnected,
    Joining,
    Joined,
    Leaving
  };

  explicit RoomClient(std::unique_ptr<RoomLine> line = MakeRoomLine());
  void Update(float seconds);  // every frame

  // --- The line. One that breaks is called again and again, and the player takes up his place in the room.
  bool Connect(std::string host, std::uint16_t port, RoomNet::PlayerBaseProps self);
  bool Reconnect();   // to the same server, as the same player; the room is still known
  void Disconnect();  // and leaves the room
  State state() const { return state_; }
  const std::string& host() const { return host_; }
  std::uint16_t port() const { return port_; }
  bool IsConnectedAndReady() const { return state_ == State::Connected || state_ == State::Joined; }
  std::int64_t ping() const { return ping_; }            // milliseconds; 3000 without an answer
  std::function<void(std::int64_t average)> reportPing;  // asked for when the player disconnects

  // --- The room
  bool InRoom() const { return state_ == State::Joined && room_; }
  const RoomNet::Room* CurrentRoom() const { return room_ ? &*room_ : nullptr; }  // also while the line is lost
  const RoomNet::Player& LocalPlayer() const;
  bool IsMaster() const { return InRoom() && room_->masterId == LocalPlayer().actorNumber; }

  bool CreateRoom(const RoomNet::RoomBaseProps& baseProps, const RoomNet::Properties& properties);
  bool JoinRoom(std::uint64_t roomId);
  bool RejoinGame();  // the room of a battle, after the line was lost
  bool LeaveRoom();
  bool KickUser(int actor);

  // Written here at once, too. Before a room the own properties wait, and go with the player into the next one.
  bool SetRoomProperties(const RoomNet::Properties& changes);
  bool SetOwnProperties(const RoomNet::Properties& changes);
  bool SetRoomBaseProps(const RoomNet::RoomBaseProps& props);  // the master's
  bool SetOwnBaseProps(const RoomNet::PlayerBaseProps& props);
  bool ToggleRoomProperty(std::string_view key);  // a signal: each write is a change
  bool SendRoomChat(std::string_view text);

  // --- The battle, and the hall before it
  bool EnterGame();
  bool GameReady();
  bool EndGame();
  bool SendInput(RoomNet::Input input);  // waits while the line is lost
  // Those that no frame has brought yet, for whoever goes on alone. Else a stick that was let go would stay pressed.
  std::vector<RoomNet::Input> TakeOpenInputs() { return frames_.TakeOpen(); }

 private:
  friend class RoomListener;
  enum class Needs : std::uint8_t { Room, Connection };

  void OnLineConnected() override;
  void OnLineDisconnected() override;
  void OnMessage(const RoomNet::RoomMessage& message) override;
  void OnAnswer(const RoomNet::RoomMessage& answer);
  void OnEvent(const RoomNet::RoomMessage& event);
  void OnLeave(const RoomNet::RoomMessage& event);
  void OnPong();
  void EndIfSilent();
  void ReturnToRoom(float seconds);
  void TakeFrames(const RoomNet::RoomMessage& message);

  bool Send(OperationCode code, Needs needs, RoomNet::RoomMessage message);
  void SendPing();
  void EnterRoom(const RoomNet::RoomMessage& answer);
  void GreetMembers();
  void LeaveLocally();

  template <class... Parameters, class... Arguments>
  void Tell(void (RoomListener::*method)(Parameters...), const Arguments&... arguments);

  std::unique_ptr<RoomLine> line_;
  std::string host_;
  std::uint16_t port_ = 0;
  State state_ = State::PeerCreated;
  std::string key_;       // proves to the server who rejoins
  RoomNet::Player self_;  // outside of rooms
  std::optional<RoomNet::Room> room_;
  FrameExchange frames_;

  std::vector<RoomListener*> listeners_;  // null: gone during a call
  int calls_ = 0;

  float silence_ = 0;     // seconds in which nothing came
  float away_ = 0;        // seconds since the line to the room broke
  float callsAgain_ = 0;  // on the same count: not before
  float sincePing_ = 0;
  double clock_ = 0;                  // seconds
  std::optional<double> pingSentAt_;  // while an answer is due
  std::int64_t ping_ = 3000, pings_ = 0, allPings_ = 0;
};
