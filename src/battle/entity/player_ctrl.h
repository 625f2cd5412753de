#pragma once
#include "battle/inputs.h"
#include "battle/memory.h"

class Hero;
class Weapon;

// The buttons of one hero: fire, skills, dodge, weapon change and reload, as the inputs of its player press them.
class PlayerCtrlMgr : public Recycled {
 public:
  explicit PlayerCtrlMgr(Hero& hero) : hero_(hero) {}

  void OnInput(const BattleInput& input);  // also hands on what the sticks do
  void Update();                           // one logic frame
  void SetupLockState(bool isLock);
  void Dispose();

  bool inTransformState = false;  // the hero has its servant's form

 private:
  bool CanAct() const;
  const Weapon* ActiveWeapon() const;
  void PressFire();
  void ReleaseFire();
  void Reload();
  void Dodge(const BattleInput& input);
  void ReleaseSkill(const BattleInput& input);

  Hero& hero_;
  bool isFireHeld_ = false;         // by the player, whether or not the hero can fire
  const Weapon* firing_ = nullptr;  // the one that has heard of it
  bool isLocked_ = false;
  bool isDisposed_ = false;
};

// The sticks of one hero: movement and skill aim.
class PlayerCtrlRenderer : public Recycled {
 public:
  explicit PlayerCtrlRenderer(Hero& hero) : hero_(hero) {}

  void OnJoystickEnter() { isMoving_ = isHeld_ = true; }
  void OnJoystickMove(Vec2 direction) { moveDir_ = direction; }  // zero: he stands, the stick is in its middle
  void OnJoystickExit();
  void OnEnterChangeFocusState(Vec2 direction, bool inState);
  void OnExistChangeFocusState();

  void Update();
  void ForceEndMoveState();                        // a buff takes the movement
  void ResumeMoveState() { isMoving_ = isHeld_; }  // and gives it back to whoever holds the stick all along
  void Dispose() { isMoving_ = false; }

  Vec2 curMoveDir() const { return moveDir_; }
  bool inChangeFocusState() const { return inChangeFocus_; }

 private:
  bool CanMove() const;
  void EndMoveState();

  Hero& hero_;
  Vec2 moveDir_, focusDir_;
  bool isHeld_ = false;  // the stick, by the player
  bool isMoving_ = false;
  bool endsMove_ = false;  // the stick was let go, and the hero hasn't stopped yet: something else moves him
  bool inChangeFocus_ = false;
};
