#pragma once
#include <string_view>

#include "battle/memory.h"
#include "battle/messages.h"
#include "battle/signal.h"

class Battle;

// One condition by which a room is won or lost.
struct BattleResultParam {
  int endType = 0;  // BattleEndType, or BattleFailEndType of a fail rule
  std::string_view strParams;
  bool isFake = false;  // it held already
  Vec2 point = {};
  int count = 0;
};

// The rules of the room that the players are in. They come with the room's spawn row and tell the room's graph when one
// holds.
class BattleRoomEndLogic {
 public:
  explicit BattleRoomEndLogic(Battle& battle);
  void Update();

 private:
  void OnAvatarDeadMsg(const AvatarDeadMsg& message);
  void OnShowHitWhiteMsg(const ShowHitWhiteMsg& message);
  void OnRoomEndMsg(const RoomEndEventMsg& message);
  void OnRoomStartSpawnMsg(const RoomFlowMsg& message);
  void OnSingleLineEnterMsg(const RoomFlowMsg& message);
  void OnSpecifyScoreMsg(const RoomFlowMsg& message);
  void OnRoomEnd();

  Battle& battle_;
  Subscriptions subscriptions_;
  List<BattleResultParam> winRules_, failRules_;
  int roomStartSpawn_ = 0, curBeHitCount_ = 0;
  List<int> goalAvatars_;  // templates of the dead, in order
  List<int> curEnterIds_;
};
