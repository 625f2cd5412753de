#include <algorithm>
#include <string>
#include <vector>

#include "base/json.h"
#include "config/cells.h"
#include "config/tables/mainrogue.h"
#include "config/tables/map.h"
#include "config/tables/roguestage.h"
#include "net/messages/rogue.pb.h"
#include "servers/game/behaviours.h"

// A rogue run: a row of stages, each a room with a fight and an event after it. The run under way is part of the
// player's state, so it goes on after a restart.

namespace {
enum RoomEventType : std::uint8_t { kCoupons = 1, kLifeBall = 2, kItemReward = 7 };

constexpr int kCouponsGained = 50;
constexpr int kLifeGained = 100;  // per mille of the hero's health
constexpr int kCoinsGained = 200;
constexpr std::uint32_t kFull = 1000;  // health and energy in per mille

RoomEventType EventOf(std::uint32_t stage) {
  constexpr RoomEventType kTurns[] = {kCoupons, kLifeBall, kItemReward};
  return kTurns[stage % std::size(kTurns)];
}

// What the client knows of a room's event. The fields are named as it expects them.
struct RoomEvent {
  int type = 0;
  JsonValue data;
  bool is_complete = false;
};
JSON_FIELDS(RoomEvent, type, data, is_complete)

std::string EventText(std::uint32_t stage) {
  RoomEvent event;
  event.type = EventOf(stage);
  if (event.type == kItemReward) {
    JsonValue& item = event.data.Set("item", {});
    item.Set("id", kCoin);
    item.Set("num", kCoinsGained);
  } else {
    event.data.Set("add", event.type == kCoupons ? kCouponsGained : kLifeGained);
  }
  return WriteJson(event);
}

std::vector<const RoguestageData*> StagesOf(std::uint32_t grade) {
  std::vector<const RoguestageData*> stages;
  for (const RoguestageData& row : GetConfigDic<RoguestageData>()) {
    if (row.grade == static_cast<int>(grade)) stages.push_back(&row);
  }
  std::ranges::sort(stages, {}, &RoguestageData::sort);
  return stages;
}

// Every stage has one room, and the room has the stage's number.
void EnterStage(Messages::RogueEnterPlace& run, std::uint32_t stage) {
  run.set_stage(stage);
  run.set_roomid(stage);
  run.set_curevent(EventText(stage));
  run.clear_nextstageinfo();
  if (stage >= static_cast<std::uint32_t>(run.stageinfolist_size())) return;
  Messages::RoomEvent& next = *run.mutable_nextstageinfo()->add_roomeventlist();
  next.set_roomid(stage + 1);
  next.set_event(EventText(stage + 1));
}

// What the stage that the player leaves is worth.
void RewardStage(Player& player, google::protobuf::RepeatedPtrField<Messages::Item>& shown) {
  const Messages::RogueEnterPlace& run = player.rogueinfo();
  for (const auto& [id, count] : ItemList(StagesOf(run.grade()).at(run.stage() - 1)->basicReward)) {
    Give(player, id, static_cast<std::uint32_t>(count));
    Messages::Item& item = *shown.Add();
    item.set_tplid(id);
    item.set_count(static_cast<std::uint32_t>(count));
  }
}

void TakeHealth(Messages::RogueInfo& info, const auto& request) {
  info.set_hp(request.hp());
  info.set_mp(request.mp());
}
}  // namespace

static const Feature rogue([](Behaviours& on) {
  on.Command<RogueStart>([](Player& player, const RogueStartRequest& request, RogueStartResponse& reply) {
    const auto grade = GetConfigDic<MainrogueData>().Find(static_cast<int>(request.grade()));
    const auto stages = StagesOf(request.grade());
    if (!grade || stages.empty()) return ERR_ROUGE_START;
    if (player.guardianlevel() < static_cast<std::uint32_t>(grade->guadianLv)) return ERR_ROGUE_LOCK;
    if (!Pay(player, std::to_string(kEnergy) + ',' + std::to_string(grade->apCost))) return ERR_MAIN_ENERGY_NOT_ENOUGH;

    Messages::RogueEnterPlace& run = *player.mutable_rogueinfo();
    run.Clear();
    run.set_isstartrogue(true);
    run.set_grade(request.grade());
    run.mutable_rogueinfo()->set_hp(kFull);
    run.mutable_rogueinfo()->set_mp(kFull);
    // The first map belongs to the guided battle; the others are spread over the run, the last for its end.
    const auto maps = GetConfigDic<MapData>();
    for (std::size_t i = 0; i < stages.size(); ++i) {
      const auto map = 1 + i * static_cast<std::size_t>(maps.size() - 1) / stages.size();
      Messages::RogueStageInfo& stage = *run.add_stageinfolist();
      stage.set_index(static_cast<std::uint32_t>(i + 1));
      Messages::RogueRoomInfo& room = *stage.add_roomlist();
      room.set_roomid(stage.index());
      room.set_eventid(EventOf(stage.index()));
      room.set_mapid(static_cast<std::uint32_t>(maps[static_cast<int>(map)].id));
    }
    EnterStage(run, 1);

    *reply.mutable_stageinfolist() = run.stageinfolist();
    *reply.mutable_rogueinfo() = run.rogueinfo();
    *reply.mutable_nextstageinfo() = run.nextstageinfo();
    reply.set_curevent(run.curevent());
    return SUCCESSED;
  });

  on.Command<RogueDoEvent>([](Player& player, const RogueDoEventRequest& request, RogueDoEventResponse& reply) {
    Messages::RogueEnterPlace& run = *player.mutable_rogueinfo();
    if (!run.isstartrogue()) return ERR_ROUGE_START;
    RoomEvent event;
    ReadJson(run.curevent(), event);
    if (event.is_complete) return ERR_ROUGE_EVENT_COMPLETE;
    event.is_complete = true;
    run.set_curevent(WriteJson(event));

    Messages::RogueInfo& info = *run.mutable_rogueinfo();
    TakeHealth(info, request);
    switch (EventOf(run.stage())) {
      case kCoupons:
        info.set_coupon(info.coupon() + kCouponsGained);
        break;
      case kLifeBall:
        info.set_hpparam(info.hpparam() + kLifeGained);
        break;
      case kItemReward:
        Give(player, kCoin, kCoinsGained);
        Messages::Item& item = *reply.mutable_reward()->add_itemlist();
        item.set_tplid(kCoin);
        item.set_count(kCoinsGained);
        break;
    }
    *reply.mutable_rogueinfo() = info;
    return SUCCESSED;
  });

  on.Command<RogueNextStage>([](Player& player, const RogueNextStageRequest& request, RogueNextStageResponse& reply) {
    Messages::RogueEnterPlace& run = *player.mutable_rogueinfo();
    if (!run.isstartrogue()) return ERR_ROUGE_START;
    if (request.roomid() != run.stage() + 1 || run.stageinfolist_size() <= static_cast<int>(run.stage())) {
      return ERR_ROUGE_ROOM;
    }
    RewardStage(player, *reply.mutable_itemlist());
    TakeHealth(*run.mutable_rogueinfo(), request);
    EnterStage(run, run.stage() + 1);

    reply.set_curevent(run.curevent());
    *reply.mutable_rogueinfo() = run.rogueinfo();
    if (run.has_nextstageinfo()) *reply.mutable_nextstageinfo() = run.nextstageinfo();
    return SUCCESSED;
  });

  on.Command<RogueClean>([](Player& player, const RogueCleanRequest& request, RogueCleanResponse& reply) {
    const Messages::RogueEnterPlace& run = player.rogueinfo();
    if (!run.isstartrogue()) return SUCCESSED;
    const bool isWon = request.iswin() && static_cast<int>(run.stage()) == run.stageinfolist_size();
    if (isWon) RewardStage(player, *reply.mutable_itemlist());
    const std::uint32_t reached = isWon ? run.stage() : run.stage() - 1;
    Messages::RogueRecord& best = *player.mutable_roguerecord();
    if (std::pair(run.grade(), reached) > std::pair(best.grade(), best.stage()) && reached > 0) {
      best.set_grade(run.grade());
      best.set_stage(reached);
    }
    player.clear_rogueinfo();
    return SUCCESSED;
  });
});
