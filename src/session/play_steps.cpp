#include <algorithm>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "battle/battle.h"
#include "battle/careful_player.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/flow/battle_logic.h"
#include "battle/map/map.h"
#include "battle/map/path/a_star_path.h"
#include "engine/object.h"
#include "engine/play_script.h"
#include "session/battle_manager.h"
#include "session/hall.h"

// What a player does in a battle and in the hall, as steps of play scripts. They reach it as the buttons do.
namespace {

class BattleStep : public PlayScript::LongStep {
 public:
  explicit BattleStep(const PlayScript& script) : script_(script) {}
  ~BattleStep() override {
    for (const InputKind kind : {InputKind::kFireUp, InputKind::kStickExit}) Input({.kind = kind});
  }

  // There may be no battle yet, and no hero any more.
  bool Go() final {
    const Weak<Hall> hall = TheHall();
    const Battle* battle = hall ? hall->battle() : Manager().battle();
    const Hero* hero = hall ? hall->GetPlayer() : Manager().GetPlayer();
    const bool isAtRest = battle && (battle->IsOver() || battle->entities->inPauseState);
    restingFor_ = isAtRest ? restingFor_ + 1 : 0;
    if (restingFor_ > kRest) return true;
    if (!battle || !hero || battle->frameCount() == 0) return false;
    if (battle->frameCount() < frame_) player_.reset();  // it is another one
    if (!player_) {
      const auto& heroes = battle->entities->HeroEntityIds();
      player_.emplace(*battle, int(std::ranges::find(heroes, hero->entityId) - heroes.begin()));
    }
    if (IsDone(*battle, *hero)) return true;
    if (std::exchange(frame_, battle->frameCount()) == battle->frameCount()) return false;
    for (BattleInput& input : Act(*player_, hero->GetPosition())) Input(std::move(input));
    return false;
  }

 protected:
  virtual bool IsDone(const Battle& battle, const Hero& hero) = 0;
  virtual std::vector<BattleInput> Act(CarefulPlayer& player, Vec2 place) = 0;

  const PlayScript& script_;

 private:
  static BattleManager& Manager() { return BattleManager::Instance(); }
  Weak<Hall> TheHall() const {
    const Weak<Object> object = script_.Find("Hall");
    return object ? object->Get<Hall>() : nullptr;
  }
  void Input(BattleInput input) {
    if (const Weak<Hall> hall = TheHall()) return hall->Input(std::move(input));
    Manager().Input(std::move(input));
  }

  std::optional<CarefulPlayer> player_;
  int frame_ = 0;
  static constexpr int kRest = 20;  // rendered frames; between rooms it is shorter
  int restingFor_ = 0;              // the battle, because it is over or somebody is asked
};

// Of a run: through which the next room is reached. Null until one is open, and where rooms have doors.
const ActionPoint* PortalOf(const Battle& battle) {
  const auto& points = battle.battleLogic->actionPoints().All();
  const auto portal = std::ranges::find(points, RogueActionType::RAT_ENTERROOM_ACTION, &ActionPoint::type);
  return portal == points.end() ? nullptr : &*portal;
}

class Fight final : public BattleStep {
  using BattleStep::BattleStep;

  bool IsDone(const Battle& battle, const Hero&) override {
    List<IEntity*> foes;
    battle.entities->GetLiveEntitiesOfCamp(EntityType::ET_MONSTER, foes);
    if (PortalOf(battle)) return true;  // some rooms of a run have no fight
    hasMet_ = hasMet_ || !foes.empty();
    const Room* room = battle.map->GetCurRoom();
    const bool isClear = hasMet_ && foes.empty() && room && room->graph->machine.State() == "Over";
    if (isClear) hasMet_ = false;  // whoever fights on goes to the next room
    return isClear;
  }
  std::vector<BattleInput> Act(CarefulPlayer& player, Vec2) override { return player.Play(); }

  bool hasMet_ = false;
};

class Walk : public BattleStep {
 protected:
  using BattleStep::BattleStep;

  std::vector<BattleInput> Act(CarefulPlayer& player, Vec2 place) override {
    return {{.kind = InputKind::kStickEnter}, {.kind = InputKind::kStickMove, .direction = Way(player, place)}};
  }
  virtual Vec2 Way(CarefulPlayer& player, Vec2 place) = 0;
};

class WalkOn final : public Walk {
 public:
  using Walk::Walk;

 private:
  bool IsDone(const Battle& battle, const Hero& hero) override {
    const Room* room = battle.map->GetCurRoom();
    if (!from_) from_ = battle.map->curRoomId;
    portal_ = PortalOf(battle);
    if (!room || room->roomId == *from_) return false;
    inside_ = room->ClosestInside(hero.GetPosition());  // not still in the doorway
    return *inside_ == hero.GetPosition();
  }
  std::vector<BattleInput> Act(CarefulPlayer& player, Vec2 place) override {
    const bool isThere = !inside_ && portal_ && Distance(portal_->position, place) < 1;
    if (isThere) return {{.kind = InputKind::kAction, .id = portal_->id}};
    return Walk::Act(player, place);
  }
  Vec2 Way(CarefulPlayer& player, Vec2 place) override {
    if (inside_) return player.WayTo(*inside_, place);
    return portal_ ? player.WayTo(portal_->position, place) : player.WayOn(place);
  }

  std::optional<int> from_;
  std::optional<Vec2> inside_;
  const ActionPoint* portal_ = nullptr;
};

class WalkTo final : public Walk {
 public:
  WalkTo(const PlayScript& script, std::string name) : Walk(script), name_(std::move(name)) {}

 private:
  bool IsDone(const Battle& battle, const Hero& hero) override {
    const Weak<Object> object = script_.Find(name_);
    goal_ = hero.GetPosition();
    if (!object) return false;  // yet
    const Vec3f place = object->Position();
    goal_ = battle.aStarPath->GetNearestWalkablePos({Fixed(place.x), Fixed(place.y)});  // it may be solid
    return Distance(hero.GetPosition(), goal_) < kHalf;
  }
  Vec2 Way(CarefulPlayer& player, Vec2 place) override { return player.WayTo(goal_, place); }

  const std::string name_;
  Vec2 goal_;
};

class WalkStraight final : public Walk {
 public:
  WalkStraight(const PlayScript& script, Vec2 way) : Walk(script), way_(way) {}

 private:
  bool IsDone(const Battle& battle, const Hero& hero) override {
    constexpr int kStuck = 20;  // logic frames; a fight begins with fewer in which nobody walks
    if (!(std::exchange(place_, hero.GetPosition()) == hero.GetPosition())) lastMoved_ = battle.frameCount();
    return battle.frameCount() - lastMoved_ > kStuck;
  }
  Vec2 Way(CarefulPlayer&, Vec2) override { return way_; }

  const Vec2 way_;
  Vec2 place_;
  int lastMoved_ = 0;
};

using Words = std::vector<std::string>;

const bool areAdded = [] {
  auto& steps = PlayScript::LongSteps();
  steps["fight"] = [](const PlayScript& script, const Words&) { return std::make_unique<Fight>(script); };
  steps["walk"] = [](const PlayScript& script, const Words& words) -> std::unique_ptr<PlayScript::LongStep> {
    static const std::map<std::string, Vec2> ways{
        {"left", {-1, 0}}, {"right", {1, 0}}, {"up", {0, 1}}, {"down", {0, -1}}};
    if (words.at(0) == "door") return std::make_unique<WalkOn>(script);
    if (const auto way = ways.find(words[0]); way != ways.end())
      return std::make_unique<WalkStraight>(script, way->second);
    return std::make_unique<WalkTo>(script, words[0]);
  };
  return true;
}();
}  // namespace
