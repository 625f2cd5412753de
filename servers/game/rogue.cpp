#include <algorithm>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/itemtype.h"
#include "config/tables/item.h"
#include "config/tables/mainrogue.h"
#include "config/tables/ordealbuff.h"
#include "config/tables/randombuffbasic.h"
#include "config/tables/smallshop.h"
#include "net/commands/rogue.h"
#include "servers/game/activities.h"
#include "servers/game/counters.h"
#include "servers/game/runs.h"

using namespace Runs;

namespace {
using enum RogueEventType;

constexpr int kCouponsOfStage = 20;

// Activities with this page let each stage bring more, as their rows say.
struct RichHarvest {};
std::span<const JsonField> JsonFieldsOf(const RichHarvest*) { return {}; }
const ActivityPage<RichHarvest> harvest(1017, [](Caller&, const ActivityData&, RichHarvest&) { return false; });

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
  if (room) CountVictoryOn(caller, int(room->mapid()));
  const auto give = [&](std::string_view items) {
    for (const auto& [id, count] : ItemList(items)) {
      GiveItem(caller, id, id == kCoin ? WithBonus(caller, RogueCtrlType::RCT_STAGE_COIN, count) : std::uint32_t(count),
               shown);
    }
  };
  give(StagesOf(run.grade()).at(run.stage() - 1)->basicReward);
  for (const ActivityData& row : GetConfigDic<ActivityData>()) {
    if (OpenActivity(caller, row.id, TypeName<RichHarvest>())) give(row.uiParam);
  }
}

void TakeHealth(Info& info, const auto& request) {
  info.set_hp(request.hp());
  info.set_mp(request.mp());
}

// What lies at the end of that expedition: its gear, or what else there is.
std::vector<int> FoundIn(const MainrogueData& grade, bool isGear) {
  std::vector<int> found;
  for (const ItemCount& each : ItemList(grade.closeReward)) {
    const auto row = ConfigUtility::GetItemData(each.item);
    if (row && (row->type == int(ItemType::Equip)) == isGear) found.push_back(each.item);
  }
  return found;
}

// A beginner's run that came this far has always found something to wear: the first piece of the first expedition that
// he lacks. Later a won run brings a piece of its land now and then.
void GiveGear(Caller& caller, const MainrogueData& grade, bool isWon, RogueCleanResponse& reply) {
  constexpr std::uint32_t kStage = 6;
  constexpr int kRunsForPiece = 5;
  Player& player = caller.player;
  if (player.rogueinfo().stage() < kStage) return;
  const std::vector<int> plain = FoundIn(*GetConfigDic<MainrogueData>().begin(), true);
  const auto missing = std::ranges::find_if(
      plain, [&](int item) { return !FindIn(player.equipitemlist(), &Messages::EquipItem::tplid, item); });
  if (missing != plain.end()) {
    reply.add_equipidlist(GiveEquip(player, *missing).id());
    return;
  }
  Random random = Draw(caller);
  const std::vector<int> gear = FoundIn(grade, true);
  if (!isWon || gear.empty() || random.Range(0, kRunsForPiece) != 0) return;
  reply.add_equipidlist(GiveEquip(player, gear[std::size_t(random.Range(0, int(gear.size())))]).id());
}

// Of the room, or of the second one of its stage.
template <class Request, class Response>
ErrorCodeEnum DoRoomEvent(Caller& caller, const Request& request, Response& reply, std::string& text) {
  Run& run = *caller.player.mutable_rogueinfo();
  if (!run.isstartrogue()) return ERR_ROUGE_START;
  RogueRoomData event;
  if (!ReadJson(text, event)) return ERR_ROUGE_SUB_EVENT;
  if (event.is_complete) return ERR_ROUGE_EVENT_COMPLETE;
  TakeHealth(*run.mutable_rogueinfo(), request);  // before it is raised
  const ErrorCodeEnum result = DoEvent(caller, event, request.action(), *reply.mutable_reward());
  if (result != SUCCESSED) return result;
  text = WriteJson(event);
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
    MakeStages(caller, *grade);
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
    const auto grade = GetConfigDic<MainrogueData>().Find(int(run.grade()));
    if (grade) GiveGear(caller, *grade, isWon, reply);
    if (grade) GiveExperience(player, grade->apCost * int(reached) / run.stageinfolist_size());
    player.clear_rogueinfo();

    // A beacon stands where an expedition ends.
    const std::vector<int> beacons = grade ? FoundIn(*grade, false) : std::vector<int>();
    if (isWon && !beacons.empty()) {
      GiveReward(player, Format("{0},1", beacons[caller.now % beacons.size()]), *reply.mutable_reward());
    }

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
        data.choose = DrawPrize(random, data.choose);
        data.is_refres = true;
        event.data = PartOf(data);
        run.set_curevent(WriteJson(event));
        reply.set_choose(std::uint32_t(data.choose));
        return SUCCESSED;
      });

  on.Command<RogueSmallShopBuy>(
      [](Caller& caller, const RogueSmallShopBuyRequest& request, RogueSmallShopBuyResponse& reply) {
        constexpr int kItems = 1, kHealth = 2, kBuff = 3;
        Run& run = *caller.player.mutable_rogueinfo();
        if (!run.isstartrogue()) return ERR_ROUGE_START;
        Info& info = *run.mutable_rogueinfo();
        const auto row = GetConfigDic<SmallshopData>().Find(int(request.shopitemid()));
        auto* goods =
            FindIn(*StageOf(run).mutable_shopitemlist(), &Messages::SmallShopItem::shopitemid, request.shopitemid());
        if (!row || !goods || goods->isbuy()) return ERR_ROUGE_CHOOSE_SHOP_ITEM;
        const int off = BonusOf(caller.player, RogueCtrlType::RCT_SMALL_SHOP_OFF);
        const auto price = std::uint32_t(ChangedBy(-off, row->ticketCost));
        if (info.coupon() < price) return ERR_ITEM_INSUFFICIENT;
        info.set_coupon(info.coupon() - price);
        goods->set_isbuy(true);
        Messages::AllReward reward;
        if (row->type == kItems) GiveItems(caller, row->param, *reward.mutable_itemlist());
        if (row->type == kHealth) Heal(info, std::uint32_t(Int(row->param) * 10));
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
    info.set_coupon(info.coupon() + std::uint32_t(ChangedBy(more, row->ticketValue)));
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
