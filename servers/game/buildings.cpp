#include "config/rules/buildings.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "config/marks/smelter.h"
#include "config/tables/idlesmelterlv.h"
#include "config/tables/idlesmelterplan.h"
#include "config/tables/showboard.h"
#include "net/commands/building.h"
#include "net/commands/session.h"
#include "net/messages/building.pb.h"
#include "net/messages/session.pb.h"
#include "servers/game/behaviours.h"

// The buildings of the lobby: their levels, the smelters, what the adventure command adds to runs, and the notices on
// the board.

namespace {
Messages::BuildLevel* BuildingOf(Player& player, int building) {
  return FindIn(*player.mutable_buildlevellist(), &Messages::BuildLevel::buildid, static_cast<std::uint32_t>(building));
}

bool MeetsConditions(Player& player, const BuildlevelgroupData& step) {
  const auto [building, level] = CellFields<int, 2>(step.buildCondition);
  return BuildingLevel(player, static_cast<BuildingType>(building)) >= level &&
         MainLinePosition(step.buildMainStage) <= BestRun(player);
}

// --- Smelters. In the record `cd` is the second in which a slot is ready; clients are told how long that takes.
using Smelters = google::protobuf::RepeatedPtrField<Messages::IdleSmeter>;

constexpr BuildingType kSmelterHall = BuildingType::SmelterHall;

void AddSlot(Messages::IdleSmeter& smelter) {
  const auto pos = static_cast<std::uint32_t>(smelter.posdata_size() + 1);
  smelter.add_posdata()->set_pos(pos);
  smelter.set_opencount(pos);
}

// All that the level of the hall has opened.
Smelters& SmeltersOf(Caller& caller) {
  Smelters& smelters = *caller.own.Of<GetIdleSmelterInfoResponse>().mutable_idlesmelterlist();
  const int hall = BuildingLevel(caller.player, kSmelterHall);
  for (const IdlesmelterData& row : GetConfigDic<IdlesmelterData>()) {
    const auto id = static_cast<std::uint32_t>(row.id);
    if (row.id < 1 || row.buildLv > hall || FindIn(smelters, &Messages::IdleSmeter::tplid, id)) continue;
    Messages::IdleSmeter& smelter = *smelters.Add();
    smelter.set_tplid(id);
    smelter.set_lastplan(1);
    for (int slot = 0; slot < row.defaultZone; ++slot) AddSlot(smelter);
  }
  return smelters;
}

Messages::IdleSmeter* SmelterOf(Caller& caller, std::uint32_t id) {
  return FindIn(SmeltersOf(caller), &Messages::IdleSmeter::tplid, id);
}

Messages::IdleSmeter ToldTo(const Caller& caller, Messages::IdleSmeter smelter) {
  for (Messages::IdleSmeterPosData& slot : *smelter.mutable_posdata()) {
    slot.set_cd(slot.cd() > caller.now ? slot.cd() - static_cast<std::uint32_t>(caller.now) : 0);
  }
  return smelter;
}

bool IsAtWork(const Caller& caller, const Messages::IdleSmeter& smelter) {
  return std::ranges::any_of(smelter.posdata(), [&](const auto& slot) { return slot.cd() > caller.now; });
}

// When the next slot at work is done; 0: none is.
std::uint64_t NextReady(const Caller& caller, const Smelters& smelters) {
  std::uint64_t next = 0;
  for (const Messages::IdleSmeter& smelter : smelters) {
    for (const Messages::IdleSmeterPosData& slot : smelter.posdata()) {
      if (slot.cd() > caller.now && (next == 0 || slot.cd() < next)) next = slot.cd();
    }
  }
  return next;
}

// Each slot that is ready yields its goods and begins anew, as long as the player can pay for them.
void Smelt(Caller& caller, Messages::IdleSmeter& smelter, int times, IdleSmelterDoPlanResponse& reply) {
  const Ref<const IdlesmelterplanData> plan =
      ConfigUtility::GetIdlesmelterplanData(static_cast<int>(smelter.lastplan()));
  const auto bonus = ConfigUtility::GetIdlesmelterlvData(BuildingLevel(caller.player, kSmelterHall));
  const double pace = bonus ? SmelterFactor(bonus->cdTimeArg, plan->id) : 1;
  const double yield = bonus ? SmelterFactor(bonus->rewardArg, plan->id) : 1;
  for (Messages::IdleSmeterPosData& slot : *smelter.mutable_posdata()) {
    if (slot.cd() > caller.now || !Pay(caller.player, plan->exCost)) continue;
    slot.set_cd(static_cast<std::uint32_t>(caller.now + std::lround(plan->cdTime * pace)));
    for (const auto& [item, count] : ItemList(plan->reward)) {
      const auto won = static_cast<std::uint32_t>(std::lround(static_cast<double>(count * times) * yield));
      Give(caller.player, item, won);
      Messages::Item* told = FindIn(*reply.mutable_itemlist(), &Messages::Item::tplid, item);
      if (!told) {
        told = reply.add_itemlist();
        told->set_tplid(item);
      }
      told->set_count(told->count() + won);
    }
  }
}

// A notice that names a number of days ends with them, and begins anew.
std::uint32_t EndOf(const ShowboardData& notice, std::uint64_t now) {
  const auto days = static_cast<std::uint64_t>(Int(notice.endTime));
  return days == 0 ? 0 : static_cast<std::uint32_t>(BeginOfDay((DayOf(now) / days + 1) * days));
}

// When the first of them changes; the hall's button counts down to it.
std::uint32_t NextEnd(std::uint64_t now) {
  std::uint32_t next = 0;
  for (const ShowboardData& row : GetConfigDic<ShowboardData>()) {
    const std::uint32_t end = row.id < 1 ? 0 : EndOf(row, now);
    if (end != 0 && (next == 0 || end < next)) next = end;
  }
  return next;
}
}  // namespace

int BuildingLevel(const Player& player, BuildingType building) {
  const auto* found =
      FindIn(player.buildlevellist(), &Messages::BuildLevel::buildid, static_cast<std::uint32_t>(building));
  return found ? static_cast<int>(found->level()) : 0;
}

static const Feature buildings([](Behaviours& on) {
  on.Always([](Caller& caller) {
    caller.player.set_noticeshowtime(NextEnd(caller.now));
    for (const BuildmanagerData& row : GetConfigDic<BuildmanagerData>()) {
      if (row.id < 1 || BuildingOf(caller.player, row.id)) continue;
      Messages::BuildLevel& building = *caller.player.add_buildlevellist();
      building.set_buildid(static_cast<std::uint32_t>(row.id));
      building.set_level(1);
    }
    const Smelters& smelters = SmeltersOf(caller);
    const auto isIdle = [&](const Messages::IdleSmeter& smelter) { return !IsAtWork(caller, smelter); };
    SetTip(caller.player, Marks::Smelter, std::ranges::any_of(smelters, isIdle));
    caller.player.set_idelsmelternextdotime(NextReady(caller, smelters));
  });

  on.Command<BuildLevelUp>([](Player& player, const BuildLevelUpRequest& request, BuildLevelUpResponse&) {
    const auto row = ConfigUtility::GetBuildmanagerData(static_cast<int>(request.tplid()));
    Messages::BuildLevel* building = row ? BuildingOf(player, row->id) : nullptr;
    if (!building) return ERR_BUILD_IS_NOT_EXIST;
    const int level = static_cast<int>(building->level());
    const BuildlevelgroupData* step = LevelOf(*row, level);
    if (level >= row->maxLevel || !step) return ERR_BUILD_LEVEL_MAX;
    if (!MeetsConditions(player, *step)) return ERR_BUILD_LEVEL_UP_CONDITION;
    if (!Pay(player, step->cost)) return ERR_ITEM_INSUFFICIENT;
    building->set_level(building->level() + 1);
    return SUCCESSED;
  });

  on.Command<GetIdleSmelterInfo>([](Caller& caller, const auto&, GetIdleSmelterInfoResponse& reply) {
    for (const Messages::IdleSmeter& smelter : SmeltersOf(caller)) {
      *reply.add_idlesmelterlist() = ToldTo(caller, smelter);
    }
    return SUCCESSED;
  });

  on.Command<IdleSmelterChangePlan>([](Caller& caller, const IdleSmelterChangePlanRequest& request, auto&) {
    Messages::IdleSmeter* smelter = SmelterOf(caller, request.idleseltertplid());
    if (!smelter) return ERR_IDLE_SMELTER_NOT_EXIST;
    const auto plan = ConfigUtility::GetIdlesmelterplanData(static_cast<int>(request.planid()));
    if (!plan || plan->id < 1) return ERR_IDLE_SMELTER_PLAN_NOT_EXIST;
    if (plan->buildLv > BuildingLevel(caller.player, kSmelterHall)) return ERR_BUILD_LEVEL_NOT_ENOUGH;
    smelter->set_lastplan(request.planid());
    return SUCCESSED;
  });

  on.Command<IdleSmelterOpenPos>([](Caller& caller, const IdleSmelterOpenPosRequest& request, auto&) {
    Messages::IdleSmeter* smelter = SmelterOf(caller, request.tplid());
    if (!smelter) return ERR_IDLE_SMELTER_NOT_EXIST;
    const auto row = ConfigUtility::GetIdlesmelterData(static_cast<int>(request.tplid()));
    if (smelter->posdata_size() >= row->maxZone) return ERR_IDLE_SMELTER_ALL_OPEN;
    const auto [item, count] = SlotPrice(*row, smelter->posdata_size());
    if (!Pay(caller.player, {item, count})) return ERR_ITEM_INSUFFICIENT;
    AddSlot(*smelter);
    return SUCCESSED;
  });

  on.Command<IdleSmelterDoPlan>(
      [](Caller& caller, const IdleSmelterDoPlanRequest& request, IdleSmelterDoPlanResponse& reply) {
        Messages::IdleSmeter* smelter = SmelterOf(caller, request.idleseltertplid());
        if (!smelter) return ERR_IDLE_SMELTER_NOT_EXIST;
        Smelt(caller, *smelter, request.isbyad() ? 2 : 1, reply);  // an advert doubles them
        *reply.add_idlesmelterlist() = ToldTo(caller, *smelter);
        return SUCCESSED;
      });

  on.Command<RogueControlActive>([](Player& player, const RogueControlActiveRequest& request, auto&) {
    const auto row = ConfigUtility::GetRoguecontrolData(static_cast<int>(request.tplid()));
    if (!row) return ERR_ROGUE_CONTROL_IS_NOT_EXIST;
    if (FindIn(player.roguecontrollist(), &Messages::RogueControl::tplid, request.tplid())) {
      return ERR_ROGUE_CONTROL_IS_ACTIVITE;
    }
    if (BuildingLevel(player, BuildingType::AdventureCommandHall) < row->buildLv) {
      return ERR_BUILD_LEVEL_NOT_ENOUGH;
    }
    if (!Pay(player, row->unClock)) return ERR_ITEM_INSUFFICIENT;
    Messages::RogueControl& control = *player.add_roguecontrollist();
    control.set_tplid(request.tplid());
    control.set_level(1);
    return SUCCESSED;
  });

  on.Command<RogueControlLevelUp>([](Player& player, const RogueControlLevelUpRequest& request, auto&) {
    const auto row = ConfigUtility::GetRoguecontrolData(static_cast<int>(request.tplid()));
    Messages::RogueControl* control =
        FindIn(*player.mutable_roguecontrollist(), &Messages::RogueControl::tplid, request.tplid());
    if (!row || !control) return ERR_ROGUE_CONTROL_IS_NOT_EXIST;
    const int level = static_cast<int>(control->level());
    const RoguecontrollvData* step = LevelOf(*row, level);
    if (!step || !LevelOf(*row, level + 1)) return ERR_ROGUE_CONTROL_IS_MAX_LEVEL;
    if (!Pay(player, step->cost)) return ERR_ITEM_INSUFFICIENT;
    control->set_level(control->level() + 1);
    return SUCCESSED;
  });

  on.Command<GetNotice>([](Caller& caller, const auto&, GetNoticeResponse& reply) {
    for (const ShowboardData& row : GetConfigDic<ShowboardData>()) {
      if (row.id < 1) continue;
      Messages::Notice& notice = *reply.add_noticelist();
      notice.set_tplid(row.id);
      notice.set_endtime(EndOf(row, caller.now));
    }
    return SUCCESSED;
  });
});
