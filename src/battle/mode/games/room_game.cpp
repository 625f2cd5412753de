/*
 * Makes the game that a room's row asks for and passes frames, moves, births and deaths on to it.
 * A game waits until it is ready, begins in one frame, runs from the next, and ends once. For its
 * whole life certain actions of the battle are limited. The games reach the battle, the room and
 * the row through this object, and share its help for score, effects and finding the hero.
 */
#include "battle/mode/games/room_game.h"

#include <stdexcept>

#include "base/log.h"
#include "base/messages/battleviewmsg.h"
#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/map/map.h"
#include "config/tables/games.h"
#include "config/tables/room.h"

std::unique_ptr<RoomGame> RoomGame::Of(Battle& battle, Room& room) {
  const auto tpl = room.roomTplData();
  const auto row = tpl && tpl->gamesId > 0 ? GetConfigDic<GamesData>().Find(tpl->gamesId) : nullptr;
  if (!row) return nullptr;
  try {
    return std::make_unique<RoomGame>(battle, room, *row);
  } catch (const std::runtime_error& error) {
    // A game's constructor throws on a bad row; caught here, it costs the room its game but not
    // the battle.
    Log::Error("The game {0} can't be played: {1}", row->id, error.what());
    return nullptr;
  }
}

RoomGame::RoomGame(Battle& battle, Room& room, const GamesData& row) : battle(battle), room(room), row(row) {
  switch (row.type) {
    case 1:
      game_.emplace<DanceStepGame>(*this);
      break;
    case 2:
      game_.emplace<SingleLineGame>(*this);
      break;
    case 3:
      game_.emplace<BoarCollisionGame>(*this);
      break;
    case 4:
      game_.emplace<NpcProtectGame>(*this);
      break;
    default:
      throw std::runtime_error("there is no such kind");
  }
  // Comes last: if a game throws above, no limit was set that nobody would lift.
  LimitActions(true);
}

namespace {
template <class Games, class Work>
void With(Games& game, Work work) {
  std::visit(
      [&](auto& kind) {
        // Nothing here is virtual. Each game arrives as its own type, so its methods hide those of
        // TinyGameBase, and what it lacks falls back to the empty ones.
        if constexpr (!std::is_same_v<std::decay_t<decltype(kind)>, std::monostate>) work(kind);
      },
      game);
}
}  // namespace

void RoomGame::Update() {
  With(game_, [this](auto& game) {
    if (phase_ == Phase::kRunning) {
      game.Frame(*this);
    } else if (phase_ == Phase::kBegun && game.IsReady(*this)) {
      // Begin and the first Frame never share an update.
      phase_ = Phase::kRunning;
      game.Begin(*this);
    }
  });
}

void RoomGame::End() {
  // A second call must not lift the limits again. They are lifted even if the game never began.
  if (phase_ == Phase::kOver) return;
  phase_ = Phase::kOver;
  LimitActions(false);
  With(game_, [this](auto& game) { game.End(*this); });
}

void RoomGame::LimitActions(bool isLimited) {
  for (const int action : IntList(row.disable)) {
    // Skips 0 and numbers beyond the table, so an odd entry in the row can't reach outside it.
    if (action > 0 && action < int(battle.battleLimitTypes.size())) battle.battleLimitTypes[action].Set(isLimited);
  }
  battle.Show(BattleViewMsg::BattleActionLimit());
}

void RoomGame::OnInput(const BattleInput& input) {
  // Before the start moves must pass, as one of them may be what makes the game ready.
  if (phase_ == Phase::kOver) return;
  With(game_, [&](auto& game) { game.OnMove(*this, GameMove(input.id)); });
}

void RoomGame::OnMonsterCreated(Avatar& monster) {
  // Passed on in every phase, as are deaths, so a game can't take it that Begin has run.
  With(game_, [&](auto& game) { game.OnMonsterCreated(*this, monster); });
}

void RoomGame::OnAvatarDead(const Avatar& dead) {
  With(game_, [&](auto& game) { game.OnAvatarDead(*this, dead); });
}

Hero* RoomGame::player() const {
  // With several heroes this is the first living one in the order of the ids.
  for (const int id : battle.entities->HeroEntityIds()) {
    IEntity* hero = battle.entities->GetEntityByID(id);
    if (hero && !hero->IsDead()) return static_cast<Hero*>(hero);
  }
  return nullptr;
}

void RoomGame::AddScore(int score) {
  // Added before the message, so that listeners already find the new sum.
  battle.counters.specialScore += score;
  battle.bus.Send(RoomFlowMsg{.id = MessageId::kShowSpecialScore, .flag = true});
  battle.Show(BattleViewMsg::ShowSpecialScore{.isShown = true});
}

int RoomGame::ShowMark(std::string_view path, Vec2 place, Fixed seconds) {
  const int uid = battle.NextEffectResId();
  battle.Show(EffectShown{.uid = uid, .path = path, .position = place, .seconds = seconds});
  // Whoever wants to hide the effect later must keep this id.
  return uid;
}
