#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "base/json.h"
#include "battle/setup.h"
#include "config/enums/trialtype.h"
#include "net/protocol/requester.h"
#include "net/room/room_listener.h"

class Battle;
class StepSource;

namespace Messages {
class MainTrialFightRequest;
}

// The battle that a team enters: the master writes it into the room's properties when all are fit to fight.
struct EnterBattleData {
  TrialType trialType{};
  std::int32_t index = 0;
  std::int32_t trialTplId = 0;  // group of the goal, or the beacon's template
  std::int32_t battleId = 0;
  std::int32_t battleMapId = 0;
  BattleType battleType{};
  std::int32_t trialGradeId = 0;
  std::string mapName;  // as the players read it
  std::int32_t randFactor = 0;
  std::int32_t gradeGroup = 0;
  std::string extData;  // JSON of BeaconJsonData
};
JSON_FIELDS(EnterBattleData, trialType, index, trialTplId, battleId, battleMapId, battleType, trialGradeId, mapName,
            randFactor, gradeGroup, extData)

Messages::MainTrialFightRequest EntryTo(const EnterBattleData& battle);

// The way of each member into the battle that the team's master begins: he builds it from the room's properties, as all
// do, pays his entry, and steps it with the others.
class TeamBattle final : public Requester, public Owner, private RoomListener {
 public:
  TeamBattle();
  ~TeamBattle() override;

 private:
  void Name(std::string battle);
  void PayEntry(const EnterBattleData& battle);
  template <class Reply>
  void OnEntryPaid(const Reply& reply);
  void StartBattle();
  std::unique_ptr<StepSource> MakeSteps(const Battle& battle);

  void OnCreatedRoom() override;
  void OnJoinedRoom() override;
  void OnRejoinedRoom() override { OnJoinedRoom(); }  // it may have been named meanwhile
  void OnEnterGame() override;
  void OnRoomPropertiesUpdate(const RoomNet::Properties& changes) override;

  std::string battle_;                     // JSON of EnterBattleData: the last that the master named
  bool inBattleState_ = false;             // the entry to the room's battle was asked for
  std::optional<BattleSetup> nextBattle_;  // as the room was when its master began
};
