/*
 * Places a set of figures at named points of the room and, if an interval is given, replaces them
 * all each time it has passed. The constructor reads the row and throws where it can't work, Begin
 * places the first set, and Frame kills the old set before it makes the next.
 */
#include <stdexcept>

#include "base/log.h"
#include "battle/battle.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/map/map.h"
#include "battle/mode/games/room_game.h"
#include "config/tables/games.h"

// "count|points|whether they are drawn|frames until they move on".
BoarCollisionGame::BoarCollisionGame(RoomGame& game) {
  const auto [count, points, lives, interval] = CellFields<std::string_view, 4, '|'>(game.row.parameter);
  createCount_ = Int(count);
  points_ = CellList<std::string_view, ','>(points);
  isRandom_ = Int(lives) >= 1;
  createInterval_ = Int(interval);
  monsterId_ = Int(game.row.friendlyId);
  // CreateDestruct uses up one point per figure, so this keeps it from drawing out of an empty
  // list.
  if (createCount_ > points_.size()) throw std::runtime_error("there are fewer points than figures");
}

void BoarCollisionGame::Begin(RoomGame& game) {
  CreateDestruct(game);
  startTime_ = game.battle.frameCount();
}

void BoarCollisionGame::Frame(RoomGame& game) {
  const int now = game.battle.frameCount();
  if (createInterval_ < 1 || now - startTime_ < createInterval_) return;
  // The list is emptied before the first figure dies, so nothing that a death sets off can change
  // what this loop walks over; the references keep the figures in memory meanwhile.
  for (const Counted<Avatar>& figure : std::exchange(figures_, {})) figure->ForceDead();
  CreateDestruct(game);
  startTime_ = now;
}

void BoarCollisionGame::CreateDestruct(RoomGame& game) {
  // A copy, because points are struck off as they are used and the next set needs all of them
  // again.
  List<std::string_view> points(points_.begin(), points_.end());
  for (int i = 0; i < createCount_; ++i) {
    // Undrawn, the place is 0 each time, and as used points are erased, two figures on "a,b,c"
    // stand at a and b.
    const int place = isRandom_ ? game.battle.random.Range(0, int(points.size())) : 0;
    const std::string_view name = points[place];
    points.erase(points.begin() + place);
    const Vec2* point = game.room.FindSpawnPoint(name);
    if (!point) {
      Log::Error("Not found Transform!");
      // The point is used up all the same: this set has one figure fewer.
      continue;
    }
    AvatarData data;
    data.tplId = monsterId_;
    data.level = data.quality = 1;
    data.isMonster = true;
    const Counted<Avatar> figure = game.battle.entities->CreatePlayerNpcEntity(std::move(data), *point, true);
    if (!figure) continue;
    figure->healthMgr->Reset();
    figure->SetCanBeAtk(false);
    figure->canAction = true;
    figure->spellMgr->Init();
    figure->spellMgr->PlayPassiveSkills();
    figure->StartMonsterAction();
    figures_.push_back(figure);
  }
}
