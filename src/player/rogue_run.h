#pragma once
#include <string>

#include "battle/setup.h"
#include "net/messages/records.pb.h"

// A rogue run as the game server tells it. The run is made of stages, a stage of rooms, a room of one event; after each
// step the server says what the next stage holds and how the hero stands. The battle's description mirrors that, for
// the battle and its screens. What the server leaves out stays as it is.
namespace RogueRun {

// A run begins, or goes on after a restart. The rooms are numbered through the whole run.
void ParseRogueInfo(BattleData& battle, int curStage, const std::string& curEvent, const std::string& subEvent,
                    const Messages::NextStageInfo& nextStage,
                    const google::protobuf::RepeatedPtrField<Messages::RogueStageInfo>& stages,
                    const Messages::RogueInfo& info);

// The player went on into a room of the next stage.
void UpdateNextStageInfo(BattleData& battle, int serverRoomId, const std::string& curEvent, const std::string& subEvent,
                         const Messages::NextStageInfo& nextStage);

// An event, a sale, a purchase or an ordeal was answered. info: null where the answer has none.
void UpdateRogueInfo(BattleData& battle, const Messages::RogueInfo* info, const Messages::NextStageInfo& nextStage);

// A room has another event now.
void SetRoomEvent(BattleData& battle, int roomId, const std::string& event);

}  // namespace RogueRun
