#include <algorithm>

#include "config/cells.h"
#include "config/tables/npcreward.h"
#include "config/tables/npcshop.h"
#include "config/tables/npcwheel.h"
#include "config/tables/otherbuffbasic.h"
#include "config/tables/randombuffbasic.h"
#include "servers/game/runs.h"

namespace {
using namespace Runs;
using enum RogueEventType;

constexpr int kCouponsGained = 50, kLifeGained = 100, kRest = 500;  // the last two per mille of the hero's health

// So many different ones; what is there more often comes more often.
template <class T>
std::vector<T> DrawSome(Random& random, std::vector<T> from, std::size_t count) {
  std::vector<T> drawn;
  while (!from.empty() && drawn.size() < count) {
    drawn.push_back(from[random.Range(0, int(from.size()))]);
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
  const int series = chances.empty() ? 0 : chances[random.Range(0, int(chances.size()))];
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
}  // namespace

int Runs::DrawPrize(Random& random, int before) {
  const auto chanceOf = [before](const NpcwheelData& row) { return row.id == before ? 0 : row.ratioGet; };
  int sum = 0;
  for (const NpcwheelData& row : GetConfigDic<NpcwheelData>()) sum += chanceOf(row);
  int drawn = random.Range(0, sum);
  for (const NpcwheelData& row : GetConfigDic<NpcwheelData>()) {
    if ((drawn -= chanceOf(row)) < 0) return row.id;
  }
  return before;
}

RogueRoomData Runs::MakeEvent(Caller& caller, RogueEventType type, std::string_view param) {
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

bool Runs::HasSold(const RogueRoomData& event) {
  ShopEventData shop;
  return ReadJson(event.data, shop) && shop.HasSold();
}
