#include <algorithm>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "battle/battle.h"
#include "battle/careful_player.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/map/map.h"
#include "battle/map/path/a_star_path.h"
#include "engine/object.h"
#include "engine/play_script.h"
#include "session/battle_manager.h"

// What a player does in a battle, as steps of play scripts. They reach the battle as the buttons do.
namespace {

class BattleStep : public PlayScript::LongStep {
 public:
  ~BattleStep() override {
    for (const InputKind kind : {InputKind::kFireUp, InputKind::kStickExit}) Manager().Input({.kind = kind});
  }

  // There may be no battle yet, and no hero any more.
  bool Go() final {
    const Battle* battle = Manager().battle();
    const Hero* hero = Manager().GetPlayer();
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
    for (BattleInput& input : Act(*player_, hero->GetPosition())) Manager().Input(std::move(input));
    return false;
  }

 protected:
  virtual bool IsDone(const Battle& battle, const Hero& hero) = 0;
  virtual std::vector<BattleInput> Act(CarefulPlayer& player, Vec2 place) = 0;

 private:
  static BattleManager& Manager() { return BattleManager::Instance(); }

  std::optional<CarefulPlayer> player_;
  int frame_ = 0;
  static constexpr int kRest = 20;  // rendered frames; between rooms it is shorter
  int restingFor_ = 0;              // the battle, because it is over or somebody is asked
};

class Fight final : public BattleStep {
  bool IsDone(const Battle& battle, const Hero&) override {
    List<IEntity*> foes;
    battle.entities->GetLiveEntitiesOfCamp(EntityType::ET_MONSTER, foes);
    hasMet_ = hasMet_ || !foes.empty();
    const Room* room = battle.map->GetCurRoom();
    return hasMet_ && foes.empty() && room && room->graph->machine.State() == "Over";
  }
  std::vector<BattleInput> Act(CarefulPlayer& player, Vec2) override { return player.Play(); }

  bool hasMet_ = false;
};

class Walk : public BattleStep {
  std::vector<BattleInput> Act(CarefulPlayer& player, Vec2 place) final {
    return {{.kind = InputKind::kStickEnter}, {.kind = InputKind::kStickMove, .direction = Way(player, place)}};
  }
  virtual Vec2 Way(CarefulPlayer& player, Vec2 place) = 0;
};

class WalkOn final : public Walk {
  bool IsDone(const Battle& battle, const Hero& hero) override {
    const Room* room = battle.map->GetCurRoom();
    if (!from_) from_ = battle.map->curRoomId;
    return room && room->roomId != *from_ && room->IsInUnwalkable(hero.GetPosition());  // not still in the doorway
  }
  Vec2 Way(CarefulPlayer& player, Vec2 place) override { return player.WayOn(place); }

  std::optional<int> from_;
};

class WalkTo final : public Walk {
 public:
  WalkTo(const PlayScript& script, std::string name) : script_(script), name_(std::move(name)) {}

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

  const PlayScript& script_;
  const std::string name_;
  Vec2 goal_;
};

using Words = std::vector<std::string>;

const bool areAdded = [] {
  auto& steps = PlayScript::LongSteps();
  steps["fight"] = [](const PlayScript&, const Words&) { return std::make_unique<Fight>(); };
  steps["walk"] = [](const PlayScript& script, const Words& words) -> std::unique_ptr<PlayScript::LongStep> {
    if (words.at(0) == "door") return std::make_unique<WalkOn>();
    return std::make_unique<WalkTo>(script, words[0]);
  };
  return true;
}();
}  // namespace
