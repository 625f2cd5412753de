#include "servers/game/races.h"

#include "config/arguments.h"
#include "config/cells.h"
#include "net/activity_records.h"

std::string RankLook(const Player& player, int stage) {
  ActivityRankGetJson look;
  look.fightTplId = stage;
  for (const Messages::Hero& hero : player.herolist()) {
    if (!hero.isusing() && look.skinId != 0) continue;
    look.skinId = hero.skinid();
    for (const Messages::Equip& worn : hero.equips()) {
      if (worn.pos() != std::uint32_t(EquipPos::Weapon1)) continue;
      const auto* weapon = FindIn(player.equipitemlist(), &Messages::EquipItem::id, worn.id());
      if (weapon) look.equipTplId = weapon->tplid();
    }
  }
  for (const auto& dress : player.dresslist()) {
    if (dress.iswear()) look.dressList.push_back(dress.tplid());
  }
  return WriteJson(look);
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

std::uint64_t EndOfWeek(std::uint64_t now) { return ((WeekOf(now) + 1) * 7 - 3) * 86400 + 5 * 3600; }
