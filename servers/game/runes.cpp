#include <algorithm>
#include <array>
#include <set>
#include <string>
#include <vector>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/equippos.h"
#include "config/rules/runes.h"
#include "config/tables/runelist.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "net/messages/item.pb.h"
#include "servers/game/behaviours.h"

// Runes lie on a board of cells, one for each of a hero's two weapons. More cells can be opened as the grades of his
// equipment positions rise. Spare runes melt into a new one.

namespace {
constexpr int kDust = 303010001;
constexpr int kFirstRunes[] = {311010001, 311010002, 311010003};

std::uint32_t Number(int value) { return static_cast<std::uint32_t>(value); }

std::string* BoardOf(Messages::Hero& hero, int weapon) {
  return weapon == 2 ? hero.mutable_runegridweapon2() : hero.mutable_runegridweapon1();
}

// Every board has four cells in its middle to begin with: others open beside them. A first rune of each kind is a gift.
void GiveBoards(Caller& caller) {
  const auto [width, height] = RuneBoardSize();
  if (width < 2 || height < 2) return;
  for (Messages::Hero& hero : *caller.player.mutable_herolist()) {
    for (const int weapon : {1, 2}) {
      std::string& board = *BoardOf(hero, weapon);
      if (!board.empty()) continue;
      if (caller.player.runelist().empty()) {
        for (const int rune : kFirstRunes) GiveRune(caller.player, rune);
      }
      RuneBoard cells({width, height}, "");
      cells.Open({width / 2 - 1, height / 2 - 1}, {width / 2, height / 2});
      board = cells.Text();
    }
    for (const Messages::EquipPos& position : hero.equipposlist()) {  // the highest grades: the runes' experience
      auto* highest = FindIn(*hero.mutable_equipposmaxlist(), &Messages::EquipPosMax::pos, position.pos());
      if (!highest) {
        highest = hero.add_equipposmaxlist();
        highest->set_pos(position.pos());
      }
      highest->set_grade(std::max(highest->grade(), position.grade()));
    }
  }
}

int MostCells(const Messages::Hero& hero, int weapon) {
  int experience = 0;
  for (const Messages::EquipPosMax& position : hero.equipposmaxlist()) experience += static_cast<int>(position.grade());
  return OpenRuneCells(weapon, experience);
}

bool IsWeapon(const Player& player, int weapon) {
  return weapon == 1 || (weapon == 2 && static_cast<int>(player.guardianlevel()) >= Int(Arg(RuneArg::kRuneIINeedLv)));
}

ErrorCodeEnum Open(Player& player, const RuneCellUnlockRequest& request) {
  Messages::Hero* hero = FindHero(player, request.tplid());
  if (!hero) return ERR_HERO_NOT_EXIST;
  const int weapon = request.weapontype(), most = MostCells(*hero, weapon);
  const RuneCell cell{request.posx(), request.posy()};
  RuneBoard board(RuneBoardSize(), *BoardOf(*hero, weapon));
  if (!IsWeapon(player, weapon) || !board.Has(cell)) return ERR_RUNE_UNLOCK_POS;
  if (board.At(cell) != RuneBoard::kClosed) return ERR_RUNE_HAD_UNLOCK;
  if (board.OpenCells() >= most) return ERR_RUNE_UNLOCK_COUNT_MAX;
  if (!board.CanOpen(cell, most)) return ERR_RUNE_NOT_ADJACENT;
  board.Open(cell, cell);
  *BoardOf(*hero, weapon) = board.Text();
  return SUCCESSED;
}

void Free(Player& player, int hero, int weapon) {
  for (Messages::Rune& rune : *player.mutable_runelist()) {
    const Messages::RuneUseInfo& use = rune.useinfo();
    if (use.heroid() == Number(hero) && use.weapontype() == Number(weapon)) rune.clear_useinfo();
  }
}

// The list is all that lies on the board from now on.
ErrorCodeEnum Set(Player& player, const RuneGridSetRequest& request) {
  Messages::Hero* hero = FindHero(player, request.tplid());
  if (!hero) return ERR_HERO_NOT_EXIST;
  const int weapon = request.weapontype();
  if (!IsWeapon(player, weapon)) return ERR_RUNE_SET;
  RuneBoard board(RuneBoardSize(), *BoardOf(*hero, weapon));
  Free(player, hero->tplid(), weapon);
  for (const Messages::Rune& wanted : request.runelist()) {
    auto* rune = FindIn(*player.mutable_runelist(), &Messages::Rune::id, wanted.id());
    if (!rune) return ERR_RUNE_NOT_EXIST;
    if (rune->useinfo().weapontype() != 0) return ERR_RUNE_HAD_USED;  // by another weapon, or named twice
    const RuneCell first{static_cast<int>(wanted.useinfo().posx()), static_cast<int>(wanted.useinfo().posy())};
    const RuneShape shape = ShapeOf(rune->tplid());
    if (!board.Has(first) || !board.Fits(shape, first)) return ERR_RUNE_SET;
    board.Put(shape, first);
    Messages::RuneUseInfo& use = *rune->mutable_useinfo();
    use.set_heroid(Number(hero->tplid()));
    use.set_weapontype(Number(weapon));
    use.set_posx(wanted.useinfo().posx());
    use.set_posy(wanted.useinfo().posy());
  }
  return SUCCESSED;
}

// A new rune, which is worth less than all of them, and dust for each other one. Nothing is worth less than the
// cheapest.
ErrorCodeEnum Melt(Player& player, const RuneFurnaceRequest& request, RuneFurnaceResponse& reply) {
  const std::set<std::uint64_t> ids(request.runeidlist().begin(), request.runeidlist().end());
  if (ids.empty()) return ERR_RUNE_NOT_EXIST;
  int worth = 0;
  auto& runes = *player.mutable_runelist();
  for (const std::uint64_t id : ids) {
    const auto* rune = FindIn(runes, &Messages::Rune::id, id);
    if (!rune) return ERR_RUNE_NOT_EXIST;
    if (rune->useinfo().weapontype() != 0) return ERR_RUNE_HAD_USED;
    const auto row = GetConfigDic<RunelistData>().Find(rune->tplid());
    worth += row ? row->price : 0;
  }
  const std::uint64_t newest = NewId(player);  // before they go, whose ids the client still knows
  runes.erase(std::remove_if(runes.begin(), runes.end(), [&](const auto& rune) { return ids.contains(rune.id()); }),
              runes.end());
  const RunelistData* best = nullptr;
  for (const RunelistData& row : GetConfigDic<RunelistData>()) {
    if (row.price < worth && (!best || row.price > best->price)) best = &row;
  }
  if (best) {
    Messages::Rune& gained = GiveRune(player, best->id);
    gained.set_id(newest);
    *reply.mutable_dropdata()->add_runelist() = gained;
  }
  const std::size_t dust = ids.size() - (best ? 1 : 0);
  if (dust > 0) GiveReward(player, Format("{0},{1}", kDust, dust), *reply.mutable_dropdata());
  return SUCCESSED;
}
}  // namespace

static const Feature runes([](Behaviours& on) {
  on.Always(GiveBoards);

  on.Command<RuneCellUnlock>([](Player& player, const RuneCellUnlockRequest& request, RuneCellUnlockResponse&) {
    return Open(player, request);
  });
  on.Command<RuneGridSet>(
      [](Player& player, const RuneGridSetRequest& request, RuneGridSetResponse&) { return Set(player, request); });
  on.Command<RuneReset>([](Player& player, const RuneResetRequest& request, RuneResetResponse&) {
    Free(player, request.tplid(), request.weapontype());
    return SUCCESSED;
  });
  on.Command<RuneFurnace>([](Player& player, const RuneFurnaceRequest& request, RuneFurnaceResponse& reply) {
    return Melt(player, request, reply);
  });
});
