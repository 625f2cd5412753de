#include <algorithm>
#include <tuple>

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

// What waits in the stages: every kind of event once in a run. Those in the middle come in any order, but the shop only
// when there are coupons for it. The last rooms are those of bosses; what stands there falls at once, for it is over.
struct StagePlan {
  std::vector<RogueEventType> rooms;
  RogueEventType second{};  // behind a sign; none for most
  bool hasTrader = false, hasOrdeal = false;
};
std::vector<StagePlan> Plan(Random& random) {
  constexpr int kFirst = 1, kLast = 5, kFirstShop = 3;  // of those that change their places, counted from 0
  std::vector<StagePlan> plan{
      {{RET_SingleBuff}},
      {{RET_Coupon, RET_WeaponUp}},
      {{RET_SingleBuff}, RET_ItemReward, true, true},
      {{RET_Shop, RET_ResNpc}},
      {{RET_LifeBall, RET_BuffUp}},
      {{RET_Turntable, RET_RestRoom}},
      {{RET_EffectChange, RET_DoubleBuff}, RET_RewardBox, true},
      {{RET_DropReward}},
  };
  for (int i = kLast; i > kFirst; --i) std::swap(plan[i], plan[random.Range(kFirst, i + 1)]);
  const auto shop = std::ranges::find(plan, RET_Shop, [](const StagePlan& stage) { return stage.rooms.front(); });
  if (shop - plan.begin() < kFirstShop) std::swap(*shop, plan[random.Range(kFirstShop, kLast + 1)]);
  return plan;
}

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

// The maps of a run lie in groups: rooms with a fight, quiet ones, and those of bosses. Each land has its own, which
// are higher by ten than those of the land before. The first world has two lands.
int LandOf(const MainrogueData& grade) {
  constexpr int kFirstOfKeep = 4, kKeep = 3;
  const int world = Int(grade.uiGroup);
  return world == 1 && grade.id >= kFirstOfKeep ? kKeep : world;
}

// Draws the rooms of a run, each unlike those before it.
class RoomDraw {
 public:
  RoomDraw(Random& random, const MainrogueData& grade) : random_(random), grade_(grade) {}

  std::uint32_t RoomFor(RogueEventType type) {
    const auto isOfType = [type](const auto& row) { return row.eventType == int(type); };
    return MapOf(AnyOf<RogueeventData>(random_, isOfType).rogueMapGroupId);
  }
  std::uint32_t Lair() {
    constexpr std::uint32_t kMildestLair = 2021, kMildChapters = 2;  // which end there
    constexpr int kBosses = 3;
    return std::uint32_t(grade_.id) <= kMildChapters ? kMildestLair : MapOf(kBosses);
  }

 private:
  // What wasn't seen for so many rooms is as good as new. Of these, a map counts more whose monsters the player was
  // told of.
  std::uint32_t MapOf(int group) {
    constexpr std::ptrdiff_t kForgotten = 4;
    constexpr int kGroupsOfLand = 10;
    group += (LandOf(grade_) - 1) * kGroupsOfLand;
    const IntList told(grade_.monsterShow);
    const auto worthOf = [&](int mapId) {
      const auto map = GetConfigDic<MapData>().Find(mapId);
      const IntList monsters(map ? map->monsterShow : std::string_view());
      const auto age = std::find(seen_.rbegin(), seen_.rend(), ShapeOf(mapId)) - seen_.rbegin();
      const bool isTold = std::any_of(monsters.begin(), monsters.end(), [&](int id) { return told.Contains(id); });
      const auto same = std::find(maps_.rbegin(), maps_.rend(), mapId);
      const bool isNew = same == maps_.rend() || same - maps_.rbegin() >= kForgotten;
      return std::tuple(isNew, std::min(age, kForgotten), isTold);
    };
    std::tuple<bool, std::ptrdiff_t, bool> best;
    for (const RoguemapgroupData& row : GetConfigDic<RoguemapgroupData>()) {
      if (row.groupId == group) best = std::max(best, worthOf(row.mapId));
    }
    const int mapId = AnyOf<RoguemapgroupData>(random_, [&](const auto& row) {
                        return row.groupId == group && worthOf(row.mapId) == best;
                      }).mapId;
    seen_.push_back(ShapeOf(mapId));
    maps_.push_back(mapId);
    return std::uint32_t(mapId);
  }

  Random& random_;
  const MainrogueData& grade_;
  std::vector<std::string_view> seen_;  // shapes
  std::vector<int> maps_;
};
}  // namespace

std::vector<const RoguestageData*> Runs::StagesOf(std::uint32_t grade) {
  std::vector<const RoguestageData*> stages;
  for (const RoguestageData& row : GetConfigDic<RoguestageData>()) {
    if (row.grade == int(grade)) stages.push_back(&row);
  }
  std::ranges::sort(stages, {}, &RoguestageData::sort);
  return stages;
}

void Runs::MakeStages(Caller& caller, const MainrogueData& grade) {
  Random random = Draw(caller);
  RoomDraw rooms(random, grade);
  const std::vector<StagePlan> plans = Plan(random);
  Run& run = *caller.player.mutable_rogueinfo();
  const int count = int(StagesOf(std::uint32_t(grade.id)).size());
  for (int index = 1; index <= count; ++index) {
    const StagePlan& plan = plans[std::size_t(index - 1) % plans.size()];
    Messages::RogueStageInfo& stage = *run.add_stageinfolist();
    stage.set_index(std::uint32_t(index));
    for (const RogueEventType type : plan.rooms) {
      Messages::RogueRoomInfo& room = *stage.add_roomlist();
      room.set_roomid(std::uint32_t(index * 10 + stage.roomlist_size()));
      room.set_eventid(std::uint32_t(type));
      room.set_mapid(index == count ? rooms.Lair() : rooms.RoomFor(type));
    }
    if (plan.second != RogueEventType{}) {
      stage.set_subeventid(std::uint32_t(plan.second));
      stage.set_submapid(rooms.RoomFor(RET_RestRoom));
    }
    if (plan.hasTrader) {
      for (const SmallshopData& row : GetConfigDic<SmallshopData>())
        stage.add_shopitemlist()->set_shopitemid(std::uint32_t(row.id));
    }
    if (plan.hasOrdeal) {
      for (const OrdealbuffData& row : GetConfigDic<OrdealbuffData>()) stage.add_ordealbufflist(std::uint32_t(row.id));
    }
  }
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
