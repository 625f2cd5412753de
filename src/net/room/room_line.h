#pragma once
#include <cstdint>
#include <memory>
#include <string>

namespace RoomNet {
class RoomMessage;
}

// What carries messages to the room server and back. RoomClient drives one; a test can bring a line of its own.
class RoomLine {
 public:
  class Listener {
   public:
    virtual void OnLineConnected() = 0;
    virtual void OnLineDisconnected() = 0;
    virtual void OnMessage(const RoomNet::RoomMessage& message) = 0;

   protected:
    ~Listener() = default;
  };

  virtual ~RoomLine() = default;
  // Whether the attempt could begin. The listener hears when the line stands, and when it ends. An attempt doesn't end
  // by itself.
  virtual bool Connect(const std::string& host, std::uint16_t port) = 0;
  virtual void Disconnect() = 0;  // when all has arrived, and the listener hears of it
  virtual void Drop() = 0;        // the line or the attempt, at once, and the listener hears nothing
  virtual void Send(const RoomNet::RoomMessage& message) = 0;  // reliably and in order
  virtual void SendUnreliably(const RoomNet::RoomMessage& message) = 0;
  virtual void Service(Listener& listener) = 0;  // every frame: sends, and tells what came
};

// Over the network: ENet on UDP.
std::unique_ptr<RoomLine> MakeRoomLine();

// Shared with the server's end of the line.
inline constexpr float kSecondsOfSilence = 10;             // and a line is dead
inline constexpr float kSecondsAPlaceIsKept = 70;          // for a player of a battle whose line is
inline constexpr std::size_t kRoomMessageLimit = 1 << 20;  // bytes; a player's snapshot holds all heroes
