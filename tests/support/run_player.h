#pragma once
#include <optional>
#include <vector>

#include "base/json.h"
#include "base/messages/battlemsg.h"
#include "battle/battle.h"
#include "battle/careful_player.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/mode/run/rogue_pve_battle_logic.h"
#include "battle/mode/run/theme_race_battle_logic.h"

// Fights, takes what comes, and goes through the first portal; the server grants everything. In a race it leaves the
// boxes alone.
class RunPlayer {
  using Step = RunAnswer::Step;

 public:
  explicit RunPlayer(Battle& battle) : battle_(battle), fighter_(std::in_place, battle) {}

  std::vector<BattleInput> Play() {
    const auto& run = static_cast<const RunBattleLogic&>(*battle_.battleLogic);
    const bool isRace = battle_.data.battleType == BattleType::BT_THEME_RACE;
    const IEntity* hero = battle_.entities->GetEntityByID(battle_.entities->HeroEntityIds()[0]);
    if (run.passage()) {
      if (!run.passage()->isBuilt) return {{.kind = InputKind::kFireUp}};
      fighter_.emplace(battle_);  // who takes his weapon up again
      return {isRace ? Answer(RaceAnswer::Step::kNextLayer) : Answer(Step::kNextRoom, true)};
    }
    for (const BattleEvent& event : battle_.Events()) {
      const auto* message = std::get_if<MessageSent>(&event);
      if (message && message->id == BattleMsg::ActionRogueEvent::kId) return {TakeEvent()};
    }
    if (!hero || hero->IsDead()) return {{.kind = InputKind::kRevive, .id = 1, .flag = true}};
    if (!battle_.IsOver()) {
      for (const ActionPoint& point : battle_.battleLogic->actionPoints().All()) {
        if (point.type == RogueActionType::RAT_THEME_RACE) return {Answer(RaceAnswer::Step::kSupplies)};
        if (point.type != RogueActionType::RAT_ENTERROOM_ACTION) continue;
        if (Distance(point.position, hero->GetPosition()) < 1) return {{.kind = InputKind::kAction, .id = point.id}};
        return {{.kind = InputKind::kStickMove, .direction = fighter_->WayTo(point.position, hero->GetPosition())}};
      }
    }
    return fighter_->Play();
  }

 private:
  BattleInput TakeEvent() const {
    constexpr int kBlessings[] = {1, 6, 5, 21};  // what every hero can use
    const auto& run = static_cast<const RoguePveBattleLogic&>(*battle_.battleLogic);
    const auto& info = battle_.data.run.info;
    const std::size_t owned = info ? info->battleBuffDatas.size() : 0;
    const bool isBlessing = run.CurRoomData() && run.CurRoomData()->rogueEventType == RogueEventType::RET_SingleBuff;
    return Answer(Step::kEvent, false, isBlessing && owned < std::size(kBlessings) ? kBlessings[owned] : 0);
  }

  static BattleInput Answer(RaceAnswer::Step step) {
    return {.kind = InputKind::kChoice, .text = WriteJson(RaceAnswer{.step = step, .items = {}, .supplies = {}})};
  }

  BattleInput Answer(Step step, bool isNextStage, int blessing = 0) const {
    const BattleData& data = battle_.data;
    RunAnswer answer{.step = step, .id = blessing};
    answer.run = RunState{data.run.stageIndex + isNextStage, 0, data.run.info, data.run.stages};
    if (blessing) answer.run->rogueInfoData->battleBuffDatas.push_back({blessing, 1, 1});
    return {.kind = InputKind::kChoice, .text = WriteJson(answer)};
  }

  Battle& battle_;
  std::optional<CarefulPlayer> fighter_;
};
