#include "player/rogue_run.h"

#include <algorithm>

#include "base/json.h"
#include "base/log.h"

namespace {
// What happens in a room: {"type":2,"data":{"add":100},"is_complete":false}. An empty text says nothing new.
void SetRoomParams(BattleRogueRoomData& room, const std::string& text) {
  if (text.empty()) return;
  JsonValue params;
  ReadJson(text, params);
  const auto has = [&](std::string_view key) {
    return std::ranges::any_of(params.Members(),
                               [key](const JsonValue::Member& member) { return member.first == key; });
  };
  if (!params["type"].IsNumber() || !has("data") || !params["is_complete"].IsBool()) {
    return Log::Error("The event of room {0} keeps what it was: {1}", room.roomId, text);
  }
  const JsonValue& data = params["data"];
  room.strRoomParams = text;
  room.rogueEventType = RogueEventType(params["type"].Int());
  room.eventParams = data.IsText() ? data.Text() : data.IsNull() ? "" : WriteJson(data);
  room.isComplete = params["is_complete"].Bool();
}

void SetSecondEvent(BattleRogueLayerData& stage, const std::string& text) {
  const auto room = std::ranges::find(stage.roomDatas, true, &BattleRogueRoomData::isTwiceEvent);
  if (room != stage.roomDatas.end()) SetRoomParams(*room, text);
}

BattleRogueLayerData* FindStage(BattleData& battle, int stageIndex) {
  const auto stage = std::ranges::find(battle.run.stages, stageIndex, &BattleRogueLayerData::stageIndex);
  return stage == battle.run.stages.end() ? nullptr : &*stage;
}

BattleRogueLayerData StageOf(const Messages::RogueStageInfo& record) {
  BattleRogueLayerData stage;
  stage.stageIndex = int(record.index());
  for (const Messages::RogueRoomInfo& room : record.roomlist()) {
    BattleRogueRoomData& added = stage.roomDatas.emplace_back();
    added.serverRoomId = int(room.roomid());
    added.rogueEventId = int(room.eventid());
    added.mapId = int(room.mapid());
  }
  stage.hasTwiceEvent = record.subeventid() != 0;
  if (stage.hasTwiceEvent) {
    BattleRogueRoomData& second = stage.roomDatas.emplace_back();
    second.rogueEventId = int(record.subeventid());
    second.mapId = int(record.submapid());
    second.isTwiceEvent = true;
  }
  for (const Messages::SmallShopItem& item : record.shopitemlist()) {
    stage.smallShopData.push_back({int(item.shopitemid()), item.isbuy()});
  }
  stage.ordealBuffIds.assign(record.ordealbufflist().begin(), record.ordealbufflist().end());
  return stage;
}

// What will happen in the rooms behind the current stage.
void UpdateRogueRoomInfo(BattleData& battle, const Messages::NextStageInfo& next) {
  BattleRogueLayerData* stage = FindStage(battle, battle.run.stageIndex + 1);
  if (!stage) return;
  for (BattleRogueRoomData& room : stage->roomDatas) {
    const auto event = std::ranges::find(next.roomeventlist(), std::uint32_t(room.serverRoomId),
                                         [](const Messages::RoomEvent& other) { return other.roomid(); });
    if (!room.isTwiceEvent && event != next.roomeventlist().end()) SetRoomParams(room, event->event());
  }
  SetSecondEvent(*stage, next.subevent());
}

// The screens count rerolls and refreshes themselves between the server's answers, and the client adds buffs of its own
// that last for some stages: both stay.
void UpdateInfoData(BattleRogueInfoData& run, const Messages::RogueInfo& info) {
  run.hp = info.hp();
  run.hpParam = info.hpparam();
  run.mp = info.mp();
  run.coupon = info.coupon();
  run.reviveTimes = int(info.revivecount());

  run.battleBuffDatas.clear();
  for (const Messages::RogueBuff& buff : info.bufflist()) {
    run.battleBuffDatas.push_back({int(buff.buffid()), int(buff.level()), int(buff.quality())});
  }
  auto& timed = run.battleTimeBuffDatas;
  std::erase_if(timed, [](const BattleRogueInfoData::RogueTimeBuffData& buff) { return !buff.isClientAdd; });
  std::vector<BattleRogueInfoData::RogueTimeBuffData> told;
  for (const Messages::RogueTimeBuff& buff : info.timebufflist()) {
    told.push_back({int(buff.startstage()), int(buff.keepstage()), int(buff.buffid())});
  }
  timed.insert(timed.begin(), told.begin(), told.end());
  run.battleWeaponBuffIds.clear();
  for (const Messages::RogueWeaponBuff& weapon : info.weaponbufflist()) {
    run.battleWeaponBuffIds.push_back({int(weapon.weaponid()), {weapon.bufflist().begin(), weapon.bufflist().end()}});
  }
}

BattleRogueInfoData InfoOf(const Messages::RogueInfo& info) {
  BattleRogueInfoData run;
  UpdateInfoData(run, info);
  run.buffResetCount = int(info.buffresetcount());
  run.weaponBuffResetCount = int(info.weaponbuffresetcount());
  run.shopResetCount = int(info.shopresetcount());
  run.supplyResetCount = int(info.npcrewardresetcount());
  return run;
}
}  // namespace

void RogueRun::ParseRogueInfo(BattleData& battle, int curStage, const std::string& curEvent,
                              const std::string& subEvent, const Messages::NextStageInfo& nextStage,
                              const google::protobuf::RepeatedPtrField<Messages::RogueStageInfo>& stages,
                              const Messages::RogueInfo& info) {
  battle.run.stageIndex = curStage;
  battle.run.info = InfoOf(info);
  auto& layers = battle.run.stages;
  layers.clear();
  std::ranges::transform(stages, std::back_inserter(layers), StageOf);
  std::ranges::stable_sort(layers, {}, &BattleRogueLayerData::stageIndex);

  int roomId = 0;
  for (BattleRogueLayerData& stage : layers) {
    for (BattleRogueRoomData& room : stage.roomDatas) room.roomId = ++roomId;
  }
  if (BattleRogueLayerData* stage = FindStage(battle, curStage)) {
    for (BattleRogueRoomData& room : stage->roomDatas) {
      if (!room.isTwiceEvent) SetRoomParams(room, curEvent);
    }
    SetSecondEvent(*stage, subEvent);
  }
  UpdateRogueRoomInfo(battle, nextStage);
}

void RogueRun::UpdateNextStageInfo(BattleData& battle, int serverRoomId, const std::string& curEvent,
                                   const std::string& subEvent, const Messages::NextStageInfo& nextStage) {
  ++battle.run.stageIndex;
  battle.run.roomIndex = serverRoomId;
  if (BattleRogueLayerData* stage = FindStage(battle, battle.run.stageIndex)) {
    const auto room = std::ranges::find(stage->roomDatas, serverRoomId, &BattleRogueRoomData::serverRoomId);
    if (room != stage->roomDatas.end()) SetRoomParams(*room, curEvent);
    SetSecondEvent(*stage, subEvent);
  }
  UpdateRogueRoomInfo(battle, nextStage);
}

void RogueRun::UpdateRogueInfo(BattleData& battle, const Messages::RogueInfo* info,
                               const Messages::NextStageInfo& nextStage) {
  if (info && battle.run.info) {
    UpdateInfoData(*battle.run.info, *info);
  } else if (info) {
    battle.run.info = InfoOf(*info);
  }
  UpdateRogueRoomInfo(battle, nextStage);
}

void RogueRun::SetRoomEvent(BattleData& battle, int roomId, const std::string& event) {
  for (BattleRogueLayerData& stage : battle.run.stages) {
    const auto room = std::ranges::find(stage.roomDatas, roomId, &BattleRogueRoomData::roomId);
    if (room != stage.roomDatas.end()) SetRoomParams(*room, event);
  }
}
