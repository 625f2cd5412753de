#include "battle/mode/survive/s_monster_move_mgr.h"

#include "battle/battle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"
#include "config/arguments.h"
#include "config/cells.h"

namespace {
constexpr int kGoalTime = 15;        // frames until a monster looks again where the hero is
constexpr Fixed kBeside = kHalf;     // of the hero, so that they come from all sides
constexpr Fixed kPersonalSpace = 1;  // between two monsters
}  // namespace

Vec2 GetRandomSpawnPos(Battle& battle, Vec2 center, Fixed radius) {
  return center + kRight2.Turned(battle.random.Range(0, 360)) * radius;
}

SMonsterMoveMgr::SMonsterMoveMgr(Battle& battle) : battle_(battle) {
  const auto [farthest, nearest] = CellFields<int, 2>(Arg(SurviveRogueArg::kMonsterRecall));
  farthest_ = farthest;
  nearest_ = nearest;
}

void SMonsterMoveMgr::Add(Avatar& monster) { chasers_.push_back({&monster, {}, battle_.frameCount() - kGoalTime}); }

void SMonsterMoveMgr::Update(const Avatar& hero) {
  std::erase_if(chasers_, [](const Chaser& chaser) { return chaser.monster->IsDead(); });
  const Vec2 target = hero.GetPosition();
  for (Chaser& chaser : chasers_) {
    Avatar& monster = *chaser.monster;
    if (monster.inControl || monster.isInBackState()) continue;
    if (Distance(monster.GetPosition(), target) > farthest_) {
      monster.SetupPosition(GetRandomSpawnPos(battle_, target, nearest_));
      battle_.Show(EntityPlaced{monster.entityId});
    }
    if (battle_.frameCount() - chaser.goalTime >= kGoalTime) ChooseGoal(chaser, target);
    if (!monster.body.IsInMoveState()) monster.body.PlayAnimation("move");
    monster.SetupPosition(monster.GetPosition() + StepOf(chaser));
  }
}

void SMonsterMoveMgr::ChooseGoal(Chaser& chaser, Vec2 target) {
  const Vec2 way = (target - chaser.monster->GetPosition()).Normalized();
  chaser.goal = target + way.Turned(battle_.random.Range(0, 360)) * kBeside;
  chaser.goalTime = battle_.frameCount();
}

// Towards the goal, and away from those who are too near.
Vec2 SMonsterMoveMgr::StepOf(const Chaser& chaser) const {
  const Vec2 from = chaser.monster->GetPosition();
  const Vec2 way = chaser.goal - from;
  const Fixed length = Fixed(chaser.monster->attrMgr->GetAttrValue(AttrType::AT_SPEED)) / 1000 * kFrameTime;
  Vec2 step = way.Magnitude() > length ? way.Normalized() : way / Max(length, Fixed(0.001f));
  for (const Chaser& other : chasers_) {
    const Vec2 apart = from - other.monster->GetPosition();
    const Fixed gap = apart.SqrMagnitude();
    if (&other == &chaser || gap >= kPersonalSpace || gap == 0) continue;
    step += apart.Normalized() * (kPersonalSpace - apart.Magnitude());
  }
  return (step.Magnitude() > 1 ? step.Normalized() : step) * length;
}
