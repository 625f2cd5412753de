#include <algorithm>
#include <string>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/closetype.h"
#include "config/enums/itemtype.h"
#include "config/marks/lottery.h"
#include "config/tables/equiptiergacha.h"
#include "config/tables/gacha.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/item.h"
#include "config/tables/soulstorytask.h"
#include "net/commands/shop.h"
#include "net/messages/shop.pb.h"
#include "servers/game/behaviours.h"
#include "servers/game/counters.h"

// The lottery. A pool is a row of the table gacha; its gachaDrop lists what can be drawn as "kind,id,weight", and its
// minimumType the guarantees that it gives. What is left of them and of the pool stands in the player's record.

namespace {
constexpr int kPoints = 200000004, kShard = 306040105;  // a shard comes with every draw
constexpr int kRare = 5;                                // of rarities and qualities

enum Guarantee {
  kShared = 1,  // something rare after so many draws of all such pools
  kOwn = 2,     // the same, counted for this pool
  kFirst = 3    // once: newActivateUp after minimumParam draws
};
enum Kind { kServant = 1, kThing = 2 };

struct Prize {
  int kind = 0, id = 0, weight = 0;
};
void ReadCell(std::string_view cell, Prize& prize) {
  const auto [kind, id, weight] = CellFields<int, 3>(cell);
  prize = {kind, id, weight};
}
int RarityOf(const Prize& prize) {
  return prize.kind == kServant ? ConfigUtility::GetHeroicsoulData(prize.id)->rarity
                                : ConfigUtility::GetItemData(prize.id)->quality;
}
// As the pool's text promises it: where that names a servant, nothing else will do.
bool IsRare(const GachaData& row, const Prize& prize) {
  constexpr int kNamesServant = 1;
  return RarityOf(prize) >= kRare && (row.limitGachaText != kNamesServant || prize.kind == kServant);
}

using Pool = Messages::LotteryInfo;
bool Gives(const GachaData& row, Guarantee guarantee) { return IntList(row.minimumType).Contains(guarantee); }

// How often a player has drawn, so that no two draws are alike; and how often before one could bring somebody new.
struct LotteryLedger {
  std::uint32_t draws = 0, hopelessDraws = 0;
};
JSON_FIELDS(LotteryLedger, draws, hopelessDraws)

std::uint64_t NextDay(std::uint64_t now, std::uint64_t days = 1) {  // the next 05:00 that ends such a period
  return BeginOfDay((DayOf(now) / days + 1) * days);
}

void Open(Pool& pool, const GachaData& row) {
  pool.set_tplid(static_cast<std::uint32_t>(row.id));
  pool.set_closetype(static_cast<std::uint32_t>(row.closeType));
  if (CloseType(row.closeType) == CloseType::Count) pool.set_closecondition(std::uint64_t(Int(row.closeParam)));
  pool.set_isnewactiveminimum(Gives(row, kFirst));
  pool.set_newactiveminimumleftcount(static_cast<std::uint32_t>(Int(row.minimumParam)));
  pool.set_istencostdiscount(!row.tenCostDiscount.empty());
}

Pool& PoolOf(Caller& caller, const GachaData& row) {
  auto& pools = *caller.own.Of<GetLotteryInfoResponse>().mutable_lotteryinfolist();
  Pool* pool = FindIn(pools, &Pool::tplid, static_cast<std::uint32_t>(row.id));
  if (!pool) Open(*(pool = pools.Add()), row);
  pool->set_issharerarityminimum(Gives(row, kShared));
  pool->set_isindependentrarityminimum(Gives(row, kOwn));
  return *pool;
}

bool IsOpen(const Pool& pool) { return CloseType(pool.closetype()) != CloseType::Count || pool.closecondition() > 0; }
bool HasFreeDraw(const Pool& pool, const GachaData& row, std::uint64_t now) {
  return row.oneFree > 0 && IsOpen(pool) && pool.freetime() <= now;
}

// ----- What is drawn -----

const Prize& Choose(Random& random, const std::vector<Prize>& prizes) {
  int sum = 0;
  for (const Prize& prize : prizes) sum += prize.weight;
  int place = random.Range(0, sum);
  for (const Prize& prize : prizes) {
    if ((place -= prize.weight) < 0) return prize;
  }
  return prizes.back();
}

// A tale that the player has reached brings the servant: he shall still be new then.
bool WaitsInTale(const Player& player, int servant) {
  return std::ranges::any_of(GetConfigDic<SoulstorytaskData>(), [&](const SoulstorytaskData& tale) {
    return tale.soulId == servant && MainLinePosition(tale.mainRogue) <= BestRun(player);
  });
}

Prize DrawOne(Caller& caller, Pool& pool, const GachaData& row) {
  std::vector<Prize> all, rare, strangers;
  for (const Prize& prize : CellList<Prize>(row.gachaDrop)) {
    all.push_back(prize);
    if (IsRare(row, prize)) rare.push_back(prize);
    const bool isKnown = FindIn(caller.player.servantlist(), &Messages::Servant::tplid, std::uint32_t(prize.id));
    if (prize.kind == kServant && !isKnown && !WaitsInTale(caller.player, prize.id)) strangers.push_back(prize);
  }
  auto& [draws, hopelessDraws] = caller.own.Of<LotteryLedger>();
  if (draws == hopelessDraws) {  // a player's first draw where that is possible brings somebody new
    strangers.empty() ? void(++hopelessDraws) : void(all = strangers);
  }
  Random random = LuckOf(caller, 7000, ++draws);
  const auto limit = static_cast<std::uint32_t>(Int(Arg(GachaArg::kGuaranteedDraws)));
  const bool isDue = (pool.issharerarityminimum() && pool.sharerarityminimumcount() + 1 >= limit) ||
                     (pool.isindependentrarityminimum() && pool.independentrarityminimumcount() + 1 >= limit);
  Prize prize = Choose(random, isDue && !rare.empty() ? rare : all);
  if (pool.isnewactiveminimum()) {
    const auto [kind, id] = CellFields<int, 2>(row.newActivateUp);
    const std::uint32_t left = std::max(pool.newactiveminimumleftcount(), 1u) - 1;
    if (left == 0) prize = {kind, id};
    pool.set_newactiveminimumleftcount(left);
    pool.set_isnewactiveminimum(prize.id != id);
  }

  const bool isRare = IsRare(row, prize);
  if (pool.isindependentrarityminimum()) {
    pool.set_independentrarityminimumcount(isRare ? 0 : pool.independentrarityminimumcount() + 1);
  }
  if (pool.issharerarityminimum()) {
    const std::uint32_t count = isRare ? 0 : pool.sharerarityminimumcount() + 1;
    for (Pool& other : *caller.own.Of<GetLotteryInfoResponse>().mutable_lotteryinfolist()) {
      if (other.issharerarityminimum()) other.set_sharerarityminimumcount(count);
    }
  }
  return prize;
}

void AddItems(Player& player, std::string_view cell, google::protobuf::RepeatedPtrField<Messages::Item>& told) {
  Messages::AllReward reward;
  GiveReward(player, cell, reward);
  told.MergeFrom(reward.itemlist());
}

// The further the player has come, the better the gear.
std::uint32_t GearTier(const Player& player) {
  const int reached = BestRun(player).Value();
  int tier = 0;
  for (const EquiptiergachaData& row : GetConfigDic<EquiptiergachaData>()) {
    if (row.mainRogue <= reached) tier = row.tierShowGacha;
  }
  return static_cast<std::uint32_t>(std::max(tier, 1));
}

void GivePrize(Player& player, const Prize& prize, Messages::Lottery& told) {
  told.set_isservant(prize.kind == kServant);
  AddItems(player, Format("{0},1", kShard), *told.mutable_extraitems());
  if (prize.kind == kServant) {
    told.set_tplid(static_cast<std::uint32_t>(prize.id));
    Messages::AllReward reward;
    GiveServant(player, prize.id, reward);
    const Messages::ServantItemDrop& won = reward.servantitemlist(0);
    told.set_isconvert(won.isconvert());
    *told.mutable_servant() = won.servant();
    *told.mutable_servanttoitems() = won.itemlist();
  } else if (ItemType(ConfigUtility::GetItemData(prize.id)->type) == ItemType::Equip) {
    Messages::EquipItem& piece = GiveEquip(player, prize.id);
    piece.set_quality(GearTier(player));
    *told.add_equips() = piece;
  } else {
    AddItems(player, Format("{0},1", prize.id), *told.mutable_items());
  }
}

// ----- The commands -----

template <class Request, class Reply>
ErrorCodeEnum Draw(Caller& caller, const Request& request, Reply& reply, int draws) {
  constexpr bool kIsFree = std::is_same_v<Reply, FreeLotteryResponse>;
  Player& player = caller.player;
  const auto row = GetConfigDic<GachaData>().Find(static_cast<int>(request.tplid()));
  if (!row) return ERR_LOTTERY_PID;
  Pool& pool = PoolOf(caller, *row);
  const bool isCounted = CloseType(row->closeType) == CloseType::Count;
  if (!IsOpen(pool) || (isCounted && pool.closecondition() < std::uint64_t(draws))) return ERR_LOTTERY_NOT_ACTIVE;
  const bool hasLimit = Int(Arg(GameArg::kLotteryDrawLimitSwitch)) == 1;
  if (hasLimit && int(player.lotterycount()) + draws > Int(Arg(GameArg::kLotteryDrawLimit)))
    return ERR_LOTTERY_NOT_ACTIVE;

  if constexpr (kIsFree) {
    if (!HasFreeDraw(pool, *row, caller.now)) return ERR_LOTTERY_ONT_IN_FREE_TIME;
    pool.set_freetime(NextDay(caller.now));
    player.set_lotteryfreetime(pool.freetime());
    reply.set_freenexttime(static_cast<std::uint32_t>(pool.freetime()));
  } else {
    const bool isCheaper = draws > 1 && pool.istencostdiscount();
    if (!PayOneOf(player, isCheaper ? row->tenCostDiscount : draws > 1 ? row->tenCost : row->oneCost)) {
      return ERR_ITEM_INSUFFICIENT;
    }
    if (isCheaper) pool.set_istencostdiscount(false);
  }

  for (int i = 0; i < draws; ++i) GivePrize(player, DrawOne(caller, pool, *row), *reply.add_lottyerlist());
  Count(caller, TaskCondition::Summons, static_cast<std::uint32_t>(draws));
  player.set_lotterycount(player.lotterycount() + static_cast<std::uint32_t>(draws));
  if (isCounted) pool.set_closecondition(pool.closecondition() - std::uint64_t(draws));
  reply.set_isnewactiveminimum(pool.isnewactiveminimum());
  reply.set_newactiveminimumleftcount(pool.newactiveminimumleftcount());
  reply.set_issharerarityminimum(pool.issharerarityminimum());
  reply.set_sharerarityminimumcount(pool.sharerarityminimumcount());
  reply.set_isindependentrarityminimum(pool.isindependentrarityminimum());
  reply.set_independentrarityminimumcount(pool.independentrarityminimumcount());
  return SUCCESSED;
}
}  // namespace

static const Feature lottery([](Behaviours& on) {
  on.Command<GetLotteryInfo>([](Caller& caller, const GetLotteryInfoRequest&, GetLotteryInfoResponse& reply) {
    for (const GachaData& row : GetConfigDic<GachaData>()) {
      Pool& pool = PoolOf(caller, row);
      if (CloseType(row.closeType) == CloseType::Time) {  // open again in the next period
        pool.set_closecondition(NextDay(caller.now, std::uint64_t(std::max(Int(row.closeParam), 1))));
      }
      if (IsOpen(pool)) *reply.add_lotteryinfolist() = pool;
    }
    return SUCCESSED;
  });

  on.Command<FreeLottery>([](Caller& caller, const FreeLotteryRequest& request, FreeLotteryResponse& reply) {
    return Draw(caller, request, reply, 1);
  });
  on.Command<SingleLottery>([](Caller& caller, const SingleLotteryRequest& request, SingleLotteryResponse& reply) {
    return Draw(caller, request, reply, 1);
  });
  on.Command<TenLottery>([](Caller& caller, const TenLotteryRequest& request, TenLotteryResponse& reply) {
    return Draw(caller, request, reply, 10);
  });

  on.Command<BuyLotteryPoint>([](Player& player, const BuyLotteryPointRequest& request, BuyLotteryPointResponse&) {
    const auto points = static_cast<std::uint64_t>(request.money() * Number(Arg(GachaArg::kPointsPerDiamond)));
    if (request.money() == 0 || points > UINT32_MAX) return ERR_PARAMS;
    if (!Pay(player, {kDiamond, request.money()})) return ERR_ITEM_INSUFFICIENT;
    Give(player, kPoints, static_cast<std::uint32_t>(points));
    return SUCCESSED;
  });

  on.NewDay([](Caller& caller) {
    caller.player.clear_lotterycount();
    for (Pool& pool : *caller.own.Of<GetLotteryInfoResponse>().mutable_lotteryinfolist()) {
      const auto row = GetConfigDic<GachaData>().Find(static_cast<int>(pool.tplid()));
      pool.set_istencostdiscount(row && !row->tenCostDiscount.empty());
    }
  });
  on.NewWeek([](Caller& caller) {  // pools that were emptied are filled again, and promise the same
    for (Pool& pool : *caller.own.Of<GetLotteryInfoResponse>().mutable_lotteryinfolist()) {
      const auto row = GetConfigDic<GachaData>().Find(static_cast<int>(pool.tplid()));
      if (!row || CloseType(row->closeType) != CloseType::Count) continue;
      const std::uint32_t left = pool.isnewactiveminimum() ? pool.newactiveminimumleftcount() : 0;
      Open(pool, *row);
      if (left > 0) pool.set_newactiveminimumleftcount(left);  // whoever still waits doesn't begin anew
    }
  });
  on.Always([](Caller& caller) {
    const auto& rows = GetConfigDic<GachaData>();
    SetTip(caller.player, Marks::Lottery, std::any_of(rows.begin(), rows.end(), [&](const GachaData& row) {
             return HasFreeDraw(PoolOf(caller, row), row, caller.now);
           }));
  });
});
