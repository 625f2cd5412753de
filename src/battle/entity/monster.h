#pragma once
#include <memory>

#include "battle/entity/avatar.h"

class PathFinderMgr;
class BattleGraph;
struct MonsterData;

// Monsters, and what is built like them: traps and summons. Their row in the monster table decides what they are; their
// behaviour is a state graph that the simulation steps.
class Monster : public Avatar {
 public:
  explicit Monster(Battle& battle);
  ~Monster() override;

  void Update() override;
  void RunDeadLogic() override;
  int GetEffectScaleSize() const override;
  int GetElementType() const override;
  bool NeedCheckBounds() const override;
  bool NeedCheckWalkable() const override { return needCheckWalkable_; }
  bool IsImpactImm() const override { return moveType_ == 4; }
  PathFinderMgr* GetPathFinder() override { return pathFinder_.get(); }

  bool IsMonsterBoss() const override;
  bool IsEndMonsterBoss() const override;
  bool IsTrap() const override { return isTrapActor_; }
  void SetLockState(bool isLock) override;
  void SetupLifeTime(int frames) override;
  void SetupLifeCount(int count) override { lifeCount_ = curLifeCount_ = count; }

  // Starts, stops and follows its behaviour graph.
  void StartMonsterAction();
  void SetupFsmState(bool isActive);
  void SetupPatrol(std::string_view pointNames);  // joined by ","
  std::string_view GetCurPatrolPoint();           // the next one; each call goes on

 protected:
  void InitComponents() override;
  void RemoveRefences() override;
  void OnCollisionEnter(PCollision2DData& data) override;

  bool isTrapActor_ = false;

 private:
  void SetupWeapons(const MonsterData& row);
  void CheckNpcCollision(const PCollision2DData& data);
  void UpdateSummonTime();

  bool isSummonActor_ = false;
  bool needCheckWalkable_ = false;
  bool canBeAtkByKind_ = true;
  int moveType_ = 0;
  int lifeTime_ = 0, lifeStartTime_ = 0;
  int lifeCount_ = 0, curLifeCount_ = 0;
  Owned<PathFinderMgr> pathFinder_;
  std::unique_ptr<BattleGraph> graph_;
  std::string_view patrol_;
  int patrolIndex_ = 0;
};

// A trap that hurts nobody by touch.
class TrapActor final : public Monster {
 public:
  explicit TrapActor(Battle& battle) : Monster(battle) {}

 protected:
  void OnCollisionEnter(PCollision2DData&) override {}
};
