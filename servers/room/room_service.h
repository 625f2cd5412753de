#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "config/enums/eventcode.h"
#include "config/enums/leftroomreason.h"
#include "config/enums/returncode.h"
#include "net/messages/room_line.pb.h"

// The room server without its line: rooms, their members, and the frames that keep a battle in step. It never looks
// into a battle. Every 1/15 s each room gets a frame with all that its members did since the last one; whoever runs the
// frames in their order sees the same battle.
//
// Frames and inputs travel as FrameExchange says it: packets may get lost. Whoever loses the line in a battle has
// his place for 70 s, and then hears how it went on, also when it is over. In the hall he has left for the others, but
// his place is kept for half a minute, also that of the master.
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
  void RemoveUser(std::uint64_t user);  // who plays elsewhere now, and won't come back
  std::function<void(Line, const RoomNet::RoomMessage&)> send, sendUnreliably;
  std::function<void(Line)> drop = [](Line) {};  // a line that is dead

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
    double heardAt = 0, lostAt = 0;
    std::uint32_t series = 0;    // in which he is, by his own word
    std::int64_t lastFrame = 0;  // that he has, or gets reliably
    std::uint32_t lastInput = 0;
  };
  struct Series {
    std::uint32_t id = 0;
    std::deque<RoomNet::Frame> frames;  // of a battle, all; of the hall, those of the last minute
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
    Series series, last;  // in the hall, the last one is a battle that somebody may have to catch up with
    RoomNet::Frame next;
    double nextAt = 0;  // seconds: half a frame goes by between two packets
    bool isHalfway = false;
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
  ReturnCode TakeUp(Room& room, Member& self, Line line, const RoomNet::RoomMessage& request,
                    RoomNet::RoomMessage& answer);  // the place that he had
  Member& Admit(Room& room, std::int32_t actor, Line line, const RoomNet::RoomMessage& request);
  void Describe(const Room& room, const Member& self, RoomNet::RoomMessage& answer) const;
  void SendMissed(const Room& room, Member& self, std::int64_t first);

  // The battle has ended, and he hasn't heard of it yet.
  static bool MissedEnd(const Room& room, const Member& member) {
    return !room.isPlaying && member.series != room.series.id;
  }
  static bool HasFightFor(const Room& room, const Member& member) { return room.isPlaying || MissedEnd(room, member); }
  static bool IsFighting(const Room& room);  // also: somebody still is
  void Remove(Room& room, std::int32_t actor, LeftRoomReason reason);
  void RemoveAbsent(Room& room);
  void TellAway(const Room& room, const Member& member);
  void Dissolve(Room& room);
  void ChooseMaster(Room& room);
  void StartIfReady(Room& room);
  void Restart(Room& room, bool isPlaying);  // frames count from 1 again
  static void CloseFrame(Room& room);
  void TakePacket(const Client& client, const RoomNet::RoomMessage& packet, double now);
  void SendUnconfirmed(const Room& room);
  void SendFrames(const Series& series, Line line, std::int64_t first);  // all from there on, reliably
  void TellAll(const Room& room, EventCode code, RoomNet::RoomMessage event = {}, std::int32_t except = 0);

  std::map<Line, Client> clients_;
  std::map<std::uint64_t, Room> rooms_;
  std::uint64_t lastRoom_ = 0;
};
