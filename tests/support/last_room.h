/*
 * Makes the server's message for a run with a single stage and a single room, in which the hero
 * stands with 1000 health.
 */
#pragma once
#include <string_view>

#include "base/text.h"
#include "config/enums/rogueeventtype.h"
#include "net/messages/rogue.pb.h"

// A run as it was left before its last fight. The event waits behind the boss.
inline Messages::RogueEnterPlace RunInItsLastRoom(RogueEventType event = RogueEventType::RET_EffectChange) {
  // The room is named twice, as the current one and in the stage's list, and both must agree.
  constexpr int kLair = 2021, kRoom = 11;
  constexpr std::string_view kData =
      R"({"all":[1,2,3],"choose":2,"add":10,"buff_choose":[{"buff_id":1,"level":1,"quality":1}]})";
  Messages::RogueEnterPlace run;
  run.set_isstartrogue(true);
  run.set_grade(1);
  run.set_stage(1);
  run.set_roomid(kRoom);
  // The event's number here must equal the room's eventid below.
  run.set_curevent(Format(R"({"type":{0},"data":{1},"is_complete":false})", int(event), kData));
  run.mutable_rogueinfo()->set_hp(1000);
  Messages::RogueStageInfo& stage = *run.add_stageinfolist();
  stage.set_index(1);
  Messages::RogueRoomInfo& room = *stage.add_roomlist();
  room.set_roomid(kRoom);
  room.set_eventid(std::uint32_t(event));
  room.set_mapid(kLair);
  return run;
}
