#pragma once
#include <set>
#include <utility>
#include <vector>

#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/map/map.h"
#include "battle/map/path/a_star_path.h"

// Goes from room to room by the ways that monsters use, keeps the finger on the trigger, and keeps its distance.
class SimplePlayer {
 public:
  explicit SimplePlayer(Battle& battle, int number = 0) : battle_(battle), number_(number) {}

  std::vector<BattleInput> Play() {
    if (battle_.frameCount() == 0) return {{.kind = InputKind::kStart}};
    if (battle_.frameCount() >= 2 && !std::exchange(hasBegun_, true))
      return {{.kind = InputKind::kStickEnter}, {.kind = InputKind::kFireDown}};
    const IEntity* hero = battle_.entities->GetEntityByID(battle_.entities->HeroEntityIds()[number_]);
    if (!hero) return {};
    return {{.kind = InputKind::kStickMove, .direction = Way(hero->GetPosition())}};
  }

  Vec2 WayTo(Vec2 goal, Vec2 place) {
    List<Vec2> cells;
    battle_.aStarPath->FindPath(place, goal, cells);
    return (cells.size() > 2 ? cells[2] : goal) - place;
  }

 private:
  Vec2 Way(Vec2 place) {
    const Room& room = *battle_.map->GetCurRoom();
    visited_.insert(room.roomId);
    if (std::exchange(room_, room.roomId) != room.roomId) isLeaving_ = false;
    List<IEntity*> foes;
    battle_.entities->GetLiveEntitiesOfCamp(EntityType::ET_MONSTER, foes);
    if (!foes.empty()) {
      const Vec2 foe = foes[0]->GetPosition();
      return Distance(foe, place) > 4 ? WayTo(foe, place) : WayTo(room.GetBornPoint(), place);
    }
    const bool isCleared = room.bornRoom || room.graph->machine.State() == "Over";
    const RoomCross* door = isCleared ? NextDoor(room) : nullptr;
    if (!door) return WayTo(room.GetBornPoint(), place);
    const Vec2 inside = room.Placed(door->asset->inside), outside = room.Placed(door->asset->point);
    isLeaving_ = isLeaving_ || Distance(place, inside) < kHalf;
    return isLeaving_ ? outside + (outside - inside).Normalized() - place : WayTo(inside, place);
  }

  // On to where it hasn't been yet, else back.
  const RoomCross* NextDoor(const Room& room) const {
    for (const RoomCross& door : room.allOutCrossDic()) {
      if (door.enable && !visited_.contains(door.otherRoomId)) return &door;
    }
    for (const RoomCross& door : room.allInCrossDic()) {
      if (door.enable) return &door;
    }
    return nullptr;
  }

  Battle& battle_;
  const int number_;  // of the hero
  bool hasBegun_ = false;
  std::set<int> visited_;
  int room_ = 0;
  bool isLeaving_ = false;  // through the door that it has come to
};
