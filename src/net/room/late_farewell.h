#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "net/messages/room_line.pb.h"
#include "net/room/room_line.h"

// For a player who left his room while the line was broken: tells the server as soon as that can be reached again, on a
// line of its own, for he may be in another room by then. Else the others wait for him as long as his place is kept.
class LateFarewell final : private RoomLine::Listener {
 public:
  LateFarewell(std::string host, std::uint16_t port, std::vector<RoomNet::RoomMessage> words, float seconds);
  bool Update(float seconds);  // every frame; false once it is over

 private:
  void OnLineConnected() override;
  void OnLineDisconnected() override { isOver_ = isSaid_; }
  void OnMessage(const RoomNet::RoomMessage&) override {}

  std::unique_ptr<RoomLine> line_ = MakeRoomLine();
  std::string host_;
  std::uint16_t port_;
  std::vector<RoomNet::RoomMessage> words_;
  float left_, callsIn_ = 0;  // seconds
  bool isSaid_ = false, isOver_ = false;
};
