#include <algorithm>
#include <string>
#include <vector>

#include "base/json.h"
#include "base/random.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/roguectrltype.h"
#include "config/enums/rogueeventtype.h"
#include "config/rules/buildings.h"
#include "config/rules/room_events.h"
#include "config/tables/item.h"
#include "config/tables/mainrogue.h"
#include "config/tables/map.h"
#include "config/tables/npcreward.h"
#include "config/tables/npcshop.h"
#include "config/tables/npcwheel.h"
#include "config/tables/ordealbuff.h"
#include "config/tables/otherbuffbasic.h"
#include "config/tables/randombuffbasic.h"
#include "config/tables/roguecontrol.h"
#include "config/tables/roguecontrollv.h"
#include "config/tables/rogueevent.h"
#include "config/tables/roguemapgroup.h"
#include "config/tables/roguestage.h"
#include "config/tables/room.h"
#include "config/tables/roomgroup.h"
#include "config/tables/smallshop.h"
#include "net/commands/rogue.h"
#include "net/messages/rogue.pb.h"
#include "servers/game/activities.h"
#include "servers/game/behaviours.h"
#include "servers/game/counters.h"

// A rogue run: a row of stages, each with one or two rooms to choose from, and an event in each room. The run under way
// is part of the player's state, so it goes on after a restart.

namespace {
using Run = Messages::RogueEnterPlace;
using Info = Messages::RogueInfo;
using enum RogueEventType;

constexpr std::uint32_t kFull = 1000;  // health and energy in per mille
constexpr int kCouponsGained = 50, kCouponsOfStage = 20;
constexpr int kLifeGained = 100, kRest = 500;  // per mille of the hero's health
constexpr std::uint32_t kWholeRun = 99;        // stages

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

// Beside the player's state: what the run brought so far, and how often something was drawn, so that no two runs are
// alike.
struct RogueLedger {
  std::uint32_t draws = 0;
  std::vector<int> items, counts;
};
JSON_FIELDS(RogueLedger, draws, items, counts)

Random Draw(Caller& caller) { return Random(1000 + 77 * ++caller.own.Of<RogueLedger>().draws); }

template <class Row>
const Row& AnyOf(Random& random, const auto& wanted) {
  std::vector<const Row*> rows;
  for (const Row& row : GetConfigDic<Row>()) {
    if (wanted(row)) rows.push_back(&row);
  }
  return *rows.at(std::size_t(random.Range(0, int(rows.size()))));
}

// Per cent, by the level of the adventure hall.
int BonusOf(const Player& player, RogueCtrlType type) {
  const auto* control = FindIn(player.roguecontrollist(), &Messages::RogueControl::tplid, std::uint32_t(type));
  const auto row = GetConfigDic<RoguecontrolData>().Find(int(type));
  if (!control || !row) return 0;
  const auto* level = LevelOf(*row, int(control->level()));
  return level ? level->typeArg : 0;
}

std::uint32_t WithBonus(const Caller& caller, RogueCtrlType type, std::int64_t amount) {
  return std::uint32_t(amount * (100 + BonusOf(caller.player, type)) / 100);
}

// ----- What an event holds -----

// So many different ones; what is there more often comes more often.
template <class T>
std::vector<T> DrawSome(Random& random, std::vector<T> from, std::size_t count) {
  std::vector<T> drawn;
  while (!from.empty() && drawn.size() < count) {
    drawn.push_back(from[std::size_t(random.Range(0, int(from.size())))]);
    std::erase(from, drawn.back());
  }
  return drawn;
}

// The same of a table, by its column `ratio`; in its order.
template <class Row>
std::vector<Row> DrawRows(Random& random, std::size_t count) {
  std::vector<const Row*> lots;
  for (const Row& row : GetConfigDic<Row>()) lots.insert(lots.end(), std::size_t(row.ratio), &row);
  std::vector<Row> drawn;
  for (const Row* row : DrawSome(random, std::move(lots), count)) drawn.push_back(*row);
  std::ranges::sort(drawn, {}, &Row::id);
  return drawn;
}

std::vector<int> IdsOf(const auto& rows) {
  std::vector<int> ids;
  for (const auto& row : rows) ids.push_back(row.id);
  return ids;
}

// A record as part of another one.
JsonValue PartOf(const auto& record) {
  JsonValue value;
  ReadJson(WriteJson(record), value);
  return value;
}

// Up to three blessings of one series that the player doesn't have. One that he has begun comes more often, so that he
// can complete it. Who has them all raises one.
void WriteBlessings(Random& random, const Info& info, RoomEventData& data) {
  constexpr int kOffered = 3, kMoreForEach = 4;
  std::vector<const RandombuffbasicData*> left;
  std::vector<int> raisable, begun;
  for (const RandombuffbasicData& row : GetConfigDic<RandombuffbasicData>()) {
    const auto* buff = FindIn(info.bufflist(), &Messages::RogueBuff::buffid, std::uint32_t(row.id));
    if (!buff) left.push_back(&row);
    if (buff) begun.push_back(row.buffType);
    if (buff && int(buff->level()) < row.maxLevel) raisable.push_back(row.id);
  }
  std::vector<int> chances;  // series
  for (const RandombuffbasicData* row : left) {
    const auto owned = std::ranges::count(begun, row->buffType);
    chances.insert(chances.end(), std::size_t(1 + kMoreForEach * owned), row->buffType);
  }
  const int series = chances.empty() ? 0 : chances[std::size_t(random.Range(0, int(chances.size())))];
  std::vector<int> from = series == 0 ? raisable : std::vector<int>();
  for (const RandombuffbasicData* row : left) {
    if (row->buffType == series) from.push_back(row->id);
  }
  std::vector<int> drawn = DrawSome(random, std::move(from), kOffered);
  data.big_type_id = series;
  data.is_level_up = series == 0;
  if (series == 0) {
    data.buff_level_up = std::move(drawn);
    return;
  }
  for (const int id : drawn) {
    const int luck = random.Range(0, 10);
    data.buff_choose.push_back({id, 1, luck < 5 ? 1 : luck < 8 ? 2 : 3});
  }
}

void WriteUpgrades(Random& random, const Player& player, RoomEventData& data) {
  constexpr int kUpgrade = 2;  // type of otherBuffBasic
  constexpr std::uint32_t kLastWeapon = 2;
  for (const Messages::Hero& hero : player.herolist()) {
    if (!hero.isusing()) continue;
    for (const Messages::Equip& worn : hero.equips()) {
      const auto* item = FindIn(player.equipitemlist(), &Messages::EquipItem::id, worn.id());
      if (!item || worn.pos() < 1 || worn.pos() > kLastWeapon) continue;
      std::vector<int> buffs;
      for (const OtherbuffbasicData& row : GetConfigDic<OtherbuffbasicData>()) {
        if (row.buffType == kUpgrade) buffs.push_back(row.id);
      }
      buffs.erase(buffs.begin() + random.Range(0, int(buffs.size())));
      data.weapon_buff.push_back({int(item->tplid()), std::move(buffs)});
    }
  }
}

int DrawPrize(Random& random) {
  int sum = 0;
  for (const NpcwheelData& row : GetConfigDic<NpcwheelData>()) sum += row.ratioGet;
  int drawn = random.Range(0, sum);
  for (const NpcwheelData& row : GetConfigDic<NpcwheelData>()) {
    if ((drawn -= row.ratioGet) < 0) return row.id;
  }
  return 1;
}

RogueRoomData MakeEvent(Caller& caller, RogueEventType type, std::string_view param = {});

// Goods are events of their own.
ShopEventData MakeShop(Caller& caller, Random& random) {
  constexpr std::size_t kOffered = 5;
  ShopEventData shop;
  for (const NpcshopData& row : DrawRows<NpcshopData>(random, kOffered)) {
    const int number = int(shop.goods_info.size()) + 1;
    shop.goods_info.push_back(
        {row.id, number, row.ticketCost, PartOf(MakeEvent(caller, RogueEventType(row.type), row.param))});
  }
  return shop;
}

RogueRoomData MakeEvent(Caller& caller, RogueEventType type, std::string_view param) {
  const Info& info = caller.player.rogueinfo().rogueinfo();
  Random random = Draw(caller);
  if (type == RET_Shop) return {int(type), PartOf(MakeShop(caller, random))};
  RoomEventData data;
  switch (type) {
    case RET_Coupon:
      data.add = kCouponsGained;
      break;
    case RET_LifeBall:
      data.add = kLifeGained;
      break;
    case RET_RestRoom:
      data.add = kRest;
      break;
    case RET_SingleBuff:
      WriteBlessings(random, info, data);
      break;
    case RET_BuffUp:
      for (const Messages::RogueBuff& buff : info.bufflist()) data.buff.push_back(int(buff.buffid()));
      data.add = 1;
      break;
    case RET_WeaponUp:
      WriteUpgrades(random, caller.player, data);
      break;
    case RET_ItemReward: {
      const auto [id, count] = CellFields<int, 2>(param.empty() ? "200000002,500" : param);
      data.item = {id, count};
      break;
    }
    case RET_EffectChange:
      data.all = IdsOf(GetConfigDic<NpcwheelData>());
      data.choose = DrawPrize(random);
      break;
    case RET_ResNpc: {
      constexpr std::size_t kOffered = 3;
      data.all = IdsOf(DrawRows<NpcrewardData>(random, kOffered));
      break;
    }
    default:
      break;
  }
  return {int(type), PartOf(data)};
}

// ----- Stages -----

std::vector<const RoguestageData*> StagesOf(std::uint32_t grade) {
  std::vector<const RoguestageData*> stages;
  for (const RoguestageData& row : GetConfigDic<RoguestageData>()) {
    if (row.grade == int(grade)) stages.push_back(&row);
  }
  std::ranges::sort(stages, {}, &RoguestageData::sort);
  return stages;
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

Messages::RogueStageInfo MakeStage(Caller& caller, int index, bool isLast, std::vector<std::string_view>& seen) {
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

Messages::RogueStageInfo& StageOf(Run& run) { return *run.mutable_stageinfolist(int(run.stage()) - 1); }
bool IsLast(const Run& run) { return int(run.stage()) >= run.stageinfolist_size(); }

// They change with what the player has.
void PrepareNext(Caller& caller) {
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

// Gives what a run brings, and keeps it in mind for the run's end.
using Shown = google::protobuf::RepeatedPtrField<Messages::Item>;
void GiveItem(Caller& caller, int id, std::uint32_t count, Shown& shown) {
  Give(caller.player, id, count);
  RogueLedger& ledger = caller.own.Of<RogueLedger>();
  ledger.items.push_back(id);
  ledger.counts.push_back(int(count));
  Messages::Item& item = *shown.Add();
  item.set_tplid(id);
  item.set_count(count);
}
void GiveItems(Caller& caller, std::string_view cell, Shown& shown) {
  for (const auto& [id, count] : ItemList(cell)) GiveItem(caller, id, std::uint32_t(count), shown);
}

// Activities with this page let each stage bring more, as their rows say.
struct RichHarvest {};
std::span<const JsonField> JsonFieldsOf(const RichHarvest*) { return {}; }
const ActivityPage<RichHarvest> harvest(1017, [](Caller&, const ActivityData&, RichHarvest&) { return false; });

bool HasSold(const RogueRoomData& event) {
  ShopEventData shop;
  return ReadJson(event.data, shop) && shop.HasSold();
}

// Some events wait for the player, but he has to have won the room to come there.
bool IsRoomDone(const Run& run) {
  RogueRoomData event;
  return ReadJson(run.curevent(), event) && (event.is_complete || HasSold(event));
}

// What the stage is worth that the player has won.
void RewardStage(Caller& caller, Shown& shown) {
  const Run& run = caller.player.rogueinfo();
  const auto* room =
      FindIn(run.stageinfolist(int(run.stage()) - 1).roomlist(), &Messages::RogueRoomInfo::roomid, run.roomid());
  if (room) CountMonstersOn(caller, int(room->mapid()));
  for (const auto& [id, count] : ItemList(StagesOf(run.grade()).at(run.stage() - 1)->basicReward)) {
    GiveItem(caller, id, id == kCoin ? WithBonus(caller, RogueCtrlType::RCT_STAGE_COIN, count) : std::uint32_t(count),
             shown);
  }
  for (const ActivityData& row : GetConfigDic<ActivityData>()) {
    if (OpenActivity(caller, row.id, TypeName<RichHarvest>())) GiveItems(caller, row.uiParam, shown);
  }
}

void TakeHealth(Info& info, const auto& request) {
  info.set_hp(request.hp());
  info.set_mp(request.mp());
}

// A beginner's run that came this far has always found something to wear: the first of these that he lacks.
void GiveFirstGear(Player& player, RogueCleanResponse& reply) {
  constexpr std::uint32_t kStage = 6;
  constexpr int kGear[] = {102041001, 102051001, 102071001, 102061001, 102081001, 102091001};
  if (player.rogueinfo().stage() < kStage) return;
  const auto missing = std::ranges::find_if(
      kGear, [&](int item) { return !FindIn(player.equipitemlist(), &Messages::EquipItem::tplid, item); });
  if (missing != std::end(kGear)) reply.add_equipidlist(GiveEquip(player, *missing).id());
}

// ----- What an event gives -----

void GiveTimeBuffs(Run& run, std::string_view ids) {
  for (const int id : IntList(ids)) {
    Messages::RogueTimeBuff& buff = *run.mutable_rogueinfo()->add_timebufflist();
    buff.set_startstage(run.stage());
    buff.set_keepstage(kWholeRun);
    buff.set_buffid(std::uint32_t(id));
  }
}

bool Holds(const std::vector<int>& list, int id) { return std::ranges::find(list, id) != list.end(); }

void RaiseBuff(Info& info, int id, int levels) {
  auto* buff = FindIn(*info.mutable_bufflist(), &Messages::RogueBuff::buffid, std::uint32_t(id));
  if (buff) buff->set_level(buff->level() + std::uint32_t(levels));
}

ErrorCodeEnum DoEvent(Caller& caller, RogueRoomData& event, const std::string& action, Messages::AllReward& reward);

// A purchase is paid with coupons, and then done like the event of a room.
ErrorCodeEnum BuyGoods(Caller& caller, RogueRoomData& event, const std::string& text, Messages::AllReward& reward) {
  Info& info = *caller.player.mutable_rogueinfo()->mutable_rogueinfo();
  ShopEventData shop;
  ShopSendData action;
  ReadJson(event.data, shop);
  ReadJson(text, action);
  ShopEventData::GoodsInfoData* goods = shop.Find(action.choose);
  if (!goods || goods->is_complete) return ERR_ROUGE_CHOOSE_SHOP_ITEM;
  const auto price = std::uint32_t(goods->Price(BonusOf(caller.player, RogueCtrlType::RCT_BIG_SHOP_OFF)));
  if (info.coupon() < price) return ERR_ITEM_INSUFFICIENT;
  RogueRoomData bought;
  ReadJson(goods->data, bought);
  const ErrorCodeEnum result = DoEvent(caller, bought, action.player_action, reward);
  if (result != SUCCESSED) return result;
  info.set_coupon(info.coupon() - price);
  goods->is_complete = true;
  event.data = PartOf(shop);
  return SUCCESSED;
}

ErrorCodeEnum DoEvent(Caller& caller, RogueRoomData& event, const std::string& text, Messages::AllReward& reward) {
  Run& run = *caller.player.mutable_rogueinfo();
  Info& info = *run.mutable_rogueinfo();
  if (RogueEventType(event.type) == RET_Shop) return BuyGoods(caller, event, text, reward);
  RoomEventData data;
  ReadJson(event.data, data);
  auto& items = *reward.mutable_itemlist();
  ChooseSendData action;
  ReadJson(text, action);
  const int chosen = action.choose;
  switch (RogueEventType(event.type)) {
    case RET_Coupon:
      info.set_coupon(info.coupon() + std::uint32_t(data.add));
      break;
    case RET_LifeBall:
      info.set_hpparam(info.hpparam() + WithBonus(caller, RogueCtrlType::RCT_LIFE_BALL, data.add));
      break;
    case RET_SingleBuff: {
      if (chosen == 0) {
        info.set_coupon(info.coupon() + std::uint32_t(Int(Arg(MainRogueArg::kNoBuffCoupons))));
      } else if (data.is_level_up) {
        if (!Holds(data.buff_level_up, chosen)) return ERR_ROUGE_CHOOSE_BUFF;
        RaiseBuff(info, chosen, 1);
      } else {
        const auto one = std::ranges::find(data.buff_choose, chosen, &RoomEventData::BuffChooseData::buff_id);
        if (one == data.buff_choose.end()) return ERR_ROUGE_CHOOSE_BUFF;
        Messages::RogueBuff& buff = *info.add_bufflist();
        buff.set_buffid(std::uint32_t(chosen));
        buff.set_level(std::uint32_t(one->level));
        buff.set_quality(std::uint32_t(one->quality));
      }
      break;
    }
    case RET_BuffUp:
      if (chosen != 0 && !Holds(data.buff, chosen)) return ERR_ROUGE_CHOOSE_BUFF;
      if (chosen == 0) info.set_coupon(info.coupon() + std::uint32_t(Int(Arg(MainRogueArg::kNoBuffCoupons))));
      RaiseBuff(info, chosen, data.add);
      break;
    case RET_WeaponUp: {
      auto& offered = data.weapon_buff;  // one for each weapon
      std::vector<WeaponEvolveSendSubData> picks;
      ReadJson(text, picks);
      for (const WeaponEvolveSendSubData& pick : picks) {
        const auto weapon = std::ranges::find(offered, pick.weapon_id, &RoomEventData::WeaponBuffData::weapon_id);
        if (weapon == offered.end() || !Holds(weapon->buff_list, pick.buff_id)) return ERR_ROUGE_CHOOSE_BUFF;
        const auto id = std::uint32_t(pick.weapon_id);
        auto* owned = FindIn(*info.mutable_weaponbufflist(), &Messages::RogueWeaponBuff::weaponid, id);
        if (!owned) owned = info.add_weaponbufflist();
        owned->set_weaponid(id);
        owned->add_bufflist(std::uint32_t(pick.buff_id));
        offered.erase(weapon);
      }
      break;
    }
    case RET_DoubleBuff:
      GiveItems(caller, "200000002,300", items);
      break;
    case RET_ItemReward:
      GiveItems(caller, Format("{0},{1}", data.item.id, data.item.num), items);
      break;
    case RET_DropReward:
      GiveItems(caller, "200000002,600|301010001,3", items);
      break;
    case RET_EffectChange: {
      constexpr int kItems = 1, kDrops = 2, kBuffs = 4;
      const auto row = GetConfigDic<NpcwheelData>().Find(data.choose);
      if (row && (row->type == kItems || row->type == kDrops)) GiveItems(caller, row->param, items);
      if (row && row->type == kBuffs) GiveTimeBuffs(run, row->param);
      break;
    }
    case RET_ResNpc: {
      constexpr int kBuffs = 1;
      const auto row = Holds(data.all, chosen) ? GetConfigDic<NpcrewardData>().Find(chosen) : nullptr;
      if (!row) return ERR_PARAMS;
      if (row->type == kBuffs) GiveTimeBuffs(run, row->param);
      break;
    }
    case RET_Turntable:
      GiveItems(caller, "200000001,5", items);
      break;
    case RET_RewardBox:
      GiveItems(caller, "200000002,400|200000001,5", items);
      break;
    default:
      break;
  }
  event.is_complete = true;
  return SUCCESSED;
}

// Of the room, or of the second one of its stage.
template <class Request, class Response>
ErrorCodeEnum DoRoomEvent(Caller& caller, const Request& request, Response& reply, std::string& text) {
  Run& run = *caller.player.mutable_rogueinfo();
  if (!run.isstartrogue()) return ERR_ROUGE_START;
  RogueRoomData event;
  if (!ReadJson(text, event)) return ERR_ROUGE_SUB_EVENT;
  if (event.is_complete) return ERR_ROUGE_EVENT_COMPLETE;
  const ErrorCodeEnum result = DoEvent(caller, event, request.action(), *reply.mutable_reward());
  if (result != SUCCESSED) return result;
  text = WriteJson(event);
  TakeHealth(*run.mutable_rogueinfo(), request);
  PrepareNext(caller);
  *reply.mutable_rogueinfo() = run.rogueinfo();
  if (run.has_nextstageinfo()) *reply.mutable_nextstageinfo() = run.nextstageinfo();
  return SUCCESSED;
}

// How often an offer can be renewed, and how often it was; null for one that can't.
std::pair<std::uint32_t, std::uint32_t> ResetsOf(const Info& info, RogueEventType type) {
  const auto choices = std::uint32_t(Int(Arg(MainRogueArg::kAdvertChoiceResets)));
  switch (type) {
    case RET_SingleBuff:
      return {choices, info.buffresetcount()};
    case RET_WeaponUp:
      return {choices, info.weaponbuffresetcount()};
    case RET_ResNpc:
      return {choices, info.npcrewardresetcount()};
    case RET_Shop:
      return {std::uint32_t(Int(Arg(MainRogueArg::kAdvertShopRefreshes))), info.shopresetcount()};
    default:
      return {0, 0};
  }
}

void CountReset(Info& info, RogueEventType type) {
  if (type == RET_SingleBuff) info.set_buffresetcount(info.buffresetcount() + 1);
  if (type == RET_WeaponUp) info.set_weaponbuffresetcount(info.weaponbuffresetcount() + 1);
  if (type == RET_ResNpc) info.set_npcrewardresetcount(info.npcrewardresetcount() + 1);
  if (type == RET_Shop) info.set_shopresetcount(info.shopresetcount() + 1);
}
}  // namespace

// ----- The course of a run -----

static const Feature rogue([](Behaviours& on) {
  on.Command<RogueStart>([](Caller& caller, const RogueStartRequest& request, RogueStartResponse& reply) {
    Player& player = caller.player;
    const auto grade = GetConfigDic<MainrogueData>().Find(int(request.grade()));
    const auto stages = StagesOf(request.grade());
    if (!grade || stages.empty()) return ERR_ROUGE_START;
    if (int(player.guardianlevel()) < grade->guardianLevel) return ERR_ROGUE_LOCK;
    if (MainLinePosition(grade->preMain) > BestRun(player)) return ERR_MAIN_ROGUE_PROGRESS_NOT_ENOUGH;
    if (!Pay(player, {kEnergy, grade->apCost})) return ERR_MAIN_ENERGY_NOT_ENOUGH;

    RogueLedger& ledger = caller.own.Of<RogueLedger>();
    ledger.items.clear();
    ledger.counts.clear();
    Run& run = *player.mutable_rogueinfo();
    run.Clear();
    run.set_isstartrogue(true);
    run.set_grade(request.grade());
    run.mutable_rogueinfo()->set_hp(kFull);
    run.mutable_rogueinfo()->set_mp(kFull);
    std::vector<std::string_view> seen;
    for (int i = 1; i <= int(stages.size()); ++i) {
      *run.add_stageinfolist() = MakeStage(caller, i, i == int(stages.size()), seen);
    }
    run.set_stage(1);
    const Messages::RogueRoomInfo& first = run.stageinfolist(0).roomlist(0);
    run.set_roomid(first.roomid());
    run.set_curevent(WriteJson(MakeEvent(caller, RogueEventType(first.eventid()))));
    PrepareNext(caller);

    *reply.mutable_stageinfolist() = run.stageinfolist();
    *reply.mutable_rogueinfo() = run.rogueinfo();
    *reply.mutable_nextstageinfo() = run.nextstageinfo();
    reply.set_curevent(run.curevent());
    return SUCCESSED;
  });

  on.Command<RogueDoEvent>([](Caller& caller, const RogueDoEventRequest& request, RogueDoEventResponse& reply) {
    return DoRoomEvent(caller, request, reply, *caller.player.mutable_rogueinfo()->mutable_curevent());
  });
  on.Command<RogueDoSubEvent>(
      [](Caller& caller, const RogueDoSubEventRequest& request, RogueDoSubEventResponse& reply) {
        return DoRoomEvent(caller, request, reply, *caller.player.mutable_rogueinfo()->mutable_subevent());
      });

  on.Command<RogueNextStage>([](Caller& caller, const RogueNextStageRequest& request, RogueNextStageResponse& reply) {
    Run& run = *caller.player.mutable_rogueinfo();
    if (!run.isstartrogue()) return ERR_ROUGE_START;
    const auto* next = FindIn(run.nextstageinfo().roomeventlist(), &Messages::RoomEvent::roomid, request.roomid());
    if (!next) return ERR_ROUGE_ROOM;
    RewardStage(caller, *reply.mutable_itemlist());
    Count(caller, TaskCondition::Victories);
    run.set_curevent(next->event());
    run.set_subevent(run.nextstageinfo().subevent());
    run.set_roomid(request.roomid());
    run.set_stage(run.stage() + 1);
    Info& info = *run.mutable_rogueinfo();
    TakeHealth(info, request);
    info.set_coupon(info.coupon() + kCouponsOfStage);
    PrepareNext(caller);

    reply.set_curevent(run.curevent());
    reply.set_subevent(run.subevent());
    *reply.mutable_rogueinfo() = info;
    if (run.has_nextstageinfo()) *reply.mutable_nextstageinfo() = run.nextstageinfo();
    return SUCCESSED;
  });

  on.Command<RogueClean>([](Caller& caller, const RogueCleanRequest& request, RogueCleanResponse& reply) {
    Player& player = caller.player;
    const Run& run = player.rogueinfo();
    if (!run.isstartrogue()) return SUCCESSED;
    const bool isWon = request.iswin() && IsLast(run);
    Shown last;
    if (isWon || IsRoomDone(run)) RewardStage(caller, last);
    const std::uint32_t reached = isWon ? run.stage() : run.stage() - 1;
    Messages::RogueRecord& best = *player.mutable_roguerecord();
    if (std::pair(run.grade(), reached) > std::pair(best.grade(), best.stage()) && reached > 0) {
      best.set_grade(run.grade());
      best.set_stage(reached);
    }
    GiveFirstGear(player, reply);
    player.clear_rogueinfo();
    if (reached > 0) Give(player, kGuardianExperience, kExperienceForWin * reached);

    // A beacon stands where an expedition ends.
    constexpr std::string_view kBeacons[] = {"308010001,1", "308010002,1"};
    if (isWon) GiveReward(player, kBeacons[caller.now % std::size(kBeacons)], *reply.mutable_reward());

    // All that the run brought.
    const RogueLedger& ledger = caller.own.Of<RogueLedger>();
    for (std::size_t i = 0; i < ledger.items.size(); ++i) {
      Messages::Item* item = FindIn(*reply.mutable_itemlist(), &Messages::Item::tplid, ledger.items[i]);
      if (!item) item = reply.add_itemlist();
      item->set_tplid(ledger.items[i]);
      item->set_count(item->count() + std::uint32_t(ledger.counts[i]));
    }
    return SUCCESSED;
  });

  on.Command<RogueRevive>([](Caller& caller, const RogueReviveRequest& request, RogueReviveResponse&) {
    Run& run = *caller.player.mutable_rogueinfo();
    Info& info = *run.mutable_rogueinfo();
    if (!run.isstartrogue()) return ERR_ROUGE_START;
    if (int(info.revivecount()) >= Int(Arg(MainRogueArg::kRebirthTimes))) return ERR_ROUGE_HP;
    bool isPaid = request.isbyad();
    for (const std::string_view price : CellList<std::string_view>(Arg(MainRogueArg::kRebirthCost))) {
      isPaid = isPaid || Pay(caller.player, price);
    }
    if (!isPaid) return ERR_ITEM_INSUFFICIENT;
    info.set_revivecount(info.revivecount() + 1);
    return SUCCESSED;
  });
});

// ----- Shops, ordeals, other offers -----

static const Feature rogueOffers([](Behaviours& on) {
  on.Command<RogueEventReset>([](Caller& caller, const RogueEventResetRequest&, RogueEventResetResponse& reply) {
    Run& run = *caller.player.mutable_rogueinfo();
    RogueRoomData event;
    if (!run.isstartrogue() || !ReadJson(run.curevent(), event)) return ERR_ROUGE_START;
    const auto type = RogueEventType(event.type);
    const auto [most, used] = ResetsOf(run.rogueinfo(), type);
    if (event.is_complete || HasSold(event) || used >= most) return ERR_ROGUE_EVENT_CAN_NOT_RESET;
    CountReset(*run.mutable_rogueinfo(), type);
    run.set_curevent(WriteJson(MakeEvent(caller, type)));
    reply.set_event(run.curevent());
    return SUCCESSED;
  });

  on.Command<RogueNpcWheelReset>(
      [](Caller& caller, const RogueNpcWheelResetRequest&, RogueNpcWheelResetResponse& reply) {
        Run& run = *caller.player.mutable_rogueinfo();
        RogueRoomData event;
        if (!run.isstartrogue() || !ReadJson(run.curevent(), event)) return ERR_ROUGE_START;
        const bool isWheel = RogueEventType(event.type) == RET_EffectChange;
        RoomEventData data;
        ReadJson(event.data, data);
        if (!isWheel || event.is_complete || data.is_refres) return ERR_ROGUE_EVENT_CAN_NOT_RESET;
        Random random = Draw(caller);
        const int before = data.choose;
        int prize = DrawPrize(random);
        while (prize == before) prize = DrawPrize(random);
        data.choose = prize;
        data.is_refres = true;
        event.data = PartOf(data);
        run.set_curevent(WriteJson(event));
        reply.set_choose(std::uint32_t(prize));
        return SUCCESSED;
      });

  on.Command<RogueSmallShopBuy>(
      [](Caller& caller, const RogueSmallShopBuyRequest& request, RogueSmallShopBuyResponse& reply) {
        constexpr int kItems = 1, kBuff = 3;
        Run& run = *caller.player.mutable_rogueinfo();
        if (!run.isstartrogue()) return ERR_ROUGE_START;
        Info& info = *run.mutable_rogueinfo();
        const auto row = GetConfigDic<SmallshopData>().Find(int(request.shopitemid()));
        auto* goods =
            FindIn(*StageOf(run).mutable_shopitemlist(), &Messages::SmallShopItem::shopitemid, request.shopitemid());
        if (!row || !goods || goods->isbuy()) return ERR_ROUGE_CHOOSE_SHOP_ITEM;
        const int off = BonusOf(caller.player, RogueCtrlType::RCT_SMALL_SHOP_OFF);
        const auto price = std::uint32_t(row->ticketCost * (1000 - 10 * off) / 1000);
        if (info.coupon() < price) return ERR_ITEM_INSUFFICIENT;
        info.set_coupon(info.coupon() - price);
        goods->set_isbuy(true);
        Messages::AllReward reward;
        if (row->type == kItems) GiveItems(caller, row->param, *reward.mutable_itemlist());
        if (row->type == kBuff) GiveTimeBuffs(run, std::to_string(IntList(row->param)[1]));
        *reply.mutable_rogueinfo() = info;
        return SUCCESSED;
      });

  on.Command<RogueSellBuff>([](Caller& caller, const RogueSellBuffRequest& request, RogueSellBuffResponse& reply) {
    Run& run = *caller.player.mutable_rogueinfo();
    if (!run.isstartrogue()) return ERR_ROUGE_START;
    Info& info = *run.mutable_rogueinfo();
    auto& buffs = *info.mutable_bufflist();
    const auto sold = std::ranges::find(buffs, request.buffid(), &Messages::RogueBuff::buffid);
    const auto row = GetConfigDic<RandombuffbasicData>().Find(int(request.buffid()));
    if (sold == buffs.end() || !row) return ERR_ROUGE_CHOOSE_BUFF;
    buffs.erase(sold);
    const int more = BonusOf(caller.player, RogueCtrlType::RCT_SELL_BUFF_ADD);
    info.set_coupon(info.coupon() + std::uint32_t(row->ticketValue * (1000 + 10 * more) / 1000));
    *reply.mutable_rogueinfo() = info;
    return SUCCESSED;
  });

  // First the burden, for some rooms; what it was worth comes when it is over.
  on.Command<RogueChooseOrdealBuff>(
      [](Caller& caller, const RogueChooseOrdealBuffRequest& request, RogueChooseOrdealBuffResponse& reply) {
        Run& run = *caller.player.mutable_rogueinfo();
        if (!run.isstartrogue()) return ERR_ROUGE_START;
        auto& offered = *StageOf(run).mutable_ordealbufflist();
        const auto row = GetConfigDic<OrdealbuffData>().Find(int(request.buffid()));
        if (!row || !std::ranges::count(offered, request.buffid())) return ERR_ROUGE_CHOOSE_BUFF;
        offered.Clear();
        Info& info = *run.mutable_rogueinfo();
        const auto add = [&info](std::uint32_t start, std::uint32_t keep, int buff) {
          Messages::RogueTimeBuff& added = *info.add_timebufflist();
          added.set_startstage(start);
          added.set_keepstage(keep);
          added.set_buffid(std::uint32_t(buff));
        };
        const auto rooms = std::uint32_t(row->roomNum);
        add(run.stage(), rooms, row->badBuffId);
        add(run.stage() + rooms + 1, kWholeRun, row->goodBuffId);
        *reply.mutable_rogueinfo() = info;
        return SUCCESSED;
      });
});
