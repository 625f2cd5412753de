#pragma once
#include <optional>
#include <string>

#include "base/owner.h"
#include "base/routine.h"
#include "battle/flow/pve_battle_logic.h"

class Room;

// A battle through rooms that come one by one: the base of rogue runs and theme races. Once a room is over nobody is
// hurt in it any more, and portals lead on. Whoever takes one is held for a moment in which the next room is built. He
// enters it when the session says so, since a server may have to agree; the room that he left is gone then.
//
//   OnRoomOver() -> OpenPortals() -> InputKind::kAction -> passage() -> EnterNextRoom()
class RunBattleLogic : public PveBattleLogic, public Owner {
 public:
  using PveBattleLogic::PveBattleLogic;

  const Passage* passage() const override { return passage_ ? &*passage_ : nullptr; }
  List<int> SpawnsToCome() const override { return spawnsToCome_; }
  void OnInput(const BattleInput& input) override;

 protected:
  void LoadMapResources() override;
  void LoadHeroRes() override;
  void Begin() override;
  void End() override;
  void SetupScore() override {}
  void GameOver(const RoomFlowMsg& message) override;
  void OnRoomEndMsg(const RoomFlowMsg& message) override;

  // What the mode has to say. A room that can't be built throws.
  virtual Room& BuildRoom(int roomId, Vec2 corner, bool isFirst) = 0;
  virtual int FirstRoom() const = 0;
  virtual bool IsResumed() const = 0;                                      // the first room was entered before
  virtual bool WasRoomOver() const { return false; }                       // and its fight was over, too
  virtual void OnRoomBegin(Room&) {}                                       // its doors are closed, its fight begins
  virtual void OnRoomOver(bool isCleared) = 0;                             // also of the last room, after the victory
  virtual std::optional<RogueEventType> BehindDoor(int roomId) const = 0;  // nullopt: the door leads nowhere
  virtual void OnAction(ActionPoint& point) = 0;                           // other than a portal

  void ExpectRoom(int mapId);  // some time
  void OpenPortals();
  void BeginPassage(int roomId, std::string_view doorId);
  void EnterNextRoom();
  void StayHere();       // nobody lets him pass
  Hero* player() const;  // null while he is dead
  Room& CurRoom() const;
  // A point of the room's template by name; where it has none, the one where players are born.
  Vec2 PlaceInRoom(std::string_view name) const;

 private:
  void BeginRoom();
  void ComeIn(Hero& hero) const;
  void FinishRoom(bool isCleared);
  void SetupMusic(const Room& room);
  Routine BuildNextRoom();

  std::optional<Passage> passage_;
  RoutineHandle building_;
  bool isRoomOver_ = false;
  List<int> spawnsToCome_;
  std::string_view music_;
};
