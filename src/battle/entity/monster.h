#pragma once
#include "battle/entity/avatar.h"

class PathFinderMgr;
struct MonsterData;

// What the type of a monster's row makes of it.
enum class MonsterKind {
  kMonster = 1,
  kSolidTrap,  // can be touched and hurt
  kTrap,       // nothing touches it, and it never leaves
  kSummon,     // nothing touches or hurts it
  kSolidSummon,
  kFighter,  // as a monster
};

// Monsters, and what is built like them: traps and summons. Their row in the monster table decides what they are; their
// behaviour is a state graph that the simulation steps.
class Monster : public Avatar {
 public:
  explicit Monster(Battle& battle);
  ~Monster() override;
  using Avatar::AsMonster;
  Monster* AsMonster() override { return this; }

  MonsterKind kind() const;

  void Update() override;
  int GetEffectScaleSize() const override;
  int GetElementType() const override;
  bool NeedCheckBounds() const override;
  bool NeedCheckWalkable() const override;
  bool IsImpactImm() const override { return moveType_ == 4; }
  PathFinderMgr* GetPathFinder() override { return IsDead() ? nullptr : pathFinder_.get(); }

  bool IsMonsterBoss() const;
  bool IsEndMonsterBoss() const;
  bool IsTrap() const { return kind() == MonsterKind::kSolidTrap || kind() == MonsterKind::kTrap; }
  void SetLockState(bool isLock) override;
  void SetupLifeTime(int frames);

  void SetupPatrol(std::string_view pointNames);  // joined by ","
  // The next one; each call goes on. Empty behind the last, unless it turns back.
  std::string_view GetCurPatrolPoint();

 protected:
  void InitComponents() override;
  void RemoveRefences() override;
  void OnCollisionEnter(PCollision2DData& data) override;

 private:
  void HurtByTouch(Avatar& other);
  void CheckNpcCollision(Avatar& other);
  void UpdateSummonTime();

  const MonsterData* row_ = nullptr;
  int moveType_ = 0;
  int lifeTime_ = 0, lifeStartTime_ = 0;
  Owned<PathFinderMgr> pathFinder_;
  std::string_view patrol_;
  int patrolIndex_ = 0, patrolStep_ = 1;
};

// A trap that hurts nobody by touch.
class TrapActor final : public Monster {
 public:
  explicit TrapActor(Battle& battle) : Monster(battle) {}

 protected:
  void OnCollisionEnter(PCollision2DData&) override {}
};
