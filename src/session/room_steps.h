#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <vector>

#include "base/owner.h"
#include "net/messages/room_line.pb.h"
#include "net/room/room_listener.h"
#include "session/battle_pace.h"
#include "session/step_source.h"

class Battle;
class RoomClient;

// What a player does, as it travels; nothing where it doesn't.
std::optional<RoomNet::Input> ToRoom(const BattleInput& input);
std::optional<BattleInput> FromRoom(const RoomNet::Input& wire, std::uint64_t userId);
std::optional<BattleInput> FromFrame(const RoomNet::Input& wire, std::uint64_t userId);  // as it acts in a team

bool HasOthers(const RoomClient& room);  // also while the line is lost

// The steps of a team's battle. Nobody acts on it directly: what a player does goes to the room server, comes back in a
// numbered frame, and acts in that frame for all. So all see the same battle, whatever their lines do:
//
// - Frames run in the order of their numbers, each once. While one is missing the battle waits.
// - What somebody presses whose hero is dead waits until the hero lives again.
// - Whoever left for good is named by a frame, and that frame ends the hero.
// - A lost line is tried again for a minute. Then the frames that were missed come, and the battle catches up. After
//   that minute, or alone from the start, the battle goes on by the own clock; the others' heroes fall.
// - Whoever is the last one there may pause: then the own clock counts, too.
// - The result counts once all who are there have ended.
class RoomSteps final : public StepSource, public Owner, private RoomListener {
 public:
  RoomSteps(const Battle& battle, RoomClient& room);

  bool Begin() override;
  void Input(BattleInput input) override;
  std::optional<std::vector<BattleInput>> Next(float seconds) override;
  float Part() const override;
  bool IsSettled(bool isBattleOver) override;

  void End() {  // whatever the others do
    stage_ = Stage::kEnded;
    frames_.clear();
  }

  // What a screen tells the player.
  std::function<void(bool isReconnecting)> onReconnecting = [](bool) {};
  std::function<void()> onOffline = [] {};
  std::function<void()> onRejoinRefused = [] {};  // and the battle stands still until End()

 private:
  enum class Stage : std::uint8_t { kLoading, kReady, kFighting, kHasToldEnd, kEnded };
  enum class Line : std::uint8_t { kRoom, kLost, kCatchingUp, kRefused, kNone };  // kNone: steps are the client's own

  void OnDisconnected(RoomNet::DisconnectReason reason) override;
  void OnRejoinedRoom() override;
  void OnRejoinRoomFailed(ReturnCode code, const std::string& message) override;
  void OnPlayerLeftRoom(const RoomNet::Player& player, LeftRoomReason reason) override;
  void OnLeftRoom() override { GoLocal(); }
  void OnStartGame() override;
  void OnEndGame() override;
  void OnFrames(const RoomNet::Frames& frames, bool isLast) override;
  void OnRoomPropertiesUpdate(const RoomNet::Properties& changes) override;
  void OnPlayerPropertiesUpdate(const RoomNet::Player&, const RoomNet::Properties&) override { EndIfAllEnded(); }
  void OnOnlineState(const RoomNet::Player&, bool) override { EndIfAllEnded(); }
  void OnTransferMaster(int) override { EndIfAllEnded(); }

  bool HasStarted() const { return stage_ >= Stage::kFighting; }
  bool IsOwnPace() const { return line_ == Line::kNone || stage_ == Stage::kEnded; }
  void GoLocal();
  void WaitForLine(float seconds);
  void EndIfAllEnded();
  std::uint64_t UserOf(int actor) const;
  std::vector<BattleInput> InputsOf(const RoomNet::Frame& frame) const;
  std::vector<BattleInput> HoldBack(std::vector<BattleInput> inputs);

  const Battle& battle_;
  RoomClient& room_;
  Stage stage_ = Stage::kLoading;
  Line line_ = Line::kRoom;
  bool isPaused_ = false;
  std::deque<RoomNet::Frame> frames_;
  std::map<std::uint64_t, std::vector<BattleInput>> held_;  // by user
  std::vector<BattleInput> own_;                            // for the next step at the own pace
  Vec2 lastStick_;
  float lostFor_ = 0;
  TeamPace teamPace_;
  BattlePace pace_;  // without a room
};
