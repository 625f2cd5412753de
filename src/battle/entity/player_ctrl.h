#pragma once
#include "battle/inputs.h"
#include "battle/memory.h"

class Hero;

// The buttons of one hero: fire, skills, dodge, weapon change and reload, as the inputs of its player press them.
class PlayerCtrlMgr : public Recycled {
 public:
  explicit PlayerCtrlMgr(Hero& hero) : hero_(hero) {}

  void OnInput(const BattleInput& input);
  void Update();
  void SetupLockState(bool isLock);
  void TriggerTransformSpell();
  void OnReload();
  void EnterDead();
  void Dispose();

  bool inTransformState = false;  // the hero has its servant's form

 private:
  enum class FireState { INVALID = -1, START, RUN, END };
  void SetState(FireState state);

  Hero& hero_;
  FireState state_ = FireState::INVALID;
  bool isLocked_ = false;
  int fireTime_ = 0;
};

// The sticks of one hero: movement and skill aim.
class PlayerCtrlRenderer : public Recycled {
 public:
  explicit PlayerCtrlRenderer(Hero& hero) : hero_(hero) {}

  void OnJoystickEnter();
  void OnJoystickMove(Vec2 direction);
  void OnJoystickExit();
  void OnEnterChangeFocusState(Vec2 direction, bool inState);
  void OnExistChangeFocusState();

  void Update();
  void ForceEndMoveState();
  void ResumeMoveState();

  Vec2 curMoveDir() const { return moveDir_; }
  Vec2 changeFocusDir() const { return focusDir_; }
  bool inChangeFocusState() const { return inChangeFocus_; }

 private:
  void EndMoveState();

  Hero& hero_;
  Vec2 moveDir_, focusDir_;
  bool isMoving_ = false, endsMove_ = false, inChangeFocus_ = false;
};
