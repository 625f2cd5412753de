/*
 * Chooses the inputs of one hero for the next step from what the battle shows. Play first lets
 * Watch turn the events into dangers, stones and the charge flag, then Way picks a direction by
 * room, foes and risk, and then dodge, skill, room game and trigger are added. Most choices
 * compare scores from RiskAt, which reads dangers_ and foes_, so both must be fresh before it is
 * asked. Much is remembered between calls, such as the last step, the visited rooms and the cell
 * reached on a road, so Play is meant to run once a step.
 */
#include "battle/careful_player.h"

#include <algorithm>
#include <utility>

#include "battle/battle.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/flow/battle_logic.h"
#include "battle/map/map.h"
#include "battle/map/path/a_star_path.h"
#include "battle/mode/games/room_game.h"
#include "battle/skill/base_skill.h"
#include "battle/weapon/weapon.h"

namespace {
constexpr int kReach = 6, kDistance = 4;
constexpr int kWarned = 10;  // a risk that is worth a roll
}  // namespace

std::vector<BattleInput> CarefulPlayer::Play() {
  if (battle_.frameCount() == 0) return {{.kind = InputKind::kStart}};
  Watch();
  // The frame is tested first, so the flag stays unset until frame 2 and these two inputs go out
  // once.
  if (battle_.frameCount() >= 2 && !std::exchange(hasBegun_, true))
    return {{.kind = InputKind::kStickEnter}, {.kind = InputKind::kFireDown}};
  IEntity* entity = battle_.entities->GetEntityByID(battle_.entities->HeroEntityIds()[number_]);
  if (!entity) return {};
  const Hero& hero = static_cast<const Hero&>(*entity);
  // Way comes before the rest because it refreshes foes_ and nearest_, which the dodge and the
  // skill below depend on.
  const Vec2 place = hero.GetPosition(), way = Way(place);
  std::vector<BattleInput> inputs{{.kind = InputKind::kStickMove, .direction = way}};
  if (RiskAt(place) >= kWarned && hero.IsHasDodgeTimes() && !hero.enterDodge)
    inputs.push_back({.kind = InputKind::kDodge, .direction = way});
  if (nearest_ && Distance(nearest_->GetPosition(), place) < kReach) CastSkill(hero, inputs);
  if (const RoomGame* game = battle_.battleLogic ? battle_.battleLogic->game() : nullptr)
    PlayGame(*game, place, inputs);
  // While the weapon is in one of these two phases the trigger is kept up; in another phase, or
  // without a weapon, it is pressed again and the flag falls.
  if (isCharged_) {  // the trigger is pressed anew when the shot has left, and also when that was the last one
    const Weapon* weapon = hero.weaponMgr->GetActiveWeapon();
    const Phase phase = weapon ? weapon->phase() : Phase::kNone;
    isCharged_ = phase == Phase::kBegun || phase == Phase::kRunning;
    inputs.push_back({.kind = isCharged_ ? InputKind::kFireUp : InputKind::kFireDown});
  }
  return inputs;
}

// What leads to a goal comes before the fight.
void CarefulPlayer::PlayGame(const RoomGame& game, Vec2 place, std::vector<BattleInput>& inputs) {
  const int room = battle_.map->curRoomId;
  // Progress belongs to one room, so a change of room starts the road and the call for waves
  // afresh.
  if (std::exchange(gameRoom_, room) != room) cell_ = 0, hasCalledWaves_ = false;
  if (game.As<NpcProtectGame>() && !std::exchange(hasCalledWaves_, true))
    inputs.push_back({.kind = InputKind::kMiniGame, .id = int(GameMove::kStart)});
  // A goal replaces the inputs gathered so far, a dodge or skill included; those of a charged
  // weapon are added later and stay.
  if (const auto goal = GoalOf(game, place)) inputs = {{.kind = InputKind::kStickMove, .direction = *goal - place}};
}

// One of the stones that give points, or the next cell of the way that was shown.
std::optional<Vec2> CarefulPlayer::GoalOf(const RoomGame& game, Vec2 place) {
  if (game.As<DanceStepGame>() && !stones_.empty()) return stones_.begin()->second;
  const auto* road = game.As<SingleLineGame>();
  if (!road) return {};
  const Room& room = *battle_.map->GetCurRoom();
  // Three stages: to the start until the first breakable is broken, then cell by cell, then to the
  // end. A cell counts as reached within 0.3, and the next one is aimed at from the following call
  // on.
  if (!room.brokens[0]->IsBroken()) return room.Placed(room.asset.road->start).Center().Flat();
  if (cell_ == road->line().size()) return room.Placed(room.asset.road->end);
  const Vec2 cell = road->CenterOf(road->line()[cell_]);
  if (Distance(cell, place) < Fixed(3) / 10) ++cell_;
  return cell;
}

Vec2 CarefulPlayer::WayTo(Vec2 goal, Vec2 place) const {
  List<Vec2> cells;
  battle_.aStarPath->FindPath(place, goal, cells);
  // Aims at the third point of the path, or straight at the goal when the path has two points or
  // fewer.
  return (cells.size() > 2 ? cells[2] : goal) - place;
}

// What the ground and the monsters' bodies tell a player.
void CarefulPlayer::Watch() {
  // A danger still counts in its lastFrame and is dropped in the frame after it.
  std::erase_if(dangers_, [this](const Danger& danger) { return danger.lastFrame < battle_.frameCount(); });
  for (const BattleEvent& event : battle_.Events()) {
    if (const auto* warning = std::get_if<WarningShown>(&event)) {
      const int frames = (warning->seconds * kFramesPerSecond).Floor() + 2;
      // A circle gets a zero direction, by which RiskAt tells it from a lane; its length is then
      // its diameter.
      dangers_.push_back({warning->position, warning->isRectangle ? warning->direction.Normalized() : Vec2{},
                          warning->size.x, warning->size.y, battle_.frameCount() + frames});
    }
    const auto* sign = std::get_if<AnimatorParameter>(&event);
    if (sign && sign->entityId == battle_.entities->HeroEntityIds()[number_] && sign->name == "ChargeOver")
      isCharged_ = true;
    const auto* shown = std::get_if<EffectShown>(&event);
    if (shown && shown->path.find("/Stone") != shown->path.npos) stones_[shown->uid] = shown->position;
    if (const auto* hidden = std::get_if<EffectHidden>(&event)) stones_.erase(hidden->uid);
    const auto* played = std::get_if<AnimationPlayed>(&event);
    const IEntity* striker =
        played && played->name.starts_with("attack") ? battle_.entities->GetEntityByID(played->entityId) : nullptr;
    constexpr int kLane = 5, kWidth = 2, kFrames = 12;
    if (striker && striker->entityType == EntityType::ET_MONSTER)
      dangers_.push_back(
          {striker->GetPosition(), striker->GetForward(), kLane, kWidth, battle_.frameCount() + kFrames});
  }
}

Fixed CarefulPlayer::RiskAt(Vec2 place) const {
  Fixed risk = 0;
  for (const Danger& danger : dangers_) {
    const Vec2 from = place - danger.position;
    const bool isLane = danger.direction != Vec2{};
    const Fixed along = Dot(from, danger.direction), beside = Abs(Cross(danger.direction, from));
    // Both shapes are widened by a half. A lane 5 long and 2 wide thus covers a place 5 ahead and
    // 1 to the side, as 5 < 5.5 and 1 < 1.5; a circle of length 4 reaches to 2.5.
    if (isLane ? along > -1 && along < danger.length + kHalf && beside < danger.width / 2 + kHalf
               : from.Magnitude() < danger.length / 2 + kHalf)
      risk += kWarned;
  }
  // A foe at distance 1 adds 4; from distance 3 on it adds nothing.
  for (const IEntity* foe : foes_) risk += Max(3 - Distance(foe->GetPosition(), place), 0) * 2;
  for (const Counted<IEntity>& entity : battle_.entities->LiveEntities()) {
    const bool isShot =
        entity->entityType == EntityType::ET_BULLET && entity->logicEntityType() == EntityType::ET_MONSTER;
    if (isShot && Distance(entity->GetPosition() + entity->GetForward(), place) < 1) risk += 3;
  }
  return risk;
}

Vec2 CarefulPlayer::Way(Vec2 place) {
  battle_.entities->GetLiveEntitiesOfCamp(EntityType::ET_MONSTER, foes_);
  nearest_ = nullptr;
  int health = 0;
  for (IEntity* foe : foes_) {
    if (const Avatar* body = foe->AsAvatar(); body && body->healthMgr) health += body->healthMgr->GetHpRate();
    if (!nearest_ || Distance(foe->GetPosition(), place) < Distance(nearest_->GetPosition(), place)) nearest_ = foe;
  }
  // Any change of the sum counts as a hit, so a foe that joins or dies can restart the patience of
  // FightingWay too.
  if (std::exchange(health_, health) != health) lastHit_ = battle_.frameCount();
  if (!battle_.map->GetCurRoom()) return OpenWay(place);
  return nearest_ ? FightingWay(place, nearest_->GetPosition()) : WayOn(place);
}

Vec2 CarefulPlayer::WayOn(Vec2 place) {
  if (!battle_.map->GetCurRoom()) return {};
  const Room& room = *battle_.map->GetCurRoom();
  visited_.insert(room.roomId);
  if (std::exchange(room_, room.roomId) != room.roomId) isLeaving_ = false;
  const bool isCleared = room.bornRoom || room.graph->machine.State() == "Over";
  const RoomCross* door = isCleared ? NextDoor(room) : nullptr;
  if (!door) return WayTo(room.GetBornPoint(), place);
  const Vec2 inside = room.Placed(door->asset->inside), outside = room.Placed(door->asset->point);
  // Stays set until the room changes. Otherwise the hero would turn back to the inner point as
  // soon as he had stepped past it towards the door.
  isLeaving_ = isLeaving_ || Distance(place, inside) < kHalf;
  return isLeaving_ ? outside + (outside - inside).Normalized() - place : WayTo(inside, place);
}

// Round walls to the nearest foe; where he can be hit, to the place beside it that is best.
Vec2 CarefulPlayer::FightingWay(Vec2 place, Vec2 foe) {
  List<Vec2> cells;
  battle_.aStarPath->FindPath(place, foe, cells);
  // Compares the path with the distance along the axes to find out whether walls force a detour.
  // With 20 points way is 5; a foe 3 across and 2 up gives straight 5, so 5 < 6 and it counts as
  // seen.
  const Fixed way = Fixed(int(cells.size())) / 4, straight = Abs(foe.x - place.x) + Abs(foe.y - place.y);
  const bool isSeen = way < straight + 1 && Distance(foe, place) < kReach;
  constexpr int kPatience = 45;
  const bool isOutOfReach = battle_.frameCount() - lastHit_ > kPatience;  // as behind water
  if ((!isSeen || isOutOfReach) && RiskAt(place) < kWarned) return (cells.size() > 2 ? cells[2] : foe) - place;
  Vec2 best;
  Fixed least = 1000;
  for (int angle = 0; angle < 360; angle += 45) {
    const Vec2 step = kRight2.Turned(angle);
    if (!battle_.aStarPath->IsNodeWalkable(place + step) || !battle_.aStarPath->IsNodeWalkable(place + step * kHalf))
      continue;
    // Lower is better: risk, plus how far the step ends from the wished distance of 4, less a
    // bonus for keeping the last direction, which prevents jitter. With a foe 6 away, a step
    // towards it costs 1 and a step back 3.
    const Fixed risk = RiskAt(place + step) + Abs(Distance(foe, place + step) - kDistance) - Dot(step, last_) * kHalf;
    if (risk < least) least = risk, best = step;
  }
  return last_ = best;
}

Vec2 CarefulPlayer::OpenWay(Vec2 place) {
  const auto& items = battle_.map->drops.items();
  const auto isNearer = [place](const auto& a, const auto& b) {
    return Distance(a.position, place) < Distance(b.position, place);
  };
  const auto item = std::ranges::min_element(items, isNearer);
  Vec2 best;
  Fixed least = 1000;
  for (int angle = 0; angle < 360; angle += 30) {
    const Vec2 step = kRight2.Turned(angle);
    // The cap lets a far item drop out of the choice: at 20 away it adds 8 to every step, so risk
    // and the last direction decide. At 3 away, the step towards it adds 2 and the opposite one 4.
    const Fixed way = item == items.end() ? 0 : Min(Distance(item->position, place + step), 8);
    const Fixed risk = RiskAt(place + step) + way - Dot(step, last_) * kHalf;
    if (risk < least) least = risk, best = step;
  }
  return last_ = best;
}

// Needs a nearest_ that isn't null, which Play tests before the call. Casts the first skill in
// book order that can be released, and no more than one a step.
void CarefulPlayer::CastSkill(const Hero& hero, std::vector<BattleInput>& inputs) const {
  for (const int id : hero.weaponMgr->GetBookSkills()) {
    const BaseSkill* skill = hero.spellMgr->GetSkillById(id);
    if (skill && skill->CanRelease())
      return inputs.push_back({.kind = InputKind::kReleaseSpell, .direction = nearest_->GetPosition(), .id = id});
  }
}

// On to where it hasn't been yet, else back.
const RoomCross* CarefulPlayer::NextDoor(const Room& room) const {
  // Rooms enter visited_ in WayOn, so a room counts once the hero has looked for a way on in it.
  // Without an enabled door the result is null, and WayOn heads for the born point.
  for (const RoomCross& door : room.allOutCrossDic()) {
    if (door.enable && !visited_.contains(door.otherRoomId)) return &door;
  }
  for (const RoomCross& door : room.allInCrossDic()) {
    if (door.enable) return &door;
  }
  return nullptr;
}
