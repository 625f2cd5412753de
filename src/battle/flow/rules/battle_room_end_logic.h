#pragma once
#include <optional>
#include <string_view>

#include "battle/memory.h"
#include "battle/messages.h"
#include "battle/signal.h"
#include "config/enums/battleendtype.h"

class Battle;
class Room;

// Monsters that a room must be cleared of: neither traps nor summons that nobody can hurt.
int CountMonsters(const Battle& battle);

// Whether a goal of the current room is reached now. Goals of places and scores are judged when somebody moves or
// scores, and are never reached here.
bool IsGoalReached(const Battle& battle, BattleEndType type, std::string_view params);

// One condition by which a room is won or lost.
struct BattleResultParam {
  int endType = 0;              // BattleEndType, or BattleFailEndType of a fail rule
  std::string_view strParams;   // of its row
  bool hasHeld = false;         // it held already
  std::optional<Vec2> point{};  // where somebody has to come
};

// The rules of the room that the players are in. They come with the room's spawn row and tell the room's graph when one
// holds. A room without a rule by which it is won, is won when all its monsters are dead.
class BattleRoomEndLogic {
 public:
  explicit BattleRoomEndLogic(Battle& battle);
  void Update();

 private:
  using Rules = List<BattleResultParam>;

  void OnAvatarDeadMsg(const AvatarDeadMsg& message);
  void OnShowHitWhiteMsg(const ShowHitWhiteMsg& message);
  void OnRoomEndMsg(const RoomEndEventMsg& message);
  void OnRoomStartSpawnMsg(const RoomFlowMsg& message);
  void OnWaveClearMsg(const RoomFlowMsg& message);
  void OnSpawnEndMsg(const RoomFlowMsg& message);
  void OnSingleLineEnterMsg(const RoomFlowMsg& message);
  void OnSpecifyScoreMsg(const RoomFlowMsg& message);

  void SetupPathData(const BattleResultParam& rule) const;
  void ShowDestination(BattleResultParam& rule);
  std::optional<Vec2> FindPoint(std::string_view params) const;
  Avatar* WalkerOf(const BattleResultParam& rule) const;  // who has to come to the point

  // The first rule of the kind that hasn't held yet ends the room if it holds now.
  template <class Holds>
  void Judge(Rules& rules, int endType, Holds holds);
  void JudgeGoal(BattleEndType type);
  // All rules that time and places decide; answers whether one held.
  template <class Holds>
  bool JudgeFrame(Rules& rules, Holds holds);
  void Tell(const Rules& rules);
  void OnRoomEnd();

  bool HasArrived(const BattleResultParam& rule) const;
  bool HaveMonstersArrived(const BattleResultParam& rule);
  void CountKillScore(const Avatar& avatar);

  Battle& battle_;
  Subscriptions subscriptions_;
  Rules winRules_, failRules_;
  int curBeHitCount_ = 0;
  bool hasSpawnEnded_ = false;  // before that, no dead monster is the last
  List<int> curEnterIds_;       // monsters that came through
  List<int> destinations_;      // effects that are shown
};
