#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "net/messages/room_line.pb.h"
#include "net/room/room_listener.h"

// Whether a packet can hold one more frame or input. A larger one would travel in pieces, and be lost with any of them.
template <class Part>
bool FitsIn(const RoomNet::RoomMessage& packet, const Part& part) {
  constexpr std::size_t kMost = 1200, kFrame = 5;  // bytes; around each part
  return packet.ByteSizeLong() + part.ByteSizeLong() + kFrame <= kMost;
}

// What a member and the room server exchange 15 times a second: what the player does goes out, and comes back in the
// frames for all. Packets may get lost and nobody waits for one: each holds all that the other end hasn't confirmed.
//
// Frames and inputs count from 1 in each series, which is a battle or the hall between two. So packets that were under
// way when one ended are known, and dropped.
class FrameExchange {
 public:
  void Begin(std::uint32_t series, std::int64_t lastFrame);  // the first one to come follows that
  std::int64_t lastFrame() const { return lastFrame_; }

  void Add(RoomNet::Input input);          // of the player; it is sent until it has come back
  std::vector<RoomNet::Input> TakeOpen();  // that haven't, and now won't

  std::optional<RoomNet::RoomMessage> NextPacket(float seconds);  // when one is due; `seconds` have passed
  // The frames that are new, in their order. `actor` is the player's number in the room.
  RoomNet::Frames Take(const RoomNet::RoomMessage& packet, int actor);

 private:
  std::uint32_t series_ = 0;
  std::int64_t lastFrame_ = 0;
  std::vector<RoomNet::Input> open_;
  std::uint32_t lastInput_ = 0, lastSent_ = 0;  // their numbers
  float sincePacket_ = 0;
};
