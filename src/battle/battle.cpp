#include "battle/battle.h"

#include <algorithm>

#include "base/guard.h"
#include "base/state_hash.h"
#include "battle/arg_helper.h"
#include "battle/data/unit_data.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/entity/player_ctrl.h"
#include "battle/flow/battle_logic.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/graph/battle_graph.h"
#include "battle/map/map.h"
#include "battle/map/path/a_star_path.h"

// The order of one logic frame. Everything in it can be seen from outside: one random source serves all, so whoever
// draws earlier changes every draw that follows. Two runs agree only while this order stays.
//
//   1. Battle logic: end rules, mini-game, graphs of rooms and doors in the order of the map, then the end test.
//      A battle that is decided in one frame ends in the next; after that only steps 2 to 8 run.
//   2. Inputs, in the order given.
//   3. The dead leave the live list, in its order.
//   4. The live are stepped by index, with those that join meanwhile.
//        Avatar: aim, targets, buffs, effects, skills, weapons (each with its muzzles), behaviour graph, knock-back.
//        Heroes move first and end with health, control and surrounders; monsters begin with health, elements,
//        surrounders.
//        Bullet: end rules, movers, move, flight effects; then its effects, buffs and contacts.
//   5. Dying bodies: disposed after 300 frames, until then targets, buffs, effects, skills and weapons run on.
//   6. Traps.
//   7. Contacts: search, delivery in the order found, then the bullets' wall test.
//      A hit that is delivered here deals its damage two frames later.
//   8. Frame and time go on, then the routines take a step: waves, revivals.
//
// Steps 3 to 6 are EntityManager::Update. Directions that count: live list and buffs forwards; effects, checks, wall
// test and listeners of the bus backwards; routines newest first; weapons in the order in which they came.

namespace {
constexpr int kTeamSeed = 5552112, kTeamStartSeed = 5122211;
}  // namespace

Battle::Battle(const BattleSetup& setup, const BattleAssets& assets)
    : graphs(std::make_unique<BattleGraphs>(*this)),
      data(setup.data),
      setup(setup),
      assets(assets),
      random(std::uint32_t(setup.isTeam ? kTeamSeed : setup.data.randFactor)),
      unitData(std::make_unique<UnitDataObjMgr>([&assets](std::string_view path) -> std::optional<std::string_view> {
        const std::string* text = FindAsset(assets.documents, path);
        return text ? std::optional<std::string_view>(*text) : std::nullopt;
      })),
      argHelper(std::make_unique<BattleArgHelper>()),
      collisions(std::make_unique<CollisionManager>(*this)),
      entities(std::make_unique<EntityManager>(*this)),
      aStarPath(std::make_unique<AStarPath>()),
      map(std::make_unique<Map>(*this)),
      battleLogic(GetBattleLogic(*this, setup.data.battleType)) {
  if (!battleLogic) return;
  battleLogic->LoadBattle();
}

Battle::~Battle() { objects_.BeginEnd(); }

bool Battle::IsOver() const { return battleLogic && battleLogic->phase() == Phase::kOver; }
// The next room of a run is built behind a cover, where nobody could end a pause. That begins in the new room.
bool Battle::Stands() const { return entities->inPauseState && !(battleLogic && battleLogic->passage()); }

void Battle::Step(std::span<const BattleInput> inputs) {
  events_.clear();
  texts_.clear();
  if (battleLogic && !Stands()) Guard("the battle's logic", [&] { battleLogic->Update(); });
  for (const BattleInput& input : inputs) {
    Guard("an input", [&] { Apply(input); });
  }
  if (!Stands()) {
    entities->Update();
    collisions->Update();
    ++frame_;
    time_ += kFrameTime;
    routines.Step(frame_, time_);
  }
  buried_.clear();
}

void Battle::Apply(const BattleInput& input) {
  switch (input.kind) {
    case InputKind::kStart:
      if (setup.isTeam) random.Seed(kTeamStartSeed);
      if (battleLogic) battleLogic->Start();
      return;
    case InputKind::kPause: {
      const auto players = std::ranges::count(data.curPlayers, false, &BattlePlayerData::hasLeft);
      const bool isPaused = input.flag && !(setup.isTeam && players > 1);  // a team waits for nobody
      if (std::exchange(isPausedByPlayer_, isPaused) != isPaused) entities->inPauseState.Set(isPaused);
      return;
    }
    case InputKind::kLeave:
      for (BattlePlayerData& player : data.curPlayers) player.hasLeft |= player.userId == input.userId;
      break;
    case InputKind::kActionLimit:
      if (input.id >= 0 && input.id < int(battleLimitTypes.size())) battleLimitTypes[input.id].Set(input.flag);
      return;
    case InputKind::kSceneOver:
      if (battleLogic) battleLogic->EndBossDeath();
      return;
    case InputKind::kRevive:
    case InputKind::kChoice:
    case InputKind::kPurchase:
    case InputKind::kMiniGame:
    case InputKind::kTeleport:
    case InputKind::kAction:
      if (battleLogic) battleLogic->OnInput(input);
      return;
    default:
      break;
  }
  for (const int id : entities->HeroEntityIds()) {
    IEntity* hero = entities->GetEntityByID(id);
    if (!hero) continue;  // a dead hero's controls do nothing
    if (static_cast<Hero*>(hero)->userId != input.userId) continue;
    PlayerCtrlMgr* control = static_cast<Hero*>(hero)->playerCtrlMgr.get();
    if (input.kind == InputKind::kLeave) {
      static_cast<Hero*>(hero)->ForceDead();
    } else if (control) {
      control->OnInput(input);
    }
  }
}

std::uint64_t Battle::StateHash() const {
  ::StateHash hash;
  hash.Add(random).Add(frame_).Add(entitySeed_).Add(buffSeed_).Add(effectSeed_).Add(skillSeed_).Add(effectResSeed_);
  for (const auto& entity : entities->LiveEntities()) {
    hash.Add(entity->entityId).Add(entity->GetPosition()).Add(entity->GetForward());
    if (const Avatar* avatar = entity->AsAvatar(); avatar && avatar->healthMgr) {
      hash.Add(avatar->healthMgr->curAvatarHp());
    }
  }
  return hash.Value();
}
