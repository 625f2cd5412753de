/*
 * Chooses the inputs for each frame of a battle, with a CarefulPlayer as the fighter. Play lets
 * him decide first, then notes the stones seen in the events, and replaces his inputs where a game
 * wants the hero in a certain place. Events last for one step, so Play must be called after each,
 * or stones are missed.
 */
#pragma once
#include <map>
#include <utility>
#include <vector>

#include "battle/battle.h"
#include "battle/careful_player.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/flow/pve_battle_logic.h"
#include "battle/map/map.h"
#include "battle/mode/games/room_game.h"

// Plays the games of rooms, too: goes for the points where there are some, keeps to the way that was shown, and fights
// otherwise.
class GamePlayer {
 public:
  explicit GamePlayer(Battle& battle) : battle_(battle), fighter_(battle) {}

  std::vector<BattleInput> Play() {
    std::vector<BattleInput> inputs = fighter_.Play();
    Watch();
    const RoomGame* game = static_cast<const PveBattleLogic&>(*battle_.battleLogic).game();
    const IEntity* hero = battle_.entities->GetEntityByID(battle_.entities->HeroEntityIds()[0]);
    if (!game || !hero) return inputs;
    // Steers straight at the goal, and drops what the fighter wanted.
    const auto go = [&](Vec2 goal) {
      return std::vector<BattleInput>{{.kind = InputKind::kStickMove, .direction = goal - hero->GetPosition()}};
    };
    // The flag is touched only once this game runs, so the start is sent a single time, beside the
    // fighter's inputs.
    if (game->As<NpcProtectGame>() && !std::exchange(hasStarted_, true)) {
      inputs.push_back({.kind = InputKind::kMiniGame, .id = int(GameMove::kStart)});
    }
    // The lowest uid comes first; when that stone is hidden, the next one follows.
    if (game->As<DanceStepGame>() && !stones_.empty()) return go(stones_.begin()->second);
    if (const auto* road = game->As<SingleLineGame>()) {
      const Room& room = *battle_.map->GetCurRoom();
      if (!room.brokens[0]->IsBroken()) return go(room.Placed(room.asset.road->start).Center().Flat());
      // Has to come before the line is indexed, since step_ is then one past its last cell.
      if (step_ == road->line().size()) return go(room.Placed(room.asset.road->end));
      const Vec2 cell = road->CenterOf(road->line()[step_]);
      // Nearer than 0.3 counts as reached; the next call heads for the next cell.
      if (Distance(cell, hero->GetPosition()) < Fixed(3) / 10) ++step_;
      return go(cell);
    }
    return inputs;
  }

 private:
  void Watch() {
    for (const BattleEvent& event : battle_.Events()) {
      const auto* shown = std::get_if<EffectShown>(&event);
      if (shown && shown->path.find("/Stone") != shown->path.npos) stones_[shown->uid] = shown->position;
      if (const auto* hidden = std::get_if<EffectHidden>(&event)) stones_.erase(hidden->uid);
    }
  }

  Battle& battle_;
  CarefulPlayer fighter_;
  std::map<int, Vec2> stones_;
  std::size_t step_ = 0;
  bool hasStarted_ = false;
};
