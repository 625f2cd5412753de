#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "config/enums.h"
#include "net/messages/room_line.pb.h"

// The room server without its line: rooms, their members, and the frames that keep a battle in step. It never looks
// into a battle. Every 1/15 s each room gets a frame with all that its members did since the last one; whoever runs the
// frames in their order sees the same battle.
//
// What a client says of others counts for nothing: inputs and properties are its own, only the master of a room may
// kick, choose a battle, begin it and end it, and the place of somebody who lost the line is given back for the key
// alone that came with it.
class RoomService {
 public:
  using Line = std::uint32_t;

  // `now` is in seconds, on any clock that doesn't go back.
  void Connect(Line line);
  void Disconnect(Line line);
  void Receive(Line line, const RoomNet::RoomMessage& message, double now);
  void Step(double now);
  std::function<void(Line, const RoomNet::RoomMessage&)> send;

  // That can be joined, and whose name has the query in it.
  std::vector<RoomNet::RoomEntry> Rooms(std::string_view query = {}) const;

 private:
  struct Member {
    std::int32_t actor = 0;
    Line line = 0;  // 0 while it is lost
    std::string key;
    std::string base;  // as the client wrote it
    RoomNet::RoomMessage properties;
    bool isReady = false;
    double lostAt = 0;
  };
  struct Room {
    std::uint64_t id = 0;
    std::string base;
    RoomNet::RoomMessage properties;
    std::int32_t master = 0;
    std::map<std::int32_t, Member> members;
    bool isLoading = false;                   // all have been told to enter the battle
    std::vector<std::int32_t> leftMeanwhile;  // whose heroes the battle will have
    bool isPlaying = false;
    RoomNet::Frame next;
    std::deque<RoomNet::Frame> frames;  // of the battle, all; in the hall, those of the last minute
    double nextAt = 0;
  };
  struct Client {
    bool isKnown = false;  // has named the application
    std::uint64_t room = 0;
    std::int32_t actor = 0;
  };

  ReturnCode Perform(Line line, const RoomNet::RoomMessage& request, RoomNet::RoomMessage& answer, double now);
  ReturnCode PerformInRoom(Room& room, Member& self, const RoomNet::RoomMessage& request, RoomNet::RoomMessage& answer);
  ReturnCode Create(Line line, const RoomNet::RoomMessage& request, RoomNet::RoomMessage& answer, double now);
  ReturnCode Join(Line line, const RoomNet::RoomMessage& request, RoomNet::RoomMessage& answer);
  ReturnCode Rejoin(Line line, const RoomNet::RoomMessage& request, RoomNet::RoomMessage& answer);
  Member& Admit(Room& room, std::int32_t actor, Line line, const RoomNet::RoomMessage& request);
  void Describe(const Room& room, const Member& self, RoomNet::RoomMessage& answer) const;
  void SendFrames(const Room& room, Line line, std::int64_t first, RoomNet::RoomMessage message);

  void Remove(Room& room, std::int32_t actor, LeftRoomReason reason);
  void Dissolve(const Room& room);
  void ChooseMaster(Room& room);
  void StartIfReady(Room& room);
  void Restart(Room& room, bool isPlaying);  // frames count from 1 again
  void SendFrame(Room& room);
  void TellAll(const Room& room, EventCode code, RoomNet::RoomMessage event = {}, std::int32_t except = 0);

  std::map<Line, Client> clients_;
  std::map<std::uint64_t, Room> rooms_;
  std::uint64_t lastRoom_ = 0;
};
