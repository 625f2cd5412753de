/*
 * Lays stones around points, one group for each kind in the row, and gives score to a hero who
 * comes near one. Frame first renews the kinds whose interval has passed and then lets the hero
 * take what is in reach. Stones and the deaths of certain monsters feed one common count, by which
 * a stone may also cast a spell. End hides what still lies there.
 */
#include <stdexcept>

#include "base/messages/battleviewmsg.h"
#include "battle/battle.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/hero.h"
#include "battle/map/map.h"
#include "battle/map/path/a_star_path.h"
#include "battle/mode/games/room_game.h"
#include "config/tables/games.h"
#include "config/tables/monster.h"

namespace {
constexpr Fixed kCheckDis = 1;               // from which a stone is taken
constexpr Fixed kEndSeconds = Fixed(4) / 5;  // that it takes to vanish
constexpr int kReplaced = 2;                 // type of stones that come back at once
}  // namespace

// "type,frames,count,point,radius,score|...", with a look and perhaps "skill,count" for each kind.
DanceStepGame::DanceStepGame(RoomGame& game) {
  const CellList<std::string_view> paths(game.row.path);
  const CellList<std::array<int, 2>> skills(game.row.parameter2);
  for (const std::string_view cell : Split(game.row.parameter, '|')) {
    const auto [type, interval, count, point, radius, score] = CellFields<std::string_view, 6>(cell);
    const Vec2* place = game.room.FindSpawnPoint(point);
    // RoomGame::Of catches this and leaves the whole game out, not just this kind.
    if (!place) throw std::runtime_error("a point is missing");
    // The same number picks the look and the skill, so all three cells must list the kinds in the
    // same order.
    const int number = int(kinds_.size());
    kinds_.push_back({.isReplaced = Int(type) == kReplaced,
                      .createInterval = Int(interval),
                      .singleCreateCount = Int(count),
                      .radius = Int(radius),
                      .score = Int(score),
                      .startPos = *place,
                      .path = paths[number],
                      .spellId = skills[number][0],
                      .needCount = skills[number][1]});
  }
}

void DanceStepGame::Begin(RoomGame& game) {
  // Dated back by one interval, so that the first Frame lays stones at once: begun at frame 1000
  // with an interval of 300, the start is 700.
  for (DanceStepData& kind : kinds_) kind.startTime = game.battle.frameCount() - kind.createInterval;
}

void DanceStepGame::Frame(RoomGame& game) {
  const int now = game.battle.frameCount();
  for (DanceStepData& kind : kinds_) {
    if (now - kind.startTime < kind.createInterval) continue;
    ClearAllProps(game, kind);
    CreatePropItems(game, kind, kind.singleCreateCount);
    kind.startTime = now;
  }
  // Held by count, since the spells cast in Take run while the loop still uses the hero. Without a
  // living hero the stones are still renewed, but none is taken.
  const Counted<Hero> hero = game.player();
  if (!hero) return;
  for (DanceStepData& kind : kinds_) Take(game, kind, *hero);
}

void DanceStepGame::Take(RoomGame& game, DanceStepData& kind, Hero& hero) {
  List<Stone> taken;
  // Taken stones leave the list before any score or spell goes out, and before replacements are
  // added to the same list.
  std::erase_if(kind.stones, [&](const Stone& stone) {
    const bool isNear = Distance(stone.place, hero.GetPosition()) <= kCheckDis;
    if (isNear) taken.push_back(stone);
    return isNear;
  });
  for (const Stone& stone : taken) {
    ++getCount_;
    game.AddScore(kind.score);
    // The count runs over all kinds and over monsters too. With needCount 5 the fifth and tenth
    // bring the spell, if it is a stone of this kind that makes the number full. The test for
    // above 0 also keeps the remainder from dividing by zero.
    if (kind.spellId > 0 && kind.needCount > 0 && getCount_ % kind.needCount == 0) {
      hero.spellMgr->AddSpellToList(kind.spellId, true);
      hero.spellMgr->TriggerSpell(kind.spellId, {}, false);
    }
    game.battle.Show(EffectAnimated{stone.uid, "End"});
    game.battle.Show(EffectHidden{stone.uid, kEndSeconds});
  }
  // Laid after the loop, so a new stone can be taken in the next frame at the earliest.
  if (kind.isReplaced) CreatePropItems(game, kind, int(taken.size()));
}

void DanceStepGame::CreatePropItems(RoomGame& game, DanceStepData& kind, int count) const {
  Random& random = game.battle.random;
  for (; count > 0; --count) {
    const int x = random.Range(-kind.radius, kind.radius), y = random.Range(-kind.radius, kind.radius);
    // The offset spans a square, not a circle. The corrected place is both shown and stored, so
    // the distance is measured to where the player sees the stone.
    const Vec2 place = game.battle.aStarPath->GetNearestWalkablePos(kind.startPos + Vec2{x, y});
    kind.stones.push_back({game.ShowMark(kind.path, place), place});
  }
}

void DanceStepGame::ClearAllProps(RoomGame& game, DanceStepData& kind) const {
  // No seconds and no "End" animation here, unlike for a stone that was taken.
  for (const Stone& stone : kind.stones) game.battle.Show(EffectHidden{stone.uid, 0});
  kind.stones.clear();
}

void DanceStepGame::OnAvatarDead(RoomGame& game, const Avatar& dead) {
  // Only deaths with a deadType other than 0 count, and below only monsters whose row gives
  // points; the rest leave the common count as it is.
  if (dead.entityType == EntityType::ET_PLAYER || dead.deadType == 0) return;
  const auto row = GetConfigDic<MonsterData>().Find(dead.avatarData.tplId);
  if (!row || row->monsterDeadPoint == 0) return;
  ++getCount_;
  game.AddScore(row->monsterDeadPoint);
}

void DanceStepGame::End(RoomGame& game) {
  for (DanceStepData& kind : kinds_) ClearAllProps(game, kind);
  game.battle.Show(BattleViewMsg::ShowSpecialScore{.isShown = false});
}
