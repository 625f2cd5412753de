#include "servers/game/races.h"

#include <algorithm>
#include <chrono>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/equippos.h"

static ActivityRankGetJson LookOf(const Player& player) {
  ActivityRankGetJson look;
  look.skinId = 1;
  for (const auto& dress : player.dresslist()) {
    if (dress.iswear()) look.dressList.push_back(dress.tplid());
  }
  if (player.herolist().empty()) return look;
  const auto used = std::ranges::find_if(player.herolist(), [](const auto& hero) { return hero.isusing(); });
  const Messages::Hero& hero = used == player.herolist().end() ? player.herolist(0) : *used;
  look.skinId = hero.skinid();
  for (const Messages::Equip& worn : hero.equips()) {
    if (worn.pos() != std::uint32_t(EquipPos::Weapon1)) continue;
    const auto* weapon = FindIn(player.equipitemlist(), &Messages::EquipItem::id, worn.id());
    if (!weapon) continue;
    look.equipTplId = weapon->tplid();
    look.equipStar = std::int32_t(weapon->starlevel());
  }
  for (const Messages::Servant& servant : player.servantlist()) {
    for (const auto& use : servant.useinfolist()) look.servant.Set(std::to_string(servant.tplid()), use.equippos());
  }
  return look;
}

Messages::Rank RankEntry(const Messages::UserInfo& user, const Player& player, std::uint32_t place, std::uint64_t value,
                         int stage) {
  Messages::Rank entry;
  entry.set_rank(place);
  *entry.mutable_role() = user;
  entry.set_value(value);
  ActivityRankGetJson look = LookOf(player);
  look.fightTplId = stage;
  entry.set_meta(WriteJson(look));
  return entry;
}

std::int64_t DaysUntil(std::string_view date) {
  using namespace std::chrono;
  const auto [y, m, d] = CellFields<int, 3, '-'>(date);
  return sys_days(year(y) / m / d).time_since_epoch().count();
}

namespace {
std::uint64_t Interval() { return std::uint64_t(std::max(Int(Arg(ThemeRaceArg::kStartTimesRe)), 1)); }
std::uint32_t Most() { return std::uint32_t(Int(Arg(ThemeRaceArg::kStartTimesMax))); }
}  // namespace

StoredFights Recovered(StoredFights fights, std::uint64_t now) {
  while (fights.count < Most() && fights.next != 0 && fights.next <= now) {
    ++fights.count;
    fights.next += Interval();
  }
  if (fights.count >= Most()) return {Most(), 0};
  return fights;
}

StoredFights OneUsed(StoredFights fights, std::uint64_t now) {
  if (fights.count > 0) --fights.count;
  if (fights.next == 0) fights.next = now + Interval();
  return fights;
}
