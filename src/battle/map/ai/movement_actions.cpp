#include <algorithm>

#include "base/log.h"
#include "battle/battle.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/warning_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/monster.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/graph/actions.h"
#include "battle/graph/battle_graph.h"
#include "battle/map/ai/actor.h"
#include "battle/map/map.h"
#include "battle/map/path/path_finder_mgr.h"

// Behaviour graphs: how monsters move, and whom they are after. But for the moves, each action does its work when its
// state is entered, and then finishes.

Avatar* ActorOf(GraphRun run, OwnerVar& owner) {
  Avatar* avatar = AvatarOf(run.Host<BattleGraphHost>().battle, run[owner]);
  if (!avatar) Log::Info("FetchSpellAction Need AvatarRenderer Component!");
  return avatar;
}

bool IsFree(const Avatar& avatar) { return !avatar.inControl && avatar.spellMgr->IsCurSpellEnd(0); }

namespace {
bool HasTargetInWarningRange(const Avatar& avatar) {
  const IEntity* master = avatar.battle.entities->GetEntityByID(avatar.ownerId);
  const Avatar* other = master ? master->AsAvatar() : nullptr;
  return !(other && other->warningMgr ? other : &avatar)->warningMgr->HasNoTargets();
}

// Goes to a point, or after someone until the distance is short enough.
struct AIMoveState {
  OwnerVar ownerDefault;
  Var<bool> trackPosition;  // to targetPos, else after targetTrans
  Var<Vec2> targetPos;
  Var<GraphObject> targetTrans;
  Var<float> endDistance;
  Var<bool> isMoveEndResult;
  GRAPH_FIELDS(ownerDefault, trackPosition, targetPos, targetTrans, endDistance, isMoveEndResult)

  void Enter(GraphRun run) {
    Avatar* avatar = ActorOf(run, ownerDefault);
    if (!avatar) return;
    if (!run[trackPosition] && !run[targetTrans]) return End(run);
    PathFinderMgr* path = avatar->GetPathFinder();
    if (avatar->inControl || !path) return;
    if (run[trackPosition]) {
      path->StartMoveToTarget(run[targetPos]);
    } else {
      path->MoveToTargetTrans(run[targetTrans]);
    }
  }

  void Update(GraphRun run) {
    if (Avatar* avatar = Mover(run)) Move(run, *avatar);
  }

  void Leave(GraphRun run) {
    if (Avatar* avatar = Mover(run)) Stand(*avatar);
  }

 protected:
  Avatar* Mover(GraphRun run) { return AvatarOf(run.Host<BattleGraphHost>().battle, run[ownerDefault]); }
  void Move(GraphRun run, Avatar& avatar) {
    run[isMoveEndResult] = IsEnd(run, avatar);
    if (run[isMoveEndResult]) {
      Stand(avatar);
      run.Finish();
    } else if (IsFree(avatar) && !avatar.body.IsInMoveState()) {
      avatar.body.PlayAnimation("move");  // it sets out, or a hit or a shot came between
    }
  }
  void End(GraphRun run) {
    run[isMoveEndResult] = true;
    run.Finish();
  }

 private:
  bool IsEnd(GraphRun run, Avatar& avatar) {
    PathFinderMgr* path = avatar.GetPathFinder();
    if (avatar.inControl || !path) return true;
    return run[trackPosition] ? path->IsMoveEnd() : path->IsFollowMoveEnd(Fixed(run[endDistance]));
  }
  static void Stand(Avatar& avatar) {
    if (IsFree(avatar) && avatar.body.IsInMoveState()) avatar.body.PlayAnimation("stand");
  }
};

// The same, but it also ends when somebody is in view and the target is near.
struct AIMoveTargetState : AIMoveState {
  Var<float> checkDistance;
  GRAPH_FIELDS(ownerDefault, trackPosition, targetPos, targetTrans, endDistance, isMoveEndResult, checkDistance)

  void Update(GraphRun run) {
    Avatar* avatar = Mover(run);
    if (!avatar) return;
    if (IsNear(run, *avatar) && HasTargetInWarningRange(*avatar)) return End(run);
    Move(run, *avatar);
  }

 private:
  bool IsNear(GraphRun run, const Avatar& avatar) {
    const Vec2 target = run[trackPosition] ? run[targetPos] : PositionOf(avatar.battle, run[targetTrans]);
    return target != Vec2() && Distance(avatar.GetPosition(), target) < Fixed(run[checkDistance]);
  }
};

// The same, but it also ends, and sends its event, when the target can be hit: it is near enough, and no wall stands
// between.
struct AIMoveToAimState : AIMoveState {
  Var<float> aimDistance;
  Var<MsgId> aimEvent;
  GRAPH_FIELDS(ownerDefault, trackPosition, targetPos, targetTrans, endDistance, isMoveEndResult, aimDistance, aimEvent)

  void Enter(GraphRun run) {
    if (!Aim(run)) AIMoveState::Enter(run);
  }
  void Update(GraphRun run) {
    if (!Aim(run)) AIMoveState::Update(run);
  }

 private:
  bool Aim(GraphRun run) {
    const Avatar* avatar = Mover(run);
    const Avatar* target = avatar ? AvatarOf(avatar->battle, run[targetTrans]) : nullptr;
    if (!target) return false;
    const Vec2 from = avatar->GetPosition(), to = target->GetPosition();
    if (Distance(from, to) > Fixed(run[aimDistance]) || !avatar->battle.collisions->IsWayFree(from, to)) return false;
    run.Send(run[aimEvent]);
    End(run);
    return true;
  }
};

struct StopAvatarMoveAction {
  OwnerVar ownerDefault;
  GRAPH_FIELDS(ownerDefault)

  void Enter(GraphRun run) {
    Avatar* avatar = ActorOf(run, ownerDefault);
    if (PathFinderMgr* path = avatar ? avatar->GetPathFinder() : nullptr) path->ClearFindPath();
    run.Finish();
  }
};

// ----- Places -----

// A place away from the target, up to 75 degrees to either side.
struct GetRunawayPosAction {
  OwnerVar ownerDefault;
  Var<GraphObject> targetTrans;
  Var<float> runawayDis, runawayMinDis, runawayMaxDis;
  Var<bool> useRandValue;
  Var<Vec2> storageResult;
  GRAPH_FIELDS(ownerDefault, targetTrans, runawayDis, runawayMinDis, runawayMaxDis, useRandValue, storageResult)

  void Enter(GraphRun run) {
    if (run[ownerDefault] && run[targetTrans]) run[storageResult] = FindPlace(run);
    run.Finish();
  }

  Vec2 FindPlace(GraphRun run) {
    constexpr int kWidest = 75, kUsualDistance = 3;
    Battle& battle = run.Host<BattleGraphHost>().battle;
    Fixed distance(run[runawayDis]);
    if (run[useRandValue]) distance = battle.random.Range(Fixed(run[runawayMinDis]), Fixed(run[runawayMaxDis]));
    const Vec2 from = PositionOf(battle, run[ownerDefault]);
    const Vec2 away = (from - PositionOf(battle, run[targetTrans])).Normalized();
    const Vec2 direction = away.Turned(battle.random.Range(-kWidest, kWidest));
    return from + direction * (distance > 0 ? distance : kUsualDistance);
  }
};

struct GetRandVecAction {
  OwnerVar ownerDefault;
  Var<int> minValue, maxValue;
  Var<Vec2> storeResult;
  GRAPH_FIELDS(ownerDefault, minValue, maxValue, storeResult)

  void Enter(GraphRun run) {
    Battle& battle = run.Host<BattleGraphHost>().battle;
    const int x = battle.random.Range(run[minValue], run[maxValue]);
    const int y = battle.random.Range(run[minValue], run[maxValue]);
    run[storeResult] = PositionOf(battle, run[ownerDefault]) + Vec2{x, y};
    run.Finish();
  }
};

// Sends an event by how far two places lie apart: measured against one distance, or against two that part near, middle
// and far.
struct CompareDistanceAction {
  OwnerVar gameObject;
  Var<GraphObject> targetTrans;
  Var<Vec2> srcPos, targetPos;
  std::vector<Var<float>> arrCompareDis;
  Var<float> checkDis;
  Var<bool> everyFrame, useTarget, compareArray;  // useTarget: from the owner, else from srcPos
  Var<int> storeResult;                           // -1 near, 1 far
  Var<MsgId> sendEventNear, sendEventFar, sendEventEqual;
  GRAPH_FIELDS(gameObject, targetTrans, srcPos, targetPos, arrCompareDis, checkDis, everyFrame, useTarget, compareArray,
               storeResult, sendEventNear, sendEventFar, sendEventEqual)

  void Enter(GraphRun run) {
    Check(run);
    if (!run[everyFrame]) run.Finish();
  }
  void Update(GraphRun run) { Check(run); }

  void Check(GraphRun run) {
    const Battle& battle = run.Host<BattleGraphHost>().battle;
    const Vec2 target = run[targetTrans] ? PositionOf(battle, run[targetTrans]) : run[targetPos];
    const Avatar* avatar = run[useTarget] ? AvatarOf(battle, run[gameObject]) : nullptr;
    const Fixed distance = Distance(avatar ? avatar->GetPosition() : run[srcPos], target);
    const int result = run[compareArray] ? CompareToAll(run, distance) : Compare(run, distance, target);
    if (!run[compareArray]) run[storeResult] = result;
    run.Send(run[result < 0 ? sendEventNear : result > 0 ? sendEventFar : sendEventEqual]);
  }
  int Compare(GraphRun run, Fixed distance, Vec2 target) {
    const Fixed limit(run[checkDis]);
    if (target == Vec2()) return 0;  // there is none
    return distance < limit ? -1 : distance > limit ? 1 : 0;
  }
  int CompareToAll(GraphRun run, Fixed distance) {
    const auto isBelow = [&](std::size_t limit) {
      return limit < arrCompareDis.size() && distance < Fixed(run[arrCompareDis[limit]]);
    };
    return isBelow(0) ? -1 : isBelow(1) ? 0 : 1;
  }
};

struct GetPatrolPointAction {
  Var<std::string> patrolIDName;
  Var<GraphObject> storeTrans;
  GRAPH_FIELDS(patrolIDName, storeTrans)

  void Enter(GraphRun run) {
    if (const Room* room = run.Host<BattleGraphHost>().battle.map->GetCurRoom()) Find(run, *room);
    run.Finish();
  }
  void Find(GraphRun run, const Room& room) {
    if (!room.HasPatrolPoints()) return Log::Error("not found monsterPatrolPoint: ");
    const Vec2* point = room.FindPatrolPoint(run[patrolIDName]);
    if (!point) return Log::Error("Not found findTrans: {0}", run[patrolIDName]);
    run[storeTrans] = {.kind = int(BattleObjectKind::kPoint), .id = 0, .point = *point};
  }
};

struct GetMovePatrolNameAction {
  OwnerVar ownerDefault;
  Var<std::string> patrolIDName;
  GRAPH_FIELDS(ownerDefault, patrolIDName)

  void Enter(GraphRun run) {
    Avatar* avatar = ActorOf(run, ownerDefault);
    if (Monster* monster = avatar ? avatar->AsMonster() : nullptr) run[patrolIDName] = monster->GetCurPatrolPoint();
    run.Finish();
  }
};

// ----- Others -----

struct GetMoveTargetAction {
  OwnerVar ownerDefault;
  Var<GraphObject> storeResult;
  GRAPH_FIELDS(ownerDefault, storeResult)

  void Enter(GraphRun run) {
    if (const Avatar* avatar = ActorOf(run, ownerDefault)) {
      const auto targets = avatar->warningMgr->GetTargets();
      if (!targets.empty()) run[storeResult] = ObjectOf(targets.front());
    }
    run.Finish();
  }
};

struct GetSummonerAction {
  OwnerVar ownerDefault;
  Var<GraphObject> storeResult;
  GRAPH_FIELDS(ownerDefault, storeResult)

  void Enter(GraphRun run) {
    const Avatar* avatar = ActorOf(run, ownerDefault);
    const Monster* monster = avatar ? avatar->AsMonster() : nullptr;
    const bool isSummoned = monster && monster->kind() == MonsterKind::kSummon;
    const IEntity* summoner = isSummoned ? monster->battle.entities->GetEntityByID(monster->ownerId) : nullptr;
    if (summoner) run[storeResult] = ObjectOf(summoner->AsAvatar());
    run.Finish();
  }
};

struct CheckWarnRangeAction {
  OwnerVar ownerDefault;
  Var<bool> storeValue;
  GRAPH_FIELDS(ownerDefault, storeValue)

  void Enter(GraphRun run) {
    if (const Avatar* avatar = ActorOf(run, ownerDefault)) run[storeValue] = HasTargetInWarningRange(*avatar);
    run.Finish();
  }
};

// Whether no wall stands between the two.
struct CheckBlockAction {
  OwnerVar ownerDefault;
  Var<GraphObject> targetObj;
  Var<bool> storeResult;
  GRAPH_FIELDS(ownerDefault, targetObj, storeResult)

  void Enter(GraphRun run) {
    const Avatar* avatar = ActorOf(run, ownerDefault);
    if (avatar && run[targetObj]) {
      const Battle& battle = avatar->battle;
      run[storeResult] = battle.collisions->IsWayFree(avatar->GetPosition(), PositionOf(battle, run[targetObj]));
    }
    run.Finish();
  }
};

struct LockPlayerAction {
  Var<bool> isLock;
  GRAPH_FIELDS(isLock)

  void Enter(GraphRun run) {
    List<IEntity*> players;
    run.Host<BattleGraphHost>().battle.entities->GetEntitiesByType(EntityType::ET_PLAYER, players);
    for (IEntity* player : players) {
      Avatar* avatar = player->AsAvatar();
      if (avatar && !avatar->IsDead()) avatar->SetLockState(run[isLock]);
    }
    run.Finish();
  }
};
}  // namespace

std::span<const GraphActionType> MovementActions() {
  return GraphActions<AIMoveState, AIMoveTargetState, AIMoveToAimState, GetRunawayPosAction, GetRandVecAction,
                      CompareDistanceAction, GetPatrolPointAction, GetMovePatrolNameAction, GetMoveTargetAction,
                      GetSummonerAction, CheckWarnRangeAction, CheckBlockAction, StopAvatarMoveAction,
                      LockPlayerAction>();
}
