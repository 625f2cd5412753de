#include <algorithm>

#include "config/cells.h"
#include "config/tables/mainrogue.h"
#include "config/tables/map.h"
#include "config/tables/ordealbuff.h"
#include "config/tables/rogueevent.h"
#include "config/tables/roguemapgroup.h"
#include "config/tables/room.h"
#include "config/tables/roomgroup.h"
#include "config/tables/smallshop.h"
#include "servers/game/runs.h"

namespace {
using enum RogueEventType;

// What waits in the stages: every kind of event once in a run. The last rooms are those of bosses.
struct StagePlan {
  std::vector<RogueEventType> rooms;
  RogueEventType second{};  // behind a sign; none for most
  bool hasTrader = false, hasOrdeal = false;
};
const std::vector<StagePlan>& Plan() {
  static const std::vector<StagePlan> plan{
      {{RET_SingleBuff}},
      {{RET_Coupon, RET_WeaponUp}},
      {{RET_SingleBuff}, RET_ItemReward, true, true},
      {{RET_Shop, RET_ResNpc}},
      {{RET_LifeBall, RET_BuffUp}},
      {{RET_Turntable, RET_RestRoom}},
      {{RET_DropReward, RET_DoubleBuff}, RET_RewardBox, true},
      {{RET_EffectChange}},
  };
  return plan;
}
const StagePlan& PlanOf(int stage) { return Plan()[std::size_t(stage - 1) % Plan().size()]; }

template <class Row>
const Row& AnyOf(Random& random, const auto& wanted) {
  std::vector<const Row*> rows;
  for (const Row& row : GetConfigDic<Row>()) {
    if (wanted(row)) rows.push_back(&row);
  }
  return *rows.at(std::size_t(random.Range(0, int(rows.size()))));
}

// The template of a map's only room.
std::string_view ShapeOf(int mapId) {
  const auto map = GetConfigDic<MapData>().Find(mapId);
  if (!map) return {};
  const auto group = GetConfigDic<RoomgroupData>().Find(Int(CellFields<std::string_view, 3>(map->exitInInfo)[1]));
  const auto room = group ? GetConfigDic<RoomData>().Find(CellList<int, ','>(group->roomRandom)[0]) : nullptr;
  return room ? room->prefabRoomName : std::string_view();
}

// Some rooms have no fight, and the last one has a boss. `seen` are the shapes of those before: the one that was seen
// the longest ago comes next, so that a run repeats itself as late as it can.
// Each world has its own maps, in groups that are higher by ten than those of the world before.
std::uint32_t MapOf(Random& random, RogueEventType type, int world, bool isLast, std::vector<std::string_view>& seen) {
  constexpr int kBosses = 3, kGroupsOfWorld = 10;
  int group = kBosses;
  if (!isLast)
    group =
        AnyOf<RogueeventData>(random, [type](const auto& row) { return row.eventType == int(type); }).rogueMapGroupId;
  group += (world - 1) * kGroupsOfWorld;
  const auto ageOf = [&seen](int mapId) {
    return std::find(seen.rbegin(), seen.rend(), ShapeOf(mapId)) - seen.rbegin();
  };
  std::ptrdiff_t oldest = 0;
  for (const RoguemapgroupData& row : GetConfigDic<RoguemapgroupData>()) {
    if (row.groupId == group) oldest = std::max(oldest, ageOf(row.mapId));
  }
  const int mapId = AnyOf<RoguemapgroupData>(random, [&](const auto& row) {
                      return row.groupId == group && ageOf(row.mapId) == oldest;
                    }).mapId;
  seen.push_back(ShapeOf(mapId));
  return std::uint32_t(mapId);
}
}  // namespace

std::vector<const RoguestageData*> Runs::StagesOf(std::uint32_t grade) {
  std::vector<const RoguestageData*> stages;
  for (const RoguestageData& row : GetConfigDic<RoguestageData>()) {
    if (row.grade == int(grade)) stages.push_back(&row);
  }
  std::ranges::sort(stages, {}, &RoguestageData::sort);
  return stages;
}

Messages::RogueStageInfo Runs::MakeStage(Caller& caller, int index, bool isLast, std::vector<std::string_view>& seen) {
  constexpr std::uint32_t kMildestLair = 2021, kMildChapters = 2;  // which end there
  const auto grade = GetConfigDic<MainrogueData>().Find(int(caller.player.rogueinfo().grade()));
  const int world = grade ? Int(grade->uiGroup) : 1;
  const bool isMildBoss = isLast && caller.player.rogueinfo().grade() <= kMildChapters;
  const StagePlan& plan = PlanOf(index);
  Random random = Draw(caller);
  Messages::RogueStageInfo stage;
  stage.set_index(std::uint32_t(index));
  for (const RogueEventType type : plan.rooms) {
    Messages::RogueRoomInfo& room = *stage.add_roomlist();
    room.set_roomid(std::uint32_t(index * 10 + stage.roomlist_size()));
    room.set_eventid(std::uint32_t(type));
    room.set_mapid(isMildBoss ? kMildestLair : MapOf(random, type, world, isLast, seen));
  }
  if (plan.second != RogueEventType{}) {
    stage.set_subeventid(std::uint32_t(plan.second));
    stage.set_submapid(MapOf(random, RET_RestRoom, world, false, seen));
  }
  if (plan.hasTrader) {
    for (const SmallshopData& row : GetConfigDic<SmallshopData>())
      stage.add_shopitemlist()->set_shopitemid(std::uint32_t(row.id));
  }
  if (plan.hasOrdeal) {
    for (const OrdealbuffData& row : GetConfigDic<OrdealbuffData>()) stage.add_ordealbufflist(std::uint32_t(row.id));
  }
  return stage;
}

void Runs::PrepareNext(Caller& caller) {
  Run& run = *caller.player.mutable_rogueinfo();
  run.clear_nextstageinfo();
  if (IsLast(run)) return;
  const Messages::RogueStageInfo& next = run.stageinfolist(int(run.stage()));
  for (const Messages::RogueRoomInfo& room : next.roomlist()) {
    Messages::RoomEvent& event = *run.mutable_nextstageinfo()->add_roomeventlist();
    event.set_roomid(room.roomid());
    event.set_event(WriteJson(MakeEvent(caller, RogueEventType(room.eventid()))));
  }
  if (next.subeventid()) {
    run.mutable_nextstageinfo()->set_subevent(WriteJson(MakeEvent(caller, RogueEventType(next.subeventid()))));
  }
}
