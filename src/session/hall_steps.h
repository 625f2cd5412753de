#pragma once
#include <cstdint>
#include <deque>
#include <string>
#include <vector>

#include "net/messages/room_line.pb.h"
#include "net/room/room_listener.h"
#include "session/battle_pace.h"
#include "session/step_source.h"

class Battle;
class HallLogic;
class RoomClient;

// The steps of the hall, and whoever walks there. Alone the player moves by the own clock. In a team all members'
// heroes are there; what they do travels by the frames of the team's room, as in a battle, and each frame is a step. So
// nobody sends where they are, but for the moment when somebody comes.
class HallSteps final : public StepSource, private RoomListener {
 public:
  HallSteps(Battle& hall, RoomClient& room);

  void Input(BattleInput input) override;
  std::optional<std::vector<BattleInput>> Next(float seconds) override;
  float Part() const override;

  std::string OwnPosition() const;  // as the others read it

 private:
  void OnJoinedRoom() override;
  void OnRejoinedRoom() override;
  void OnPlayerEnterRoom(const RoomNet::Player& player) override;
  void OnPlayerPropertiesUpdate(const RoomNet::Player& player, const RoomNet::Properties& changes) override;
  void OnPlayerLeftRoom(const RoomNet::Player& player, LeftRoomReason reason) override;
  void OnLeftRoom() override { RemoveMembers(); }
  void OnDismissRoom() override { RemoveMembers(); }
  void OnDisconnected(RoomNet::DisconnectReason) override { RemoveMembers(); }
  void OnFrames(const RoomNet::Frames& frames, bool isLast) override;

  HallLogic& Logic();
  void AddMembers();
  void Add(const RoomNet::Player& player);
  void Remove(std::uint64_t userId);
  void RemoveMembers();
  std::vector<BattleInput> TakeOwn();

  void StepAside();
  Vec2 PlaceOf(const RoomNet::Player& player) const;
  std::optional<Vec2> ReadPosition(const std::string& text) const;  // nothing where it is no place of the hall

  Battle& hall_;
  RoomClient& room_;
  std::deque<RoomNet::Frame> frames_;
  std::vector<BattleInput> own_;        // for the next step here alone
  std::vector<std::uint64_t> members_;  // whose heroes were added
  TeamPace teamPace_;
  BattlePace pace_;
};
