#pragma once
#include <string>
#include <vector>

#include "base/messages/battlemsg.h"
#include "base/messages/battleviewmsg.h"
#include "ui/battle/trailing_bar.h"
#include "ui/framework/view.h"

class Battle;
struct BattleconditionData;
struct MonsterspawnData;

// A condition by which the room is won or lost, as its spawn row names it.
struct RoomGoal {
  bool isFail = false;
  int type = 0;               // BattleEndType, or BattleFailEndType
  std::string_view params{};  // what they mean depends on the type
  int startFrame = 0;
};

// Its line on the display: what to do, and how far it has come.
class RoomEndNode final : public UiPart {
 public:
  Picture back{*this, "back", "Ui|glass"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text count{*this, "count"};
  Bar bar{*this, "bar", Color::Hex(0xffc23d)};

  void Init(const RoomGoal& goal, const BattleconditionData& row);
  void Follow(const Battle& battle);

 private:
  RoomGoal goal_;
  const BattleconditionData* row_ = nullptr;
  int shown_ = -1;
};

// What the fight is about: the conditions of the room, its tips, the time until the next wave, and that a room is done.
class GoalsPanel final : public UiPart {
 public:
  Node tip{*this, "tip"};
  Picture tipBack{*this, "tip/back", "Ui|glass"};
  Text tipTitle{*this, "tip/heading"};
  Text tipText{*this, "tip/words"};
  Picture done{*this, "done"};
  Text nextWave{*this, "nextWave"};
  Node goals{*this, "goals"};
  PanelOf<RoomEndNode> nodes[4]{{*this, "goals/1"}, {*this, "goals/2"}, {*this, "goals/3"}, {*this, "goals/4"}};

  float lowered = 0;  // where something else takes the corner

  On spawned{*this, &GoalsPanel::OnRoomStartSpawnMsg};
  On reached{*this, BattleMsg::RoomWaveEndSend::kId, &GoalsPanel::ClearGoals};
  On failed{*this, BattleMsg::RoomWaveFailEndSend::kId, &GoalsPanel::ClearGoals};
  On ended{*this, &GoalsPanel::OnRoomEndMsg};

  void OnCreate() override;
  void OnFrame() override;

 private:
  void OnRoomStartSpawnMsg(const BattleMsg::RoomStartSpawnLogic& message);
  void OnRoomEndMsg(const BattleViewMsg::RoomEnd& message);
  void AddGoals(std::string_view cell, bool isFail);
  void ClearGoals();
  void ShowTips(const Battle& battle);
  void ShowNextWave(const Battle& battle);

  int shownGoals_ = 0;
  float goalsPlace_ = 0;  // their height
  int roomId_ = -1;
  std::vector<std::string_view> tips_;  // of the room, that are still to come
  float tipLeft_ = 0;                   // seconds
  const MonsterspawnData* spawn_ = nullptr;
  int wave_ = 0, waveFrame_ = 0;
  int warned_ = 0;  // second of the count-down that was heard last
};
